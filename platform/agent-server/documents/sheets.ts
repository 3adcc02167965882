/** A workbook as text: its sheets one after the other, cells parted by tabs. */
export async function readWorkbook(data: Buffer): Promise<string> {
  const { default: readSheets } = await import("read-excel-file/node");
  const sheets = await readSheets(data);
  return sheets
    .map(({ sheet, data: rows }) => {
      const lines = rows.map((row) => row.map(cellText).join("\t").trimEnd());
      return [`Feuille « ${sheet} » :`, ...lines].join("\n");
    })
    .join("\n\n");
}

function cellText(cell: unknown): string {
  if (cell === null || cell === undefined) return "";
  if (!(cell instanceof Date)) return String(cell).replace(/\s+/g, " ");
  return cell
    .toISOString()
    .replace(/T00:00:00\.000Z$/, "")
    .replace(/\.000Z$/, "");
}
