/*
 * Builds the "v2-" tokens of one theme variant for light or dark mode. The variant's colours first
 * become primitives, ramps of twelve concrete colours each; the semantic tokens then point at
 * these through CSS variables, and most icon greys are chosen by measured contrast. Measuring
 * needs the hex behind a reference, so the primitives have to exist before the foreground is
 * mapped.
 */
import { hexToOklch } from "../colour/convert";
import { contrastRatio, shift } from "../colour/operations";
import { generateV2HueScale, generateV2NeutralScale, type Scale } from "../colour/scales";
import type { ThemeVariant, Tokens } from "../theme";
import { bodyColour, bodyTones, getColors, getHex } from "./ingredients";
import { mapV2Semantics } from "./v2-semantics";

const V2_STEPS = [100, 200, 300, 400, 500, 600, 700, 800, 900, 1000, 1100, 1200] as const;

/**
 * Steps and scale are paired by position: scale[0] becomes step 100 and scale[11] step 1200. A
 * shorter scale leaves empty strings, not missing keys.
 */
const assignHueRamp = (prefix: string, scale: Scale | readonly string[]): Tokens =>
  Object.fromEntries(V2_STEPS.map((step, index) => [`v2-${prefix}-${step}`, scale[index] ?? ""]));

function generateV2Primitives(variant: ThemeVariant, isDark: boolean): Tokens {
  const { neutral, ink, ...seeds } = getColors(variant);
  // Orange and cyan have no seed of their own and are shifted from warning and info; pink takes
  // info as it is.
  const ramps = {
    red: seeds.error,
    orange: shift(seeds.warning, { h: -22, l: -0.082, c: 0.94 }),
    yellow: seeds.warning,
    green: seeds.success,
    cyan: shift(seeds.info, { h: -12, l: 0.128, c: 1.12 }),
    blue: seeds.interactive,
    purple: seeds.accent,
    pink: seeds.info,
  };
  return {
    "v2-grey-50": "#ffffffff",
    ...assignHueRamp("grey", generateV2NeutralScale(neutral, ink ?? neutral, isDark)),
    ...Object.assign(
      {},
      ...Object.entries(ramps).map(([name, seed]) =>
        assignHueRamp(name, generateV2HueScale(seed, isDark)),
      ),
    ),
  };
}

const greyRef = (step: number) => `var(--v2-grey-${step})`;

const greyHex = (primitives: Tokens, step: number) => getHex(primitives[`v2-grey-${step}`]);

/**
 * Turns "var(--v2-grey-1000)" into the hex of step 1000. Anything but a whole grey reference
 * throws, so the base, inverse and contrast backgrounds must stay grey in both modes.
 */
export function resolveGreyRef(value: string | undefined, primitives: Tokens): string {
  const step = /^var\(--v2-grey-(\d+)\)$/.exec(value ?? "")?.[1];
  if (step === undefined) throw new Error(`Expected grey primitive ref, got ${value}`);
  const colour = greyHex(primitives, Number(step));
  if (!colour) throw new Error(`Missing grey primitive v2-grey-${step}`);
  return colour;
}

/** The grey nearest to the target that is still readable on the background. */
export function pickGrey(
  primitives: Tokens,
  background: string,
  minContrast: number,
  target: number,
): number {
  const readable = V2_STEPS.filter((step) => {
    const grey = greyHex(primitives, step);
    return grey !== undefined && contrastRatio(grey, background) >= minContrast;
  });
  const distance = (step: number) => Math.abs(step - target);
  // The strict comparison lets the lower step win a tie: for target 600 with 500 and 700 readable,
  // the result is 500. If no step is readable, the target comes back unchecked, which is how 50
  // can be returned although V2_STEPS lacks it.
  return readable.length === 0
    ? target
    : readable.reduce((best, step) => (distance(step) < distance(best) ? step : best));
}

function mapV2Foreground(
  ink: string,
  isDark: boolean,
  primitives: Tokens,
  overrides: Tokens,
): Tokens {
  const tones = bodyTones(bodyColour(ink, isDark), isDark);
  const semantics = mapV2Semantics(isDark);
  const background = (name: string) =>
    resolveGreyRef(semantics[`v2-background-bg-${name}`], primitives);
  const grey = (on: string, minContrast: number, target: number) =>
    greyRef(pickGrey(primitives, on, minContrast, target));

  const [base, inverse, contrast] = [
    background("base"),
    background("inverse"),
    background("contrast"),
  ];
  return {
    "v2-text-text-base": tones.strong,
    "v2-text-text-muted": overrides["text-weak"] ?? tones.weak,
    "v2-text-text-faint": tones.weaker,
    "v2-icon-icon-base": grey(base, 7, isDark ? 400 : 800),
    "v2-icon-icon-muted": grey(base, 3, 600),
    "v2-icon-icon-inverse": grey(inverse, 7, hexToOklch(inverse).l > 0.55 ? 1100 : 50),
    "v2-icon-icon-contrast": grey(contrast, 7, 100),
    "v2-icon-icon-accent": `var(--v2-blue-${isDark ? 400 : 600})`,
    "v2-icon-icon-accent-hover": `var(--v2-blue-${isDark ? 300 : 700})`,
  };
}

/** The tokens whose names begin with "v2-"; later layers win. */
export function resolveThemeVariantV2(variant: ThemeVariant, isDark: boolean): Tokens {
  const { ink, neutral } = getColors(variant);
  const primitives = generateV2Primitives(variant, isDark);
  // The icon greys are picked against the backgrounds of mapV2Semantics, before v2Overrides are
  // laid on top, so an overridden background doesn't change them.
  return {
    ...primitives,
    ...mapV2Semantics(isDark),
    ...mapV2Foreground(ink ?? neutral, isDark, primitives, variant.overrides ?? {}),
    ...variant.v2Overrides,
  };
}
