/*
 * A Vite plugin that hands test pages one prebuilt bundle instead of their many source modules. A
 * worker thread makes it once, and the middleware and the module hooks wait for the same promise.
 * The browser fetches stylesheets, assets and most chunks from the middleware, while entries and
 * chunks that import the test runner go through `load`, with their source maps.
 */
import { once } from "node:events";
import { basename, dirname, extname, join, resolve } from "node:path";
import { Worker } from "node:worker_threads";
import type { Plugin } from "vite";
import type { TestProject } from "vitest/node";
import { root } from "../../scripts/lib/project.mjs";
import type { BundledFile } from "./page-bundle.mjs";

const place = "page-modules";
const sheet = "style.css";

const types: Record<string, string> = {
  ".css": "text/css",
  ".js": "text/javascript",
  ".mjs": "text/javascript",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
};

type Bundle = Map<string, BundledFile>;

/** On a thread of its own: all other tests would wait for it half a minute, with nobody to give them modules. */
async function bundle(input: string[]): Promise<Bundle> {
  const thread = new Worker(join(root, "tests/support/page-bundle.mjs"), { workerData: input });
  thread.once("error", (error) => {
    // The pages would wait in vain for their modules.
    console.error(error);
    process.exit(1);
  });
  const [files] = (await once(thread, "message")) as [BundledFile[]];
  // Keyed by the bare name: "page-modules/a-1.js" is found as "a-1.js".
  return new Map(files.map((file) => [basename(file.fileName), file]));
}

/** Gives pages a few large files: a thousand small ones took them longer than the tests. */
export function bundledPages(): Plugin {
  let project: TestProject;
  let files: Promise<Bundle> | undefined;
  const entries = () => [
    ...project.config.setupFiles,
    ...project.vitest.state.getPaths().filter((path) => path.includes(".browser.test.")),
  ];
  // The promise itself is kept, so requests during the build join it. The entries are read at the
  // first call only.
  const bundled = () => (files ??= bundle(entries()));

  return {
    name: "bundled-pages",
    enforce: "pre",
    config: () => ({
      optimizeDeps: { noDiscovery: true },
      server: { preTransformRequests: false },
    }),
    configureVitest(context) {
      // `entries` reads this, so nothing may ask for the bundle before this hook has run.
      project = context.project;
    },
    configureServer({ middlewares }) {
      middlewares.use(`/${place}`, (request, response, next) => {
        // The mount path is already cut off: "/a-1.js?v=2" becomes "a-1.js". The host only makes
        // the relative address parse.
        const name = new URL(request.url ?? "", "http://page").pathname.slice(1);
        const send = (all: Bundle) => {
          const file = all.get(name);
          if (!file) return next();
          response.setHeader("Content-Type", types[extname(name)] ?? "application/octet-stream");
          response.end(file.code ?? file.source);
        };
        bundled().then(send).catch(next);
      });
    },
    transformIndexHtml: () => [
      { tag: "link", attrs: { rel: "stylesheet", href: `/${place}/${sheet}` } },
    ],
    async resolveId(source, importer) {
      // Leaves imports alone until a build has begun, and doesn't start one itself.
      if (!importer || !source.startsWith("./") || !files) return;
      const file = (await files).get(basename(source));
      if (file?.code === undefined) return;
      // Ids with "\0" come back to `load` below; those with "/" are addresses that the middleware
      // answers.
      return `${file.isForRunner ? "\0" : "/"}${place}/${basename(source)}`;
    },
    async load(id) {
      const file = id.replace(/\?.*/, "");
      const isEntry = entries().includes(file);
      if (!isEntry && !id.startsWith(`\0${place}/`)) return;
      const all = await bundled();
      const chunk = isEntry
        ? [...all.values()].find(({ facadeModuleId }) => facadeModuleId === file)
        : all.get(basename(id));
      if (chunk?.code === undefined) return;
      const { code, map } = chunk;
      // Map sources are relative to the chunk's place in the output folder: "../../renderer/a.ts"
      // seen from "dist/page-modules" is "renderer/a.ts" in the project.
      const from = resolve("dist", dirname(chunk.fileName));
      return {
        code,
        map: map && { ...map, sources: map.sources.map((source) => resolve(from, source ?? "")) },
      };
    },
  };
}
