import { fromBufferPromise } from "yauzl";

/** What a workbook may hold unpacked, in bytes: a small one can swell to gigabytes. */
const mostUnpacked = 100 * 2 ** 20;
/** Up to the last row and column the reader makes each cell of a sheet, also the empty ones. */
const mostCells = 10_000_000;

/**
 * A workbook as text: its sheets one after the other, cells parted by tabs. Nothing for other archives.
 * @param {Uint8Array<ArrayBuffer>} data
 */
export async function readWorkbook(data) {
  const isReadable = await isOfReadableSize(
    Buffer.from(data.buffer, data.byteOffset, data.byteLength),
  );
  if (isReadable === undefined) return undefined;
  if (!isReadable) throw new Error("Ce classeur est trop grand pour être lu.");
  const { default: readSheets } = await import("read-excel-file/universal");
  const content = data.buffer.slice(data.byteOffset, data.byteOffset + data.byteLength);
  // The reader knows all other ways to write a day by their parts, which nothing divides here.
  const sheets = await readSheets(content, { dateFormat: "yyyymmdd" }).catch(() => {
    throw new Error("Ce classeur est endommagé.");
  });
  return sheets
    .map(({ sheet, data: rows }) => {
      const lines = rows.map((row) => row.map(cellText).join("\t").trimEnd());
      return [`Feuille « ${sheet} » :`, ...lines].join("\n");
    })
    .join("\n\n");
}

/**
 * By the parts that are read; the reader unpacks no more than what they tell. Nothing for other archives.
 * @param {Buffer} data
 */
async function isOfReadableSize(data) {
  const archive = await fromBufferPromise(data, { lazyEntries: true }).catch(() => undefined);
  if (!archive) return undefined;
  let [isWorkbook, size] = [false, 0];
  const sheets = [];
  for await (const entry of archive.eachEntry()) {
    const { fileName, uncompressedSize } = entry;
    isWorkbook ||= fileName === "xl/workbook.xml";
    if (/\.xml(\.rels)?$/.test(fileName)) size += uncompressedSize;
    if (fileName.startsWith("xl/worksheets/") && fileName.endsWith(".xml")) sheets.push(entry);
  }
  if (!isWorkbook) return undefined;
  if (size > mostUnpacked) return false;
  for (const sheet of sheets) {
    if ((await cellsOf(await archive.openReadStreamPromise(sheet))) > mostCells) return false;
  }
  return true;
}

/**
 * Rows times columns, up to the last cell of each.
 * @param {import("node:stream").Readable} sheet
 */
async function cellsOf(sheet) {
  let [rows, columns, rest] = [0, 0, ""];
  for await (const chunk of sheet) {
    const text = rest + chunk.toString("latin1");
    for (const [, letters = "", row] of text.matchAll(/ r="([A-Z]{1,3})(\d+)"/g)) {
      const column = [...letters].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0);
      [rows, columns] = [Math.max(rows, Number(row)), Math.max(columns, column)];
    }
    // A cell's name may be cut.
    rest = text.slice(-20);
  }
  return rows * columns;
}

/** @param {unknown} cell */
function cellText(cell) {
  if (cell === null || cell === undefined) return "";
  // Computed amounts bear the rests of binary fractions.
  if (typeof cell === "number") return String(Number(cell.toPrecision(15)));
  if (!(cell instanceof Date)) return String(cell).replace(/\s+/g, " ");
  const [day, time = ""] = cell
    .toISOString()
    .replace(/(:00)?\.\d+Z$/, "")
    .split("T");
  // A time of day is stored as a part of the day before the calendar begins.
  if (day === "1899-12-30") return time;
  return time === "00:00" ? day : `${day}T${time}`;
}
