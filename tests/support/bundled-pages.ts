import { basename, dirname, extname, resolve } from "node:path";
import { build, type Plugin, type Rolldown } from "vite";
import solid from "vite-plugin-solid";
import type { TestProject } from "vitest/node";

const place = "page-modules";
const script = `${place}/[name]-[hash].js`;
const scripts = { entryFileNames: script, chunkFileNames: script };
const sheet = "style.css";

const types: Record<string, string> = {
  ".css": "text/css",
  ".js": "text/javascript",
  ".mjs": "text/javascript",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
};

const isTestCode = /\.browser\.test\.|\/testing[/.]|\/tests\/support\//;

type Bundle = Map<string, Rolldown.OutputChunk | Rolldown.OutputAsset>;

async function bundle(input: string[]): Promise<Bundle> {
  const { output } = (await build({
    configFile: false,
    mode: "development",
    logLevel: "error",
    plugins: [solid({ dev: true })],
    resolve: { conditions: ["browser", "development"] },
    worker: { format: "es", rolldownOptions: { output: scripts } },
    define: { "process.env.NODE_ENV": '"development"' },
    build: {
      write: false,
      target: "esnext",
      minify: false,
      sourcemap: true,
      cssCodeSplit: false,
      assetsInlineLimit: 0,
      modulePreload: false,
      rolldownOptions: {
        input,
        external: /^@?vitest/,
        output: {
          ...scripts,
          assetFileNames: ({ names }) =>
            `${place}/${names.includes(sheet) ? sheet : "[name]-[hash][extname]"}`,
          strictExecutionOrder: true,
          codeSplitting: {
            groups: [
              { name: "testing", test: /\/testing[/.]/, priority: 1 },
              // Grammars and what colours code come when a page asks for them.
              {
                name: "pages",
                test: (id) => !isTestCode.test(id) && !/shiki|@pierre/.test(id),
                priority: 2,
              },
            ],
          },
        },
      },
    },
  })) as Rolldown.RolldownOutput;
  return new Map(output.map((file) => [basename(file.fileName), file]));
}

/** Gives pages a few large files: a thousand small ones took them longer than the tests. */
export function bundledPages(): Plugin {
  let project: TestProject;
  let files: Promise<Bundle> | undefined;
  const entries = () => [
    ...project.config.setupFiles,
    ...project.vitest.state.getPaths().filter((path) => path.includes(".browser.test.")),
  ];
  const bundled = () => (files ??= bundle(entries()));

  return {
    name: "bundled-pages",
    enforce: "pre",
    config: () => ({
      optimizeDeps: { noDiscovery: true },
      server: { preTransformRequests: false },
    }),
    configureVitest(context) {
      project = context.project;
    },
    configureServer({ middlewares }) {
      middlewares.use(`/${place}`, (request, response, next) => {
        const name = new URL(request.url ?? "", "http://page").pathname.slice(1);
        const send = (all: Bundle) => {
          const file = all.get(name);
          if (!file) return next();
          response.setHeader("Content-Type", types[extname(name)] ?? "application/octet-stream");
          response.end(file.type === "chunk" ? file.code : file.source);
        };
        bundled().then(send).catch(next);
      });
    },
    transformIndexHtml: () => [
      { tag: "link", attrs: { rel: "stylesheet", href: `/${place}/${sheet}` } },
    ],
    async resolveId(source, importer) {
      if (!importer || !source.startsWith("./") || !files) return;
      const file = (await files).get(basename(source));
      if (file?.type !== "chunk") return;
      // What speaks with the test runner has to find its modules.
      const speaks = file.imports.some((name) => name.startsWith("vitest"));
      return `${speaks ? "\0" : "/"}${place}/${basename(source)}`;
    },
    async load(id) {
      const file = id.replace(/\?.*/, "");
      const isEntry = entries().includes(file);
      if (!isEntry && !id.startsWith(`\0${place}/`)) return;
      const all = await bundled();
      const chunk = isEntry
        ? [...all.values()].find((f) => f.type === "chunk" && f.facadeModuleId === file)
        : all.get(basename(id));
      if (chunk?.type !== "chunk") return;
      const { code, map } = chunk;
      const from = resolve("dist", dirname(chunk.fileName));
      return {
        code,
        map: map && { ...map, sources: map.sources.map((source) => resolve(from, source ?? "")) },
      };
    },
  };
}
