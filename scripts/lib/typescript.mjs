import { rmSync } from "node:fs";
import { basename, isAbsolute, join } from "node:path";
import { pathToFileURL } from "node:url";
import { root } from "./project.mjs";

/** Modules find what lies beside them, as if each ran where it is written. */
const ownPlace = {
  name: "own-place",
  /** @type {(code: string, id: string) => string | null} */
  transform: (code, id) =>
    code.includes("import.meta.url")
      ? code.replaceAll("import.meta.url", JSON.stringify(pathToFileURL(id).href))
      : null,
};

/**
 * Loads a module of the project that is written in TypeScript.
 * @param {string} path relative to the project
 */
export async function importTypeScript(path) {
  const { rolldown } = await import("rolldown");
  const bundle = await rolldown({
    cwd: root,
    input: join(root, path),
    platform: "node",
    external: (id) => !id.startsWith(".") && !isAbsolute(id),
    plugins: [ownPlace],
  });
  const file = join(root, "node_modules/.scripts", `${basename(path)}-${process.pid}.mjs`);
  try {
    await bundle.write({ file, codeSplitting: false });
    return await import(pathToFileURL(file).href);
  } finally {
    await bundle.close();
    rmSync(file, { force: true });
  }
}
