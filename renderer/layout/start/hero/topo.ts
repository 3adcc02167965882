/**
 * Samples a sum of three drifting sine waves at each character and prints a glyph where the height
 * is close to a multiple of the spacing.
 */
const CONTOUR_SPACING = 1.8;
const CONTOUR_WIDTH = 0.15;
const CONTOUR_CHARS = [".", ",", ":"];
const TOPO_CHAR_ASPECT = 0.49;

/** Lines of equal height in a land that moves slowly. */
export function topoFrame(columns: number, rows: number, t: number): string {
  const glyphAt = (column: number, y: number) => {
    const x = TOPO_CHAR_ASPECT * column;
    const height =
      Math.sin(0.13 * x + 0.07 * t) +
      0.8 * Math.sin(0.17 * y - 0.05 * t) +
      0.7 * Math.sin(0.1 * x + 0.12 * y + 0.03 * t);
    // The nearest contour: a height of 1.9 gives level 1 at 1.8, and 0.1 away is still a line.
    const level = Math.floor(height / CONTOUR_SPACING + 0.5);
    const isLine = Math.abs(height - CONTOUR_SPACING * level) < CONTOUR_WIDTH;
    const { length } = CONTOUR_CHARS;
    // Levels can be negative; -1 becomes 2, a valid index.
    return isLine ? CONTOUR_CHARS[((level % length) + length) % length] : " ";
  };
  return Array.from({ length: rows }, (_, row) =>
    Array.from({ length: columns }, (_, column) => glyphAt(column, row)).join(""),
  ).join("\n");
}
