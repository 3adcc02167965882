import { withoutHyphens } from "./without-hyphens";

/** An amount or a rate, as screens write it; numbers on lines of their own are several. */
const figure = /^[−-]?\d{1,3}([ \u00a0\u202f]?\d{3})*(,\d+)?(\s[€%])?$/;

/** Spreadsheets take "−1 234,50" for text: they know neither its sign nor its space. */
const readable = (text: string) =>
  figure.test(text)
    ? text
        .replace("−", "-")
        .replace(/\s(?=\d)/g, "")
        .replace(/\s/, " ")
    : withoutHyphens(text);

/** The table that all marked words stand in. */
function markedTable(marked: Range): HTMLTableElement | null | undefined {
  const start = marked.startContainer;
  const table = (start instanceof Element ? start : start.parentElement)?.closest("table");
  if (!table || table.contains(marked.endContainer)) return table;
  const rest = marked.cloneRange();
  rest.setStartAfter(table);
  return String(rest).trim() === "" ? table : undefined;
}

/** Whether a part of what the cell says is marked; the pointer may only have touched its edge. */
function isMarked(cell: HTMLElement, marked: Range): boolean {
  if (!marked.intersectsNode(cell)) return false;
  const part = marked.cloneRange();
  if (!cell.contains(part.startContainer)) part.setStart(cell, 0);
  if (!cell.contains(part.endContainer)) part.setEnd(cell, cell.childNodes.length);
  return String(part).trim() !== "" || cell.textContent?.trim() === "";
}

/** The marked cells, row by row; half an amount would be another one. */
const markedRows = (table: HTMLTableElement, marked: Range) =>
  [...table.rows]
    .map((row) => [...row.cells].filter((cell) => isMarked(cell, marked)))
    .filter((cells) => cells.length > 0)
    // biome-ignore lint/performance/useDomNodeTextContent: what stands on two lines are two words
    .map((cells) => cells.map(({ innerText }) => readable(innerText.trim()).replace(/\s+/g, " ")));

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
  const { target, clipboardData, defaultPrevented } = event;
  const isTyped = target instanceof Element && target.matches("input, textarea");
  const selection = getSelection();
  if (defaultPrevented || isTyped || !selection?.rangeCount) return;
  const marked = selection.getRangeAt(0);
  const text = String(selection).trim();
  const table = markedTable(marked);
  const rows = table ? markedRows(table, marked) : [];
  if (!table && !figure.test(text)) return;
  if (rows.flat().length > 1) {
    clipboardData?.setData("text/plain", rows.map((cells) => cells.join("\t")).join("\n"));
    clipboardData?.setData("text/html", asTable(rows));
  } else clipboardData?.setData("text/plain", readable(text));
  event.preventDefault();
}
