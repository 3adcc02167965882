import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { out, root } from "./lib/project.mjs";

/** Native packages stay outside the bundles. */
const external = ["libsql", "@parcel/watcher"];

/** Programs that run on the system's runtime, by their place in the output. */
const programs = {
  "main/index.js": "main/index.ts",
  "main/sidecar.js": "main/sidecar/index.ts",
  "resources/ferrolin-server/index.mjs": "platform/agent-server/index.ts",
  "resources/vor-evovuz/index.mjs": "platform/accounting/index.ts",
};

/** Scripts that a page runs before its own code. */
const pageScripts = { "bridge/bridge.js": "bridge/bridge.ts" };

export async function build() {
  const { rolldown } = await import("rolldown");
  const vite = await import("vite");
  rmSync(out, { recursive: true, force: true });

  /** @param {string} file @param {string} entry @param {"node" | "browser"} platform */
  const bundle = async (file, entry, platform) => {
    const input = join(root, entry);
    if (!existsSync(input)) return;
    const result = await rolldown({ input, platform, external });
    await result.write({
      file: join(out, file),
      format: platform === "node" ? "esm" : "iife",
      codeSplitting: false,
      sourcemap: platform === "node",
    });
    await result.close();
  };

  await Promise.all([
    ...Object.entries(programs).map(([file, entry]) => bundle(file, entry, "node")),
    ...Object.entries(pageScripts).map(([file, entry]) => bundle(file, entry, "browser")),
    vite.build({ configFile: join(root, "renderer/vite.config.ts"), logLevel: "warn" }),
  ]);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) await build();
