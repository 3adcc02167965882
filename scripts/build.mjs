import { cpSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { makeConfigPack } from "./config-pack.mjs";
import { ensurePackages } from "./lib/packages.mjs";
import { renewParts } from "./lib/parts.mjs";
import { fingerprint, isStarted, out, root } from "./lib/project.mjs";
import { workerBundles } from "./lib/worker-bundles.mjs";

/** Native packages stay outside the bundles, and what its licence wants to be replaceable. */
export const external = ["libsql", "sharp", "heic-decode", "@parcel/watcher"];

/** Programs that run on the system's runtime, by their folder in the output and their name there. */
const programs = {
  main: { "index.js": "main/index.ts", "sidecar.js": "main/sidecar/index.ts" },
  "resources/ferrolin-server": { "index.mjs": "platform/agent-server/index.ts" },
  "resources/vor-evovuz": { "index.mjs": "platform/accounting/index.ts" },
};

/** The script that each page runs before its own code. */
const pageScript = { file: "bridge.js", entry: "bridge/bridge.ts" };

/** Settings of the build that the main process reads as if they stood in its environment. */
const settings = Object.fromEntries(
  [
    "TOLVO_BUILD_CHANNEL",
    "TOLVO_BUILD_PACKAGED",
    "TOLVO_BUILD_FEED_URL",
    "TOLVO_BUILD_FEED_KEY",
    "TOLVO_BUILD_PACK_PHRASE",
    "TOLVO_BUILD_CLOUD_URL",
    "TOLVO_BUILD_WSL_INSTALLER",
    "TOLVO_BUILD_WSL_INSTALLER_SHA256",
  ].map((name) => [name, process.env[name] ?? ""]),
);

/** What PDFs need that the pages' own code doesn't bring: decoders of scans, fonts, foreign letters. */
const pdfParts = ["wasm", "standard_fonts", "cmaps"];

const schema = "resources/database";
const agentConfig = "resources/ferrolin-config";

/** What every part is made from, besides what it reads. */
const common = [
  ...["scripts/build.mjs", "scripts/config-pack.mjs"],
  ...["scripts/lib/own-icons.mjs", "scripts/lib/worker-bundles.mjs"],
  ...["package.json", "package-lock.json"],
];

/** @type {Record<string, import("./lib/parts.mjs").Part>} */
const parts = {
  ...Object.fromEntries(
    Object.entries(programs).map(([folder, entries]) => [
      folder,
      (target) => buildProgram(target, entries),
    ]),
  ),
  bridge: buildPageScript,
  renderer: buildPages,
  [schema]: (target) => copy(schema, target),
  // Sealed in a build that has a phrase for it, else as it is.
  "resources/ferrolin-config": (target) =>
    settings.TOLVO_BUILD_PACK_PHRASE ? [] : copy(agentConfig, target),
  "resources/ferrolin-pack": sealAgentConfig,
};

/** How long each plugin took is told on busy machines, and asked by nobody. */
const quiet = { checks: { bundlerTimings: false } };

/** Builds those programs and pages anew of which a source or a setting has changed. */
export const ensureBuild = (folder = out) =>
  renewParts(folder, parts, fingerprint(common, JSON.stringify(settings)), () =>
    process.stdout.write("Construction de l’application…\n"),
  );

/**
 * What a program needs only now and then becomes a file of its own, so that it starts quickly.
 * @param {string} target @param {Record<string, string>} entries
 */
async function buildProgram(target, entries) {
  const { rolldown } = await import("rolldown");
  const bundle = await rolldown({
    cwd: root,
    input: entries,
    platform: "node",
    external,
    ...quiet,
    plugins: [workerBundles],
    transform: {
      define: Object.fromEntries(
        Object.entries(settings).map(([name, value]) => [
          `process.env.${name}`,
          JSON.stringify(value),
        ]),
      ),
    },
    // Packages find their data files by their own address.
    experimental: { resolveNewUrlToAsset: true },
  });
  await bundle.write({
    dir: target,
    format: "esm",
    entryFileNames: "[name]",
    chunkFileNames: "parts/[name]-[hash].mjs",
    assetFileNames: "parts/[name]-[hash][extname]",
    sourcemap: true,
  });
  const sources = await bundle.watchFiles;
  await bundle.close();
  return sources;
}

/** @param {string} target */
async function buildPageScript(target) {
  const { rolldown } = await import("rolldown");
  const bundle = await rolldown({
    input: join(root, pageScript.entry),
    platform: "browser",
    ...quiet,
  });
  await bundle.write({ file: join(target, pageScript.file), format: "iife" });
  const sources = await bundle.watchFiles;
  await bundle.close();
  return sources;
}

/** @param {string} target */
async function buildPages(target) {
  const { build } = await import("vite");
  // Its own files may also be found by their folder.
  const sources = ["renderer"];
  await build({
    configFile: join(root, "renderer/vite.config.ts"),
    logLevel: "warn",
    plugins: [
      {
        name: "sources",
        buildEnd() {
          sources.push(...this.getModuleIds());
        },
      },
    ],
    build: {
      outDir: target,
      // All files come from the user's own disk.
      chunkSizeWarningLimit: Number.POSITIVE_INFINITY,
      rolldownOptions: quiet,
    },
    worker: { rolldownOptions: quiet },
  });
  for (const part of pdfParts) {
    const source = join(root, "node_modules/pdfjs-dist", part);
    cpSync(source, join(target, "pdf", part), { recursive: true });
  }
  return sources;
}

/** @param {string} source relative to the project @param {string} target */
function copy(source, target) {
  cpSync(join(root, source), target, { recursive: true });
  return [source];
}

/** @param {string} target */
function sealAgentConfig(target) {
  const phrase = settings.TOLVO_BUILD_PACK_PHRASE;
  if (!phrase) return [];
  const pack = makeConfigPack(join(root, agentConfig), phrase);
  writeFileSync(join(target, "tolvo-ferrolin-pack.v1.json"), pack);
  return [agentConfig];
}

if (isStarted(import.meta.url)) {
  await ensurePackages();
  await ensureBuild();
}
