/*
 * Turns a theme variant into the full set of token names and CSS values. The tables are read cell
 * by cell against the ingredients, overrides are laid on top, and a few tokens then take their
 * value from others.
 */
import { shift } from "../colour/operations";
import type { ThemeVariant, Tokens } from "../theme";
import { avatars, markdown, syntax } from "./contents";
import { borders, icons, texts } from "./foregrounds";
import { createIngredients, getHex } from "./ingredients";
import { backgrounds, buttons, inputs, surfaces } from "./surfaces";
import { readCell, type Table } from "./table";

/**
 * The order of the spreads is the order of the resolved tokens, which the test checks at both
 * ends.
 */
const tables = (compact: boolean): Table => ({
  ...backgrounds,
  ...surfaces,
  ...inputs,
  ...texts(compact),
  ...buttons,
  ...borders(compact),
  ...icons(compact),
  ...syntax(compact),
  ...markdown(compact),
  ...avatars,
});

/** Tokens that follow another one where a theme sets only that. */
function followers(tokens: Tokens, compact: boolean, isDark: boolean, set: Tokens): Tokens {
  const { "text-base": base = "", "text-strong": strong = "", "text-weak": weak = "" } = tokens;
  // Only a hex colour can be shifted; any other value is handed on unchanged.
  const weaker = getHex(weak) ? shift(weak, { l: isDark ? -0.12 : 0.12, c: 0.75 }) : weak;
  return {
    ...(compact && "text-weak" in set && { "text-weaker": weaker }),
    ...(compact && { "markdown-text": base, "markdown-code-block": base }),
    "text-stronger": strong,
  };
}

export function resolveThemeVariant(variant: ThemeVariant, isDark: boolean): Tokens {
  const ingredients = createIngredients(variant, isDark);
  const { compact } = ingredients.colours;
  const overrides = variant.overrides ?? {};
  const derived = Object.entries(tables(compact)).map(([name, row]) => [
    name,
    readCell(row, ingredients, isDark),
  ]);
  // Overrides are merged before the followers are worked out, so that those see the theme's values
  // and not the derived ones.
  const tokens = { ...Object.fromEntries(derived), ...overrides };
  // Overrides are spread once more at the end, so a follower that the theme sets itself, such as
  // "text-stronger", keeps the theme's value.
  return { ...tokens, ...followers(tokens, compact, isDark, overrides), ...overrides };
}

/** One declaration a line, to stand inside a rule. */
export const themeToCss = (tokens: Tokens) =>
  Object.entries(tokens)
    .map(([name, value]) => `--${name}: ${value};`)
    .join("\n  ");
