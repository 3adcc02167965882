import { firstFocusable } from "../kit/focusable";

/*
 * Sorts and filters of all columns lie between the search of a table and its rows: arrows lead past them.
 * Both stand in one element, the toolbar before the table.
 */

const ROWS = ":scope > tr[data-index]";

export function goToRows(toolbar: HTMLElement): void {
  const rows = toolbar.parentElement?.querySelector("tbody:not([aria-hidden])") ?? undefined;
  const row = rows?.querySelector<HTMLElement>(":scope > tr[tabindex]");
  (row ?? firstFocusable(rows))?.focus();
}

function goToSearch(table: HTMLElement | undefined): void {
  const around = table?.closest(".tolvo-table-container")?.parentElement;
  around
    ?.querySelector<HTMLInputElement>(":scope > .tolvo-local-table-toolbar input[type=search]")
    ?.select();
}

/** They use arrows themselves. */
const FIELDS = "input, select, textarea, [aria-haspopup=listbox]";

/** Arrows lead on from a row, or from a control in it to the same column of the next row that has any. */
export function goToNextRow(from: HTMLElement, step: 1 | -1): boolean {
  const row = from.closest("tr");
  if (row?.dataset.index === undefined || from.matches(FIELDS)) return false;
  const rows = [...(row.parentElement?.querySelectorAll<HTMLTableRowElement>(ROWS) ?? [])];
  const place = rows.indexOf(row);
  const ahead = step > 0 ? rows.slice(place + 1) : rows.slice(0, place).reverse();
  const column = from.closest("td")?.cellIndex ?? 0;
  const next =
    from === row
      ? ahead[0]
      : ahead.flatMap((one) => firstFocusable(one.cells[column]) ?? firstFocusable(one) ?? [])[0];
  if (next) next.focus();
  else if (step < 0) goToSearch(row);
  return true;
}
