import { hyphenateSync } from "hyphen/fr";

/**
 * Marks the places where long French words may be parted, which browsers rarely have the dictionary for,
 * and names of files behind their underscores.
 */
export const withHyphens = (text: string) =>
  hyphenateSync(text, { minWordLength: 11 }).replace(/_(?=\S)/g, "_\u200b");
