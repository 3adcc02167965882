import { accessSync, constants, existsSync, mkdirSync, statfsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathForNow, remove } from "./project.mjs";

const memory = "/dev/shm";

/** Tests need a third of it. */
const SPACE = 3 * 2 ** 30;

/**
 * Makes a folder for files that nobody keeps in the machine's memory, where the system has a place for that:
 * databases and profiles written to a disk take a tenth of the tests' time.
 * @returns {string | undefined}
 */
export function makeMemoryFolder() {
  if (!existsSync(memory)) return;
  const folder = pathForNow(memory, "tolvo-tests-");
  const { bavail, bsize } = statfsSync(memory);
  if (bavail * bsize < SPACE) return;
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
