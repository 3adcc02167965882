/*
 * Loads the whole theme catalogue and checks it as data: ids and names, readable contrast, and a
 * common set of tokens in light and dark mode. Each variant goes through both resolvers, and their
 * tokens are merged before the checks. Counts are fixed numbers, so adding or removing a theme or
 * an override means changing them here too.
 */
import { describe, expect, test } from "vitest";
import { getFiles, knownThemes, names, normalize, themeIDs } from "./catalogue";
import { contrastRatio } from "./colour/operations";
import type { DesktopTheme } from "./theme";
import { resolveThemeVariant } from "./tokens/resolve";
import { resolveThemeVariantV2 } from "./tokens/v2-resolve";

/**
 * Awaited at the top level, because `describe.each` below resolves the themes while tests are
 * still being collected.
 */
const themes: DesktopTheme[] = await Promise.all(Object.values(getFiles()).map((load) => load()));
const theme = (id: string) => {
  const found = themes.find((candidate) => candidate.id === id);
  if (!found) throw new Error(`No theme ${id}`);
  return found;
};

test("the catalogue lists 38 themes under their ids and names", () => {
  expect(themeIDs()).toHaveLength(38);
  expect(themeIDs().slice(4, 7)).toEqual([
    "catppuccin",
    "catppuccin-frappe",
    "catppuccin-macchiato",
  ]);
  expect(themes.map(({ id }) => `./themes/${id}.json`)).toEqual(Object.keys(getFiles()));
  // `names` holds 37 entries for 38 themes; the one without an entry must be called "Tolvo".
  expect(themes.map(({ name }) => name)).toEqual(themes.map(({ id }) => names[id] ?? "Tolvo"));
  expect(Object.keys(names)).toHaveLength(37);
});

test("only the retired id changes when normalised", () => {
  expect(["fe-1", "fe-2", "tolvo", "unknown", ""].map(normalize)).toEqual([
    "fe-2",
    "fe-2",
    "tolvo",
    "unknown",
    "",
  ]);
  expect(knownThemes().has("fe-1")).toBe(false);
});

describe.each(["light", "dark"] as const)("in %s mode", (mode) => {
  const isDark = mode === "dark";
  const resolved = themes.map(({ id, ...record }) => {
    const first = resolveThemeVariant(record[mode], isDark);
    // Where both resolvers give the same token, the second one wins.
    return { id, tokens: { ...first, ...resolveThemeVariantV2(record[mode], isDark) } };
  });

  test("every theme keeps its main text readable", () => {
    const poor = resolved.flatMap(({ id, tokens }) =>
      ["text-base", "text-strong"].flatMap((name) => {
        const ratio = contrastRatio(tokens[name] ?? "", tokens["background-base"] ?? "");
        // 4.5 is the WCAG AA minimum for normal text. Failures are gathered as strings, so one run
        // names each poor pair with its ratio.
        return ratio < 4.5 ? [`${id} ${name} ${ratio.toFixed(2)}`] : [];
      }),
    );
    expect(poor).toEqual([]);
  });

  test("no theme names a token that does not exist", () => {
    // The github theme serves as the yardstick: a token missing from another theme fails just as
    // an extra one does.
    const [plain] = resolved.filter(({ id }) => id === "github");
    for (const { id, tokens } of resolved) {
      // The id goes into the comparison so that a failure tells which theme differs.
      expect([id, Object.keys(tokens).sort()]).toEqual([
        id,
        Object.keys(plain?.tokens ?? {}).sort(),
      ]);
    }
  });
});

test("the product theme's own colours reach the page", () => {
  expect(resolveThemeVariant(theme("tolvo").light, false)).toMatchObject({
    "background-base": "#ffffff",
    "text-on-brand-weak": "#ffffffcc",
  });
  expect(resolveThemeVariant(theme("tolvo").dark, true)["surface-interactive-hover"]).toBe(
    "#1d4ed830",
  );
});

test("the built-in theme fixes all its second-generation colours", () => {
  const { light, dark } = theme("fe-2");
  expect(Object.keys(light.v2Overrides ?? {})).toHaveLength(188);
  expect(Object.keys(dark.v2Overrides ?? {})).toHaveLength(188);
  expect([light, dark].map((variant) => Object.keys(variant.overrides ?? {}).length)).toEqual([
    26, 25,
  ]);
  // A reference to another variable comes through as written, not replaced by its colour.
  expect(resolveThemeVariantV2(dark, true)).toMatchObject({
    "v2-cyan-500": "#00c5dfff",
    "v2-background-bg-base": "var(--v2-grey-1100)",
  });
});
