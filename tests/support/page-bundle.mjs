import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join, relative } from "node:path";
import { deserialize, serialize } from "node:v8";
import { parentPort, workerData } from "node:worker_threads";
import { build } from "vite";
import solid from "vite-plugin-solid";
import { fingerprint, root } from "../../scripts/lib/project.mjs";

/**
 * One file of the bundle, as far as the tests' server needs it.
 * @typedef {{ fileName: string, facadeModuleId?: string | null, isForRunner?: boolean, code?: string,
 *   map?: import("vite").Rolldown.SourceMap | null, source?: string | Uint8Array }} BundledFile
 */

const place = "page-modules";
const script = `${place}/[name]-[hash].js`;
const scripts = { entryFileNames: script, chunkFileNames: script };
const sheet = "style.css";

const isTestCode = /\.browser\.test\.|\/testing[/.]|\/tests\/support\//;

/** What speaks with the test runner has to find its modules. @param {{ imports: string[] }} file */
const isForRunner = ({ imports }) => imports.some((name) => name.startsWith("vitest"));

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
  return (
    output
      // Maps are larger than what they explain, and only the test runner reads any.
      .filter(({ fileName }) => !fileName.endsWith(".map"))
      .map((file) =>
        file.type === "asset"
          ? { fileName: file.fileName, source: file.source }
          : {
              fileName: file.fileName,
              facadeModuleId: file.facadeModuleId,
              isForRunner: isForRunner(file),
              code: file.code,
              // Threads pass on records alone.
              map: isForRunner(file) && file.map ? JSON.parse(file.map.toString()) : undefined,
            },
      )
  );
}

const sources = ["renderer", "platform", "bridge", "tests/support", "package-lock.json"];
const last = join(root, "node_modules/.tolvo-page-bundle");
const stamp = `${last}-stamp`;

/** Half a minute of work that the next run needn't do again while the sources stay. @param {string[]} input */
async function bundleOnce(input) {
  const files = input.map((file) => relative(root, file)).sort();
  const state = fingerprint([...sources, ...files], process.version);
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === state) {
    return deserialize(readFileSync(last));
  }
  const bundled = await bundle(input);
  // Who is interrupted here leaves nothing that counts.
  rmSync(stamp, { force: true });
  writeFileSync(last, serialize(bundled));
  writeFileSync(stamp, state);
  return bundled;
}

parentPort?.postMessage(await bundleOnce(workerData));
