import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { root } from "./project.mjs";

const pages = join(root, "renderer");
const icons = join(pages, "kit/icons");

/**
 * Pages start with the drawings that their code names; the rest of the set, which only files of the
 * user name, is fetched with the first of these.
 * @type {import("vite").Plugin}
 */
export const ownIcons = {
  name: "own-icons",
  enforce: "pre",
  load(id) {
    if (!id.endsWith("kit/icons/own-drawings.ts")) return undefined;
    const read = (/** @type {string} */ file) => readFileSync(file, "utf8");
    /** @type {Record<string, string>} */
    const drawings = JSON.parse(read(join(icons, "outline-icons.json")));
    const formerNames = JSON.parse(read(join(icons, "former-icon-names.json")));
    const code = readdirSync(pages, { recursive: true, encoding: "utf8" })
      .filter((path) => /(?<!\.test)\.tsx?$/.test(path) && !path.startsWith("gallery"))
      .map((path) => read(join(pages, path)));
    const named = code.flatMap((text) =>
      Array.from(
        text.matchAll(/"([a-z][a-z0-9-]*)"/g),
        ([, name = ""]) => formerNames[name] ?? name,
      ),
    );
    const own = new Set(named.filter((name) => Object.hasOwn(drawings, name)));
    const kept = Object.fromEntries(Array.from(own, (name) => [name, drawings[name]]));
    return `export const ownDrawings = ${JSON.stringify(kept)};
export const iconNames = ${JSON.stringify(Object.keys(drawings))};`;
  },
};
