/*
 * Checks the cutting of a PDF into segments: pagesProblem names what is wrong with the ranges,
 * nextSegment adds one more, and segmentRequests turns them into what is sent. Pages are strings,
 * as typed into fields, so "x" is a possible input.
 */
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

// The file has 4 pages. Sharing page 3 is an overlap unless sharesPages is set.
test.each([
  [[segment("1", "2"), segment("3", "4")], false, undefined],
  [[segment("1", "3"), segment("3", "4")], false, "Les segments ne peuvent pas se chevaucher."],
  [[segment("1", "3"), segment("3", "4")], true, undefined],
  [[segment("1", "2"), segment("x", "4")], false, "Les pages doivent être des nombres entiers."],
  [[segment("3", "1")], false, "La page de début doit précéder la page de fin."],
  [[segment("1", "9")], false, "Les pages doivent être comprises entre 1 et 4."],
  [
    [segment("1", "2"), segment("4", "4")],
    false,
    "Toutes les pages du PDF doivent être affectées à un segment.",
  ],
])("pages are checked before a file is cut", (segments, sharesPages, problem) => {
  expect(pagesProblem(segments, 4, sharesPages)).toBe(problem);
});

// Of 5 pages, the new segment takes the last one of a longer range, or a page that none has yet,
// such as 3 in the third case. With shared pages it repeats the last range.
test.each([
  [["1-5"], false, "1-4 5-5"],
  [["1-4", "5-5"], false, "1-3 4-4 5-5"],
  [["1-1", "2-2", "4-4"], false, "1-1 2-2 4-4 3-3"],
  [["1-2", "3-5"], true, "1-2 3-5 3-5"],
])("one more segment than %j", (ranges, sharesPages, expected) => {
  const segments = ranges.map((range) => {
    const [first = "", last = ""] = range.split("-");
    return segment(first, last);
  });
  const next = nextSegment(segments, 5, "FRAIS", sharesPages);
  expect(next.map(({ first, last }) => `${first}-${last}`).join(" ")).toBe(expected);
});

test("a new segment takes the last page from the one before", () => {
  const two = nextSegment([segment("1", "4", { keep: true })], 4, "FRAIS", false);
  // keep becomes reannotate: false, and a single page is written "4", not "4-4".
  expect(segmentRequests(two, false)).toEqual([
    { type: "FRAIS", pages: "1-3", reannotate: false },
    { type: "FRAIS", pages: "4", reannotate: true },
  ]);
  // One segment over the whole file needs neither pages nor reannotate.
  expect(segmentRequests([segment("1", "4")], false)).toEqual([{ type: "FRAIS" }]);
});
