import type { Side } from "./selected-lines";

export interface CommentedRows {
  readonly first: number;
  readonly last: number;
  /** When only one side of a diff is meant. */
  readonly side?: Side | undefined;
}

const MARK = "data-comment-selected";

/** Marks the drawn lines that carry comments, and their numbers. */
export function markCommentedRows(
  root: ShadowRoot,
  isSplit: boolean,
  ranges: readonly CommentedRows[],
) {
  if (ranges.length === 0 && !root.querySelector(`[${MARK}]`)) return;
  for (const element of root.querySelectorAll("[data-line-index]")) {
    // "row in one column, row side by side"; in a text just the row.
    const indexes = element.getAttribute("data-line-index")?.split(",").map(Number) ?? [];
    const row = (isSplit ? indexes.at(-1) : indexes[0]) ?? -1;
    const column = isSplit && (element.closest("[data-deletions]") ? "deletions" : "additions");
    const isCommented = ranges.some(
      ({ first, last, side }) =>
        row >= first && row <= last && (!side || !column || side === column),
    );
    element.toggleAttribute(MARK, isCommented);
  }
}
