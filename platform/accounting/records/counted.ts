/** "opérations rapprochées": in French every word takes its s, unless it has one ("tiers ajoutés") or joins two. */
export const pluralOf = (words: string) => words.replace(/(?<=\p{L})(?<!s|\bou)(?= |$)/gu, "s");

/** "1 pièce", "3 pièces". */
export const counted = (count: number, one: string, several = pluralOf(one)) =>
  `${count} ${count > 1 ? several : one}`;
