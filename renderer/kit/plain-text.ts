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

/** The same for a search by words: an amount is one of them, written "1 380.50" or "1380,50". */
export const wordsText = (text: string) =>
  plainText(text)
    .replace(/(?<!\d)\d{1,3}(\s\d{3})+(?!\d)/g, (amount) => amount.replace(/\s/g, ""))
    .replaceAll(".", ",");

/** "aide" in "aide-comptable", but "iri" of "iris" not in "mairie". */
function endsWord(text: string, end: string): boolean {
  return text
    .split(end)
    .slice(1)
    .some((rest) => !/^\p{L}/u.test(rest));
}

/**
 * Whether a `wordsText` holds all words that were typed, in any order, "aides" also where it says "aide". Copied
 * amounts bring their "€" along.
 */
export function findsWords(typed: string): (text: string) => boolean {
  const words = wordsText(typed.replaceAll("€", " "))
    .trim()
    .split(/\s+/)
    .map((word) => {
      const [, single] = /^(.*\p{L}{3})[sx]$/u.exec(word) ?? [];
      return { word, single };
    });
  return (text) =>
    words.every(({ word, single }) => text.includes(word) || (single && endsWord(text, single)));
}
