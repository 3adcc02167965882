/*
 * Checks the resolver from the outside, by the token names and values it returns. One set of seeds
 * and one palette serve the whole file, and single tests change a colour or add overrides to see
 * which tokens react. Several expected values are exact, so a change to the scales or tables shows
 * up here.
 */
import { describe, expect, test } from "vitest";
import type { Palette, Seeds, ThemeVariant } from "../theme";
import { resolveThemeVariant, themeToCss } from "./resolve";

const seeds: Seeds = {
  neutral: "#737373",
  primary: "#2563eb",
  success: "#16a34a",
  warning: "#d97706",
  error: "#dc2626",
  info: "#0891b2",
  interactive: "#2563eb",
};

/**
 * Accent, interactive and the diff colours are left out on purpose of the fallbacks: info,
 * primary, success and error stand in for them.
 */
const palette: Palette = {
  neutral: "#f7f7f7",
  ink: "#171311",
  primary: "#dcde8d",
  success: "#12c905",
  warning: "#ffdc17",
  error: "#fc533a",
  info: "#a753ae",
};

const light = (overrides: Record<string, string> = {}) =>
  resolveThemeVariant({ palette, overrides }, false);

// The count and the first and last name pin down the tables as a whole; a token added, removed or
// moved in any of them has to be matched here.
test("every variant gives the same 248 tokens in the same order", () => {
  const records = [false, true].flatMap((isDark) => [
    resolveThemeVariant({ palette }, isDark),
    resolveThemeVariant({ seeds }, isDark),
  ]);
  const names = Object.keys(records[0] ?? {});
  expect(names).toHaveLength(248);
  expect([names[0], names.at(-1)]).toEqual(["background-base", "text-stronger"]);
  for (const record of records) {
    expect(Object.keys(record)).toEqual(names);
    // readCell returns a cell unchanged when it finds no scale entry, so a wrong reference would
    // come out as plain text such as "neutral.12" and fail this pattern.
    expect(Object.values(record).filter((value) => !/^(#|rgba\(|var\(--)/.test(value))).toEqual([]);
  }
});

test("a variant has either a palette or seeds", () => {
  // The cast gets past the type, which forbids this combination, to reach the check at run time.
  const both = { palette, seeds } as unknown as ThemeVariant;
  expect(() => resolveThemeVariant(both, false)).toThrow(
    "Theme variant cannot define both `palette` and `seeds`",
  );
  expect(() => resolveThemeVariant({} as ThemeVariant, false)).toThrow(
    "Theme variant requires `palette` or `seeds`",
  );
});

test("seeds keep fixed colours for code, a palette gives its own", () => {
  const fixed = resolveThemeVariant({ seeds }, false);
  expect(fixed["syntax-string"]).toBe("#006656");
  expect(fixed["background-base"]).toBe("#fcfcfc");
  expect(fixed["text-base"]).toBe("#6f6f6f");
  expect(light()["syntax-string"]).not.toBe("#006656");
  // Without an interactive colour the primary one serves.
  const interactive = resolveThemeVariant(
    { palette: { ...palette, interactive: palette.primary } },
    false,
  );
  expect(light()).toEqual(interactive);
});

describe("overrides", () => {
  test("reach the tokens that follow them", () => {
    const tokens = light({
      "text-base": "#111111",
      "text-strong": "#000000",
      "text-weak": "rgb(0 0 0 / 50%)",
      "surface-inset-strong": "red",
      extra: "1px",
    });
    // A text-weak that is not hex is copied to text-weaker as it stands. The hover token is no
    // follower: it keeps its derived value although the base was set to red. A name unknown to the
    // tables is passed through.
    expect(tokens).toMatchObject({
      "markdown-text": "#111111",
      "markdown-code-block": "#111111",
      "text-stronger": "#000000",
      "text-weaker": "rgb(0 0 0 / 50%)",
      "surface-inset-strong-hover": light()["surface-inset-strong"],
      extra: "1px",
    });
    // A hex value is shifted instead: the lightness of #808080 is about 0.60, and adding 0.12
    // gives about 0.72, which is #a4a4a4.
    expect(light({ "text-weak": "#808080" })["text-weaker"]).toBe("#a4a4a4");
  });

  test("of the background decide what borders are laid over", () => {
    // With a hex background the border is blended to an opaque colour, hence the leading "#".
    expect(light({ "background-base": "#ffffff" })["border-hover"]).toMatch(/^#/);
    // With "transparent" the alpha stays in the value: 23, 19, 17 is the palette's ink #171311,
    // and 0.12 is the light strength in the surfaces table.
    expect(light({ "background-base": "transparent" })).toMatchObject({
      "border-hover": "rgba(23, 19, 17, 0.30400000000000005)",
      "surface-diff-hidden-base": expect.stringMatching(/^rgba\(.*, 0\.12\)$/),
    });
  });
});

test("the text on a fill is white or black, whichever reads better", () => {
  const on = (primary: string) =>
    resolveThemeVariant({ palette: { ...palette, primary } }, false)["text-on-brand-base"];
  // The first two greys lie on either side of the turning point. Against #757575 white has a
  // contrast of about 4.61 and black 4.56; against #767676 it is 4.54 and 4.62.
  expect([on("#757575"), on("#767676"), on("#034cff")]).toEqual(["#ffffff", "#000000", "#ffffff"]);
});

test("the colour of changed lines keeps apart from that of removed ones", () => {
  const modified = (warning: string) =>
    resolveThemeVariant({ palette: { ...palette, warning, diffDelete: "#fc533a" } }, false)[
      "icon-diff-modified-base"
    ];
  // This orange lies within 48 degrees of the hue of the removed colour, so the fixed one replaces
  // it. The green below is far enough away to be used.
  expect(modified("#fc7a3a")).toBe("#FF8C00");
  expect(modified("#12c905")).not.toBe("#FF8C00");
});

test("declarations stand one a line", () => {
  expect(themeToCss({ a: "x", b: "y" })).toBe("--a: x;\n  --b: y;");
});
