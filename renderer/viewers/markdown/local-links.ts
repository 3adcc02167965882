/** A file below the company's folder, as models like to name it: "exports/FEC 2025.txt". */
export const shortPath = /^(?:\.\/)?[^\s/\\.:?#%~][^/\\.:?#%]*\/[^/\\]/;
const LOCAL = new RegExp(`^(?:/|~/|openfile://)|${shortPath.source}`);
const TITLE = /\s["']/;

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
      const path = piece.slice(0, Math.max(end, 0));
      if (!isLink || !LOCAL.test(path) || TITLE.test(path)) return piece;
      return path.replaceAll(" ", "%20") + piece.slice(end);
    })
    .join("](");
}
