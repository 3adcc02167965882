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

/** A heading of two digits groups accounts, and isn't one. */
const SHORTEST_ACCOUNT = 3;

/** Balances of other programs write accounts with more digits: 411000 means 411, and 101300 means 101. */
export function accountMeant(typed: string, known: ReadonlySet<string>): string {
  const number = typed.replace(/\s/g, "");
  if (!/^\d+$/.test(number)) return typed;
  for (let length = number.length; length >= SHORTEST_ACCOUNT; length -= 1) {
    const account = number.slice(0, length);
    if (known.has(account)) return account;
  }
  return typed;
}

/** Each word stands behind a space. */
const wordsIn = (text: string) => ` ${text.replace(/[^\p{L}\d]/gu, " ")}`;

/**
 * Where letters typed in a list lead: to the next text that begins with them, else to one with a word that
 * does. One letter typed again and again walks through the texts with that letter.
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
  const places = texts.map((_, step) => (start + step) % texts.length);
  const findText = (isFound: (text: string) => boolean) =>
    places.find((place) => isFound(plainText(texts[place] ?? "")));
  return (
    findText((text) => text.startsWith(wanted)) ??
    findText((text) => wordsIn(text).includes(wordsIn(wanted))) ??
    -1
  );
}
