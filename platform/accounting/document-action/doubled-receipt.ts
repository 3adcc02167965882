import type { ChangeCall } from "../core/tool";
import { findTwin } from "../evaluation/twins";
import { loadPieces } from "../pieces/load";
import { settleOutside } from "../reconciliation/settle-piece";
import { toEuros } from "../records/money";

const outside = { manager_personal_455: "PERSO", company_cash_530: "CASH" } as const;

/**
 * Often the receipt alone tells that the manager paid, or the till. Who puts it aside for the invoice would leave
 * this one waiting for a payment of the bank.
 */
export async function settleAsReceipt(call: ChangeCall, id: string): Promise<void> {
  const { tx } = call;
  const [receipt] = await loadPieces(tx, [id]);
  const twin = receipt && (await findTwin(tx, receipt));
  if (receipt?.facts.kind !== "invoice" || !receipt.facts.total) return;
  const { settlementChannel, total, date } = receipt.facts;
  if (twin?.nature !== "FACTURE_FOURNISSEUR" || !(settlementChannel in outside)) return;
  const type = outside[settlementChannel as keyof typeof outside];
  const paid = await tx.first("SELECT 1 FROM v_doc_payment WHERE doc_id = $1", [twin.id]);
  if (paid) return;
  const payment = { type, amount: toEuros(total), date };
  await settleOutside(call, twin.id, payment, "Mode de règlement indiqué sur le reçu");
}
