/** A text as people search for it: no capitals, no accents. */
export const plainText = (text: string) =>
  text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();
