import { expect, test } from "vitest";
import { nextSegment, type PieceSegment, pagesProblem, segmentRequests } from "./segments";

const segment = (first: string, last: string, more: Partial<PieceSegment> = {}): PieceSegment => ({
  first,
  last,
  type: "FRAIS",
  keep: false,
  summary: "",
  ...more,
});

test.each([
  [[segment("1", "2"), segment("3", "4")], false, undefined],
  [[segment("1", "3"), segment("3", "4")], false, "Les segments ne peuvent pas se chevaucher."],
  [[segment("1", "3"), segment("3", "4")], true, undefined],
  [[segment("1", "2"), segment("x", "4")], false, "Segment 2 : pages à vérifier"],
  [[segment("1", "9")], false, "Segment 1 : pages à vérifier"],
  [
    [segment("1", "2"), segment("4", "4")],
    false,
    "Toutes les pages du PDF doivent être affectées à un segment.",
  ],
])("pages are checked before a file is cut", (segments, sharesPages, problem) => {
  expect(pagesProblem(segments, 4, sharesPages)).toBe(problem);
});

test("a new segment takes the last page from the one before", () => {
  const two = nextSegment([segment("1", "4", { keep: true })], 4, "FRAIS", false);
  expect(segmentRequests(two, false)).toEqual([
    { type: "FRAIS", pages: "1-3", reannotate: false },
    { type: "FRAIS", pages: "4", reannotate: true },
  ]);
  expect(segmentRequests([segment("1", "4")], false)).toEqual([{ type: "FRAIS" }]);
});
