import { firstFocusable } from "../kit/focusable";

/*
 * Sorts and filters of all columns lie between the search of a table and its rows: arrows lead past them.
 * Both stand in one element, the toolbar before the table.
 */

export function goToRows(toolbar: HTMLElement): void {
  const rows = toolbar.parentElement?.querySelector("tbody:not([aria-hidden])") ?? undefined;
  const row = rows?.querySelector<HTMLElement>(":scope > tr[tabindex]");
  (row ?? firstFocusable(rows))?.focus();
}

export function goToSearch(table: HTMLElement | undefined): void {
  const around = table?.closest(".tolvo-table-container")?.parentElement;
  around
    ?.querySelector<HTMLInputElement>(":scope > .tolvo-local-table-toolbar input[type=search]")
    ?.select();
}
