import { plainText, searchedText } from "../plain-text";

/** Whether an option has the query in one of its texts, or begins with it; nothing for a blank query. */
export function searchFor<Option>(
  query: string,
  texts: (option: Option) => string[],
  place: "includes" | "startsWith" = "includes",
) {
  const needle = searchedText(query.trim());
  if (!needle) return undefined;
  return (option: Option) => texts(option).some((text) => searchedText(text)[place](needle));
}

/**
 * Where letters typed in a list lead: to the next text that begins with them. One letter typed
 * again and again walks through the texts with that letter.
 */
export function findByLetters(texts: string[], letters: string, from: number): number {
  const needle = plainText(letters);
  const [first = ""] = needle;
  const isRepeated = needle.length > 1 && [...needle].every((letter) => letter === first);
  const whole = texts.findIndex((text) => plainText(text) === needle);
  // SAS means itself, also where SASU stands before it.
  if (needle.length > 1 && whole >= 0) return whole;
  const wanted = isRepeated ? first : needle;
  const start = wanted.length === 1 ? from + 1 : Math.max(from, 0);
  for (let step = 0; step < texts.length; step++) {
    const index = (start + step) % texts.length;
    if (plainText(texts[index] ?? "").startsWith(wanted)) return index;
  }
  return -1;
}
