/** "opérations rapprochées": in French every word takes its s, unless it has one ("tiers ajoutés"). */
export const pluralOf = (words: string) => words.replace(/(?<=\p{L})(?<!s)(?= |$)/gu, "s");

/** "1 pièce", "3 pièces". */
export const counted = (count: number, one: string, several = pluralOf(one)) =>
  `${count} ${count > 1 ? several : one}`;

/** "Nouveau tiers", "Nouvel engagement", "Nouvelle immobilisation": views of one's own name other things. */
export function newOne(name: string): string {
  if (/^\S*(?:ion|ure|ance|ence|té|ée)(?= |$)/.test(name)) return `Nouvelle ${name}`;
  return `${/^[aeiouyéèêhœ]/.test(name) ? "Nouvel" : "Nouveau"} ${name}`;
}
