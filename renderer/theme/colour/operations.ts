import { hexToOklch, hexToRgb, hue, oklchToHex, rgbToHex } from "./convert";

/** Degrees from one hue to another the shorter way round, in [-180, 180). */
export const hueDistance = (from: number, to: number) => hue(to - from + 180) - 180;

/** Interpolates in OKLCH: 0 gives the first colour, 1 the second. */
export function mixColors(first: string, second: string, amount: number): string {
  const from = hexToOklch(first);
  const to = hexToOklch(second);
  return oklchToHex({
    l: from.l + (to.l - from.l) * amount,
    c: from.c + (to.c - from.c) * amount,
    h: from.h + hueDistance(from.h, to.h) * amount,
  });
}

/** Adds to lightness and hue, multiplies the chroma. */
export function shift(
  colour: string,
  { l = 0, c = 1, h = 0 }: { l?: number; c?: number; h?: number },
) {
  const base = hexToOklch(colour);
  return oklchToHex({ l: base.l + l, c: base.c * c, h: base.h + h });
}

/** The opaque colour that a translucent one shows over a background. */
export function blend(colour: string, background: string, alpha: number): string {
  const over = hexToRgb(colour);
  const under = hexToRgb(background);
  const channel = (name: "r" | "g" | "b") => over[name] * alpha + under[name] * (1 - alpha);
  return rgbToHex(channel("r"), channel("g"), channel("b"));
}

export function withAlpha(colour: string, alpha: number): string {
  const { r, g, b } = hexToRgb(colour);
  return `rgba(${[r, g, b].map((channel) => Math.round(channel * 255)).join(", ")}, ${alpha})`;
}

function luminance(colour: string) {
  const { r, g, b } = hexToRgb(colour);
  // The contrast rules of the web keep an older threshold than sRGB itself.
  const linear = (channel: number) =>
    channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
  return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b);
}

/** From 1 (same luminance) to 21 (black on white). */
export function contrastRatio(foreground: string, background: string): number {
  const [a, b] = [luminance(foreground), luminance(background)];
  return (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);
}
