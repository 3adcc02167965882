/*
 * Builds the built-in theme as plain data while the module loads, so it is there without a
 * request. Each mode gets a small palette, overrides for single tokens and a second set of
 * overrides made of primitives, shared semantics and this theme's own references. Tables of light
 * and dark pairs are reduced to one mode before they go into a variant. Primitives are expanded
 * from compact colour strings and are the same for both modes.
 */
import type { DesktopTheme, Mode, Palette, ThemeVariant, Tokens } from "./theme";
import { mapV2Semantics, pick, v2References } from "./tokens/v2-semantics";

/**
 * Light comes first, and the tables below rely on that order. Swapping the two sides would still
 * type-check, because both are strings.
 */
type Pair = readonly [light: string, dark: string];

/**
 * Seed colours for each mode. Some are shared, such as interactive and error, while neutral and
 * ink trade places between light and dark: the light neutral is nearly white and the dark one
 * nearly black.
 */
const palette: Record<Mode, Palette> = {
  light: {
    neutral: "#f7f7f7",
    ink: "#171311",
    primary: "#dcde8d",
    success: "#12c905",
    warning: "#ffdc17",
    error: "#fc533a",
    info: "#a753ae",
    interactive: "#034cff",
    diffAdd: "#9ff29a",
    diffDelete: "#fc533a",
  },
  dark: {
    neutral: "#1f1f1f",
    ink: "#f1ece8",
    primary: "#fab283",
    success: "#12c905",
    warning: "#fcd53a",
    error: "#fc533a",
    info: "#edb2f1",
    interactive: "#034cff",
    diffAdd: "#c8ffc4",
    diffDelete: "#fc533a",
  },
};

/**
 * Tokens whose colour is set by hand, as light and dark. Values with eight digits carry their own
 * opacity, so "surface-base-hover" is a thin veil of about 4 percent black in light mode and 5
 * percent white in dark mode.
 */
const overrides: Record<string, Pair> = {
  "text-strong": ["#171717", "#EDEDED"],
  "text-base": ["#6F6F6F", "#A0A0A0"],
  "text-weak": ["#8F8F8F", "#707070"],
  "text-weaker": ["#C7C7C7", "#505050"],
  "border-weak-base": ["#DBDBDB", "#282828"],
  "border-weaker-base": ["#E8E8E8", "#232323"],
  "icon-base": ["#8F8F8F", "#7E7E7E"],
  "icon-weak-base": ["#C7C7C7", "#343434"],
  "surface-raised-base": ["#F3F3F3", "#232323"],
  "surface-raised-base-hover": ["#EDEDED", "#282828"],
  "surface-base": ["#F8F8F8", "#1C1C1C"],
  "surface-base-hover": ["#0000000A", "#FFFFFF0D"],
  "surface-interactive-weak": ["#F5FAFF", "#0D172B"],
  "surface-success-base": ["#E6FFE5", "#022B00"],
  "syntax-comment": ["#7a7a7a", "#8f8f8f"],
  "syntax-keyword": ["#a753ae", "#edb2f1"],
  "syntax-string": ["#00ceb9", "#00ceb9"],
  "syntax-primitive": ["#034cff", "#8cb0ff"],
  "syntax-property": ["#a753ae", "#fab283"],
  "syntax-type": ["#8a6f00", "#fcd53a"],
  "syntax-constant": ["#007b80", "#93e9f6"],
  "syntax-critical": ["#ff8c00", "#fab283"],
  "syntax-diff-delete": ["#ff8c00", "#fab283"],
  "syntax-diff-unknown": ["#a753ae", "#edb2f1"],
  "surface-critical-base": ["#FFF2F0", "#1F0603"],
};

/** Steps 100 to 1200 of each primitive, the same in both modes and independent of the palette. */
const ramps: Record<string, string> = {
  grey: "#fafafa #f2f2f2 #eeeeee #dbdbdb #aeaeae #808080 #5c5c5c #3a3a3a #2e2e2e #242424 #161616 #080808",
  red: "#fceceb #f6d5d3 #f2bbb7 #f29b96 #f17471 #f1484f #d92e3c #b82d35 #97252b #7a1f23 #5f1a1c #461516",
  orange:
    "#fdf2ed #ffe7dc #ffd8c6 #ffc1a4 #ffa478 #ff8648 #ee7330 #d16427 #b35624 #954c27 #723d22 #5a2c14",
  yellow:
    "#fefaec #fcefd0 #f7e5b5 #f3da9b #f2cf76 #f6c251 #e7af36 #cb9f34 #ac8833 #8e7231 #68552b #4b4025",
  green:
    "#e7f9ea #d0f0d5 #b8e9c1 #96e3a6 #6bd586 #49c970 #2eaf5a #198b43 #1d783c #196130 #164c26 #14361d",
  cyan: "#e2f7fb #c4edf4 #a3e4ef #65d9eb #00c5df #00abcf #0096b8 #007d9b #006c85 #005a6e #004756 #00353f",
  blue: "#ecf1fe #d7e2fc #c3d4fd #a2bcff #7698fd #3b5cf6 #3250df #2c47c8 #263fa9 #22388f #1c2e70 #1b2852",
  purple:
    "#ebecfe #d5d5fc #b9b8f5 #9e99f7 #8271f8 #7152f4 #623be2 #5230c2 #442aa1 #361f83 #2b1b6a #221358",
  pink: "#fdecf3 #f7d5e4 #fabcd8 #f799c6 #f26cb2 #f64aab #e4429e #c83d8b #aa3576 #8c2d61 #6f284f #5c1d3f",
};

/** Where this theme uses its primitives otherwise than the others do. */
const references: Record<string, Pair> = {
  "background-bg-base": ["grey-50", "grey-1100"],
  "background-bg-deep": ["grey-100", "grey-1200"],
  "background-bg-layer-01": ["grey-100", "grey-1000"],
  "background-bg-layer-02": ["grey-200", "grey-900"],
  "background-bg-layer-03": ["grey-300", "grey-800"],
  "background-bg-layer-04": ["grey-400", "grey-700"],
  "background-bg-inverse": ["grey-1100", "grey-50"],
  "background-bg-contrast": ["grey-1000", "grey-700"],
  "background-bg-button-neutral": ["grey-50", "alpha-light-6"],
  "text-text-base": ["grey-1100", "grey-100"],
  "text-text-muted": ["grey-700", "grey-500"],
  "text-text-faint": ["grey-600", "grey-600"],
  "text-text-inverse": ["grey-50", "grey-1100"],
  "text-text-contrast": ["grey-50", "grey-50"],
  "icon-icon-base": ["grey-800", "grey-400"],
  "icon-icon-muted": ["grey-600", "grey-600"],
  "icon-icon-inverse": ["grey-50", "grey-1100"],
  "icon-icon-contrast": ["grey-100", "grey-100"],
  "icon-icon-accent": ["blue-600", "blue-400"],
  "icon-icon-accent-hover": ["blue-700", "blue-300"],
};

/**
 * Position in the string decides the step: the sixth blue, #3b5cf6, becomes "v2-blue-600" with the
 * value "#3b5cf6ff". Colours must therefore have six digits and be parted by exactly one space, as
 * a doubled space would add an empty entry and move the later ones up a step. Grey 50 falls
 * outside the steps of a hundred and is listed by itself.
 */
const primitives: Tokens = {
  "v2-grey-50": "#ffffffff",
  ...Object.fromEntries(
    Object.entries(ramps).flatMap(([name, colours]) =>
      colours.split(" ").map((colour, index) => [`v2-${name}-${(index + 1) * 100}`, `${colour}ff`]),
    ),
  ),
};

/**
 * The avatar foreground is taken out of the semantics and so does not become an override. Order
 * matters in the last spread: a later entry replaces an earlier one of the same name, so this
 * theme's references win over the shared semantics. In dark mode the conditional spreads false,
 * which adds nothing, so the icon override exists in light mode alone. This runs while the module
 * loads, so the tables it reads must stay declared above the theme at the end.
 */
function variant(mode: Mode): ThemeVariant {
  const isDark = mode === "dark";
  const { "v2-avatar-fg": _shared, ...semantics } = mapV2Semantics(isDark);
  return {
    palette: palette[mode],
    overrides: {
      ...pick(overrides, isDark),
      ...(!isDark && { "icon-success-base": "#0ABE00" }),
    },
    v2Overrides: { ...primitives, ...semantics, ...v2References(pick(references, isDark)) },
  };
}

/** The theme that needs no loading. */
export const builtInTheme: DesktopTheme = {
  id: "fe-2",
  name: "FE-2",
  light: variant("light"),
  dark: variant("dark"),
};
