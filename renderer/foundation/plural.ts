export { counted, pluralOf } from "../../platform/accounting/records/counted";

const isFeminine = (name: string) => /^\S*(?:ion|ure|ance|ence|té|ée)(?= |$)/i.test(name);
const isSpokenVowel = (name: string) => /^[aeiouyéèêhœ]/i.test(name);
/** "Frais kilométriques": the word has no singular. */
const isSeveral = (name: string) => /^frais(?= |$)/i.test(name);

/** "Nouveau tiers", "Nouvel engagement", "Nouvelle immobilisation": views of one's own name other things. */
export function newOne(name: string): string {
  if (isFeminine(name)) return `Nouvelle ${name}`;
  return `${isSpokenVowel(name) ? "Nouvel" : "Nouveau"} ${name}`;
}

/** "ce tiers", "cet engagement", "cette immobilisation". */
export function thisOne(name: string): string {
  if (isSeveral(name)) return `ces ${name}`;
  if (isFeminine(name)) return `cette ${name}`;
  return `${isSpokenVowel(name) ? "cet" : "ce"} ${name}`;
}

/** "Facture client créée", "Tiers créé". */
export const told = (name: string, done: "créé" | "modifié" | "supprimé") =>
  `${name} ${done}${isFeminine(name) ? "e" : ""}${isSeveral(name) ? "s" : ""}`;
