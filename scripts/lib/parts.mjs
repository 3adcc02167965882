import {
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { dirname, isAbsolute, join, relative } from "node:path";
import { fingerprint, pathForNow, root } from "./project.mjs";

/**
 * Makes one folder of the output in an empty place, and answers what it read: files and folders.
 * @typedef {(target: string) => string[] | Promise<string[]>} Part
 */

/** Each part tells in itself what it was made from: both come to their place in one step. */
const stamp = ".built";

/**
 * Makes the parts anew whose sources have changed.
 * @param {string} folder the output
 * @param {Record<string, Part>} parts by their folder in the output
 * @param {string} common what all of them are made from besides
 * @param {() => void} begin called before the first one is made
 */
export async function renewParts(folder, parts, common, begin) {
  const stale = Object.entries(parts).filter(([name]) => !isCurrent(join(folder, name), common));
  if (stale.length === 0) return;
  begin();
  // Made aside and then put in place: whoever uses the old part never finds half of a new one.
  const draft = pathForNow(join(root, "node_modules"), ".tolvo-build-");
  try {
    await Promise.all(
      stale.map(async ([name, make]) => {
        const began = Date.now();
        const target = join(draft, name);
        mkdirSync(target, { recursive: true });
        const sources = ownSources(await make(target));
        // What was changed meanwhile may have been read before: the next start makes the part again.
        if (sources.some((path) => changedAt(path) >= began)) return;
        const state = fingerprint(sources, common);
        writeFileSync(join(target, stamp), JSON.stringify({ state, sources }));
      }),
    );
    for (const [name] of stale) {
      const place = join(folder, name);
      mkdirSync(dirname(place), { recursive: true });
      rmSync(place, { recursive: true, force: true });
      renameSync(join(draft, name), place);
    }
  } finally {
    rmSync(draft, { recursive: true, force: true });
  }
}

/** @param {string} part @param {string} common */
function isCurrent(part, common) {
  const file = join(part, stamp);
  if (!existsSync(file)) return false;
  const { state, sources } = JSON.parse(readFileSync(file, "utf8"));
  return state === fingerprint(sources, common);
}

/** The lock file speaks for all packages. @param {string[]} paths */
const ownSources = (paths) =>
  [...new Set(paths.map((path) => (isAbsolute(path) ? relative(root, path) : path)))]
    .filter((path) => !path.startsWith("..") && !/(^|[\\/])node_modules[\\/]|\0/.test(path))
    .sort();

/** @param {string} path */
const changedAt = (path) => statSync(join(root, path), { throwIfNoEntry: false })?.mtimeMs ?? 0;
