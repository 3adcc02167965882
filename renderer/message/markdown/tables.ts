const figure = /^[−+-]?\d[\d\s.,]*(?:[€$%]|k€|M€|EUR|h|j)?$|^\d{1,2}\/\d{1,2}\/\d{2,4}$/;
const nothing = /^[\s–—-]*$/;

/** Narrower ones hardly ever outgrow their place, and the fade at the edge has its price. */
const WIDE_COLUMNS = 4;

/** As long as references get. Names are longer, and want room to be read. */
const LONGEST_CODE = 16;

/**
 * Marks the columns that hold nothing but amounts, dates and the like, a first one of short codes, and
 * the first one of names.
 */
function markColumns(table: HTMLTableElement) {
  const [head, ...rows] = table.rows;
  let hasNames = false;
  for (const [column, title] of Array.from(head?.cells ?? []).entries()) {
    const cells = rows.flatMap((row) => row.cells[column] ?? []);
    const texts = cells
      .map((cell) => cell.textContent.trim())
      .filter((text) => !nothing.test(text));
    if (texts.length === 0) continue;
    const isFigure = texts.every((text) => figure.test(text));
    const isShort = texts.every((text) => text.length <= LONGEST_CODE);
    const isCode = column === 0 && isShort;
    const isFirstOfNames: boolean = !hasNames && !isFigure && !isShort;
    hasNames ||= isFirstOfNames;
    for (const cell of [title, ...cells]) {
      if (isFigure) cell.dataset.figure = "";
      if (isCode) cell.dataset.code = "";
      if (isFirstOfNames) cell.dataset.names = "";
    }
  }
}

/** Tables scroll by themselves when the column is too narrow for them. */
export function frameTables(root: ParentNode) {
  for (const table of root.querySelectorAll("table")) {
    markColumns(table);
    const frame = document.createElement("div");
    frame.dataset.component = "markdown-table";
    if ((table.rows[0]?.cells.length ?? 0) >= WIDE_COLUMNS) frame.dataset.wide = "";
    table.replaceWith(frame);
    frame.append(table);
  }
}
