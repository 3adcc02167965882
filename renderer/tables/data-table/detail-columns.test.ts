/*
 * Checks how the block under an open row picks its columns, which one gives way, and which CSS
 * grid tracks follow. The sample columns use their key as label, so names and the shrink and grow
 * flags decide the outcome.
 */
import { expect, test } from "vitest";
import type { ColumnShape } from "./columns";
import {
  activeDetailColumns,
  detailFlexibleColumnIndex,
  gridDetailGridTemplate,
  inlineDetailGridTemplate,
} from "./detail-columns";

const column = (key: string, more: Partial<ColumnShape> = {}): ColumnShape => ({
  key,
  label: key,
  ...more,
});
const [date, label, amount, actions] = ["date", "label", "amount", "__actions"].map((key) =>
  column(key),
) as [ColumnShape, ColumnShape, ColumnShape, ColumnShape];

test("columns without any value are left out; slots of buttons alone are no columns", () => {
  const children = [
    { date: "", amount: 0 },
    { date: null, label: undefined },
  ];
  // Zero counts as a value; an empty string, null and a missing key do not.
  expect(activeDetailColumns([date, label, amount], undefined, children)).toEqual([amount]);
  // A list that holds only actions is empty once they are dropped, so the table's own columns are
  // used.
  expect(activeDetailColumns([amount, actions], [[actions]], children)).toEqual([amount]);
  expect(activeDetailColumns([amount], [[date], [label]], [{ date: "x", label: "y" }])).toEqual([
    date,
    label,
  ]);
});

// The first match wins, in this order: grow, shrink with a text-like name, any shrink. A text-like
// name alone yields undefined.
test.each<[string, ColumnShape[], number | undefined]>([
  ["the growing one", [column("Libellé", { shrink: true }), column("x", { grow: true })], 1],
  [
    "the text among shrinking ones",
    [column("x", { shrink: true }), column("Libellé", { shrink: true })],
    1,
  ],
  ["any shrinking one", [column("Libellé"), column("x", { shrink: true })], 1],
  ["none", [column("Libellé")], undefined],
])("%s gives way", (_, columns, index) => {
  expect(detailFlexibleColumnIndex(columns)).toBe(index);
});

test("only columns that may give way get less than their content needs", () => {
  const columns = [date, column("note", { shrink: true }), column("label", { grow: true })];
  const flexible = "minmax(var(--detail-words, 120px), 1fr)";
  // Inline, the shrink of note has no effect; the leading track belongs to the actions.
  expect(inlineDetailGridTemplate(columns, true)).toBe(
    `max-content max-content max-content ${flexible}`,
  );
  expect(gridDetailGridTemplate(columns, false)).toBe(
    `max-content minmax(72px, max-content) ${flexible}`,
  );
  expect(gridDetailGridTemplate([], false)).toBe("minmax(0, 1fr)");
});
