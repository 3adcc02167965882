const legalForms = /\b(sas|sasu|sarl|eurl|sa|sci|snc|scop|ei|eirl|selarl|gmbh|ltd|inc|llc)\b/g;

/** "SCI Martin": a company, and not who bears that name. */
export const isCompanyName = (name: string) =>
  /\b(sas|sasu|sarl|eurl|sa|sci|snc|scop|selarl|gmbh|ltd|inc|llc)\b/.test(plainWords(name));

const ligatures: Readonly<Record<string, string>> = { œ: "oe", Œ: "OE", æ: "ae", Æ: "AE" };

/** As people type who leave accents out, "voeux" for "vœux" too. */
export const withoutAccents = (text: string) =>
  text
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .replace(/[œŒæÆ]/g, (one) => ligatures[one] ?? one);

/** A text as rules look for words in it. */
export const plainWords = (text: string) => withoutAccents(text).toLowerCase();

/** A name without what varies from one print to the next: case, accents, dots, legal form. */
export function plainName(name: string): string {
  const plain = withoutAccents(name)
    .toLowerCase()
    .replace(/\./g, "")
    .replace(/[^\p{L}\p{N}]+/gu, " ")
    .trim();
  return plain.replace(legalForms, "").replace(/\s+/g, " ").trim() || plain;
}

/** Whether a name is another one with a slip put right: a space, or a letter or two of one word. */
export function isNameCorrected(before: string, now: string): boolean {
  const [former, words] = [before, now].map((name) => plainName(name).split(" "));
  if (!former || !words || former.join("") === words.join("")) return true;
  const changed = words.flatMap((word, at) => (word === former[at] ? [] : [[former[at], word]]));
  const isOneWord = former.length === words.length && changed.length === 1;
  return isOneWord && changed.every(([one = "", other = ""]) => isSlip(one, other));
}

/** Short words differ by a letter from many others, and so do numbers. */
function isSlip(one: string, other: string): boolean {
  const shorter = Math.min(one.length, other.length);
  if (shorter < 5 || /\d/.test(one + other)) return false;
  let [start, end] = [0, 0];
  while (start < shorter && one[start] === other[start]) start += 1;
  while (end < shorter - start && one.at(-1 - end) === other.at(-1 - end)) end += 1;
  return Math.max(one.length, other.length) - start - end <= (shorter < 8 ? 1 : 2);
}

/** SIREN inside a SIREN, a SIRET or a French VAT number. */
export function sirenIn(number: string | null | undefined): string | undefined {
  const digits = number?.replace(/[\s.]/g, "") ?? "";
  const french = /^FR[0-9A-Z]{2}(\d{9})$/i.exec(digits);
  return french?.[1] ?? (/^\d{9}(\d{5})?$/.test(digits) ? digits.slice(0, 9) : undefined);
}

/** A VAT number in one piece; what a register numbers ("HRB 123456 B") has fewer digits. */
export function vatNumberIn(text: string | null | undefined): string | undefined {
  const number = text?.replace(/[\s.-]/g, "").toUpperCase() ?? "";
  return /^[A-Z]{2}(?=(?:[A-Z]*\d){7})[0-9A-Z]{7,13}$/.test(number) ? number : undefined;
}

/** A text as the name of a file, on every system. */
export const fileNameOf = (text: string) =>
  text.replace(/[\p{Cc}<>:"/\\|?*]+/gu, "-").replace(/^[. ]+/, "");
