import { subtract, toCents, toEuros, total } from "./money";
import type { ProposedEntry } from "./workflow-actions";

/** The VAT in a part of an invoice, by the account that holds it. */
export interface VatPart {
  readonly account: string;
  readonly amount: number;
}

/** A discount is a few percent of an invoice: more than that is still to be paid. */
export const mayBeDiscount = (left: number, price: number) => left <= price * 0.05;

/** What a discount is in the books, given to a customer or had from a supplier. */
export const discountTerms = (isSale: boolean) =>
  isSale
    ? { type_od: "escompte_accorde", result: "665", justification: "Retenu à son règlement" }
    : { type_od: "escompte_obtenu", result: "765", justification: "Retenu à son règlement" };

interface GivenUp {
  readonly invoice: string;
  readonly isSale: boolean;
  /** In euros, with VAT. */
  readonly left: number;
  readonly vat: readonly VatPart[];
  /** On which its third party owes it. */
  readonly owed?: string;
  /** What is lost on it, or won. */
  readonly result: string;
}

/** Lines that end an invoice without a payment: nobody owes the VAT in what nobody pays. */
export function linesEnding({ invoice, isSale, left, vat, owed, result }: GivenUp) {
  const on = (compte: string, amount: number, isDebit: boolean) => ({
    compte,
    debit: isDebit ? amount : null,
    credit: isDebit ? null : amount,
  });
  const net = toEuros(subtract(toCents(left), total(vat.map(({ amount }) => amount))));
  const debt = { ...on(owed ?? (isSale ? "411" : "401"), left, !isSale), document_id: invoice };
  const rest = [
    on(result, net, isSale),
    ...vat.map(({ account, amount }) => on(account, amount, isSale)),
  ];
  return (isSale ? [...rest, debt] : [debt, ...rest]) satisfies ProposedEntry["lignes"];
}
