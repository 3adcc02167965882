export type Rows = readonly [first: number, last: number];

const MARK = "data-comment-selected";

/** Marks the drawn lines that carry comments, and their numbers. */
export function markCommentedRows(root: ShadowRoot, isSplit: boolean, ranges: readonly Rows[]) {
  for (const element of root.querySelectorAll("[data-line-index]")) {
    // "row in one column, row side by side"; in a text just the row.
    const indexes = element.getAttribute("data-line-index")?.split(",").map(Number) ?? [];
    const row = (isSplit ? indexes.at(-1) : indexes[0]) ?? -1;
    element.toggleAttribute(
      MARK,
      ranges.some(([first, last]) => row >= first && row <= last),
    );
  }
}
