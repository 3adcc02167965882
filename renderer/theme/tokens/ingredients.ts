/*
 * Derives from one variant and one mode the colours and functions that the token tables read.
 * Palette and seeds are first brought to one shape, scales are grown from that, and the body text
 * and the tones laid over the background are added last. The scale names come from the object that
 * builds the scales, so the table cells are type-checked against what really exists. No state is
 * kept between calls.
 */
import { hexToOklch } from "../colour/convert";
import { blend, contrastRatio, hueDistance, shift, withAlpha } from "../colour/operations";
import {
  generateNeutralAlphaScale,
  generateNeutralScale,
  generateScale,
  type Scale,
} from "../colour/scales";
import type { ThemeVariant } from "../theme";

/**
 * The common shape of palettes and seeds, with fallbacks filled in where another given colour can
 * serve.
 */
interface ThemeColors {
  /** Whether the variant gives a palette, from which text and code colours are derived too. */
  compact: boolean;
  neutral: string;
  /**
   * Undefined for seeds; createIngredients then takes the neutral colour in its place.
   */
  ink: string | undefined;
  primary: string;
  accent: string;
  success: string;
  warning: string;
  error: string;
  info: string;
  interactive: string;
  /**
   * Left undefined when the theme gives none, so that createScales can derive a muted one from the
   * success colour. The colour for deletions works the same way with the error colour.
   */
  diffAdd: string | undefined;
  diffDelete: string | undefined;
}

export function getColors({ palette, seeds }: ThemeVariant): ThemeColors {
  // The type rules this out, but a value cast to it can still carry both, and neither should win
  // silently.
  if (palette && seeds) {
    throw new Error("Theme variant cannot define both `palette` and `seeds`");
  }
  if (palette) {
    // The optional fields are named again after the spread because ThemeColors requires them to be
    // present, even if undefined.
    return {
      ...palette,
      compact: true,
      ink: palette.ink,
      accent: palette.accent ?? palette.info,
      interactive: palette.interactive ?? palette.primary,
      diffAdd: palette.diffAdd,
      diffDelete: palette.diffDelete,
    };
  }
  if (seeds) {
    return {
      ...seeds,
      compact: false,
      ink: undefined,
      accent: seeds.info,
      diffAdd: seeds.diffAdd,
      diffDelete: seeds.diffDelete,
    };
  }
  throw new Error("Theme variant requires `palette` or `seeds`");
}

/**
 * Only the leading "#" is tested: "#808080" passes through, while "red" and "rgb(0 0 0 / 50%)"
 * give undefined.
 */
export const getHex = (value: string | undefined) => (value?.startsWith("#") ? value : undefined);

/** The ink, made to read well as running text. */
export function bodyColour(ink: string, isDark: boolean) {
  // The lightness moves only part of the way to a limit. In light mode an ink of 0.38 is shifted
  // by -(0.38 - 0.18) * 0.24 = -0.048; in dark mode one of 0.78 by (0.88 - 0.78) * 0.4 = 0.04. An
  // ink already beyond the limit keeps its lightness, since Math.max gives 0.
  const { l } = hexToOklch(ink);
  return isDark
    ? shift(ink, { l: Math.max(0, 0.88 - l) * 0.4, c: 1.04 })
    : shift(ink, { l: -Math.max(0, l - 0.18) * 0.24, c: 1.02 });
}

/** The stronger and weaker texts beside a body colour. */
export function bodyTones(body: string, isDark: boolean) {
  return isDark
    ? {
        strong: blend("#ffffff", body, 0.9),
        weak: shift(body, { l: -0.11, c: 0.9 }),
        weaker: shift(body, { l: -0.2, c: 0.78 }),
      }
    : {
        strong: shift(body, { l: -0.07, c: 1.04 }),
        weak: shift(body, { l: 0.11, c: 0.9 }),
        weaker: shift(body, { l: 0.21, c: 0.72 }),
      };
}

/**
 * The alpha scale is made from the finished neutral scale, so that one has to come first. Amber
 * and blue have no seed of their own and are shifted from warning and interactive.
 */
function createScales(colours: ThemeColors, isDark: boolean) {
  const { warning, interactive, success, error } = colours;
  const scale = (seed: string) => generateScale(seed, isDark);
  const neutral = generateNeutralScale(colours.neutral, isDark, colours.ink);
  return {
    neutral,
    neutralAlpha: generateNeutralAlphaScale(neutral, isDark),
    primary: scale(colours.primary),
    accent: scale(colours.accent),
    success: scale(success),
    warning: scale(warning),
    error: scale(error),
    info: scale(colours.info),
    interactive: scale(interactive),
    amber: scale(
      shift(warning, isDark ? { h: -16, l: -0.058, c: 1.14 } : { h: -22, l: -0.082, c: 0.94 }),
    ),
    blue: scale(shift(interactive, { h: -12, l: 0.128, c: 1.12 })),
    diffAdd: scale(
      colours.diffAdd ?? shift(success, isDark ? { c: 0.7, l: -0.18 } : { c: 0.55, l: 0.14 }),
    ),
    diffDelete: scale(
      colours.diffDelete ?? shift(error, isDark ? { c: 0.82, l: -0.08 } : { c: 0.7, l: 0.08 }),
    ),
  } satisfies Record<string, Scale>;
}

export type ScaleName = keyof ReturnType<typeof createScales>;

/** Seeds that colour code and markdown; each has a scale of its own name. */
type ContentSeed = "primary" | "accent" | "success" | "warning" | "info" | "interactive";

/** What the token tables draw on, for one variant in one mode. */
export function createIngredients(variant: ThemeVariant, isDark: boolean) {
  const colours = getColors(variant);
  const scales = createScales(colours, isDark);
  const ink = colours.ink ?? colours.neutral;
  const body = bodyColour(ink, isDark);

  const chosenBackground = variant.overrides?.["background-base"];
  // A chosen background that is not hex, such as "transparent", cannot be blended with. The
  // neutral fallback then only fills the variable, because alphaTone takes its translucent branch.
  const background = getHex(chosenBackground) ?? scales.neutral[0];
  const isTranslucent = Boolean(chosenBackground) && !getHex(chosenBackground);

  // Over a hex background the tone is mixed into an opaque colour; over any other it keeps its
  // alpha, so that whatever lies beneath shows through.
  const alphaTone = (colour: string, alpha: number) =>
    isTranslucent ? withAlpha(colour, alpha) : blend(colour, background, alpha);

  const content = (name: ContentSeed) => {
    const seed = colours[name];
    // In dark mode a seed lighter than 0.84 is used directly instead of its scale entry; the final
    // shift applies to both.
    const isPale = isDark && hexToOklch(seed).l > 0.84;
    const base = isPale ? shift(seed, { c: 1.18 }) : scales[name][10];
    return shift(base, isDark ? { l: 0.034, c: 1.3 } : { l: -0.024, c: 1.18 });
  };

  return {
    colours,
    scales,
    body,
    bodyTones: bodyTones(body, isDark),
    content,
    /** An outline in the ink at the strength of the mode. */
    borderTone: (light: number, dark: number) =>
      alphaTone(ink, isDark ? Math.min(1, dark + 0.024 + 0.08) : Math.min(1, light + 0.024)),
    /** The background of folded lines in a diff. */
    foldTone: (alpha: number) =>
      alphaTone(shift(colours.interactive, isDark ? { c: 0.55 } : { c: 0.45, l: 0.08 }), alpha),
    // Changed lines take the warning colour only for a palette whose warning hue is at least 48
    // degrees from that of removed lines. Seeds get the fixed orange of the mode regardless of
    // hue.
    modified: () => {
      const warning = hexToOklch(colours.warning).h;
      const removed = hexToOklch(colours.diffDelete ?? colours.error).h;
      // Too close to the colour of removed lines to be told apart.
      const isAmbiguous = Math.abs(hueDistance(warning, removed)) < 48;
      if (colours.compact && !isAmbiguous) return content("warning");
      return isDark ? "#ffba92" : "#FF8C00";
    },
  };
}

export type Ingredients = ReturnType<typeof createIngredients>;

/** White or black, whichever reads better on the fill. */
export const onColour = (fill: string) =>
  contrastRatio("#ffffff", fill) > contrastRatio("#000000", fill) ? "#ffffff" : "#000000";
