type Row = HTMLElement | undefined;

/**
 * Puts our rows into the places that the renderer made for them. They keep their elements, and an open
 * editor its caret, whatever is drawn around them.
 */
export function placeRows(host: Element, rows: readonly Row[], slots: readonly string[]) {
  for (const [index, row] of rows.entries()) {
    if (!row) continue;
    row.slot = slots[index] ?? "";
    if (row.parentNode !== host) host.append(row);
  }
  for (const child of [...host.children]) {
    const isOurs = child instanceof HTMLElement && child.slot.startsWith("annotation-");
    if (isOurs && !rows.includes(child)) child.remove();
  }
}
