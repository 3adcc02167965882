const LOCAL = /^(?:\/|~\/|openfile:\/\/)/;

/**
 * Markdown knows no link to a path with blanks, and people name their files with them. Blanks inside
 * code change too: telling code apart would take a parser.
 */
export function encodeLocalPathSpaces(markdown: string): string {
  return markdown
    .split("](")
    .map((piece, index, pieces) => {
      const label = pieces[index - 1] ?? "";
      const end = piece.indexOf(")");
      const isLink = end > 0 && label.lastIndexOf("[") > label.lastIndexOf("]");
      if (!isLink || !LOCAL.test(piece)) return piece;
      return piece.slice(0, end).replaceAll(" ", "%20") + piece.slice(end);
    })
    .join("](");
}
