import type { Transaction } from "../core/database";
import type { Facts, Piece } from "../pieces/facts";
import { amountDue, cashTaken } from "../reconciliation/settlement";
import type { Day } from "../records/days";
import { abs, add, type Cents, noCents, subtract, toCents, toEuros } from "../records/money";

/** Settlements without a movement on the company's accounts. */
const channels = {
  company_cash_530: { source_kind: "CASH", mode: "CASH_530" },
  manager_personal_455: { source_kind: "CCA", mode: "PAYMENT_455" },
} as const;

interface Settled {
  readonly id: string;
  readonly mode: string;
  readonly automatic: boolean;
  readonly amount: number;
}

/**
 * What a piece says of its payment outside of the bank. Other payments take its place, but for the cash of a till,
 * which takes cards too: of 6,240 with 4,560 by card, 1,680 stay in cash.
 */
function saidOutside(facts: Facts, told: readonly Settled[], founding: Day | undefined) {
  if (facts.kind !== "invoice") return undefined;
  const said = isFromBefore(facts, founding) ? "manager_personal_455" : facts.settlementChannel;
  if (said === "bank" || said === "billed_later" || said === "unknown") return undefined;
  const due = abs(amountDue(facts));
  const isTaking = facts.side === "sale" && said === "company_cash_530";
  if (!isTaking) return told.length > 0 ? undefined : { ...channels[said], amount: due };
  const { paidInCash } = facts;
  // Cards may be told of the wrong closing; a misread one prints all of its sum as cash.
  const isPrinted = paidInCash !== undefined && paidInCash < due;
  const others = isPrinted ? told.filter(({ mode }) => mode === channels[said].mode) : told;
  const left = subtract(due, add(...others.map(({ amount }) => toCents(amount))));
  const amount = Math.max(0, Math.min(left, cashTaken(facts))) as Cents;
  return { ...channels[said], amount };
}

/** A receipt is for what is paid, and a company that isn't there yet has no bank: its founder paid. */
function isFromBefore(facts: Facts, founding: Day | undefined): boolean {
  if (facts.kind !== "invoice" || facts.variant !== "expense") return false;
  return !!founding && !!facts.date && facts.date < founding;
}

/**
 * An invoice that says how it was paid, in cash or by the manager, is settled by that. Once only: a settlement
 * that someone cancelled does not come back.
 */
export async function settleOutsideBank(
  tx: Transaction,
  piece: Piece,
  founding: Day | undefined,
): Promise<void> {
  const settlements = await tx.all<Settled>(
    `SELECT recon.id, recon.metadata->>'mode' AS mode,
       coalesce((recon.metadata->>'automatic')::boolean, false) AS automatic, payment.amount
     FROM reconciliation_group recon JOIN v_doc_payment payment ON group_id = recon.id
     WHERE doc_id = $1`,
    [piece.id],
  );
  const channel = saidOutside(
    piece.facts,
    settlements.filter(({ automatic }) => !automatic),
    founding,
  );
  const amount = toEuros(channel?.amount ?? noCents);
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
      justification: isFromBefore(piece.facts, founding)
        ? "Achat d’avant la création"
        : "Mode de règlement indiqué sur la pièce",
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
