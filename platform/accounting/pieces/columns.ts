import { type Columns, quote, type Transaction } from "../core/database";
import { add, type Cents, toEuros } from "../records/money";
import type { Facts } from "./facts";

/** What the record of a piece repeats from its data, for lists and queries. */
interface DerivedColumns {
  /** Left as it is when the data have none. */
  readonly label: string | undefined;
  readonly doc_date: string | null;
  readonly due_date: string | null;
  readonly amount: number | null;
  readonly original_amount: number | null;
  readonly original_currency: string | null;
  readonly booking_rate: number | null;
  readonly booking_rate_date: string | null;
  readonly booking_rate_source: string | null;
}

export function columnsOf(facts: Facts): DerivedColumns {
  const amount = amountOf(facts);
  const foreign = facts.kind === "invoice" ? facts.foreign : undefined;
  const rate = foreign?.rate;
  return {
    label: facts.label,
    doc_date: facts.date ?? null,
    due_date: facts.dueDate ?? null,
    amount: amount === undefined ? null : Math.abs(toEuros(amount)),
    original_amount: foreign ? toEuros(foreign.total) : null,
    original_currency: foreign?.currency ?? null,
    booking_rate: rate ?? null,
    booking_rate_date: rate ? (facts.date ?? null) : null,
    booking_rate_source: rate ? "annotation" : null,
  };
}

export function amountOf(facts: Facts): Cents | undefined {
  switch (facts.kind) {
    case "invoice":
      return facts.total;
    case "payslip":
      return facts.net;
    case "tax_notice":
      return facts.amount;
    case "entry":
      return add(...facts.lines.map(({ debit }) => debit));
    default:
      return undefined;
  }
}

/** What lists and queries look for in the metadata. */
export function metadataOf(facts: Facts): Readonly<Record<string, string | boolean | null>> {
  switch (facts.kind) {
    case "invoice":
      return {
        invoice_number: facts.number ?? null,
        accounting_category: facts.category ?? null,
        ...refund(facts),
      };
    case "entry":
      return {
        ...(facts.entryKind && { type_od: facts.entryKind }),
        ...(facts.label && { libelle: facts.label }),
      };
    case "payslip":
    case "tax_notice":
      return refund(facts);
    default:
      return {};
  }
}

/** The amount of the record has no sign: the total of an invoice is below zero where its deposit was higher. */
const refund = (facts: Facts): Readonly<Record<string, boolean>> =>
  (amountOf(facts) ?? 0) < 0 ? { is_refund: true } : {};

/** Writes the record of a piece only when something differs, so that the history stays true. */
export async function changeColumns(
  tx: Transaction,
  documentId: string,
  columns: Columns,
): Promise<void> {
  const given = Object.entries(columns).filter(([, value]) => value !== undefined);
  const pairs = given.map(([name], index) => ({ name: quote(name), place: `$${index + 2}` }));
  const sets = pairs.map(({ name, place }) => `${name} = ${place}`);
  const differs = pairs.map(({ name, place }) => `${name} IS DISTINCT FROM ${place}`);
  await tx.run(
    `UPDATE document SET ${sets.join(", ")} WHERE id = $1 AND (${differs.join(" OR ")})`,
    [documentId, ...given.map(([, value]) => value)],
  );
}
