import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { join } from "node:path";
import { icons, iconsV2 } from "./icons/line-icons.mjs";
import { outlineSet } from "./icons/outline-set.mjs";
import { letters, providers } from "./icons/provider-logos.mjs";
import { shapePath, shapes } from "./icons/shapes.mjs";
import { withPackages } from "./lib/packages.mjs";
import { root } from "./lib/project.mjs";

// Draws all icons anew from free sets: the tables of the interface icons, the line set by name, and
// the sprites of file and provider icons, which ship with the licences of what they are made from.

const tables = join(root, "renderer/kit/icons");
const shipped = join(root, "renderer/public/icons");

/** The grid of the line set. */
const GRID = 24;
/** The stroke of interface icons in a box of 20; outlines drawn as fills match it. */
const WEIGHT = 1.5;

/** @typedef {import("./icons/line-icons.mjs").Part} Part */
/** @typedef {import("./icons/line-icons.mjs").Drawing} Drawing */

/** @param {string} name */
const kebab = (name) => name.replace(/(?<=[a-z0-9])[A-Z]/g, "-$&").toLowerCase();

/** @param {string} file */
const readJson = (file) => JSON.parse(readFileSync(file, "utf8"));

/** The inside and the attributes of an SVG file, its ids made unique by the symbol's own. */
function readSymbol(/** @type {string} */ file, /** @type {string} */ id) {
  const [, attributes = "", body = ""] =
    /<svg([^>]*)>(.*)<\/svg>/s.exec(readFileSync(file, "utf8")) ?? [];
  const kept = attributes.match(/(viewBox|fill|fill-rule|clip-rule|stroke-[\w]+)="[^"]*"/g) ?? [];
  const own = body
    .replace(/<title>.*?<\/title>/s, "")
    .replace(/\bid="/g, `id="${id}-`)
    .replace(/url\(#/g, `url(#${id}-`)
    .replace(/href="#/g, `href="#${id}-`);
  return `<symbol id="${id}" ${kept.join(" ")}>${own}</symbol>`;
}

/** @param {string} name @param {string[]} symbols */
function writeSprite(name, symbols) {
  const namespaces =
    'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"';
  writeFileSync(
    join(shipped, `${name}.svg`),
    `<svg ${namespaces} aria-hidden="true">\n${symbols.join("\n")}\n</svg>\n`,
  );
}

const sets = [
  "lucide-static@1.94.0",
  "material-icon-theme@5.40.0",
  "simple-icons@16.37.0",
  "@lobehub/icons-static-svg@1.107.0",
];
const tools = ["canvaskit-wasm@0.42.0", "svgpath@2.7.0"];

await withPackages([...sets, ...tools], async (modules) => {
  const load = createRequire(join(modules, "index.js"));
  const svgpath = load("svgpath");
  const canvas = await load("canvaskit-wasm")({
    locateFile: (/** @type {string} */ file) => join(modules, "canvaskit-wasm/bin", file),
  });
  const read = (/** @type {string} */ file) => readFileSync(join(modules, file), "utf8");

  /** @param {Part} part */
  function pathOf({ from }) {
    if (from.startsWith("M")) return from;
    const line = `lucide-static/icons/${from}.svg`;
    if (existsSync(join(modules, line))) {
      // Absolute, since each begins where the one before it ends.
      return shapes(read(line))
        .map((shape) => svgpath(shapePath(shape)).abs())
        .join("");
    }
    const [[, { d = "" }] = ["", {}]] = shapes(read(`simple-icons/icons/${from}.svg`));
    // Brands fill their grid to its edge; here they stand beside lines that leave room.
    return svgpath(d)
      .scale(0.85)
      .translate(0.075 * GRID, 0.075 * GRID)
      .toString();
  }

  /** The shape that a stroke covers. @param {string} path @param {number} weight */
  function outlined(path, weight) {
    const stroke = canvas.Path.MakeFromSVGString(path).makeStroked({
      width: weight,
      cap: canvas.StrokeCap.Square,
      join: canvas.StrokeJoin.Round,
    });
    return stroke.toSVGString();
  }

  /** @param {Part} part @param {number} box */
  function drawPart(part, box) {
    const { paint = "stroke", weight, round, opacity, scale = 1, wide } = part;
    if (wide) {
      const ratio = (box / GRID).toFixed(4);
      return `<g transform="scale(${ratio}) translate(0.5 0.5)" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"><path d="${pathOf(part)}"/></g>`;
    }
    const margin = (GRID * (1 - scale)) / 2;
    const fitted = svgpath(pathOf(part))
      .scale(scale)
      .translate(margin, margin)
      .scale(box / GRID);
    const path =
      paint === "outline" ? svgpath(outlined(fitted.toString(), (WEIGHT * box) / 20)) : fitted;
    const attributes = {
      ...(paint !== "stroke" && { fill: "currentColor" }),
      ...(paint === "fill" && { "fill-rule": "evenodd" }),
      ...(opacity && { "fill-opacity": opacity }),
      ...((paint === "stroke" || weight) && { stroke: "currentColor" }),
      ...(weight && { "stroke-width": weight }),
      ...(paint === "stroke" && { "stroke-linecap": round ? "round" : "square" }),
      ...(paint === "stroke" && { "stroke-linejoin": "round" }),
    };
    const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${value}"`);
    return `<path d="${path.round(2).toString()}"${written.join("")}/>`;
  }

  /** @param {Drawing} drawing @param {number} box */
  const draw = (drawing, box) =>
    [drawing]
      .flat()
      .map((part) => drawPart(part, box))
      .join("");

  const smallBoxes = new Set(["magnifying-glass", "arrow-undo-down"]);
  const main = Object.entries(icons).map(([name, drawing]) => [
    name,
    draw(drawing, smallBoxes.has(name) ? 16 : 20),
  ]);
  const second = Object.entries(iconsV2).map(([name, { box, drawing }]) => [
    name,
    { viewBox: `0 0 ${box} ${box}`, body: draw(drawing, box) },
  ]);
  const write = (/** @type {string} */ name, /** @type {unknown} */ content) =>
    writeFileSync(join(tables, name), `${JSON.stringify(content, null, 2)}\n`);
  write("icons.json", Object.fromEntries(main));
  write("icons-v2.json", Object.fromEntries(second));
  const outlines = outlineSet(join(modules, "lucide-static"), svgpath);
  write("outline-icons.json", outlines.icons);
  write("former-icon-names.json", outlines.formerNames);
  write("provider-names.json", Object.keys(providers));

  rmSync(shipped, { recursive: true, force: true });
  mkdirSync(shipped, { recursive: true });

  const { fileNames, fileExtensions, folderNames } = readJson(join(tables, "file-icon-names.json"));
  const folders = ["Folder", ...Object.keys(folderNames)];
  const files = ["Document", ...Object.keys(fileNames), ...Object.keys(fileExtensions)];
  const names = new Set([...files, ...folders, ...folders.map((folder) => `${folder}Open`)]);
  writeSprite(
    "file-icons",
    Array.from(names, (name) =>
      readSymbol(join(modules, `material-icon-theme/icons/${kebab(name)}.svg`), name),
    ),
  );

  writeSprite(
    "provider-icons",
    Object.entries(providers).map(([id, logo]) => {
      if (typeof logo === "string") {
        return readSymbol(join(modules, `@lobehub/icons-static-svg/icons/${logo}.svg`), id);
      }
      const symbol = `<symbol id="${id}" viewBox="0 0 ${GRID} ${GRID}"`;
      if ("brand" in logo) {
        return `${symbol} fill="currentColor"><path d="${pathOf({ from: logo.brand })}"/></symbol>`;
      }
      if ("path" in logo) {
        return `${symbol} fill="currentColor"><path d="${logo.path}"/></symbol>`;
      }
      const sign = `M7 2h10a5 5 0 0 1 5 5v10a5 5 0 0 1-5 5H7a5 5 0 0 1-5-5V7a5 5 0 0 1 5-5z${letters[logo.letter]}`;
      return `${symbol} fill="none" stroke="currentColor" stroke-linejoin="round"><path d="${sign}"/></symbol>`;
    }),
  );

  const licences = {
    lucide: join(modules, "lucide-static/LICENSE"),
    "material-icon-theme": join(modules, "material-icon-theme/LICENSE"),
    "simple-icons": join(modules, "simple-icons/LICENSE.md"),
    // The package names its licence without holding it.
    "lobe-icons": join(root, "scripts/icons/lobe-icons.LICENSE.txt"),
  };
  for (const [name, file] of Object.entries(licences)) {
    copyFileSync(file, join(shipped, `${name}.LICENSE.txt`));
  }
});
