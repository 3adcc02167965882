/*
 * Runs answers of each accepted shape through tableOf and rowsOf together, then checks which cells
 * count as telling something. In the packed case, places [0, 0] points both rows at the same
 * single value. The "constructor.name" case makes sure that a path reaches own keys alone, not
 * inherited ones.
 */
import { expect, test } from "vitest";
import { isMeaningfulCell, rowsOf, tableOf } from "./source-table";

test.each([
  [
    {
      columns: ["a", "b"],
      rows: [],
      cells: [{ values: [1, 2] }, { values: [{ x: 1 }], places: [0, 0] }],
    },
    "",
    ["a", "b"],
    [
      [1, '{"x":1}'],
      [2, '{"x":1}'],
    ],
  ],
  [{ columns: ["a"], rows: [{ a: 1 }, {}] }, "", ["a"], [[1], [null]]],
  [
    { part: { items: [{ a: 1 }, { b: 2 }] } },
    "part.items",
    ["a", "b"],
    [
      [1, null],
      [null, 2],
    ],
  ],
  [{ part: [3, 4] }, "part", ["value"], [[3], [4]]],
  [{ part: { a: 1, b: null } }, "part", ["a", "b"], [[1, null]]],
  [{ total: 5 }, "total", ["value"], [[5]]],
  [{ part: 1 }, "constructor.name", [], []],
])("%o at %o is a table", (answer, path, columns, rows) => {
  const table = tableOf(answer, path);
  expect([table.columns, rowsOf(table.cells)]).toEqual([columns, rows]);
});

test("zeros and blanks say nothing", () => {
  const cells = [0, "0.00", " ", false, null, "", "-1", "a", true];
  expect(cells.filter(isMeaningfulCell)).toEqual(["-1", "a", true]);
});
