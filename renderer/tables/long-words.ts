const vowel = "[aeiouyàâäéèêëîïôöùûüœ]";
const consonant = "[b-df-hj-np-tv-xzç]";
/** What a syllable can begin with. No word is parted before an x. */
const beginning = "(?:[bcdfgkptv][lr]|[cpt]h|gn|qu|[b-df-hj-np-tvwzç])";
const syllable = new RegExp(`${vowel}${consonant}*?(?=${beginning}${vowel})`, "gi");
const leastBefore = 3;
/** Endings that aren't spoken, as in "déductibles", don't stand alone. */
const leastAfter = 5;

/** Marks the places where long French words may be parted: browsers rarely have the dictionary for it. */
export const withHyphens = (text: string) =>
  text.replace(/\p{L}{11,}/gu, (word) =>
    word.replace(syllable, (part: string, start: number) => {
      const end = start + part.length;
      return end < leastBefore || word.length - end < leastAfter ? part : `${part}\u00ad`;
    }),
  );

/** Marks that nobody sees would keep a pasted name from being found. */
export function copyWithoutHyphens(event: ClipboardEvent) {
  const text = String(getSelection());
  if (!text.includes("\u00ad")) return;
  event.clipboardData?.setData("text/plain", text.replaceAll("\u00ad", ""));
  event.preventDefault();
}
