import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { shapePath, shapes } from "./shapes.mjs";

/**
 * The whole line set: the path of each icon, and the names that icons had before. Files of the
 * user may carry these.
 * @param {string} folder of the package
 * @param {(path: string) => any} svgpath
 */
export function outlineSet(folder, svgpath) {
  /** @param {string} name */
  const pathOf = (name) => {
    const parts = shapes(readFileSync(join(folder, "icons", `${name}.svg`), "utf8"));
    // Absolute first, since each begins where the one before it ends; relative is shorter.
    const whole = parts.map((shape) => svgpath(shapePath(shape) ?? "").abs()).join("");
    return svgpath(whole).rel().round(3).toString();
  };
  const today = JSON.parse(readFileSync(join(folder, "icon-nodes.json"), "utf8"));
  const icons = Object.fromEntries(
    Object.keys(today)
      .sort()
      .map((name) => [name, pathOf(name)]),
  );
  const nameOf = new Map(
    Object.entries(icons)
      .reverse()
      .map(([name, path]) => [path, name]),
  );
  const former = readdirSync(join(folder, "icons"))
    .map((file) => file.replace(/\.svg$/, ""))
    .filter((name) => !Object.hasOwn(icons, name))
    .sort()
    .map((name) => [name, nameOf.get(pathOf(name))]);
  return { icons, formerNames: Object.fromEntries(former) };
}
