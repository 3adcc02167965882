import { asStored, type Reader } from "../core/database";
import { advanceCategory, lineData } from "../pieces/amount-lines";
import { withAnswers } from "../pieces/answers";
import { findPiece } from "../pieces/data";
import type { AmountLine, Data, Piece } from "../pieces/facts";
import { groupBy } from "../records/group";
import { add, toEuros } from "../records/money";

/** An invoice takes off payments alone: it counts as a whole, with all of its VAT. */
export const onlyPaid = "paid";

/** What an invoice says once it is known what its deposits were. */
export interface TakenOff {
  readonly answer: "billed" | typeof onlyPaid;
  /** Ids of the movements by which deposits were paid. */
  readonly payments: readonly string[];
  readonly data: Data;
}

export const takesOff = ({ category, net }: AmountLine) => category === advanceCategory && net < 0;

/** The data of an invoice without what was found out about its deposits. */
export async function ownData(tx: Reader, { id, answers }: Piece): Promise<Data> {
  const { extract_json } = await findPiece(tx, id);
  const { deposit_invoiced: _, ...others } = answers;
  return withAnswers(extract_json ?? {}, others);
}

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
