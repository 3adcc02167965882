import { execFileSync, spawnSync } from "node:child_process";
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { inflateRawSync } from "node:zlib";
import { fetchProgram, machine } from "./lib/packages.mjs";
import { fail, findProgram, isStarted, pathForNow, remove, root } from "./lib/project.mjs";

const version = "18.3.0";

/** Where the application looks for the programs. */
export const postgresHome = join(root, "resources/postgres", machine, version);

/** Brings the database programs into the folder in which the application looks for them. */
export async function ensurePostgres() {
  if (process.env.TOLVO_POSTGRES_HOME || existsSync(postgresHome)) return;
  process.stdout.write(`Installation de PostgreSQL ${version}…\n`);
  const work = pathForNow(tmpdir(), "tolvo-postgres-");
  try {
    const server = join(fetchProgram("postgres", join(work, "server")), "native");
    linkLibraries(server);
    // The registry holds the server without its clients, and the clients inside a native module.
    addClient(server, fetchProgram("postgresClients", join(work, "clients")));
    requireLibraries(server);
    install(server);
  } catch (error) {
    remove(work);
    const reason = error instanceof Error ? error.message : String(error);
    fail(`PostgreSQL ${version} n’a pas pu être installé\u00a0: ${reason.split("\n")[0]}`);
  }
  remove(work);
}

/** Packages cannot hold links: theirs are told in a list. @param {string} server */
function linkLibraries(server) {
  const list = join(server, "pg-symlinks.json");
  if (!existsSync(list)) return;
  /** @type {{ source: string, target: string }[]} */
  const links = JSON.parse(readFileSync(list, "utf8"));
  for (const { source, target } of links) {
    const link = join(dirname(server), target);
    if (!existsSync(link)) symlinkSync(basename(source), link);
  }
}

/**
 * Backups are written by a program that the server comes without.
 * @param {string} server @param {string} module the unpacked package with the native module
 */
function addClient(server, module) {
  const file = readdirSync(module).find((name) => name.endsWith(".node")) ?? "";
  const bytes = readFileSync(join(module, file));
  // The module carries an installation as a gzipped archive whose header has no optional fields.
  const start = bytes.indexOf(Buffer.from([0x1f, 0x8b, 0x08, 0x00]));
  writeFileSync(join(module, "archive.tar"), inflateRawSync(bytes.subarray(start + 10)));
  execFileSync("tar", ["-xf", "archive.tar", "--strip-components=1"], { cwd: module });

  const wanted = /^pg_dump(\.exe)?$|\.dll$/;
  for (const name of readdirSync(join(module, "bin")).filter((name) => wanted.test(name))) {
    // Libraries that the server brings too are newer there.
    cpSync(join(module, "bin", name), join(server, "bin", name), { force: false });
  }
}

/** Debian's names of what the programs take from the system, where it isn't always there. */
const debianPackages = {
  "libcrypto.so.3": "libssl3",
  "libzstd.so.1": "libzstd1",
  "liblz4.so.1": "liblz4-1",
};

/** Those that a release brings along, where they lie on this machine. */
export function systemLibraries() {
  const text = execFileSync("ldd", [join(postgresHome, "bin/pg_dump")], { encoding: "utf8" });
  return Object.keys(debianPackages).map((name) => {
    const path = text.split(`${name} => `)[1]?.split(" ")[0];
    if (!path) throw new Error(`${name} isn't there.`);
    return path;
  });
}

/** Told here, or the first backup would fail for it. @param {string} server */
function requireLibraries(server) {
  const { stderr } = spawnSync(join(server, "bin/pg_dump"), ["--version"], { encoding: "utf8" });
  const [, library] = /shared libraries: ([^:]+):/.exec(stderr) ?? [];
  if (!library) return;
  const name = Object.entries(debianPackages).find(([file]) => file === library)?.[1];
  const way = name && findProgram("apt-get") ? ` («\u00a0sudo apt install ${name}\u00a0»)` : "";
  throw new Error(`il manque au système la bibliothèque ${library}${way}.`);
}

/** @param {string} server */
function install(server) {
  const draft = pathForNow(dirname(postgresHome), `${version}.`);
  mkdirSync(dirname(draft), { recursive: true });
  cpSync(server, draft, { recursive: true, verbatimSymlinks: true });
  try {
    renameSync(draft, postgresHome);
  } catch (error) {
    // Another start was quicker.
    remove(draft);
    if (!existsSync(postgresHome)) throw error;
  }
}

if (isStarted(import.meta.url)) await ensurePostgres();
