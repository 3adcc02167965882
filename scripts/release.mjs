import { execFileSync } from "node:child_process";
import { createHash, createPrivateKey, createPublicKey, randomBytes, sign } from "node:crypto";
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { ensurePackages, fetchProgram, machine, packagesIn } from "./lib/packages.mjs";
import { fail, out, pathForNow, remove, root } from "./lib/project.mjs";
import { ensurePostgres, postgresHome, systemLibraries } from "./postgres.mjs";

const [given, notes] = process.argv.slice(2);
const { TOLVO_RELEASE_KEY: keyFile, TOLVO_BUILD_FEED_URL: address } = process.env;
if (!given || !keyFile || !address) {
  fail(`npm run release -- DOSSIER "Ce qui est nouveau"

TOLVO_RELEASE_KEY nomme le fichier de la clé privée, TOLVO_BUILD_FEED_URL l’adresse où seront les
fichiers du dossier. CONTRIBUTING.md en dit plus.`);
}
if (!existsSync(keyFile)) fail(`Aucune clé ici\u00a0: ${keyFile} (TOLVO_RELEASE_KEY)`);
if (process.platform !== "linux")
  fail("Les versions à installer se font sous Linux pour l’instant.");

const privateKey = createPrivateKey(readFileSync(keyFile));
const channel = process.env.TOLVO_BUILD_CHANNEL || "prod";
const { version } = JSON.parse(readFileSync(join(root, "package.json"), "utf8"));

// The build reads its settings when it is loaded.
Object.assign(process.env, {
  TOLVO_BUILD_CHANNEL: channel,
  TOLVO_BUILD_PACKAGED: "1",
  // Enciphers the agent's configuration; each release brings its own.
  TOLVO_BUILD_PACK_PHRASE: process.env.TOLVO_BUILD_PACK_PHRASE || randomBytes(24).toString("hex"),
  TOLVO_BUILD_FEED_KEY: createPublicKey(privateKey)
    .export({ format: "der", type: "spki" })
    .toString("base64"),
  VITE_CHANNEL: channel,
});
await ensurePackages();
await ensurePostgres();
const { ensureBuild, external } = await import("./build.mjs");
const { licenceTexts } = await import("./lib/licences.mjs");
const build = join(out, "release");
await ensureBuild(build);

const target = resolve(given);
mkdirSync(target, { recursive: true });
const draft = pathForNow(target, ".draft-");
try {
  const archive = pack(join(draft, "tolvo"));
  const name = `tolvo-${version}-${channel}-${machine}.tar.gz`;
  renameSync(archive, join(target, name));
  // Last: whoever reads it finds the archive.
  writeFileSync(join(target, `${channel}-${machine}.json`), signedRecord(join(target, name)));
  process.stdout.write(`${join(target, name)}\n`);
} finally {
  remove(draft);
}

/** A whole installation, which is also what an update takes its version from. @param {string} folder */
function pack(folder) {
  const place = join(folder, "versions", version);
  const app = join(place, "app");
  const filter = (/** @type {string} */ path) => !/\.map$|[\\/]\.built$/.test(path);
  cpSync(build, app, { recursive: true, filter });
  for (const path of packageFolders(external)) {
    cpSync(join(root, path), join(app, path), { recursive: true, filter });
  }
  // Tells the runtime how the programs are written.
  writeFileSync(join(app, "package.json"), JSON.stringify({ name: "tolvo", type: "module" }));

  const postgres = join(app, "resources", postgresHome.slice(join(root, "resources").length));
  cpSync(postgresHome, postgres, { recursive: true, verbatimSymlinks: true });
  for (const path of systemLibraries()) cpSync(path, join(postgres, "lib", basename(path)));

  const runtime = fetchProgram("node", join(draft, "runtime"));
  mkdirSync(join(place, "runtime"));
  cpSync(join(runtime, "bin/node"), join(place, "runtime/node"));

  cpSync(join(root, "resources/start"), folder, { recursive: true });
  cpSync(join(root, "renderer/public/icon.svg"), join(folder, "tolvo.svg"));
  writeFileSync(join(folder, "current"), version);
  writeFileSync(join(place, "LICENCES.txt"), licenceTexts(runtime));

  // As installations do before they try it.
  execFileSync(join(place, "runtime/node"), [join(app, "main/index.js"), "--check"]);
  const archive = join(draft, "archive");
  const owner = ["--owner=0", "--group=0"];
  execFileSync("tar", ["-czf", archive, ...owner, "-C", dirname(folder), basename(folder)]);
  return archive;
}

/**
 * Packages that stay outside the bundles, with all that they need.
 * @param {string[]} names
 */
function packageFolders(names) {
  const packages = packagesIn();
  /** @type {Set<string>} */
  const found = new Set();
  /** @param {string} name @param {string} [user] the folder of the package that needs it */
  const add = (name, user = "") => {
    const places = [join(user, "node_modules", name), join("node_modules", name)];
    const folder = places.find((path) => packages[path] && existsSync(join(root, path)));
    // Those for other systems aren't there.
    if (!folder || found.has(folder)) return;
    found.add(folder);
    const { dependencies, optionalDependencies } = packages[folder] ?? {};
    for (const needed of Object.keys({ ...dependencies, ...optionalDependencies })) {
      add(needed, folder);
    }
  };
  for (const name of names) add(name);
  return found;
}

/** The signature is over the text as it stands. @param {string} archive */
function signedRecord(archive) {
  const release = JSON.stringify({
    channel,
    system: machine,
    version,
    date: new Date().toISOString(),
    notes,
    archive: {
      file: basename(archive),
      size: statSync(archive).size,
      sha256: createHash("sha256").update(readFileSync(archive)).digest("hex"),
    },
  });
  const signature = sign(null, Buffer.from(release), privateKey).toString("base64");
  return JSON.stringify({ release, signature });
}
