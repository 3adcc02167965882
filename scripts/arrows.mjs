/*
 * Holds the folders of each house to one direction of imports: a folder may use only folders in
 * later rows of the table. The exported check hands every house to wrongArrows, which reads the
 * house's sources from disk, resolves each relative import to a path and compares the rows of both
 * ends. Folders without a row and forbidden imports come back as lines of text, which are printed
 * to stderr; the result is true when there are none.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve, sep } from "node:path";
import { root } from "./lib/project.mjs";

/**
 * Houses with their rooms from the roof down: a room uses only rows below its own. A new folder gets
 * its place here first.
 * @type {Record<string, string[][]>}
 */
const houses = {
  renderer: [
    ["gallery"],
    ["app"],
    ["session"],
    ["timeline", "activity"],
    ["layout", "document", "declarations"],
    ["composer"],
    ["ledger", "workflow", "analytics", "settings", "chrome"],
    ["forms", "history", "message"],
    ["viewers"],
    ["tables"],
    ["data"],
    ["state"],
    ["sync", "theme"],
    ["foundation"],
    ["kit"],
    ["i18n"],
  ],
  "renderer/analytics": [["mdx"], ["files", "official-forms", "charts"], ["sources"], ["factory"]],
  "platform/accounting": [
    ["bank", "connection", "detail", "reading", "setup", "undo", "exports", "reports", "treasury"],
    ["entities"],
    ["workflow"],
    ["document-action"],
    ["invoicing"],
    ["changes"],
    ["evaluation"],
    ["made-records"],
    ["vehicles"],
    ["manual-entries"],
    ["declarations"],
    ["entries"],
    ["deposits", "takings"],
    ["reconciliation", "qualification"],
    ["pieces"],
    ["views"],
    ["annotation", "periods", "printing"],
    ["core", "proposals"],
    ["records"],
  ],
};

/**
 * Matches static, side-effect and dynamic imports by text, and only sources that begin with a dot,
 * so packages are passed over. matchAll needs the g flag and throws without it.
 */
const imports = /(?:from|import)\s*\(?\s*["'](\.[^"']+)["']/g;

/** @param {string} house @param {string[][]} rows */
function wrongArrows(house, rows) {
  /** @param {string} path */
  const roomOf = (path) => path.split(sep)[0] ?? "";
  /** @param {string} room */
  const rowOf = (room) => rows.findIndex((row) => row.includes(room));
  const files = readdirSync(join(root, house), { recursive: true, encoding: "utf8" }).filter(
    (path) => /\.tsx?$/.test(path) && !/\.test\.|testing/.test(path),
  );
  // A file directly in the house has no separator in its path and so counts as no room. Its name
  // has no row either, which leaves it free to use any room.
  const rooms = new Set(files.filter((path) => path.includes(sep)).map(roomOf));
  const homeless = [...rooms].filter((room) => rowOf(room) < 0);
  const climbing = files.flatMap((path) =>
    [...readFileSync(join(root, house, path), "utf8").matchAll(imports)].flatMap(([, source]) => {
      const target = resolve(dirname(join(root, house, path)), source ?? "");
      const place = relative(join(root, house), target);
      const [from, to] = [roomOf(path), roomOf(place)];
      // Row 0 is the roof. In renderer, tables (9) may use data (10), but data using tables
      // climbs, and so does ledger using settings, which shares its row. A path that leaves the
      // house starts with "..", has no row and passes here.
      const climbs = from !== to && rowOf(to) >= 0 && rowOf(from) >= 0 && rowOf(to) <= rowOf(from);
      const reachesMain = relative(root, target).startsWith(`main${sep}`);
      return climbs || reachesMain ? [`${house}/${path} uses ${relative(root, target)}`] : [];
    }),
  );
  return [...homeless.map((room) => `scripts/arrows.mjs lists no ${house}/${room}`), ...climbing];
}

/** Whether all arrows point one way; says which don't. */
export function arrowsPointDown() {
  const wrong = Object.entries(houses).flatMap(([house, rows]) => wrongArrows(house, rows));
  for (const line of wrong) process.stderr.write(`${line}\n`);
  return wrong.length === 0;
}
