import { searchedText } from "../kit/plain-text";

function textOf(value: unknown): string {
  if (typeof value === "object") return JSON.stringify(value);
  const text = String(value);
  // Amounts are typed as they are read, with their cents.
  return typeof value === "number" && !/\.\d{3}/.test(text) ? value.toFixed(2) : text;
}

const textOfRow = (row: object) =>
  Object.values(row)
    .filter((value) => value !== undefined && value !== null)
    .map(textOf)
    .join(" ");

/** Finds rows by their text, which is made once for each, however much is typed. */
export function createRowSearch<Row extends object>(describe: (row: Row) => string = textOfRow) {
  const texts = new WeakMap<Row, string>();
  return (rows: readonly Row[], search: string): readonly Row[] => {
    const query = searchedText(search.trim());
    if (query === "") return rows;
    return rows.filter((row) => {
      const text = texts.get(row) ?? searchedText(describe(row));
      texts.set(row, text);
      return text.includes(query);
    });
  };
}
