/** One line of the legal entries file, as the books hold it. */
export interface LegalLine {
  /**
   * Tells which lines belong together. It isn't written to the file, but the count of entries
   * rests on it.
   */
  readonly header_id: string;
  readonly journal_code: string;
  readonly journal_label: string;
  readonly ecriture_num: string;
  /** Days as the books write them: 2025-12-31. */
  readonly entry_date: string;
  readonly account_code: string;
  readonly account_label: string;
  readonly third_party_id: string | null;
  readonly third_party_name: string | null;
  readonly piece_ref: string | null;
  readonly piece_date: string | null;
  readonly line_no: number;
  readonly line_label: string;
  readonly entry_label: string;
  readonly debit: number;
  readonly credit: number;
  readonly lettering_code: string | null;
  readonly lettering_date: string | null;
  readonly approved_on: string;
  readonly currency: string | null;
  /**
   * Its sign doesn't matter: the file takes the sign from the side of the line.
   */
  readonly currency_amount: number | null;
}

/**
 * One table serves the first row, the rows and the description, so a column added or moved here
 * changes in all three at once.
 */
type Column = readonly [name: string, meaning: string, value: (line: LegalLine) => string];

const day = (date: string | null) => (date ?? "").replaceAll("-", "");
/**
 * 1234.5 becomes "1234,50": two decimals, and nothing between the thousands.
 */
const amount = (euros: number) => euros.toFixed(2).replace(".", ",");

/** A tab or a line's end inside a text would break the file, which knows no quotation marks. */
function plainText(text: string | null): string {
  // "Loyer⇥de mars | bureau", with a tab at the arrow, becomes "Loyer de mars bureau": each run of
  // such signs turns into a space, then spaces in a row shrink to one.
  return (text ?? "")
    .replace(/[\p{Cc}\p{Zl}\p{Zp}|]+/gu, " ")
    .replace(/ {2,}/g, " ")
    .trim();
}

/** Third parties are told on the accounts that are kept by third party, and there alone. */
const subLedger = /^(40|41|42|455|467)/;

function party(line: LegalLine): readonly [code: string, name: string] {
  const name = plainText(line.third_party_name);
  // Code and name are filled together or not at all. A line on 401000 with a known third party has
  // both, one on 512000 has neither, even if it names a third party.
  if (!subLedger.test(line.account_code) || !line.third_party_id || !name) return ["", ""];
  return [line.third_party_id, name];
}

/** What stands where there is no piece. */
export function fixedReference({ journal_code, entry_date }: LegalLine): string {
  // A sale of 2026-03-12 in journal VE gets "VE2026", as does every other line of that journal and
  // year. The description lists these values, so it has to use this same function.
  return `${journal_code}${entry_date.slice(0, 4)}`;
}

function reason({ line_label, entry_label, journal_label }: LegalLine): string {
  // A label without any letter says nothing: with "2024-117" on the line and "Loyer" on the entry,
  // "Loyer" is taken. The journal's label is the last resort.
  const inWords = [line_label, entry_label].map(plainText).find((text) => /\p{L}/u.test(text));
  return inWords ?? plainText(journal_label);
}

function foreign({ currency, currency_amount, debit }: LegalLine): readonly [string, string] {
  if (!currency || currency === "EUR" || !currency_amount) return ["", ""];
  // 100 USD on a credit line gives "-100,00", whatever sign the books hold. Euros, and amounts
  // that are null or zero, leave both fields empty.
  return [amount(debit > 0 ? Math.abs(currency_amount) : -Math.abs(currency_amount)), currency];
}

/** The legal columns in their order, with what the description says of them. */
export const columns: readonly Column[] = [
  ["JournalCode", "code du journal", (line) => plainText(line.journal_code)],
  ["JournalLib", "libellé du journal", (line) => plainText(line.journal_label)],
  ["EcritureNum", "numéro de l’écriture", (line) => plainText(line.ecriture_num)],
  ["EcritureDate", "date de comptabilisation", (line) => day(line.entry_date)],
  ["CompteNum", "numéro de compte", (line) => line.account_code],
  ["CompteLib", "libellé de compte", (line) => plainText(line.account_label)],
  ["CompAuxNum", "numéro de compte auxiliaire (tiers)", (line) => party(line)[0]],
  ["CompAuxLib", "libellé de compte auxiliaire (tiers)", (line) => party(line)[1]],
  [
    "PieceRef",
    "référence de la pièce justificative",
    (line) => plainText(line.piece_ref) || fixedReference(line),
  ],
  [
    "PieceDate",
    "date de la pièce, à défaut date de comptabilisation",
    (line) => day(line.piece_date ?? line.entry_date),
  ],
  ["EcritureLib", "libellé de l’écriture", reason],
  ["Debit", "montant au débit, en euros", (line) => amount(line.debit)],
  ["Credit", "montant au crédit, en euros", (line) => amount(line.credit)],
  ["EcritureLet", "code de lettrage", (line) => lettering(line)[0]],
  ["DateLet", "date de lettrage", (line) => lettering(line)[1]],
  ["ValidDate", "date de validation de l’écriture", (line) => day(line.approved_on)],
  ["Montantdevise", "montant en devise, négatif au crédit", (line) => foreign(line)[0]],
  ["Idevise", "devise (code ISO)", (line) => foreign(line)[1]],
];

function lettering({ lettering_code, lettering_date }: LegalLine): readonly [string, string] {
  // A code without its date, or a date without its code, is left out: the two fields are filled
  // together.
  return lettering_code && lettering_date ? [lettering_code, day(lettering_date)] : ["", ""];
}

const rowOf = (fields: readonly string[]) => `${fields.join("\t")}\r\n`;

export const firstRow = rowOf(columns.map(([name]) => name));

export function writeRows(lines: readonly LegalLine[]): string {
  // Each row brings its own CR LF, so batches can be written one after another with nothing
  // between them. No lines give an empty text.
  return lines.map((line) => rowOf(columns.map(([, , value]) => value(line)))).join("");
}

/** Nine digits, "FEC" and the day on which the exercise closes. */
export function legalName(siren: string, closing: string): string {
  // "123456789" and "2026-12-31" give "123456789FEC20261231". The caller adds the ending.
  return `${siren}FEC${day(closing)}`;
}
