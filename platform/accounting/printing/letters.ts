const replaced: Readonly<Record<string, string>> = {
  "\u202f": "\u00a0",
  "\u2009": "\u00a0",
  "\u2011": "-",
  "\u2212": "-",
  "→": "->",
};

/** Browsers alone know where to break a word. */
const softHyphen = "\u00ad";

/** The text in the letters that a typeface has: others lose their accents first. */
export function printable(text: string, isThere: (letter: string) => boolean): string {
  const line = text.replace(/\s*[\r\n\t]+\s*/g, " ").replaceAll(softHyphen, "");
  return [...line.normalize("NFC")]
    .map((letter) => {
      if (isThere(letter)) return letter;
      const plain = replaced[letter] ?? letter.normalize("NFKD").replace(/\p{M}/gu, "");
      return [...plain].every(isThere) ? plain : "?";
    })
    .join("");
}

/** Cuts a text into lines that are not wider than asked; a word that is too long is cut itself. */
export function wrap(text: string, width: number, widthOf: (text: string) => number): string[] {
  const lines: string[] = [];
  let line = "";
  for (const word of text.split(" ")) {
    const longer = line ? `${line} ${word}` : word;
    if (widthOf(longer) <= width) {
      line = longer;
      continue;
    }
    if (line) lines.push(line);
    line = word;
    while (widthOf(line) > width && line.length > 1) {
      let fits = line.length - 1;
      while (fits > 1 && widthOf(line.slice(0, fits)) > width) fits -= 1;
      lines.push(line.slice(0, fits));
      line = line.slice(fits);
    }
  }
  return [...lines, line];
}
