import type { Reader, Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { namedBy } from "../records/bank-texts";
import { subtract, toCents, toEuros, total } from "../records/money";
import { isUsualFee, type ToldMeans } from "../records/takings";
import { forPayer } from "../records/till-reports";
import { loadSettlementState } from "./settlement";
import { findSharedFees, payByRest, payBySharedFees, type SharedFee } from "./shared-fees";
import {
  billedFees,
  feesAround,
  findWithheldFees,
  monthOf,
  spendFees,
  type WithheldFee,
} from "./withheld-fees";

/** What a payout left of a closing. */
interface ClosingRest extends WithheldFee {
  readonly closing: string;
  readonly name: string;
}

/** What payouts kept, in all to the cent what a bill of fees asks for. */
export interface KeptRests {
  readonly rests: readonly ClosingRest[];
  /** Where somebody told a part of it as a fee already. */
  readonly fees: readonly WithheldFee[];
  /** Instead of both, where more than the fees is left of the closings. */
  readonly shared?: readonly SharedFee[];
}

/** Nobody pays it any more: the service kept it, and may bill it under another name than it pays by. */
export async function findClosingRests(tx: Reader, piece: Piece): Promise<KeptRests | undefined> {
  const { facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "purchase" || facts.variant === "credit_note") {
    return undefined;
  }
  const found = await restsAround(tx, piece.id);
  const thirdParty = facts.sender?.name;
  const rests = found.flatMap(({ sold, means, ...rest }) => {
    const { open } = forPayer(rest.label, { open: toCents(rest.amount), means });
    const isKept = isUsualFee(open, toCents(sold)) || namedBy(rest.label, { thirdParty });
    return open > 0 && isKept ? [{ ...rest, amount: toEuros(open) }] : [];
  });
  if (found.length === 0 || !facts.date) return undefined;
  const { due, settled, candidates } = await loadSettlementState(tx, piece);
  const left = subtract(due, settled);
  if (left <= 0 || candidates.length > 0) return undefined;
  const payers = new Set(rests.map(({ payer }) => payer));
  const fees = (await feesAround(tx, facts.date)).filter(({ payer }) => payers.has(payer));
  const whole = rests.find(({ amount }) => toCents(amount) === left);
  const inOrder = (one: WithheldFee, other: WithheldFee) => one.day.localeCompare(other.day);
  const kept = [...rests, ...fees].toSorted(inOrder);
  const run = new Set(whole ? [whole] : billedFees(kept, left, monthOf(facts.date)));
  const own = rests.filter((one) => run.has(one)).toSorted(inOrder);
  if (await findWithheldFees(tx, piece)) return undefined;
  if (own.length === 0) {
    const bill = { id: piece.id, date: facts.date, biller: thirdParty, open: left };
    const shared = await findSharedFees(tx, bill);
    return shared.length > 0 ? { rests: [], fees: [], shared } : undefined;
  }
  return { rests: own, fees: fees.filter((one) => run.has(one)) };
}

/** Each with the last payout that it was left by; the nearest closing first. */
const restsAround = (tx: Reader, bill: string) =>
  tx.all<ClosingRest & { readonly sold: number; readonly means: ToldMeans }>(
    `SELECT closing.id AS closing, coalesce(closing.metadata->>'invoice_number', party.name) AS name,
       left_to_pay AS amount, closing.amount AS sold, closing_means(closing) AS means, payout.*
     FROM document bill JOIN document closing ON closing.nature = 'FACTURE_CLIENT' AND counts(closing)
       AND closing.doc_date BETWEEN bill.doc_date - 45 AND bill.doc_date + 10
     JOIN third_party party ON party.id = closing.third_party_id
       -- A marketplace may buy what it sells.
       AND (is_of_till(party.name) OR party.id = bill.third_party_id)
     JOIN v_open_doc_balance balance ON balance.id = closing.id AND left_to_pay > 0
     CROSS JOIN LATERAL (
       SELECT item.id, group_id, value_date AS day, label, payer_words(label) AS payer
       FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
       JOIN bank_transaction txn ON txn.id = txn_id AND txn.amount > 0
       WHERE doc_id = closing.id ORDER BY value_date DESC, txn.id LIMIT 1) AS payout
     WHERE bill.id = $1 AND bills_fees(bill)
     ORDER BY abs(closing.doc_date - bill.doc_date), closing.id`,
    [bill],
  );

/** Each payout then was for all that was left, less its part of the bill. */
export async function payByRests(tx: Transaction, bill: string): Promise<void> {
  const [piece] = await loadPieces(tx, [bill]);
  const found = piece && (await findClosingRests(tx, piece));
  if (!found) return;
  if (found.shared) return payBySharedFees(tx, bill, found.shared);
  for (const rest of found.rests) await payByRest(tx, bill, rest);
  await spendFees(tx, bill, found.fees, total(found.fees.map(({ amount }) => amount)));
}

/** Also of bills that were approved: the last payout often comes later. */
export const closingRestTies: TiesOf = (changed) => [
  [
    [
      ...changed.in("reconciliation_item").values("doc_id"),
      ...changed.telling("document", "amount", "stage").ids,
    ],
    `SELECT bill.id FROM document closing
     JOIN third_party party ON party.id = closing.third_party_id
     JOIN document bill ON bill.nature = 'FACTURE_FOURNISSEUR'
       AND (is_of_till(party.name) OR party.id = bill.third_party_id)
       AND bill.doc_date BETWEEN closing.doc_date - 10 AND closing.doc_date + 45
     WHERE closing.id = ANY ($) AND bills_fees(bill)`,
  ],
];
