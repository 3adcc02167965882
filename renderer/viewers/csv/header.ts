import { plainText } from "../../kit/plain-text";

/** What banks and cash registers write over their columns. */
const HEADER_KEYWORDS = [
  "date",
  "libelle",
  "label",
  "montant",
  "amount",
  "debit",
  "credit",
  "solde",
  "balance",
  "description",
  "operation",
  "reference",
  "valeur",
  "poste",
  "sens",
  "iban",
  "compte",
];

/** Some export the name of the account and its balance first; the columns begin below. */
const PREAMBLE_LINES = 15;

function isKnownHeader(field: string): boolean {
  const words = plainText(field).replace(/[^a-z0-9]+/g, " ");
  return HEADER_KEYWORDS.some((keyword) => words.includes(keyword));
}

const looksLikeDate = (field: string) =>
  /^\d{1,4}[./-]\d{1,2}(?:[./-]\d{2,4})?$/.test(field.trim());

export const looksLikeAmount = (field: string) =>
  /^[+-]?(?:\d+(?:[.,]\d+)?|\d{1,3}(?:,\d{3})+\.\d+)$/.test(field.replace(/[\s€$£]/g, ""));

const filledFields = (record: readonly string[]) =>
  record.map((field) => field.trim()).filter(Boolean);

export function shouldUseFirstRowAsHeader(records: readonly (readonly string[])[]): boolean {
  const [first, second] = records;
  if (!first || !second) return false;
  const fields = filledFields(first);
  if (fields.length === 0) return false;
  // "Carte Total Essence" holds "sens", but on a day and with an amount it is a movement.
  if (fields.some(looksLikeDate) && fields.some(looksLikeAmount)) return false;
  if (fields.some(isKnownHeader)) return true;
  if (fields.some((field) => looksLikeDate(field) || looksLikeAmount(field))) return false;
  return fields.filter((field) => /[a-z]/i.test(field)).length >= Math.ceil(0.75 * fields.length);
}

const namesIn = (record: readonly string[] = []) =>
  filledFields(record).filter((field) => /\p{L}/u.test(field) && !/\d/.test(field));

/** How many lines of text stand above the columns. */
export function countPreamble(
  records: readonly (readonly string[])[],
  columnCount: number,
): number {
  /** Most columns have a name without figures. */
  const areNames = (names: readonly string[]) => names.length > columnCount / 2;
  // A first line with names is the header: "solde" or "débit" further down belongs to a row.
  if (areNames(namesIn(records[0]))) return 0;
  const start = records
    .slice(0, PREAMBLE_LINES)
    .map(namesIn)
    .findIndex((names) => areNames(names) && names.filter(isKnownHeader).length > 1);
  return start > 0 && start < records.length - 1 ? start : 0;
}

/** One name for each column; those that come again are numbered. */
export function buildHeaders(
  records: readonly (readonly string[])[],
  hasHeader: boolean,
  columnCount: number,
): string[] {
  const seen = new Map<string, number>();
  return Array.from({ length: columnCount }, (_, index) => {
    const given = hasHeader ? records[0]?.[index]?.trim() : "";
    const name = given || `Colonne ${index + 1}`;
    const count = (seen.get(name) ?? 0) + 1;
    seen.set(name, count);
    return count > 1 ? `${name} ${count}` : name;
  });
}
