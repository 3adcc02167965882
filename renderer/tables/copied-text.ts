/** An amount or a rate, as screens write it. */
const figure = /^[−-]?\d{1,3}(\s?\d{3})*(,\d+)?(\s[€%])?$/;

/** Spreadsheets take "−1 234,50" for text: they know neither its sign nor its space. */
const readable = (cell: string) =>
  figure.test(cell)
    ? cell
        .replace("−", "-")
        .replace(/\s(?=\d)/g, "")
        .replace(/\s/, " ")
    : cell.replaceAll("\u00ad", "");

function asTable(rows: readonly (readonly string[])[]): string {
  const table = document.createElement("table");
  for (const cells of rows) {
    const row = table.insertRow();
    for (const cell of cells) row.insertCell().textContent = cell;
  }
  return table.outerHTML;
}

/** What is marked in a table, or an amount anywhere, is copied as other programs read it. */
export function copyReadably(event: ClipboardEvent) {
  const selection = getSelection();
  const text = String(selection);
  const { target, clipboardData, defaultPrevented } = event;
  const isTyped = target instanceof Element && target.matches("input, textarea");
  const isOurs = selection?.anchorNode?.parentElement?.closest("table") || figure.test(text.trim());
  if (defaultPrevented || isTyped || !isOurs) return;
  const rows = text.split("\n").map((line) => line.split("\t").map(readable));
  clipboardData?.setData("text/plain", rows.map((cells) => cells.join("\t")).join("\n"));
  if (text.includes("\t")) clipboardData?.setData("text/html", asTable(rows));
  event.preventDefault();
}
