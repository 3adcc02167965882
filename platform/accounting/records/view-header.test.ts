/*
 * Checks that rows are read alike from JSON lines and from YAML written by hand, and that a block
 * without columns or rows gets empty lists.
 */
import { expect, test } from "vitest";
import { readHeader } from "./view-header";

test("a report's rows are found however they were written", () => {
  const { title, data, pdf } = readHeader(`title: Bilan
data:
  - id: "source-1"
    columns: ["a","b"]
    rows:
      - ["l'[un], \\"x\\"",1.5]
      - [null,"- [2]"]
  - id: main
    columns: [a]
    rows:
      - [écrit à la main]
      - - seul
  - id: vide
pdf: true`);
  // pdf stands behind the data block, so it is found only if that block ends at the first
  // unindented line.
  expect([title, pdf]).toEqual(["Bilan", true]);
  expect(data).toEqual([
    {
      id: "source-1",
      columns: ["a", "b"],
      rows: [
        ['l\'[un], "x"', 1.5],
        [null, "- [2]"],
      ],
    },
    { id: "main", columns: ["a"], rows: [["écrit à la main"], ["seul"]] },
    { id: "vide", columns: [], rows: [] },
  ]);
});
