/*
 * Finds the line of code that a pointer event hit. The event's path gives the cell and its code
 * column; the row index they share leads to the number cell, from which the line number is read.
 */
import type { Side } from "./selected-lines";

export interface Line {
  readonly lineNumber: number;
  /** In diffs. */
  readonly side?: Side | undefined;
}

const isElement = (node: EventTarget): node is Element => node instanceof Element;

/** The line of code under the pointer, with the cell that holds its number. */
export function lineAt(event: Event, isDiff: boolean) {
  const path = event.composedPath().filter(isElement);
  const code = path.find((node) => node.hasAttribute("data-code"));
  const cell = path.find((node) => node.matches("[data-line], [data-column-number]"));
  const row = cell?.getAttribute("data-line-index");
  const number = code?.querySelector(`[data-column-number][data-line-index="${row}"]`);
  if (!code || !cell || !number) return undefined;
  // In a single column only the line type tells the old side. Side by side, unchanged lines in the
  // column of deletions count as old too.
  const isOld =
    cell.getAttribute("data-line-type") === "change-deletion" ||
    code.hasAttribute("data-deletions");
  const line: Line = {
    lineNumber: Number(number.getAttribute("data-column-number")),
    ...(isDiff && { side: isOld ? "deletions" : "additions" }),
  };
  return { line, number, isNumber: cell === number };
}
