import { Parser } from "htmlparser2";
import { fromBufferPromise } from "yauzl";
import { asUnreadable, unreadable } from "../../unreadable.mjs";
import { cellText, formatCode } from "./cell-text.mjs";

/** What a workbook may hold unpacked, in bytes: a small one can swell to gigabytes. */
const mostUnpacked = 100 * 2 ** 20;
/** One long text in many cells, or cells far out, swell as well. */
const longestText = 50_000_000;

/**
 * @typedef {Record<string, string>} Attributes
 * @typedef {{
 *   open?: (name: string, attributes: Attributes) => void,
 *   text?: (text: string) => void,
 *   close?: (name: string) => void,
 * }} Listeners
 * @typedef {(path: string, listeners: Listeners) => Promise<void>} ReadPart
 * @typedef {{ texts: string[], formats: string[], isOfOldMac: boolean }} Book
 */

/**
 * A workbook as text: its sheets one after the other, cells parted by tabs. Nothing for other archives.
 * @param {Uint8Array<ArrayBuffer>} data
 */
export async function readWorkbook(data) {
  const file = Buffer.from(data.buffer, data.byteOffset, data.byteLength);
  const archive = await fromBufferPromise(file, { lazyEntries: true }).catch((error) => {
    throw asUnreadable(error);
  });
  /** @type {Map<string, import("yauzl").Entry>} */
  const parts = new Map();
  for await (const entry of archive.eachEntry()) parts.set(entry.fileName, entry);
  if (!parts.has("xl/workbook.xml")) return undefined;
  let room = mostUnpacked;
  try {
    return await readSheets(async (path, listeners) => {
      const part = parts.get(path);
      if (!part) return;
      room -= part.uncompressedSize;
      if (room < 0) throw new Error(unreadable.tooLarge);
      await readPart(await archive.openReadStreamPromise(part), listeners);
    });
  } catch (error) {
    throw asUnreadable(error);
  }
}

/**
 * Tells the elements of a part one by one, their names without prefix.
 * @param {import("node:stream").Readable} part @param {Listeners} listeners
 */
async function readPart(part, { open, text, close }) {
  /** @param {string} name */
  const plain = (name) => name.slice(name.indexOf(":") + 1);
  const parser = new Parser(
    {
      onopentag: (name, attributes) => open?.(plain(name), attributes),
      ontext: (piece) => text?.(piece),
      onclosetag: (name) => close?.(plain(name)),
    },
    { xmlMode: true },
  );
  for await (const chunk of part.setEncoding("utf8")) parser.write(chunk);
  parser.end();
}

/** @param {ReadPart} read */
async function readSheets(read) {
  /** @type {Map<string, string>} */
  const places = new Map();
  await read("xl/_rels/workbook.xml.rels", {
    open(_name, { Id, Target = "" }) {
      if (Id) places.set(Id, Target.startsWith("/") ? Target.slice(1) : `xl/${Target}`);
    },
  });
  /** @type {{ name: string, place: string }[]} */
  const sheets = [];
  let isOfOldMac = false;
  await read("xl/workbook.xml", {
    open(name, attributes) {
      if (name === "workbookPr") isOfOldMac = /^(1|true)$/.test(attributes.date1904 ?? "");
      if (name !== "sheet") return;
      const [, id = ""] = Object.entries(attributes).find(([key]) => key.endsWith(":id")) ?? [];
      sheets.push({ name: attributes.name ?? "", place: places.get(id) ?? "" });
    },
  });
  const book = { texts: await readTexts(read), formats: await readFormats(read), isOfOldMac };
  const told = [];
  let room = longestText;
  for (const { name, place } of sheets) {
    const lines = await readLines(read, place, book, (line) => {
      room -= line.length;
      if (room < 0) throw new Error(unreadable.tooLarge);
    });
    told.push([`Feuille « ${name} » :`, ...lines].join("\n"));
  }
  return told.join("\n\n");
}

/** Texts stand once for all cells that hold them. @param {ReadPart} read */
async function readTexts(read) {
  /** @type {string[]} */
  const texts = [];
  let [text, isText, isSpelling] = ["", false, false];
  await read("xl/sharedStrings.xml", {
    open(name) {
      if (name === "si") text = "";
      if (name === "rPh") isSpelling = true;
      isText = name === "t" && !isSpelling;
    },
    text(piece) {
      if (isText) text += piece;
    },
    close(name) {
      isText = false;
      if (name === "rPh") isSpelling = false;
      if (name === "si") texts.push(text);
    },
  });
  return texts;
}

/** How the numbers of each style are written. @param {ReadPart} read */
async function readFormats(read) {
  /** @type {Map<string, string>} */
  const own = new Map();
  /** @type {string[]} */
  const formats = [];
  let isOfCells = false;
  await read("xl/styles.xml", {
    open(name, { numFmtId = "0", formatCode: code }) {
      if (name === "numFmt") own.set(numFmtId, code ?? "");
      if (name === "cellXfs") isOfCells = true;
      // Programs number their own formats as they like, also over the usual ones.
      if (name === "xf" && isOfCells) formats.push(own.get(numFmtId) ?? formatCode(numFmtId));
    },
    close(name) {
      if (name === "cellXfs") isOfCells = false;
    },
  });
  return formats;
}

/**
 * The lines of a sheet; several empty ones come as one.
 * @param {ReadPart} read @param {string} place @param {Book} book @param {(line: string) => void} onLine
 */
async function readLines(read, place, { texts, formats, isOfOldMac }, onLine) {
  /** @type {string[]} */
  const lines = [];
  let [row, last, column, isValue, isSpelling] = [0, 0, 0, false, false];
  /** @type {string[]} */
  let cells = [];
  let cell = { type: "", format: "", value: "", isComputed: false };
  await read(place, {
    open(name, { r, t = "n", s = "0" }) {
      if (name === "row") {
        // Cells and rows that don't say where they stand follow the one before.
        row = Number(r) || row + 1;
        [cells, column] = [[], 0];
      } else if (name === "c") {
        column = r ? columnOf(r) : column + 1;
        cell = { type: t, format: formats[Number(s)] ?? "", value: "", isComputed: false };
      } else if (name === "f") cell.isComputed = true;
      else if (name === "rPh") isSpelling = true;
      isValue = name === "v" || (name === "t" && !isSpelling);
    },
    text(piece) {
      if (isValue) cell.value += piece;
    },
    close(name) {
      isValue = false;
      if (name === "rPh") isSpelling = false;
      if (name === "c") {
        const text = cell.type === "s" ? texts[Number(cell.value)] : undefined;
        const told = text?.replace(/\s+/g, " ") ?? cellText(cell, isOfOldMac);
        if (told) cells[column - 1] = told;
      }
      if (name !== "row" || cells.length === 0) return;
      if (lines.length > 0 && row > last + 1) lines.push("");
      last = row;
      const line = cells.join("\t");
      onLine(line);
      lines.push(line);
    },
  });
  return lines;
}

/** @param {string} address */
function columnOf(address) {
  let column = 0;
  for (const letter of address.replace(/\d+$/, ""))
    column = column * 26 + letter.charCodeAt(0) - 64;
  return column;
}
