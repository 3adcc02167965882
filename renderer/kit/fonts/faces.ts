/** Monospaced typefaces offered beside the page's own, with their files. */
export const MONO_NERD_FONTS = [
  {
    family: "JetBrains Mono Nerd Font",
    regular: "JetBrainsMonoNerdFontMono-Regular",
    bold: "JetBrainsMonoNerdFontMono-Bold",
  },
  {
    family: "Fira Code Nerd Font",
    regular: "FiraCodeNerdFontMono-Regular",
    bold: "FiraCodeNerdFontMono-Bold",
  },
  {
    family: "Cascadia Code Nerd Font",
    regular: "CaskaydiaCoveNerdFontMono-Regular",
    bold: "CaskaydiaCoveNerdFontMono-Bold",
  },
  {
    family: "Hack Nerd Font",
    regular: "HackNerdFontMono-Regular",
    bold: "HackNerdFontMono-Bold",
  },
  {
    family: "Source Code Pro Nerd Font",
    regular: "SauceCodeProNerdFontMono-Regular",
    bold: "SauceCodeProNerdFontMono-Bold",
  },
  {
    family: "Inconsolata Nerd Font",
    regular: "InconsolataNerdFontMono-Regular",
    bold: "InconsolataNerdFontMono-Bold",
  },
  {
    family: "Roboto Mono Nerd Font",
    regular: "RobotoMonoNerdFontMono-Regular",
    bold: "RobotoMonoNerdFontMono-Bold",
  },
  {
    family: "Ubuntu Mono Nerd Font",
    regular: "UbuntuMonoNerdFontMono-Regular",
    bold: "UbuntuMonoNerdFontMono-Bold",
  },
  {
    family: "Intel One Mono Nerd Font",
    regular: "IntoneMonoNerdFontMono-Regular",
    bold: "IntoneMonoNerdFontMono-Bold",
  },
  {
    family: "Meslo LGS Nerd Font",
    regular: "MesloLGSNerdFontMono-Regular",
    bold: "MesloLGSNerdFontMono-Bold",
  },
  {
    family: "Iosevka Nerd Font",
    regular: "iosevka-nerd-font",
    bold: "iosevka-nerd-font-bold",
  },
] as const;

/**
 * Takes a file name without folder or ending: "inter" becomes the base address, then
 * fonts/inter.woff2. The base has to end in a slash, since none is added here. Font builds its
 * preload links with the same function, so that a preloaded file and the face that uses it have
 * one address.
 */
export const fontUrl = (file: string) => `${import.meta.env.BASE_URL}fonts/${file}.woff2`;

interface Face {
  family: string;
  file: string;
  weight: string;
  /**
   * Plain "woff2" when absent; a variable typeface says "woff2-variations".
   */
  format?: string;
  /** Descriptors for some characters alone. */
  extra?: string;
}

/**
 * The extra text goes straight after the last descriptor, so it has to begin with a line break and
 * end each of its own descriptors with a semicolon. Left out, it is empty and the rule closes as
 * usual.
 */
const shipped = ({ family, file, weight, format = "woff2", extra = "" }: Face) => `@font-face {
  font-family: "${family}";
  src: url("${fontUrl(file)}") format("${format}");
  font-weight: ${weight};
  font-style: normal;
  font-display: swap;${extra}
}`;

/** Takes the room of the real typeface until that one is there. */
const fallback = (family: string, local: string) => `@font-face {
  font-family: "${family} Fallback";
  src: local("${local}");
  size-adjust: 100%;
  ascent-override: 97%;
  descent-override: 25%;
  line-gap-override: 1%;
}`;

/**
 * The files say Blex where the family that styles ask for says Plex, so the two names are kept
 * apart here.
 */
const plexMono = (style: string, weight: string) =>
  shipped({ family: "IBM Plex Mono", file: `BlexMonoNerdFontMono-${style}`, weight });

/**
 * One style sheet as text: 7 rules for Inter, IBM Plex Mono and their fallbacks, then 11 × 2 for
 * the other typefaces, 29 in all. The second Inter rule has to follow the first: where family,
 * weight and style are equal, the later rule wins for the characters in its range. Its overrides
 * are scaled by its size-adjust too, so 64.58% × 1.5 gives an ascent of about 96.9% and 16.08% ×
 * 1.5 a descent of about 24.1%.
 */
export const fontFaces = [
  shipped({ family: "Inter", file: "inter", weight: "100 900", format: "woff2-variations" }),
  // The narrow space between thousands is so thin in this typeface that 1 172 reads like 1172.
  shipped({
    family: "Inter",
    file: "inter",
    weight: "100 900",
    format: "woff2-variations",
    // The height stays that of the typeface, or lines with amounts would stand further apart.
    extra: `
  unicode-range: U+202F;
  size-adjust: 150%;
  ascent-override: 64.58%;
  descent-override: 16.08%;`,
  }),
  fallback("Inter", "Arial"),
  plexMono("Regular", "400"),
  plexMono("Medium", "500"),
  plexMono("Bold", "700"),
  fallback("IBM Plex Mono", "Courier New"),
  ...MONO_NERD_FONTS.flatMap(({ family, regular, bold }) => [
    shipped({ family, file: regular, weight: "400" }),
    shipped({ family, file: bold, weight: "700" }),
  ]),
].join("\n");
