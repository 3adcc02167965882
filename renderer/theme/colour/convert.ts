/** Channels as fractions; those computed from OKLCH may lie outside 0 to 1. */
interface Rgb {
  r: number;
  g: number;
  b: number;
}

/** Lightness from 0 to 1, chroma from 0 (grey) up, hue in degrees. */
interface Oklch {
  l: number;
  c: number;
  h: number;
}

export const clamp = (value: number, min: number, max: number) =>
  Math.max(min, Math.min(max, value));

/** The angle in [0, 360). */
export const hue = (angle: number) => ((angle % 360) + 360) % 360;

const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** Reads #rgb, #rgba, #rrggbb and #rrggbbaa without their alpha; anything else gives some colour. */
export function hexToRgb(colour: string): Rgb {
  const digits = colour.replace("#", "");
  // Each digit is doubled, so "abc" becomes "aabbcc" and "abcd" becomes "aabbccdd", whose last
  // pair is cut off below.
  const full = digits.length === 3 || digits.length === 4 ? digits.replace(/./g, "$&$&") : digits;
  // Alpha has to go before parsing, or the shifts below would read green as red. Text that does
  // not start with a hex digit parses to NaN, which the bitwise operators turn into 0, hence
  // black.
  const value = Number.parseInt(full.length === 8 ? full.slice(0, 6) : full, 16);
  return {
    r: ((value >> 16) & 255) / 255,
    g: ((value >> 8) & 255) / 255,
    b: (value & 255) / 255,
  };
}

export function rgbToHex(r: number, g: number, b: number): string {
  // Clamping comes before scaling, so 1.2 gives "ff" and not a third digit. Padding keeps small
  // channels two digits wide: 10 / 255 gives "0a".
  const digits = (channel: number) =>
    Math.round(clamp(channel, 0, 1) * 255)
      .toString(16)
      .padStart(2, "0");
  return `#${digits(r)}${digits(g)}${digits(b)}`;
}

const srgbToLinear = (channel: number) =>
  channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;

/**
 * Negative channels take the straight branch and stay negative. The fractional power would turn
 * them into NaN.
 */
const linearToSrgb = (channel: number) =>
  channel <= 0.0031308 ? channel * 12.92 : 1.055 * channel ** (1 / 2.4) - 0.055;

/**
 * Goes from sRGB through linear light and cube-rooted cone responses to the two colour axes, then
 * to polar form. For greys both axes are close to 0, so the hue is rounding noise and means
 * nothing.
 */
function rgbToOklch(red: number, green: number, blue: number): Oklch {
  const [r, g, b] = [srgbToLinear(red), srgbToLinear(green), srgbToLinear(blue)];
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);

  const lightness = 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s;
  const greenRed = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s;
  const blueYellow = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s;

  const angle = (Math.atan2(blueYellow, greenRed) * 180) / Math.PI;
  return {
    l: lightness,
    c: Math.sqrt(greenRed ** 2 + blueYellow ** 2),
    h: angle < 0 ? angle + 360 : angle,
  };
}

/**
 * The inverse of rgbToOklch, with cubes undoing the cube roots. The result is left unclamped
 * because isDisplayable needs to see by the channels whether the colour fits.
 */
function oklchToRgb({ l: lightness, c, h }: Oklch): Rgb {
  const greenRed = c * Math.cos(radians(h));
  const blueYellow = c * Math.sin(radians(h));

  const l = (lightness + 0.3963377774 * greenRed + 0.2158037573 * blueYellow) ** 3;
  const m = (lightness - 0.1055613458 * greenRed - 0.0638541728 * blueYellow) ** 3;
  const s = (lightness - 0.0894841775 * greenRed - 1.291485548 * blueYellow) ** 3;

  return {
    r: linearToSrgb(4.0767416621 * l - 3.3077115913 * m + 0.2309699292 * s),
    g: linearToSrgb(-1.2684380046 * l + 2.6097574011 * m - 0.3413193965 * s),
    b: linearToSrgb(-0.0041960863 * l - 0.7034186147 * m + 1.707614701 * s),
  };
}

/**
 * The bounds are exact, so a channel that rounding pushes just past 1 counts as not displayable.
 */
const isDisplayable = (colour: Oklch) =>
  Object.values(oklchToRgb(colour)).every((channel) => channel >= 0 && channel <= 1);

/** Keeps lightness and hue and gives up chroma until a screen can show the colour. */
export function fitOklch({ l, c, h }: Oklch): Oklch {
  const wanted = { l: clamp(l, 0, 1), c: Math.max(0, c), h: hue(h) };
  let fitted = wanted;
  // Tries the full chroma and then 24 cuts of a tenth each, down to about 8 percent of what was
  // wanted. A chroma of 0.2 is tried as 0.2, 0.18, 0.162 and so on.
  for (let attempt = 0; attempt <= 24; attempt++) {
    if (isDisplayable(fitted)) return fitted;
    fitted = { ...fitted, c: fitted.c * 0.9 };
  }
  // Very light or dark colours may still not fit, so the grey of the same lightness is returned.
  return { ...wanted, c: 0 };
}

export function hexToOklch(colour: string): Oklch {
  const { r, g, b } = hexToRgb(colour);
  return rgbToOklch(r, g, b);
}

/**
 * Fitting comes first because clamping the channels alone would shift the hue. The clamp in
 * rgbToHex then catches what rounding leaves on the fallback grey.
 */
export function oklchToHex(colour: Oklch): string {
  const { r, g, b } = oklchToRgb(fitOklch(colour));
  return rgbToHex(r, g, b);
}
