/*
 * Turns one seed colour into twelve related ones. A generator reads the seed's lightness, chroma
 * and hue, walks a table of twelve steps and converts each result back to hex, where chroma that
 * no screen can show is given up. Neutrals can instead be mixed from a background towards an ink,
 * and the alpha scale is blended from the two ends of a finished neutral scale. Positions carry
 * the meaning, so the tables must keep their order and length.
 */
import { clamp, hexToOklch, oklchToHex } from "./convert";
import { blend, mixColors } from "./operations";

type Twelve<Item> = readonly [
  Item,
  Item,
  Item,
  Item,
  Item,
  Item,
  Item,
  Item,
  Item,
  Item,
  Item,
  Item,
];

/** Twelve colours from the page background of the mode to its text. */
export type Scale = Twelve<string>;

/**
 * An array's map forgets the tuple length. The cast is sound because map returns as many items as
 * it is given.
 */
const mapTwelve = <From, To>(items: Twelve<From>, map: (item: From, index: number) => To) =>
  items.map(map) as unknown as Twelve<To>;

/**
 * Either a fixed lightness or one worked out from the seed's own.
 */
type Lightness = number | ((seed: number) => number);

const lightnessOf = (rule: Lightness, seed: number) =>
  typeof rule === "number" ? rule : rule(seed);

const same = (seed: number) => seed;

/**
 * The second number multiplies the seed's chroma, so a grey seed gives a nearly grey scale. The
 * ninth and tenth steps follow the seed: in dark mode a seed lightness of 0.8 gives 0.66 for the
 * ninth, while 0.6 gives 0.495 and is raised to 0.53. Since fixed steps surround them, lightness
 * need not change evenly from step to step.
 */
const colourSteps: Record<"light" | "dark", Twelve<[lightness: Lightness, chroma: number]>> = {
  light: [
    [0.993, 0.12],
    [0.983, 0.24],
    [0.962, 0.46],
    [0.936, 0.68],
    [0.906, 0.84],
    [0.866, 0.98],
    [0.811, 1.08],
    [0.74, 1.16],
    [same, 1.22],
    [(seed) => Math.max(0, seed - 0.036), 1.26],
    [0.49, 1.18],
    [0.27, 0.98],
  ],
  dark: [
    [0.118, 0.52],
    [0.138, 0.68],
    [0.167, 0.86],
    [0.202, 1.02],
    [0.246, 1.14],
    [0.304, 1.24],
    [0.378, 1.36],
    [0.468, 1.48],
    [(seed) => clamp(seed * 0.825, 0.53, 0.705), 1.56],
    [(seed) => clamp(seed * 0.89, 0.61, 0.79), 1.64],
    [(seed) => clamp(seed + 0.033, 0.868, 0.943), 1.62],
    [0.984, 1.15],
  ],
};

export function generateScale(seed: string, isDark: boolean): Scale {
  const { l, c, h } = hexToOklch(seed);
  return mapTwelve(colourSteps[isDark ? "dark" : "light"], ([lightness, chroma]) =>
    oklchToHex({ l: lightnessOf(lightness, l), c: c * chroma, h }),
  );
}

/**
 * Used when there is no ink. In light mode the ninth step is the seed's own lightness, so the
 * tenth may be lighter than it, as with #737373 followed by #858585.
 */
const neutralSteps: Record<"light" | "dark", Twelve<Lightness>> = {
  light: [0.991, 0.979, 0.964, 0.946, 0.931, 0.913, 0.891, 0.83, same, 0.617, 0.542, 0.205],
  dark: [
    0.138,
    0.156,
    0.178,
    0.202,
    0.232,
    0.272,
    0.326,
    0.404,
    (seed) => clamp(seed * 0.83, 0.43, 0.55),
    0.596,
    0.719,
    0.956,
  ],
};

/** How far each entry lies from the background towards the ink. */
const inkAmounts: Record<"light" | "dark", Twelve<number>> = {
  light: [0, 0.022, 0.042, 0.068, 0.102, 0.146, 0.208, 0.296, 0.432, 0.61, 0.81, 0.965],
  dark: [0, 0.018, 0.039, 0.064, 0.097, 0.143, 0.212, 0.31, 0.46, 0.649, 0.845, 0.984],
};

/** The neutral seed sunk towards black, or lifted towards white. */
function neutralBackground(seed: string, isDark: boolean) {
  const { l, c, h } = hexToOklch(seed);
  if (isDark) {
    // Depth is the share of lightness taken away, more for lighter or more colourful seeds. A grey
    // of lightness 0.2 gets 0.19 + 0.08 * 0.33 = 0.2164 and sinks to about 0.157.
    const depth = clamp(0.19 + Math.max(0, l - 0.12) * 0.33 + c * 1.95, 0.17, 0.27);
    return oklchToHex({ l: l * (1 - depth), c: c * Math.max(0, 1 - 0.12 * depth), h });
  }
  // Lift is the share of the way to white. A seed of lightness 0.5 goes to 0.93, while a grey of
  // 0.9 gets 0.1175 and moves only to about 0.912.
  const lift = l < 0.82 ? 0.86 : clamp(0.1 + c * 3.2 + Math.max(0, 0.95 - l) * 0.35, 0.1, 0.28);
  return oklchToHex({ l: l + (1 - l) * lift, c: c * Math.max(0, 1 - lift), h });
}

export function generateNeutralScale(neutral: string, isDark: boolean, ink?: string): Scale {
  const mode = isDark ? "dark" : "light";
  if (ink) {
    const background = neutralBackground(neutral, isDark);
    // Amount 0 gives the background itself, and the last amount stops just short of the ink.
    return mapTwelve(inkAmounts[mode], (amount) => mixColors(background, ink, amount));
  }
  const { l, c, h } = hexToOklch(neutral);
  // The cap keeps a colourful seed from tinting the neutrals: in light mode a chroma of 0.1 is cut
  // to 0.04.
  const chroma = Math.min(c, isDark ? 0.068 : 0.04);
  return mapTwelve(neutralSteps[mode], (lightness) =>
    oklchToHex({ l: lightnessOf(lightness, l), c: chroma, h }),
  );
}

const alphas: Record<"light" | "dark", Twelve<number>> = {
  light: [0.03, 0.06, 0.1, 0.145, 0.2, 0.265, 0.35, 0.47, 0.61, 0.74, 0.86, 0.97],
  dark: [0.038, 0.066, 0.1, 0.142, 0.19, 0.252, 0.334, 0.446, 0.58, 0.718, 0.854, 0.985],
};

/** Opaque colours that look like the text end laid over the background at rising opacity. */
export function generateNeutralAlphaScale(neutral: Scale, isDark: boolean): Scale {
  // Entry 11 is the text end and entry 0 the background. With #171717 over #fcfcfc, the fifth
  // light alpha of 0.2 gives 23 * 0.2 + 252 * 0.8 = 206.2, so #cecece.
  return mapTwelve(alphas[isDark ? "dark" : "light"], (alpha) =>
    blend(neutral[11], neutral[0], alpha),
  );
}

/**
 * The first five steps are fixed and the rest descend from the seed. Their offsets and both bounds
 * fall from step to step, so the order holds for any seed: 0.9 gives 0.72, 0.64, 0.55 and so on.
 */
const hueSteps: Twelve<[lightness: Lightness, chroma: number]> = [
  [0.99, 0.28],
  [0.965, 0.48],
  [0.93, 0.68],
  [0.885, 0.86],
  [0.835, 1.02],
  [(seed) => clamp(seed, 0.48, 0.72), 1.28],
  [(seed) => clamp(seed - 0.07, 0.4, 0.64), 1.34],
  [(seed) => clamp(seed - 0.14, 0.32, 0.55), 1.28],
  [(seed) => clamp(seed - 0.21, 0.24, 0.46), 1.18],
  [(seed) => clamp(seed - 0.28, 0.17, 0.38), 1.08],
  [(seed) => clamp(seed - 0.34, 0.12, 0.3), 0.98],
  [(seed) => clamp(seed - 0.4, 0.08, 0.22), 0.88],
];

/** From nearly white to dark in both modes. */
export function generateV2HueScale(seed: string, isDark: boolean): Scale {
  const { l, c, h } = hexToOklch(seed);
  const boost = isDark ? 1 : 1.05;
  return mapTwelve(hueSteps, ([lightness, chroma]) =>
    oklchToHex({ l: lightnessOf(lightness, l), c: c * chroma * boost, h }),
  );
}

/** The neutral scale with its lightest colour first, given a dark ink in light mode and a light one in dark mode. */
export function generateV2NeutralScale(neutral: string, ink: string, isDark: boolean): Scale {
  const scale = generateNeutralScale(neutral, isDark, ink);
  // Reversing works in place, so it is done on a copy.
  return isDark ? ([...scale].reverse() as unknown as Scale) : scale;
}
