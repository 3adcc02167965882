import { rmSync } from "node:fs";
import { basename, isAbsolute, join } from "node:path";
import { pathToFileURL } from "node:url";
import { root } from "./project.mjs";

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
  });
  // As deep as the scripts, which find the project by their own place.
  const file = join(root, "node_modules/.scripts", `${basename(path)}-${process.pid}.mjs`);
  try {
    await bundle.write({ file, codeSplitting: false });
    return await import(pathToFileURL(file).href);
  } finally {
    await bundle.close();
    rmSync(file, { force: true });
  }
}
