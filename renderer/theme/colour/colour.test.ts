/*
 * Pins the colour functions to exact results. Parsing and clamping come first, then the round trip
 * through OKLCH, the mixing and blending built on it, and the generated scales as fixed strings.
 * The functions under test are pure, so the cases share no state and their order does not matter.
 */
import { describe, expect, test } from "vitest";
import { fitOklch, hexToOklch, hexToRgb, hue, oklchToHex, rgbToHex } from "./convert";
import { blend, contrastRatio, mixColors, withAlpha } from "./operations";
import { generateNeutralScale, generateScale, generateV2HueScale } from "./scales";

// Short forms are doubled digit by digit and a fourth channel is dropped, so "#abcd" and
// "#aabbccdd" give the same three channels.
test.each(["#abc", "abc", "#abcd", "#aabbccdd", "#AABBCC"])("%s reads as #aabbcc", (text) => {
  expect(hexToRgb(text)).toEqual({ r: 170 / 255, g: 187 / 255, b: 204 / 255 });
});

test("text that is no colour reads as black, channels outside the screen are clamped", () => {
  expect(hexToRgb("")).toEqual({ r: 0, g: 0, b: 0 });
  expect(rgbToHex(1.2, -0.1, 0.5)).toBe("#ff0080");
  expect([hue(-30), hue(720)]).toEqual([330, 0]);
});

test.each([
  ["#034cff", "#034cff"],
  ["#ffffff", "#ffffff"],
  // A channel a hair above 1 costs a tenth of the chroma.
  ["#ff0000", "#f53023"],
  ["#00ff00", "#46fb3f"],
])("%s comes back from OKLCH as %s", (from, to) => {
  expect(oklchToHex(hexToOklch(from))).toBe(to);
});

// At lightness 1 no chroma fits, and shrinking 0.1 by tenths never reaches 0. The exact 0
// therefore comes from the grey fallback after the last attempt.
test("a colour that no screen shows keeps its lightness and hue", () => {
  expect(fitOklch({ l: 1.2, c: 0.1, h: -30 })).toEqual({ l: 1, c: 0, h: 330 });
  expect(oklchToHex({ l: 0.7, c: 0.4, h: 150 })).toBe("#08be58");
});

// From 350 to 10 the short way is 20 degrees, so the middle lies at 360, where a plain average
// would give 180. Rounding to hex may leave it on either side of 0, hence the minimum.
test("mixing turns the hue the shorter way round", () => {
  const [pink, orange] = [350, 10].map((h) => oklchToHex({ l: 0.7, c: 0.1, h })) as [
    string,
    string,
  ];
  const middle = hexToOklch(mixColors(pink, orange, 0.5)).h;
  expect(Math.min(middle, 360 - middle)).toBeLessThan(1);
});

test("blending, alpha notation and contrast", () => {
  expect([blend("#ABC", "#123", 1), blend("#ABC", "#123", 0)]).toEqual(["#aabbcc", "#112233"]);
  expect(withAlpha("#034cff", 0.3)).toBe("rgba(3, 76, 255, 0.3)");
  expect(contrastRatio("#ffffff", "#000000")).toBeCloseTo(21);
  expect(contrastRatio("#000000", "#ffffff")).toBeCloseTo(21);
});

// Changing a number in the step tables changes these strings. The ninth light entry keeps the
// seed's lightness: the grey #737373 comes back as it was, while the blue's raised chroma must be
// fitted and ends at #054dfd.
describe("scales", () => {
  test.each([
    [
      "a colour in light mode",
      generateScale("#034cff", false),
      "#fcfdff #f7faff #edf3fe #e0eafd #d2e1fd #bfd3fc #a3c1fd #83aaf7 #054dfd #0445e6 #0145ee #001a69",
    ],
    [
      "a colour in dark mode",
      generateScale("#034cff", true),
      "#00031c #000525 #010931 #000d45 #021858 #00207d #022fa6 #0643da #1456f7 #447bf3 #c0d4fb #fafafa",
    ],
    [
      "a neutral with an ink",
      generateNeutralScale("#f7f7f7", false, "#171311"),
      "#f8f8f8 #f2f2f2 #ededed #e6e6e6 #dedddd #d2d2d1 #c3c2c1 #adacab #8d8b89 #656260 #3b3735 #1d1917",
    ],
    [
      "a neutral alone",
      generateNeutralScale("#737373", false),
      "#fcfcfc #f8f8f8 #f3f3f3 #ededed #e8e8e8 #e2e2e2 #dbdbdb #c7c7c7 #737373 #858585 #6f6f6f #171717",
    ],
    [
      "a hue of the second generation",
      generateV2HueScale("#2563eb", false),
      "#fcfcfc #eef4ff #dde8fe #c6dafe #adc9fe #1c5ff6 #0b4ad6 #063aad #032b86 #011b63 #011142 #000627",
    ],
  ])("%s", (_name, scale, colours) => {
    expect(scale.join(" ")).toBe(colours);
  });
});
