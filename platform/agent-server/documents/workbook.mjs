import { fromBufferPromise } from "yauzl";

/** What a workbook may hold unpacked, in bytes: a small one can swell to gigabytes. */
const mostUnpacked = 100 * 2 ** 20;

/**
 * A workbook as text: its sheets one after the other, cells parted by tabs. Nothing for other archives.
 * @param {Uint8Array<ArrayBuffer>} data
 */
export async function readWorkbook(data) {
  const size = await unpackedSize(Buffer.from(data.buffer, data.byteOffset, data.byteLength));
  if (size === undefined) return undefined;
  if (size > mostUnpacked) throw new Error("Ce classeur est trop grand pour être lu.");
  const { default: readSheets } = await import("read-excel-file/universal");
  const content = data.buffer.slice(data.byteOffset, data.byteOffset + data.byteLength);
  const sheets = await readSheets(content).catch(() => {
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
 * Of the parts that are read. The reader unpacks no more than what they tell.
 * @param {Buffer} data
 */
async function unpackedSize(data) {
  const archive = await fromBufferPromise(data, { lazyEntries: true }).catch(() => undefined);
  if (!archive) return undefined;
  let [isWorkbook, size] = [false, 0];
  for await (const { fileName, uncompressedSize } of archive.eachEntry()) {
    isWorkbook ||= fileName === "xl/workbook.xml";
    if (/\.xml(\.rels)?$/.test(fileName)) size += uncompressedSize;
  }
  return isWorkbook ? size : undefined;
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
