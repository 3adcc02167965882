import type { ReconciliationGroup } from "../../../platform/accounting/records/reconciliation";
import { effectOf, type Payable, sortedByFit } from "../../../platform/accounting/records/settling";
import { amountCents } from "../records/amounts";
import { documentReconciledAmount } from "../records/presentation";

interface PaidPiece {
  readonly id: string;
  readonly amount: number;
  /** Side of the money that pays it. */
  readonly sign: number;
  /** Still to pay; below zero when too much was paid. */
  readonly left: number;
  readonly groups: readonly Pick<ReconciliationGroup, "id" | "items">[];
}

/** What a payment brought of a piece, without sign. */
export function shareIn(group: Pick<ReconciliationGroup, "items"> | undefined, id: string): number {
  const others = group?.items.filter(({ doc_id }) => doc_id !== id) ?? [];
  // A foreign piece alone was paid with the gain or loss, which is found anew.
  const isAlone = others.every(({ role }) => role === "FX_DIFF");
  const difference = others.reduce((sum, { amount }) => sum + amountCents(amount), 0);
  const settled = group ? Math.abs(documentReconciledAmount([group], id)) : 0;
  return (amountCents(settled) + (isAlone ? difference : 0)) / 100;
}

/**
 * What nobody told of its payments counts once the piece is paid: it was paid too much. Of one that is paid in
 * part, it is open with the third party.
 */
function untoldOf({ id, amount }: PaidPiece, groups: PaidPiece["groups"]): number {
  const own = groups.flatMap(({ items }) => items).filter(({ doc_id }) => doc_id === id);
  const payments = own.filter(({ gives_back }) => !gives_back);
  const paid = payments.reduce((sum, item) => sum + amountCents(item.amount), 0);
  if (paid < amountCents(amount)) return 0;
  return own.reduce((sum, { untold }) => sum + amountCents(untold), 0);
}

/** What payments go by in a piece, without the one that is told anew. */
export function payableWithout(replaced: string | undefined, piece: PaidPiece): Payable {
  const { id, sign, left, groups } = piece;
  const group = groups.find((one) => one.id === replaced);
  const settled = group ? documentReconciledAmount([group], id) : 0;
  const share = amountCents(shareIn(group, id));
  const others = groups.filter((one) => one !== group);
  const untold = untoldOf(piece, groups) - untoldOf(piece, others);
  const owed = (amountCents(left) + untold + (settled < 0 ? -share : share)) / 100;
  const paid = amountCents(documentReconciledAmount(groups, id)) - amountCents(settled);
  return owed < 0
    ? { sign: -sign, open: -owed, paid: 0 }
    : { sign, open: owed, paid: Math.max(paid, 0) / 100 };
}

/**
 * Movements that may have paid a piece, or given back what was paid, the likeliest first. One of just its sum that isn't
 * among the likely ones pays somebody else.
 */
export const paymentsOf = <
  Movement extends { readonly id: string; readonly amount: number; readonly date: string | null },
>(
  piece: Payable & { readonly date: string | null },
  movements: readonly Movement[],
  likely?: ReadonlySet<string>,
) =>
  sortedByFit(
    movements.filter(({ amount }) => effectOf(piece, amount)),
    (movement) => ({
      piece,
      movement,
      isStrangers: likely?.has(movement.id) === false && Math.abs(movement.amount) === piece.open,
    }),
  );
