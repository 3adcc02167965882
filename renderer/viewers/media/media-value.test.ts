/*
 * Checks how a path is sorted into a media kind and how file contents become data URLs or the
 * source of a drawing. The tables pass plain values to the functions and compare what comes back.
 * `binary` and `drawing` supply the two forms of contents, base64 and text, on which later cases
 * build.
 */
import { expect, test } from "vitest";
import {
  dataUrlFromMediaValue,
  type MediaKind,
  type MediaValue,
  mediaKindFromPath,
  svgTextFromValue,
} from "./media-value";

// Capitals in an extension make no difference, a dot in a folder's name doesn't mislead, and `png`
// without a dot is a name, not an extension.
test.each([
  ["scans/photo.PNG", "image"],
  ["logo.svg", "svg"],
  ["a.b/appel.m4a", "audio"],
  ["archive.tar.gz", undefined],
  ["png", undefined],
])("%s is of kind %s", (path, kind) => {
  expect(mediaKindFromPath(path)).toBe(kind);
});

const binary = (mimeType: string): MediaValue => ({
  type: "binary",
  content: "QUJD",
  encoding: "base64",
  mimeType,
});
const drawing: MediaValue = { type: "text", content: "<svg>é</svg>", mimeType: "image/svg+xml" };

test.each<[string, MediaValue, MediaKind, string | undefined]>([
  [
    "a sound by its playable name",
    binary("audio/x-m4a; codecs=mp4a"),
    "audio",
    "data:audio/mp4;base64,QUJD",
  ],
  ["the same in a data URL", "data:audio/x-aac;base64,QUJD", "audio", "data:audio/aac;base64,QUJD"],
  ["a picture", binary("image/jpeg"), "image", "data:image/jpeg;base64,QUJD"],
  ["what is no picture", binary("application/pdf"), "image", undefined],
  [
    "a picture that came as text",
    { type: "text", content: "x", mimeType: "image/png" },
    "image",
    undefined,
  ],
  ["a page that calls itself a picture", "data:text/html,x", "image", undefined],
  ["a drawing", drawing, "svg", "data:image/svg+xml;charset=utf-8,%3Csvg%3E%C3%A9%3C%2Fsvg%3E"],
  [
    "text in a drawing's file",
    { type: "text", content: "x", mimeType: "text/plain" },
    "svg",
    undefined,
  ],
])("%s", (_, value, kind, url) => {
  expect(dataUrlFromMediaValue(value, kind)).toBe(url);
});

test("a drawing's source is read from either form", () => {
  expect(svgTextFromValue(drawing)).toBe("<svg>é</svg>");
  const encoded = { type: "binary", encoding: "base64", mimeType: "image/svg+xml" } as const;
  // `w6k=` holds the bytes C3 A9, which are é in UTF-8. `***` can't be decoded, and a data URL
  // isn't a record of contents, so both give undefined.
  expect(svgTextFromValue({ ...encoded, content: "w6k=" })).toBe("é");
  expect(svgTextFromValue({ ...encoded, content: "***" })).toBeUndefined();
  expect(svgTextFromValue("data:image/svg+xml,x")).toBeUndefined();
});
