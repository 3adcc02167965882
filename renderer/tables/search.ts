import { searchedText } from "../kit/plain-text";

const textOf = (value: unknown) =>
  typeof value === "object" ? JSON.stringify(value) : String(value);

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
