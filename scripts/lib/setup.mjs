import { ensureBuild } from "../build.mjs";
import { ensurePostgres } from "../postgres.mjs";
import { ensurePackages } from "./packages.mjs";
import { fail, findProgram, run } from "./project.mjs";

/** Those that the application finds by itself. */
const browsers = [
  "chromium",
  "chromium-browser",
  "google-chrome",
  "google-chrome-stable",
  "microsoft-edge",
  "brave-browser",
];

/** The browser that the application would use. */
export const browserProgram = () =>
  process.env.TOLVO_BROWSER ?? browsers.map(findProgram).find(Boolean);

/** Installs a browser on Debian systems where this user may; elsewhere says what is missing. */
function ensureBrowser() {
  if (process.platform !== "linux" || browserProgram()) return;
  const mayInstall = process.getuid?.() === 0 && findProgram("apt-get");
  const installed =
    mayInstall &&
    run("apt-get", ["update", "-qq"]) === 0 &&
    run("apt-get", ["install", "-y", "-qq", "-o", "DPkg::Lock::Timeout=300", "chromium"]) === 0;
  if (!installed) {
    fail("Aucun navigateur trouvé\u00a0: installez Chromium ou indiquez-le dans TOLVO_BROWSER.");
  }
}

/** The programs that a fresh clone lacks. */
export async function ensurePrograms() {
  ensurePackages();
  ensureBrowser();
  await ensurePostgres();
}

/** Everything that a fresh clone needs before the application can run. */
export async function ensureReady() {
  await ensurePrograms();
  await ensureBuild();
}
