import { execFileSync, spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fail, root } from "./project.mjs";
import { inTurn } from "./turn.mjs";

const windows = process.platform === "win32";

/** Without a network npm would go on trying for more than a minute, and then fill the screen. */
const npmSettings = [
  "--loglevel=error",
  "--fetch-retry-mintimeout=1000",
  "--fetch-retry-maxtimeout=5000",
];

export function requireNode() {
  const { node } = process.versions;
  if (Number.parseInt(node, 10) >= 20) return;
  fail(`Tolvo a besoin de Node 20 ou plus récent\u00a0; celui-ci est la version ${node}.`);
}

/** Installs the packages that the lock file names, unless they are there. */
export async function ensurePackages() {
  requireNode();
  if (!packagesDiffer()) return;
  const install = async () => {
    // A start in another window may have done it meanwhile.
    if (!packagesDiffer()) return;
    process.stdout.write("Installation des paquets…\n");
    const { code, errors } = await runNpm(["ci", ...npmSettings]);
    if (code !== 0) fail(`Les paquets n’ont pas pu être installés\u00a0: ${reasonIn(errors)}`);
  };
  // Two that install at once spoil each other's work.
  await inTurn(join(root, ".installing"), install, () =>
    process.stdout.write("Une autre installation est en cours…\n"),
  );
}

/** @param {string} errors */
function reasonIn(errors) {
  if (/EACCES|EROFS|EPERM/.test(errors))
    return `le dossier ${root} n’est pas accessible en écriture.`;
  if (/ENOSPC/.test(errors)) return "il n’y a plus de place sur le disque.";
  if (/ENOTFOUND|ECONN|ETIMEDOUT|EAI_AGAIN/.test(errors))
    return "vérifiez l’accès au registre npm.";
  return "«\u00a0npm ci\u00a0» dit pourquoi.";
}

/**
 * Interrupted, npm would go on by itself, and the next start would meet it at work.
 * @param {string[]} args
 */
async function runNpm(args) {
  const npm = spawn("npm", args, {
    cwd: root,
    shell: windows,
    detached: !windows,
    stdio: ["ignore", "ignore", "pipe"],
  });
  let errors = "";
  npm.stderr.on("data", (text) => {
    errors += text;
  });
  const end = () => {
    if (windows || !npm.pid) npm.kill();
    else process.kill(-npm.pid, "SIGKILL");
    process.exit(130);
  };
  const signals = /** @type {const} */ (["SIGINT", "SIGTERM", "SIGHUP"]);
  for (const signal of signals) process.once(signal, end);
  const [code] = await once(npm, "close");
  for (const signal of signals) process.off(signal, end);
  return { code, errors };
}

/** npm keeps a list of what it installed; packages for other systems are missing from it. */
function packagesDiffer() {
  const installed = join(root, "node_modules/.package-lock.json");
  if (!existsSync(installed)) return true;
  const there = packagesIn(installed);
  return Object.entries(packagesIn()).some(
    ([path, { version, optional, devOptional }]) =>
      path !== "" && !optional && !devOptional && there[path]?.version !== version,
  );
}

/**
 * By their folders.
 * @typedef {{
 *   version: string, license?: string, dev?: boolean, optional?: boolean, devOptional?: boolean,
 *   dependencies?: Record<string, string>, optionalDependencies?: Record<string, string>,
 * }} LockedPackage
 * @returns {Record<string, LockedPackage>}
 */
export function packagesIn(lockFile = join(root, "package-lock.json")) {
  return JSON.parse(readFileSync(lockFile, "utf8")).packages;
}

const system = { win32: "windows", darwin: "darwin" }[String(process.platform)] ?? "linux";

/** What this machine runs programs for. */
export const machine = `${system}-${process.arch === "arm64" ? "arm64" : "x64"}`;

/**
 * Fetches one of the programs that `programs.json` lists, and unpacks it only when it is the one that was
 * looked at when its digest was written down there.
 * @param {string} program
 * @param {string} folder a new one
 */
export function fetchProgram(program, folder) {
  /** @type {Record<string, Record<string, [name: string, digest: string]>>} */
  const programs = JSON.parse(readFileSync(join(root, "scripts/lib/programs.json"), "utf8"));
  const [name, expected] = programs[machine]?.[program] ?? [];
  if (!name) throw new Error(`aucune version pour ${machine} n’est connue.`);
  mkdirSync(folder, { recursive: true });
  try {
    const args = ["pack", ...npmSettings, name];
    execFileSync("npm", args, { cwd: folder, shell: windows, stdio: "pipe" });
  } catch {
    throw new Error("vérifiez l’accès au registre npm.");
  }
  const [archive = ""] = readdirSync(folder);
  const digest = createHash("sha512")
    .update(readFileSync(join(folder, archive)))
    .digest("base64");
  if (`sha512-${digest}` !== expected) throw new Error(`${name} n’a pas l’empreinte attendue.`);
  execFileSync("tar", ["-xzf", archive], { cwd: folder });
  return join(folder, "package");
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
