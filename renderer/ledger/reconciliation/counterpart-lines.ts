import type { ToolParams } from "../../../platform/accounting/calls";
import { itemOf, roleOf } from "../../../platform/accounting/proposals/items";
import type { PayablePiece } from "../../../platform/accounting/proposals/known";
import type { ProposedLine } from "../../../platform/accounting/proposals/proposal";
import { toEuros, total } from "../../../platform/accounting/records/money";
import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { parseTypedAmount } from "../../tables/amount";
import { amountToReconciliationInput } from "../records/amounts";
import type { SettlementLine } from "./settlement-lines";

type CounterpartItem = ToolParams<"reconciliation_action", "CREATE_GROUP">["items"][number];

type StoredItem = ReconciliationGroup["items"][number];

/** The id of a payable piece that an item pays. */
export const pieceOf = ({ doc_id, metadata }: StoredItem) =>
  doc_id && [doc_id, metadata.third_party_id, metadata.account].filter(Boolean).join(" ");

export function kindOfItem({ role, doc_id, metadata }: StoredItem): string {
  if (doc_id) return "PIECE";
  // A lost piece, or one that is waited for: explained by the group alone.
  return role === "DIRECT" && !metadata.direct_category ? "KEPT" : role;
}

export const counterpartLines = (group: ReconciliationGroup): readonly SettlementLine[] =>
  group.items.map((item) => ({
    kind: kindOfItem(item),
    choice: pieceOf(item) ?? item.metadata.direct_category ?? item.metadata.paired_txn_id ?? "",
    amount: amountToReconciliationInput(item.amount),
  }));

/** The lines as the books take them; a piece that stays keeps its role. */
export function counterpartItems(
  lines: readonly SettlementLine[],
  pieces: readonly PayablePiece[],
  group?: Pick<ReconciliationGroup, "items">,
): CounterpartItem[] {
  return lines.map(({ kind, choice, amount }) => {
    const amount_eur = parseTypedAmount(amount) ?? 0;
    if (kind === "KEPT") return { role: "DIRECT", amount_eur };
    const stored = group?.items.find((item) => pieceOf(item) === choice)?.role;
    const role = stored ?? roleOf(pieces.find(({ id }) => id === choice));
    return itemOf(
      { kind: kind as ProposedLine["kind"], choice, amount: amount_eur },
      role as "PAYMENT",
    );
  });
}

/** What is left to pay of the pieces that these lines give money back for. */
export const leftAfter = (
  refunds: readonly SettlementLine[],
  pieces: readonly PayablePiece[],
  group?: Pick<ReconciliationGroup, "items">,
) =>
  toEuros(
    total(
      refunds.flatMap(({ choice, amount }) => {
        const before = group?.items.find((item) => pieceOf(item) === choice);
        const open = pieces.find(({ id }) => id === choice)?.open;
        return [open, parseTypedAmount(amount), -(before?.amount ?? 0)];
      }),
    ),
  );
