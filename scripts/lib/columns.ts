/** A table: names on the left, figures under their heads. */
export function inColumns(
  heads: readonly string[],
  rows: readonly (readonly [name: string, cells: readonly string[]])[],
): string {
  const width = Math.max(...rows.map(([name]) => name.length));
  return [["", heads] as const, ...rows]
    .map(([name, cells]) =>
      [
        name.padEnd(width),
        ...cells.map((cell, index) => cell.padStart(Math.max(10, heads[index]?.length ?? 0))),
      ].join(" "),
    )
    .join("\n");
}
