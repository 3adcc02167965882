import { spawnSync } from "node:child_process";
import { ensureBuild } from "../build.mjs";
import { ensurePostgres } from "../postgres.mjs";
import { ensurePackages, requireNode } from "./packages.mjs";
import { fail, findProgram } from "./project.mjs";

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

/** Shows what a program of the system says only when it fails. @param {string} program @param {string[]} args */
function runQuietly(program, args) {
  const { status, stderr } = spawnSync(program, args, { stdio: ["ignore", "ignore", "pipe"] });
  if (status !== 0) process.stderr.write(stderr);
  return status === 0;
}

/** Installs a browser on Debian systems where this user may; elsewhere says what is missing. */
function ensureBrowser() {
  if (process.platform !== "linux" || browserProgram()) return;
  const debian = findProgram("apt-get");
  if (debian && process.getuid?.() === 0) {
    process.stdout.write("Installation de Chromium…\n");
    process.env.DEBIAN_FRONTEND ??= "noninteractive";
    const install = ["install", "-y", "-qq", "--no-install-recommends"];
    const settings = ["-o", "DPkg::Lock::Timeout=300", "-o", "Dpkg::Use-Pty=0"];
    if (
      runQuietly("apt-get", ["update", "-qq"]) &&
      runQuietly("apt-get", [...install, ...settings, "chromium", "ca-certificates"])
    )
      return;
  }
  const way = debian ? " («\u00a0sudo apt install chromium\u00a0»)" : "";
  fail(
    `Aucun navigateur trouvé\u00a0: Tolvo dessine ses fenêtres avec un navigateur de la famille Chromium.
Installez Chromium${way}, Chrome, Edge ou Brave, ou indiquez-en un dans TOLVO_BROWSER, puis recommencez.`,
  );
}

/** The programs that a fresh clone lacks. */
export async function ensurePrograms() {
  requireNode();
  // What this user has to install is told before minutes go into the rest.
  ensureBrowser();
  await ensurePackages();
  await ensurePostgres();
}

/** Everything that a fresh clone needs before the application can run. */
export async function ensureReady() {
  await ensurePrograms();
  await ensureBuild();
}
