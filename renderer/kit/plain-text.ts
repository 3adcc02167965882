/** How people write what their keyboards lack. */
export const typedSigns: Record<string, string> = {
  "’": "'",
  "\u2212": "-",
  œ: "oe",
  Œ: "Oe",
  æ: "ae",
  Æ: "Ae",
};

/** A text as people search for it: no capitals, no accents, no signs that keyboards lack. */
export const plainText = (text: string) =>
  text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .replace(/[’\u2212œŒæÆ]/g, (sign) => typedSigns[sign] ?? sign)
    .toLowerCase();

/** The same where amounts are searched too: "1863", "1 863", "1863.19" and "1 863,19" mean one. */
export const searchedText = (text: string) =>
  plainText(text)
    .replace(/(\d)\s+(?=\d)/g, "$1")
    .replaceAll(".", ",");
