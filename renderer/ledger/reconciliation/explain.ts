import type { PayablePiece } from "../../../platform/accounting/proposals/known";
import type { BankTransactionRecord } from "../../../platform/accounting/records/bank";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import type { ToolCalls } from "../../data/calls/tool-calls";
import { parseTypedAmount } from "../../tables/amount";
import { counterpartItems } from "./counterpart-lines";
import { LOST_PIECE } from "./counterparts";
import type { SettlementLine } from "./settlement-lines";

interface Explanation {
  readonly movement: Pick<BankTransactionRecord, "id">;
  /** What the movement was explained by before. */
  readonly group?: Pick<ReconciliationGroup, "id" | "items"> | undefined;
  readonly pieces: readonly PayablePiece[];
  readonly lines: readonly SettlementLine[];
  /** What an insurer paid of the piece for the company, beside this movement. */
  readonly insured?: number | undefined;
}

/** Items that the user went by: those of the movement, and those of the pieces that it pays. */
function itemsSeen({ group, pieces, lines }: Explanation): readonly string[] | undefined {
  const own = group?.items.map(({ id }) => id) ?? [];
  const paid = lines
    .filter(({ kind }) => kind === "PIECE")
    .map(({ choice }) => pieces.find(({ id }) => id === choice)?.items);
  // Of some pieces, as those of former books, only this payment is read.
  return paid.every((items) => items !== undefined) ? [...own, ...paid.flat()] : undefined;
}

/** Tells the books what a movement was for, in one change. */
export async function explain(
  { callAction }: Pick<ToolCalls, "callAction">,
  explanation: Explanation,
  justification: string,
) {
  const { movement, group, pieces, lines, insured } = explanation;
  const known_items = itemsSeen(explanation);
  if (lines.some(({ choice }) => choice === LOST_PIECE)) {
    return callAction("reconciliation_action", "MARK_TXN_LOST", {
      txn_id: movement.id,
      reason: justification,
      known_items,
      ...(group && { replaced_group_id: group.id }),
    });
  }
  const items = counterpartItems(lines, pieces, group);
  const [only, ...others] = items;
  if (group) {
    const group_id = group.id;
    return only
      ? callAction("reconciliation_action", "UPDATE_ITEMS", {
          group_id,
          items,
          known_items,
          justification,
        })
      : callAction("reconciliation_action", "CANCEL_GROUP", {
          group_id,
          known_items,
          reason: justification,
        });
  }
  const txn_id = movement.id;
  const pair = only?.metadata?.paired_txn_id;
  if (pair) {
    const sides = { txn_id_1: txn_id, txn_id_2: String(pair), justification };
    return callAction("reconciliation_action", "MATCH_TXN_TO_TXN", sides);
  }
  // A piece alone also gets its difference in rates.
  if (only?.document_id && !only.metadata && others.length === 0) {
    const amount = parseTypedAmount(lines[0]?.amount ?? "") ?? 0;
    return callAction("reconciliation_action", "RECONCILE_DOC", {
      doc_id: String(only.document_id),
      lignes: [
        { type: "TXN", txn_id, amount },
        ...(insured ? [{ type: "INSURER" as const, amount: insured }] : []),
      ],
      known_items,
      justification,
    });
  }
  return callAction("reconciliation_action", "CREATE_GROUP", {
    txn_id,
    items,
    known_items,
    justification,
  });
}
