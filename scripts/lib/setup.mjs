import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { build, settings, sources } from "../build.mjs";
import { ensurePostgres } from "../postgres.mjs";
import { fail, findProgram, fingerprint, out, root, run, whenChanged } from "./project.mjs";

export const browsers = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/** Installs the packages that the lock file names, unless they are there. */
export function ensurePackages() {
  if (Number.parseInt(process.versions.node, 10) < 20) {
    fail(
      `Tolvo a besoin de Node 20 ou plus récent\u00a0; celui-ci est la version ${process.versions.node}.`,
    );
  }
  if (!packagesDiffer()) return;
  if (run("npm", ["ci", "--no-audit", "--no-fund"]) !== 0) {
    fail("Les paquets n’ont pas pu être installés\u00a0: vérifiez l’accès au registre npm.");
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

/** Builds the programs and pages when a source changed. */
export async function ensureBuild() {
  const state = fingerprint(sources) + JSON.stringify(settings);
  await whenChanged(join(out, ".built"), createHash("sha256").update(state).digest("hex"), build);
}

/** Installs a browser on Debian systems where this user may; elsewhere says what is missing. */
export function ensureBrowser() {
  if (process.env.TOLVO_BROWSER || process.platform !== "linux") return;
  if (browsers.some(findProgram)) return;
  const mayInstall = process.getuid?.() === 0 && findProgram("apt-get");
  const installed =
    mayInstall &&
    run("apt-get", ["update", "-qq"]) === 0 &&
    run("apt-get", ["install", "-y", "-qq", "chromium"]) === 0;
  if (!installed) {
    fail("Aucun navigateur trouvé\u00a0: installez Chromium ou indiquez-le dans TOLVO_BROWSER.");
  }
}

/** Everything that a fresh clone needs before the application or its tests can run. */
export async function ensureReady() {
  ensurePackages();
  ensureBrowser();
  await ensurePostgres();
  await ensureBuild();
}
