import { findsWords, plainText, wordsText } from "../plain-text";

/** Whether an option's texts hold all words of the query; nothing for a blank one. */
export function searchFor<Option>(query: string, texts: (option: Option) => string[]) {
  if (!query.trim()) return undefined;
  const isFound = findsWords(query);
  return (option: Option) => isFound(texts(option).map(wordsText).join(" "));
}

/**
 * Which of the found options is meant: whoever types 512 means this account, not 1512, and whoever types
 * "frais de" means "Frais de port" before "Frais bancaires de tenue de compte". The first text of an option is its
 * name; of the others, which only help to find it, a whole one counts as much.
 */
export function meantBy<Option>(
  query: string,
  texts: (option: Option) => string[],
  options: readonly Option[],
) {
  const needle = wordsText(query.trim());
  const stands = (place: "startsWith" | "includes") => (option: Option) =>
    texts(option).some((text) => wordsText(text)[place](needle));
  const isNamed = (option: Option) => {
    const [name = "", ...others] = texts(option).map(wordsText);
    return name.startsWith(needle) || others.includes(needle);
  };
  const isSaid = [isNamed, stands("startsWith"), stands("includes")].find((test) =>
    options.some(test),
  );
  return needle ? (isSaid ?? searchFor(query, texts)) : undefined;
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
