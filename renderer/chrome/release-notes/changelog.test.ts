/*
 * Pins how raw changelog JSON becomes the short list of notes to show: which releases lie between
 * two versions, how repeats and the cap of five work, which entries are dropped, and how the
 * second address is derived. The table runs its cases over one list of releases and compares
 * titles alone, in order.
 */
import { expect, test } from "vitest";
import { loadReleaseHighlights, parseChangelog, releaseNotesLatestUrl } from "./changelog";

const note = (title: string) => ({ title, description: `${title}.` });
const titles = (document: unknown, current: string, previous: string) =>
  loadReleaseHighlights(document, current, previous).map(({ title }) => title);

const releases = [
  { tag: " V0.1.1 ", highlights: [note("C"), note("shared")] },
  { version: "0.1.0", highlights: [note("B"), note("shared")] },
  { tag_name: "v0.0.9", highlights: ["A", "a", "x", "y"].map(note) },
];

// In the third case neither version is found, so the slice spans all releases, and the cap of five
// applies after the second "shared" is dropped. In the fourth, 0.1.1 stands before the start and
// isn't found, so nothing ends the slice.
test.each([
  ["what came since the version seen last", "0.1.0", "0.0.9", ["B", "shared"]],
  ["each note once", "0.1.1", "0.0.9", ["C", "shared", "B"]],
  ["at most five, from the newest, for unknown versions", "3", "2", ["C", "shared", "B", "A", "a"]],
  ["all down to the oldest after a step back", "0.1.0", "0.1.1", ["B", "shared", "A", "a", "x"]],
])("tells %s", (_, current, previous, told) => {
  expect(titles({ releases }, current, previous)).toEqual(told);
});

test("reads notes of the desktop alone, and leaves out what isn't whole", () => {
  const media = { type: "GIF", url: "https://a.test/a.gif" };
  const highlights = [
    { source: "Desktop app", items: [note("one"), { title: "no text" }] },
    { source: "web", ...note("elsewhere") },
    { title: "two", description: " ", shortDescription: "Short", media },
    { ...note("three"), media: { ...media, type: "Image" } },
    "no record",
  ];
  // An unknown media type costs "two" only its picture, while a missing text costs the whole note.
  expect(parseChangelog({ highlights })).toEqual([
    {
      tag: undefined,
      highlights: [
        note("one"),
        { title: "two", description: "Short" },
        { ...note("three"), media: { type: "image", src: media.url, alt: "three" } },
      ],
    },
  ]);
  expect(parseChangelog("text")).toBeUndefined();
});

test("the newest release's notes lie beside the changelog", () => {
  expect(releaseNotesLatestUrl("https://a.test/beta/changelog.json?v=1")).toBe(
    "https://a.test/beta/release-notes/latest.json",
  );
  expect(releaseNotesLatestUrl("https://a.test/notes")).toBeUndefined();
});
