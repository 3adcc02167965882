import { asStored, type Reader } from "../core/database";
import { lineData } from "../pieces/amount-lines";
import { answerSql } from "../pieces/answers";
import { dataWithout } from "../pieces/data";
import type { AmountLine, Answer, Data, Piece } from "../pieces/facts";
import { groupBy } from "../records/group";
import { add, type Cents, toEuros } from "../records/money";
import type { Payer } from "../records/takings";

/** An invoice takes off payments alone: it counts as a whole, with all of its VAT. */
export const onlyPaid = "paid";

/** What an invoice says once it is known what its deposits were. */
export interface TakenOff {
  readonly answer: "billed" | typeof onlyPaid;
  /** Ids of the movements by which deposits were paid. */
  readonly payments: readonly string[];
  /** What card services kept of some of them, in euros. */
  readonly kept?: Answer["kept"];
  readonly data: Data;
}

/** It came before an invoice, and may be the deposit that this one takes off. */
export interface EarlyPayment {
  readonly id: string;
  readonly label: string;
  readonly amount: Cents;
  /** Somebody told that it pays this invoice. */
  readonly isOwn: boolean;
  /** The bank names the other party. */
  readonly isNamed: boolean;
  /** The card service that sent it, which keeps its fee. */
  readonly service?: Payer | undefined;
}

/** In SQL: ids of payments that were other invoices' deposits. Two customers pay the same price by cheque. */
export const depositsOfOthers = (piece: string) => `
  SELECT jsonb_array_elements_text(other.metadata #> '{answers,deposit_invoiced,about}') FROM document other
  WHERE ${answerSql("other", "deposit_invoiced")} = '${onlyPaid}' AND other.id <> ${piece} AND counts(other)`;

/** The data of an invoice without what was found out about its deposits. */
export const ownData = (tx: Reader, piece: Piece): Promise<Data> =>
  dataWithout(tx, piece, "deposit_invoiced", "invoices_counted");

/** The data of an invoice before deposits come off that have their own bill: what is told of its VAT is about these. */
export const wholeData = (tx: Reader, piece: Piece): Promise<Data> =>
  dataWithout(tx, piece, "advance_to_deduct", "invoices_counted");

export const invoiceData = (
  lines: readonly AmountLine[],
  has_taxes: unknown,
  total = add(...lines.flatMap(({ net, vat }) => [net, vat])),
): Data =>
  asStored({
    montants: {
      ttc: toEuros(total),
      has_taxes,
      detail_ht: [...groupBy(lines, ({ vatRate }) => vatRate)].map(([rate, alike]) => ({
        montant_ht: toEuros(add(...alike.map(({ net }) => net))),
        taux_tva: rate.toFixed(2),
      })),
    },
    lignes_economiques: lines.map(lineData),
  });
