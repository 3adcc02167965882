import { createHash } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { fail, findProgram, fingerprint, out, root, run, whenChanged } from "./project.mjs";

const browsers = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/** Installs the packages that the lock file names. */
export async function ensurePackages() {
  const lock = createHash("sha256").update(readFileSync(join(root, "package-lock.json")));
  await whenChanged(join(root, "node_modules/.tolvo-installed"), lock.digest("hex"), () => {
    // Packages already there are kept: a running application may be using them.
    const command = existsSync(join(root, "node_modules")) ? "install" : "ci";
    if (run("npm", [command, "--no-audit", "--no-fund"]) !== 0) {
      fail("Les paquets n'ont pas pu être installés : vérifiez l'accès au registre npm.");
    }
  });
}

/** Builds the programs and pages when a source changed. */
export async function ensureBuild() {
  const sources = ["main", "bridge", "renderer", "platform", "scripts", "package-lock.json"];
  await whenChanged(join(out, ".built"), fingerprint(sources), async () => {
    const { build } = await import("../build.mjs");
    await build();
  });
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
    fail("Aucun navigateur trouvé : installez Chromium ou indiquez-le dans TOLVO_BROWSER.");
  }
}

/** Everything that a fresh clone needs before the application or its tests can run. */
export async function ensureReady() {
  await ensurePackages();
  ensureBrowser();
  await ensureBuild();
}
