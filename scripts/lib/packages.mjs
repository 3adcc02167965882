import { execFileSync } from "node:child_process";
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fail, root, run } from "./project.mjs";

/** Without a network npm would go on trying for more than a minute, and then fill the screen. */
export const npmSettings = [
  "--silent",
  "--fetch-retry-mintimeout=1000",
  "--fetch-retry-maxtimeout=5000",
];

/** Installs the packages that the lock file names, unless they are there. */
export function ensurePackages() {
  if (Number.parseInt(process.versions.node, 10) < 20) {
    fail(
      `Tolvo a besoin de Node 20 ou plus récent\u00a0; celui-ci est la version ${process.versions.node}.`,
    );
  }
  if (!packagesDiffer()) return;
  process.stdout.write("Installation des paquets…\n");
  if (run("npm", ["ci", ...npmSettings]) !== 0) {
    fail(
      "Les paquets n’ont pas pu être installés\u00a0: vérifiez l’accès au registre npm («\u00a0npm ci\u00a0» en dit plus).",
    );
  }
}

/** npm keeps a list of what it installed; packages for other systems are missing from it. */
function packagesDiffer() {
  const installed = join(root, "node_modules/.package-lock.json");
  if (!existsSync(installed)) return true;
  const there = packagesIn(installed);
  return Object.entries(packagesIn(join(root, "package-lock.json"))).some(
    ([path, { version, optional, devOptional }]) =>
      path !== "" && !optional && !devOptional && there[path]?.version !== version,
  );
}

/**
 * @param {string} lockFile
 * @returns {Record<string, { version: string, optional?: boolean, devOptional?: boolean }>}
 */
function packagesIn(lockFile) {
  return JSON.parse(readFileSync(lockFile, "utf8")).packages;
}

/**
 * Gives the work packages that nothing else of the project needs, in a folder that goes with it.
 * @param {string[]} specifiers each a name and its version
 * @param {(modules: string) => void | Promise<void>} work
 */
export async function withPackages(specifiers, work) {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-packages-"));
  try {
    execFileSync(
      "npm",
      ["install", "--ignore-scripts", "--no-audit", "--prefix", folder, ...specifiers],
      { stdio: "inherit" },
    );
    await work(join(folder, "node_modules"));
  } finally {
    rmSync(folder, { recursive: true });
  }
}
