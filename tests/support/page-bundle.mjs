import { parentPort, workerData } from "node:worker_threads";
import { build } from "vite";
import solid from "vite-plugin-solid";

/**
 * One file of the bundle, as far as the tests' server needs it.
 * @typedef {{ fileName: string, facadeModuleId?: string | null, imports?: string[], code?: string,
 *   map?: import("vite").Rolldown.SourceMap | null, source?: string | Uint8Array }} BundledFile
 */

const place = "page-modules";
const script = `${place}/[name]-[hash].js`;
const scripts = { entryFileNames: script, chunkFileNames: script };
const sheet = "style.css";

const isTestCode = /\.browser\.test\.|\/testing[/.]|\/tests\/support\//;

/** @param {string[]} input */
async function bundle(input) {
  const { output } = /** @type {import("vite").Rolldown.RolldownOutput} */ (
    await build({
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
    })
  );
  return output.map((file) =>
    file.type === "asset"
      ? { fileName: file.fileName, source: file.source }
      : {
          fileName: file.fileName,
          facadeModuleId: file.facadeModuleId,
          imports: file.imports,
          code: file.code,
          // Threads pass on records alone.
          map: file.map && JSON.parse(file.map.toString()),
        },
  );
}

parentPort?.postMessage(await bundle(workerData));
