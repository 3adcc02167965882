import { execFileSync, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, readdirSync, realpathSync, rmSync, statSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

export const root = resolve(dirname(fileURLToPath(import.meta.url)), "../..");
export const out = join(root, "out");

/** Ends the process with one readable sentence instead of a stack. @param {string} sentence @returns {never} */
export function fail(sentence) {
  process.stderr.write(`${sentence}\n`);
  process.exit(1);
}

/** Whether a script was started itself, and not loaded by another. @param {string} url its `import.meta.url` */
export function isStarted(url) {
  // The project may be reached through a link, which only one of the two addresses still shows.
  return url === pathToFileURL(realpathSync(process.argv[1] ?? "")).href;
}

/** Runs a program in the project's folder and shows what it prints. @param {string} program @param {string[]} args */
export function run(program, args) {
  const { status } = spawnSync(program, args, {
    cwd: root,
    stdio: "inherit",
    shell: process.platform === "win32",
  });
  return status ?? 1;
}

/** @param {string | number} process its number */
export function isRunning(process) {
  try {
    globalThis.process.kill(Number(process), 0);
    return true;
  } catch (error) {
    // Another user's is there, though it takes no signals of ours.
    return /** @type {NodeJS.ErrnoException} */ (error).code === "EPERM";
  }
}

/**
 * A path for files that one process needs for a while. What interrupted ones left beside it goes.
 * @param {string} folder @param {string} prefix
 */
export function pathForNow(folder, prefix) {
  for (const name of existsSync(folder) ? readdirSync(folder) : []) {
    const [, owner = ""] = name.split(prefix);
    if (!name.startsWith(prefix) || !/^\d+$/.test(owner)) continue;
    // In a container the next start has the number of the one that was killed.
    if (owner !== String(process.pid) && isRunning(owner)) continue;
    remove(join(folder, name));
  }
  return join(folder, `${prefix}${process.pid}`);
}

/** @param {string} path */
export function remove(path) {
  try {
    // Programs that are just ending may still write.
    rmSync(path, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  } catch {
    // Another user's, or still in use: a later run removes it.
  }
}

/** @param {string} program */
export function findProgram(program) {
  try {
    const finder = process.platform === "win32" ? "where" : "which";
    const found = execFileSync(finder, [program], { encoding: "utf8", stdio: "pipe" });
    return found.split("\n")[0]?.trim();
  } catch {
    return undefined;
  }
}

/**
 * A fingerprint of files by name, size and time: cheap enough to take at every start.
 * @param {string[]} paths files or folders, relative to the project
 * @param {string} more what counts besides
 */
export function fingerprint(paths, more) {
  const hash = createHash("sha256").update(more);
  /** @param {string} path */
  const visit = (path) => {
    const stat = statSync(path, { throwIfNoEntry: false });
    if (!stat) return;
    if (stat.isDirectory()) {
      for (const name of readdirSync(path).sort()) {
        if (name !== "node_modules" && !name.includes(".test.")) visit(join(path, name));
      }
    } else {
      hash.update(`${path}\0${stat.size}\0${stat.mtimeMs}\n`);
    }
  };
  for (const path of paths) visit(join(root, path));
  return hash.digest("hex");
}
