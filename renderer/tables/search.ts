import { findsWords, wordsText } from "../kit/plain-text";

/** Amounts and days are typed as they are read: with their cents, and "31/03/2024". */
export function searchTextOf(value: unknown): string {
  if (typeof value === "object") return JSON.stringify(value);
  const text = String(value);
  if (typeof value === "number") {
    if (Number.isInteger(value)) return `${text}.00`;
    return text.at(-2) === "." ? `${text}0` : text;
  }
  return /^\d{4}-\d\d-\d\d/.test(text)
    ? `${text} ${text.slice(8, 10)}/${text.slice(5, 7)}/${text.slice(0, 4)}`
    : text;
}

const textOfRow = (row: object) =>
  Object.values(row)
    .filter((value) => value !== undefined && value !== null)
    .map(searchTextOf)
    .join(" ");

/** Finds rows by their text, which is made once for each, however much is typed. */
export function createRowSearch<Row extends object>(describe: (row: Row) => string = textOfRow) {
  const texts = new WeakMap<Row, string>();
  return (rows: readonly Row[], search: string): readonly Row[] => {
    if (search.trim() === "") return rows;
    const isFound = findsWords(search);
    return rows.filter((row) => {
      const text = texts.get(row) ?? wordsText(describe(row));
      texts.set(row, text);
      return isFound(text);
    });
  };
}
