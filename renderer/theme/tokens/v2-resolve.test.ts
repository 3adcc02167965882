/*
 * Checks the second token set: its grey ramp, the references between its tokens, the place of
 * overrides and the two helpers that deal with greys. Most tests resolve a whole variant and look
 * at a few names; the last one calls the helpers with a small hand-made ramp.
 */
import { expect, test } from "vitest";
import type { Palette } from "../theme";
import { pickGrey, resolveGreyRef, resolveThemeVariantV2 } from "./v2-resolve";

const colours = {
  primary: "#2563eb",
  success: "#16a34a",
  warning: "#d97706",
  error: "#dc2626",
  info: "#0891b2",
  interactive: "#2563eb",
};
const palette: Palette = { ...colours, neutral: "#f7f7f7", ink: "#171311" };

test("seeds without an ink give a pale grey ramp", () => {
  const tokens = resolveThemeVariantV2({ seeds: { ...colours, neutral: "#737373" } }, false);
  expect([tokens["v2-grey-50"], tokens["v2-grey-100"], tokens["v2-grey-1200"]]).toEqual([
    "#ffffffff",
    "#eaeaea",
    "#777777",
  ]);
  expect(tokens["v2-blue-600"]).toBe("#1c5ff6");
});

test("the lightest grey comes first in both modes", () => {
  // For dark mode the neutral is the dark colour and the ink the pale one, the reverse of the
  // light palette.
  const dark = { ...palette, neutral: "#1f1f1f", ink: "#f1ece8" };
  for (const tokens of [
    resolveThemeVariantV2({ palette }, false),
    resolveThemeVariantV2({ palette: dark }, true),
  ]) {
    // Compared as strings, which works because lowercase hex colours of equal length sort by their
    // red channel first, and these are nearly grey.
    expect((tokens["v2-grey-100"] ?? "") > (tokens["v2-grey-1200"] ?? "")).toBe(true);
  }
});

test("every reference leads to a token of the set or to an alpha primitive", () => {
  for (const isDark of [false, true]) {
    const tokens = resolveThemeVariantV2({ palette }, isDark);
    // The total is 189 tokens, so a token added to the set has to be counted here.
    expect(Object.keys(tokens)).toHaveLength(109 + 71 + 9);
    const names = Object.values(tokens).flatMap((value) =>
      [...value.matchAll(/var\(--([\w-]+)\)/g)].map((match) => match[1] ?? ""),
    );
    // The alpha primitives are the only names that may be referred to without being in the set.
    expect(
      names.filter((name) => !(name in tokens) && !/^v2-alpha-(dark|light)-\d+$/.test(name)),
    ).toEqual([]);
  }
});

test("overrides win in the end, after the greys of icons were chosen", () => {
  const plain = resolveThemeVariantV2({ palette }, false);
  const tokens = resolveThemeVariantV2(
    {
      palette,
      overrides: { "text-weak": "currentColor" },
      v2Overrides: { "v2-grey-800": "#ffffff", "v2-elevation-raised": "none" },
    },
    false,
  );
  // Muted text follows the override of "text-weak". The icon keeps the value it has without
  // overrides, although "v2-grey-800" has become white.
  expect(tokens).toMatchObject({
    "v2-text-text-muted": "currentColor",
    "v2-grey-800": "#ffffff",
    "v2-elevation-raised": "none",
    "v2-icon-icon-base": plain["v2-icon-icon-base"],
  });
});

test("the grey nearest to the target wins, the lower one of two", () => {
  const greys = { "v2-grey-500": "#000000", "v2-grey-600": "#ffffff", "v2-grey-700": "#000000" };
  // Black stands at both 500 and 700, and the lower step is returned. With no greys at all, the
  // last argument comes back.
  expect(pickGrey(greys, "#ffffff", 7, 600)).toBe(500);
  expect(pickGrey({}, "#ffffff", 7, 50)).toBe(50);
  // A plain colour is refused for its form; the reference below is well formed but names a grey
  // that the ramp lacks.
  expect(() => resolveGreyRef("#fff", greys)).toThrow("Expected grey primitive ref, got #fff");
  expect(() => resolveGreyRef("var(--v2-grey-50)", greys)).toThrow(
    "Missing grey primitive v2-grey-50",
  );
});
