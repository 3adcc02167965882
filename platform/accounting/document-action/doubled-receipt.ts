import type { Transaction } from "../core/database";
import { changedMeanwhile } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { reverseDocument } from "../entries/reverse";
import { findTwins, type Twin } from "../evaluation/twins";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { settleOutside } from "../reconciliation/settle-piece";
import { toEuros } from "../records/money";
import { rejectPiece } from "./reject-piece";

const outside = { manager_personal_455: "PERSO", company_cash_530: "CASH" } as const;

/** What the bank paid of the one that is put aside, it paid of the other: nobody has to match it once more. */
const passPayments = (tx: Transaction, from: string, to: string) =>
  tx.run(
    `UPDATE reconciliation_item SET doc_id = $2 WHERE doc_id = $1
       AND group_id IN (SELECT id FROM reconciliation_group WHERE txn_id IS NOT NULL)
       AND (SELECT left_to_pay FROM v_open_doc_balance WHERE id = $2) >= (
         SELECT sum(amount) FROM reconciliation_item WHERE doc_id = $1)`,
    [from, to],
  );

/**
 * Often the receipt alone tells that the manager paid, or the till. Who puts it aside for the invoice would leave
 * this one waiting for a payment of the bank.
 */
async function passSettlement(
  call: ChangeCall,
  receipt: Piece,
  twin: Pick<Twin, "id" | "nature">,
): Promise<void> {
  const { tx } = call;
  await passPayments(tx, receipt.id, twin.id);
  if (receipt.facts.kind !== "invoice" || !receipt.facts.total) return;
  const { settlementChannel, total, date } = receipt.facts;
  if (twin.nature !== "FACTURE_FOURNISSEUR" || !(settlementChannel in outside)) return;
  const type = outside[settlementChannel as keyof typeof outside];
  const paid = await tx.first("SELECT 1 FROM v_doc_payment WHERE doc_id = $1", [twin.id]);
  if (paid) return;
  const payment = { type, amount: toEuros(total), date };
  const told = await settleOutside(call, twin.id, payment, "Mode de règlement indiqué sur le reçu");
  await tx.run(
    "UPDATE reconciliation_group SET metadata = metadata || jsonb_build_object('of_receipt', $2::jsonb) WHERE id = $1",
    [told.group_id, { id: receipt.id, channel: settlementChannel }],
  );
}

export async function settleAsReceipt(call: ChangeCall, id: string): Promise<void> {
  const [receipt] = await loadPieces(call.tx, [id]);
  const [twin] = receipt ? await findTwins(call.tx, receipt) : [];
  if (receipt && twin) await passSettlement(call, receipt, twin);
}

/** Takes back what gives way, as a quote or a card's slip that was approved before its bill came: this one counts, and tells the VAT. */
export async function takeItsPlace(call: ChangeCall, bill: Piece): Promise<void> {
  const [twin] = await findTwins(call.tx, bill);
  const [former] = twin?.givesWay ? await loadPieces(call.tx, [twin.id]) : [];
  if (!former) throw changedMeanwhile("Cette pièce a");
  await passSettlement(call, former, bill);
  if (former.stage === "done") await reverseDocument(call, former.id, undefined);
  else await rejectPiece(call, former.id, twin?.quote ? "Devis" : "Doublon");
}
