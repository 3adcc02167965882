import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { makeConfigPack } from "./config-pack.mjs";
import { ensurePackages } from "./lib/packages.mjs";
import { fingerprint, isStarted, out, root } from "./lib/project.mjs";
import { workerBundles } from "./lib/worker-bundles.mjs";

/** Native packages stay outside the bundles, and what its licence wants to be replaceable. */
const external = ["libsql", "sharp", "heic-decode", "@parcel/watcher"];

/** Programs that run on the system's runtime, by their folder in the output and their name there. */
const programs = {
  main: { "index.js": "main/index.ts", "sidecar.js": "main/sidecar/index.ts" },
  "resources/ferrolin-server": { "index.mjs": "platform/agent-server/index.ts" },
  "resources/vor-evovuz": { "index.mjs": "platform/accounting/index.ts" },
};

/** The script that each page runs before its own code. */
const pageScript = { file: "bridge/bridge.js", entry: "bridge/bridge.ts" };

/** Settings of the build that the main process reads as if they stood in its environment. */
const settings = Object.fromEntries(
  [
    "TOLVO_BUILD_CHANNEL",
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

/** Everything that the output is made from, relative to the project. */
const sources = [
  ...["main", "bridge", "renderer", "platform", schema, agentConfig],
  ...["scripts/build.mjs", "scripts/config-pack.mjs"],
  ...["scripts/lib/own-icons.mjs", "scripts/lib/worker-bundles.mjs"],
  ...["package.json", "package-lock.json"],
];

/** The output tells what it was made from. */
const stamp = ".built";

/** Builds the programs and pages when a source or a setting changed. */
export async function ensureBuild() {
  const built = join(out, stamp);
  if (!existsSync(built) || readFileSync(built, "utf8") !== currentState()) await build();
}

const currentState = () => fingerprint(sources, JSON.stringify(settings));

async function build() {
  const state = currentState();
  const { rolldown } = await import("rolldown");
  const vite = await import("vite");
  // Made aside and then put in place: whoever uses the old output never finds half of a new one.
  const fresh = join(root, `node_modules/.tolvo-build-${process.pid}`);

  const define = Object.fromEntries(
    Object.entries(settings).map(([name, value]) => [`process.env.${name}`, JSON.stringify(value)]),
  );

  /**
   * What a program needs only now and then becomes a file of its own, so that it starts quickly.
   * @param {string} folder @param {Record<string, string>} entries
   */
  const buildProgram = async (folder, entries) => {
    const input = Object.fromEntries(
      Object.entries(entries).filter(([, entry]) => existsSync(join(root, entry))),
    );
    if (Object.keys(input).length === 0) return;
    const bundle = await rolldown({
      cwd: root,
      input,
      platform: "node",
      external,
      plugins: [workerBundles],
      transform: { define },
      // Packages find their data files by their own address.
      experimental: { resolveNewUrlToAsset: true },
    });
    await bundle.write({
      dir: join(fresh, folder),
      format: "esm",
      entryFileNames: "[name]",
      chunkFileNames: "parts/[name]-[hash].mjs",
      assetFileNames: "parts/[name]-[hash][extname]",
      sourcemap: true,
    });
    await bundle.close();
  };

  const buildPageScript = async () => {
    const bundle = await rolldown({ input: join(root, pageScript.entry), platform: "browser" });
    await bundle.write({ file: join(fresh, pageScript.file), format: "iife" });
    await bundle.close();
  };

  try {
    await Promise.all([
      ...Object.entries(programs).map(([folder, entries]) => buildProgram(folder, entries)),
      buildPageScript(),
      vite.build({
        configFile: join(root, "renderer/vite.config.ts"),
        logLevel: "warn",
        build: {
          outDir: join(fresh, "renderer"),
          rolldownOptions: { checks: { pluginTimings: false } },
        },
      }),
    ]);
    cpSync(join(root, schema), join(fresh, schema), { recursive: true });
    for (const part of pdfParts) {
      const source = join(root, "node_modules/pdfjs-dist", part);
      cpSync(source, join(fresh, "renderer/pdf", part), { recursive: true });
    }
    addAgentConfig(fresh);
    writeFileSync(join(fresh, stamp), state);
    rmSync(out, { recursive: true, force: true });
    renameSync(fresh, out);
  } finally {
    rmSync(fresh, { recursive: true, force: true });
  }
}

/**
 * The agent's configuration: sealed in a build that has a phrase for it, else as it is.
 * @param {string} target
 */
function addAgentConfig(target) {
  const phrase = settings.TOLVO_BUILD_PACK_PHRASE;
  if (!phrase) {
    cpSync(join(root, agentConfig), join(target, agentConfig), { recursive: true });
    return;
  }
  const pack = join(target, "resources/ferrolin-pack/tolvo-ferrolin-pack.v1.json");
  mkdirSync(dirname(pack), { recursive: true });
  writeFileSync(pack, makeConfigPack(join(root, agentConfig), phrase));
}

if (isStarted(import.meta.url)) {
  ensurePackages();
  await build();
}
