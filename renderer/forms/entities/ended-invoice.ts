import { type Fields, listOf, textOf } from "../../foundation/values";
import { parseTypedAmount } from "../../tables/amount";
import { hasEntityFieldValue } from "./form-values";

/** The invoice that was just chosen in a line of an entry, and how much of it was typed there. */
export function chosenInvoice(column: string, before: unknown, rows: readonly Fields[]) {
  const former = listOf<Fields>(before).map((row) => row[column]);
  const line = rows.find(
    (row) => hasEntityFieldValue(row[column]) && !former.includes(row[column]),
  );
  if (!line) return undefined;
  const typed = parseTypedAmount(textOf(line.credit) || textOf(line.debit));
  return { document_id: line[column], ...(typed && { montant: typed }) };
}

/** The entry that ends it, unless somebody wrote other lines than these. */
export function endingInstead(
  rows: readonly Fields[],
  ending: readonly Fields[],
  libelle: unknown,
): readonly Fields[] | undefined {
  const accounts = ending.map(({ compte }) => compte);
  const isOpen = ({ compte }: Fields) => !hasEntityFieldValue(compte) || accounts.includes(compte);
  if (ending.length === 0 || rows.length > ending.length || !rows.every(isOpen)) return undefined;
  return ending.map((line) => ({ ...line, libelle }));
}
