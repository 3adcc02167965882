import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  rmSync,
  statfsSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";

const memory = "/dev/shm";
const prefix = "tolvo-tests-";

/** Tests need a third of it. */
const SPACE = 3 * 2 ** 30;

/**
 * Makes a folder for files that nobody keeps in the machine's memory, where the system has a place for that:
 * databases and profiles written to a disk take a tenth of the tests' time.
 * @returns {string | undefined}
 */
export function makeMemoryFolder() {
  if (!existsSync(memory)) return;
  for (const name of readdirSync(memory)) {
    const [, owner] = name.split(prefix);
    if (owner && !existsSync(`/proc/${owner}`)) remove(join(memory, name));
  }
  const { bavail, bsize } = statfsSync(memory);
  if (bavail * bsize < SPACE) return;
  const folder = join(memory, `${prefix}${process.pid}`);
  mkdirSync(folder, { mode: 0o700 });
  if (runsPrograms(folder)) return folder;
  remove(folder);
}

/** Containers often forbid it there. @param {string} folder */
function runsPrograms(folder) {
  const program = join(folder, "program");
  writeFileSync(program, "", { mode: 0o700 });
  try {
    accessSync(program, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** @param {string} folder */
export function remove(folder) {
  try {
    // Programs that are just ending may still write.
    rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  } catch {
    // Another user's, or still in use: a later run removes it.
  }
}
