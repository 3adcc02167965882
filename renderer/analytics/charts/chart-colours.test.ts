/*
 * Checks how written colour names fall back to the palette and how colours gain transparency. Most
 * tokens hold plain words, so a result shows which token it came from.
 */
import { expect, test } from "vitest";
import { type ChartColours, paletteColour, seriesColours, withAlpha } from "./chart-colours";

const colours: ChartColours = {
  accent: "#2563eb",
  bg: "#fff",
  fg: "#000",
  hairline: "rgb(0 0 0 / 7.5%)",
  textMuted: "muted",
  toneNeutral: "neutral",
  toneSuccess: "success",
  toneWarning: "warning",
  toneCritical: "critical",
};

test("series take the colours of their names, others those of their place", () => {
  expect(seriesColours(colours, " Green,#ff0000", 4)).toEqual([
    "success",
    "#000",
    "muted",
    "neutral",
  ]);
  // The palette has seven colours, so index 7 wraps round to the first.
  expect(paletteColour(colours, 7)).toBe(colours.accent);
});

// Short hex digits are doubled, the 7.5% is dropped as a fourth number, and a colour without
// digits comes back unchanged.
test.each([
  ["#2563eb", "rgba(37, 99, 235, 0.5)"],
  ["#fff", "rgba(255, 255, 255, 0.5)"],
  ["rgb(0 0 0 / 7.5%)", "rgba(0, 0, 0, 0.5)"],
  ["tomato", "tomato"],
])("%s becomes half transparent", (colour, expected) => {
  expect(withAlpha(colour, 0.5)).toBe(expected);
});
