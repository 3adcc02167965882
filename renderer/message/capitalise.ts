/** A name with a capital letter; the rest stays as it was written. */
export const capitalise = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);
