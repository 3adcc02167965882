import type { Transaction } from "../core/database";
import type { Piece } from "../pieces/facts";
import { amountDue } from "../reconciliation/settlement";
import { abs, toEuros } from "../records/money";

/** Settlements without a movement on the company's accounts. */
const channels = {
  company_cash_530: { source_kind: "CASH", mode: "CASH_530" },
  manager_personal_455: { source_kind: "CCA", mode: "PAYMENT_455" },
} as const;

/**
 * An invoice that says how it was paid, in cash or by the manager, is settled by that, as long as nobody tells
 * another payment. Once only: a settlement that someone cancelled does not come back.
 */
export async function settleOutsideBank(tx: Transaction, piece: Piece): Promise<void> {
  const { facts } = piece;
  const said = facts.kind === "invoice" ? facts.settlementChannel : "unknown";
  const named = said === "bank" || said === "unknown" ? undefined : channels[said];
  const amount = toEuros(abs(amountDue(facts)));
  const settlements = await tx.all<{ id: string; mode: string; automatic: boolean }>(
    `SELECT recon.id, recon.metadata->>'mode' AS mode,
       coalesce((recon.metadata->>'automatic')::boolean, false) AS automatic
     FROM reconciliation_group recon JOIN reconciliation_item item ON group_id = recon.id
     WHERE doc_id = $1`,
    [piece.id],
  );
  const isTold = settlements.some(({ automatic }) => !automatic);
  const channel = isTold ? undefined : named;
  for (const { id, mode, automatic } of settlements) {
    if (!automatic) continue;
    if (mode === channel?.mode && amount > 0) {
      await tx.run(
        "UPDATE reconciliation_item SET amount = $2 WHERE group_id = $1 AND amount <> $2",
        [id, amount],
      );
      return;
    }
    await tx.run("DELETE FROM reconciliation_group WHERE id = $1", [id]);
  }
  if (!channel || amount === 0) {
    // Whoever then chooses the former channel again means it.
    await tx.run(
      `UPDATE document SET metadata = metadata - 'settled_through'
       WHERE id = $1 AND metadata ? 'settled_through'`,
      [piece.id],
    );
    return;
  }
  const first = await tx.run(
    `UPDATE document SET metadata = metadata || jsonb_build_object('settled_through', $2::text)
     WHERE id = $1 AND metadata->>'settled_through' IS DISTINCT FROM $2`,
    [piece.id, channel.mode],
  );
  if (first === 0) return;
  const group_id = await tx.insert("reconciliation_group", {
    source_kind: channel.source_kind,
    metadata: {
      mode: channel.mode,
      automatic: true,
      justification: "Mode de règlement indiqué sur la pièce",
    },
  });
  await tx.insert("reconciliation_item", {
    group_id,
    item_no: 1,
    role: "PAYMENT",
    amount,
    doc_id: piece.id,
  });
}
