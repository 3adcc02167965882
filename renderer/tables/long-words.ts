import { hyphenateSync } from "hyphen/fr";

/** Marks the places where long French words may be parted: browsers rarely have the dictionary for it. */
export const withHyphens = (text: string) => hyphenateSync(text, { minWordLength: 11 });
