/**
 * A text as it was before its long words were marked. Apart from what marks them: every window needs this
 * as it starts, and none the patterns of French words.
 */
export const withoutHyphens = (text: string) => text.replace(/[\u00ad\u200b]/g, "");
