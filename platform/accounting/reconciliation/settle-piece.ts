import type { Reader, Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { type Day, formatDay, todayIso } from "../records/days";
import {
  abs,
  add,
  type Cents,
  formatAmount,
  negate,
  noCents,
  subtract,
  toCents,
  toEuros,
} from "../records/money";
import type { SettlementCandidate } from "../records/reconciliation";
import { isPaidAtOnce } from "../records/settling";
import { debtOf, findCandidates } from "./candidates";
import { findCredits, payFromCredit } from "./credits";
import {
  cancelGroup,
  decisionOf,
  explainMovement,
  findGroup,
  findMovement,
  type Movement,
  refuseBooked,
  replaceItems,
} from "./groups";
import { type Item, refuseMisfits, refuseUnknownPieces, writeItems } from "./items";
import { amountDue, rateTolerance } from "./settlement";
import { ownClaim } from "./unpaid-rest";

interface OpenPiece {
  readonly piece: Piece;
  /** What is left to pay, with the sign of the movement that settles it. */
  readonly open: Cents;
  readonly thirdParty: string | undefined;
}

async function findOpenPiece(tx: Reader, id: string): Promise<OpenPiece> {
  const [piece] = await loadPieces(tx, [id]);
  if (!piece) throw notFound("Cette pièce n’existe pas, ou n’existe plus.");
  const state = await tx.first<{
    name: string | null;
    due: number | null;
    left: number | null;
    settled: number;
  }>(
    `SELECT name, payment_sign(document) * document.amount AS due, coalesce(left_to_pay, abs(unpaid)) AS left, coalesce(
       (SELECT sum(amount) FROM v_doc_payment WHERE doc_id = document.id), 0) AS settled
     FROM document LEFT JOIN third_party ON third_party.id = third_party_id
     LEFT JOIN v_open_doc_balance balance ON balance.id = document.id
     LEFT JOIN v_counted_invoice counted ON counted.id = document.id WHERE document.id = $1`,
    [id],
  );
  // Pieces that came with the books of another program have an amount, but no data.
  const due = piece.data ? amountDue(piece.facts) : toCents(state?.due ?? 0);
  // Those that are still in work have no balance yet.
  const left = state?.left ?? toEuros(abs(due)) - (state?.settled ?? 0);
  const open = Math.max(due === 0 ? 0 : toCents(left), 0) as Cents;
  return {
    piece,
    open: due < 0 ? negate(open) : open,
    thirdParty: state?.name ?? undefined,
  };
}

/** What the pages offer to settle a piece with, the likeliest first. */
export async function suggestMovements(
  tx: Reader,
  documentId: string,
): Promise<readonly SettlementCandidate[]> {
  const { piece, open, thirdParty } = await findOpenPiece(tx, documentId);
  const matches = await findCandidates(tx, debtOf(piece, open, thirdParty));
  const credits = open === 0 || isForeign(piece) ? [] : await findCredits(tx, documentId);
  return [
    ...credits.map(({ id, label, date, amount, items }) => {
      const gap = subtract(abs(toCents(amount)), abs(open));
      return {
        txn_id: id,
        label,
        value_date: date,
        amount_eur: amount,
        diff: toEuros(gap),
        exact: gap === 0,
        evidence_ok: true,
        credit_items: items,
      };
    }),
    ...matches.map(({ movement, gap, exact, whose, told }) => ({
      txn_id: movement.id,
      label: movement.label,
      value_date: movement.date,
      amount_eur: toEuros(movement.amount),
      diff: toEuros(gap),
      exact,
      evidence_ok: told !== undefined,
      ...(told && { told_by: told }),
      ...(whose === "unknown" && { names_another: true as const }),
      ...(movement.waitingGroup && {
        regularizable_group_id: movement.waitingGroup,
        regularizable_mode: "WAITING_471" as const,
      }),
    })),
  ];
}

const isForeign = ({ facts }: Piece) => facts.kind === "invoice" && Boolean(facts.foreign);

/** Money for a piece: from the bank, from the cash box, the manager's own, or an insurer's, who paid for the company. */
type Payment =
  { readonly type: "TXN"; readonly txn_id: string; readonly amount: number } | OutsidePayment;

interface OutsidePayment {
  readonly type: keyof typeof channels;
  readonly amount: number;
  readonly date?: Day | undefined;
}

/**
 * Takes a payment of a piece back, to be told anew, and gives what is still to be told. What the same
 * movement paid besides stays as long as the movement does.
 */
export async function replacePayment(
  call: ChangeCall,
  documentId: string,
  groupId: string,
  payments: readonly Payment[],
  justification: string | undefined,
): Promise<readonly Payment[]> {
  const { tx } = call;
  const group = await findGroup(tx, groupId);
  const items = await tx.all<Item>(
    "SELECT role, amount, doc_id, metadata FROM reconciliation_item WHERE group_id = $1 ORDER BY item_no",
    [groupId],
  );
  const kept = items.filter(({ doc_id }) => doc_id !== documentId);
  const same = payments.find((one) => one.type === "TXN" && one.txn_id === group.txn_id);
  // A difference in rates belongs to the amount that was paid: it is found anew.
  if (!same || kept.every(({ role }) => role === "FX_DIFF")) {
    await cancelGroup(call, group);
    return payments;
  }
  await refuseBooked(tx, group);
  const role = items.find(({ doc_id }) => doc_id === documentId)?.role ?? "PAYMENT";
  const changed = [{ role, amount: same.amount, doc_id: documentId }, ...kept];
  await refuseMisfits(tx, await findMovement(tx, group.txn_id ?? ""), changed);
  await replaceItems(call, groupId, changed, { justification });
  return payments.filter((one) => one !== same);
}

/** Settles a piece, each payment with a group of its own. */
export async function settlePiece(
  call: ChangeCall,
  documentId: string,
  payments: readonly Payment[],
  justification: string | undefined,
) {
  const { tx } = call;
  await refuseUnknownPieces(tx, [documentId]);
  const groups: string[] = [];
  let tooMuch = noCents;
  for (const [index, payment] of payments.entries()) {
    if (payment.type !== "TXN") {
      const outside = await settleOutside(call, documentId, payment, justification);
      groups.push(outside.group_id);
      continue;
    }
    const { piece, open } = await findOpenPiece(tx, documentId);
    const movement = await findMovement(tx, payment.txn_id);
    const [paid, left] = [toCents(payment.amount), abs(open)];
    const moved = abs(toCents(movement.amount));
    const due = amountDue(piece.facts);
    const givesBack = due !== 0 && due > 0 !== movement.amount > 0;
    const isTaken = movement.group_id !== null && !movement.waits;
    const credits = isTaken && !givesBack ? await findCredits(tx, piece.id) : [];
    const credit = credits.find(({ id }) => id === movement.id);
    // Of a sale of 200 paid by card 196 came in, less a fee of 4: all 200 are free once it is taken back.
    const isCredit = credit !== undefined && paid <= Math.abs(toCents(credit.amount));
    if (paid > moved && !isCredit) {
      throw new Refusal(
        `Le mouvement «\u00a0${movement.label}\u00a0» n’est que de ${formatAmount(moved)}.`,
        { validation_errors: [{ loc: ["lignes", index, "amount"], msg: "Montant trop élevé" }] },
      );
    }
    const items = givesBack
      ? [{ role: "PAYMENT", amount: toEuros(paid), doc_id: piece.id } as const]
      : await itemsFor(tx, piece, left, paid, movement.date);
    if (movement.group_id && isCredit) {
      await payFromCredit(call, movement.group_id, movement, items);
      groups.push(movement.group_id);
    } else {
      await refuseMisfits(tx, movement, items);
      groups.push(await explainMovement(call, movement, items, { justification }));
    }
    if (due !== 0 && !givesBack && !isForeign(piece) && paid > left) {
      tooMuch = add(tooMuch, subtract(paid, left));
    }
  }
  if (groups.length > 1) call.detail(`${groups.length} rapprochements`);
  if (tooMuch === 0) return { group_id: groups[0] };
  // An invoice that was paid twice: somebody has to ask for the money.
  const remark = `${formatAmount(tooMuch)} réglés en trop`;
  call.detail(remark);
  return { group_id: groups[0], to_check: [remark] };
}

/**
 * The same for all that a movement paid, unless somebody told the difference himself. What its group held
 * before stays as it was settled then.
 */
export async function withRates(
  tx: Transaction,
  movement: Pick<Movement, "amount" | "date" | "group_id">,
  items: readonly Item[],
): Promise<readonly Item[]> {
  const before = await tx.all<Item>(
    "SELECT role, amount, doc_id FROM reconciliation_item WHERE group_id = $1",
    [movement.group_id],
  );
  const isNew = ({ role, amount, doc_id }: Item) =>
    !before.some((one) =>
      doc_id ? one.doc_id === doc_id : one.role === role && one.amount === amount,
    );
  if (items.some((item) => item.role === "FX_DIFF" && isNew(item))) return items;
  const parts: Item[] = [];
  for (const item of items) {
    const isPayment = item.role === "PAYMENT" && !item.metadata && isNew(item);
    const known = isPayment ? await findOpenPiece(tx, item.doc_id ?? "") : undefined;
    const left = abs(known?.open ?? noCents);
    const isAlong = known && known.open * movement.amount > 0;
    parts.push(
      ...(isAlong
        ? await itemsFor(tx, known.piece, left, toCents(item.amount), movement.date)
        : [item]),
    );
  }
  return parts;
}

/** A foreign piece is paid at another rate than it was booked: the difference is a gain or loss. */
export async function itemsFor(
  tx: Transaction,
  piece: Piece,
  open: Cents,
  paid: Cents,
  day: Day | null,
): Promise<Item[]> {
  const payment = { role: "PAYMENT", amount: toEuros(paid), doc_id: piece.id } as const;
  const foreign = piece.facts.kind === "invoice" ? piece.facts.foreign : undefined;
  const whole = abs(amountDue(piece.facts));
  if (!foreign?.rate || open === 0) return [payment];
  const difference = subtract(paid, open);
  const settles = Math.abs(difference) <= open * rateTolerance;
  const original = toCents((toEuros(foreign.total) * (settles ? open : paid)) / whole);
  const printed = {
    original_amount: toEuros(original),
    original_currency: foreign.currency,
    exchange_rate: settles ? paid / original : foreign.rate,
  };
  if (!settles) return [{ ...payment, ...printed }];
  await tx.run(
    `UPDATE document SET settlement_rate = $2, settlement_rate_date = $3,
       settlement_rate_source = 'reconciliation' WHERE id = $1`,
    [piece.id, printed.exchange_rate, day],
  );
  return [
    { ...payment, ...printed, amount: toEuros(open) },
    ...(difference === 0 ? [] : [{ role: "FX_DIFF", amount: toEuros(difference) } as const]),
  ];
}

/** The day that the form proposes; none stands for that of the piece. */
function usualDay({ facts }: Piece, open: Cents, party: string | undefined): Day | undefined {
  const due = facts.kind === "invoice" ? (facts.dueDate ?? null) : null;
  const isAtOnce = isPaidAtOnce({ sign: open, date: facts.date ?? null, due, party });
  return isAtOnce ? undefined : todayIso();
}

const channels = {
  CASH: { source_kind: "CASH", mode: "CASH_530" },
  PERSO: { source_kind: "CCA", mode: "PAYMENT_455" },
  INSURER: { source_kind: "INSURER", mode: "PAID_BY_INSURER" },
} as const;

/** What an insurer paid to the company he doesn't pay to the garage too: it would be income twice. */
async function refuseOwnClaim(tx: Reader, { facts }: Piece, amount: number): Promise<void> {
  const claim = await tx.first<{ day: Day }>(ownClaim("$1", "$2"), [
    amount,
    facts.date ?? todayIso(),
  ]);
  if (!claim) return;
  throw new Refusal(
    `L’assurance vous a versé cette somme le ${formatDay(claim.day)}\u00a0: c’est donc à vous de payer le réparateur.`,
  );
}

/** Settles a piece by money that the bank doesn't show. */
export async function settleOutside(
  call: ChangeCall,
  documentId: string,
  { type, amount, date }: OutsidePayment,
  justification: string | undefined,
) {
  const { tx } = call;
  if (date && date > todayIso()) {
    throw new Refusal(`Le ${formatDay(date)} n’est pas encore passé\u00a0: corrigez la date.`);
  }
  await refuseUnknownPieces(tx, [documentId]);
  const { piece, open, thirdParty } = await findOpenPiece(tx, documentId);
  if (type === "INSURER" && open > 0) {
    throw new Refusal(
      "Ce que verse un assureur pour un client passe par la banque\u00a0: rapprochez son virement.",
    );
  }
  if (type === "INSURER") await refuseOwnClaim(tx, piece, amount);
  const left = abs(open);
  const paid_on =
    date ?? (call.caller.actor === "LLM" ? usualDay(piece, open, thirdParty) : undefined);
  const day = paid_on ?? piece.facts.date ?? null;
  const items = await itemsFor(tx, piece, left, toCents(amount), day);
  if (items.some((item) => item.doc_id && toCents(item.amount) > left)) {
    throw new Refusal(
      left === 0
        ? "Cette pièce est déjà réglée."
        : `Il ne reste que ${formatAmount(left)} à régler sur cette pièce.`,
    );
  }
  const { source_kind, mode } = channels[type];
  const group_id = await tx.insert("reconciliation_group", {
    source_kind,
    decision: decisionOf(call),
    metadata: { mode, justification, paid_on },
  });
  await writeItems(tx, group_id, items);
  return { group_id };
}

/** What an insurer paid to the garage is all that was left of its bill. */
export async function settleInsured(call: ChangeCall, documentId: string): Promise<void> {
  const { open } = await findOpenPiece(call.tx, documentId);
  const rest = { type: "INSURER", amount: toEuros(abs(open)) } as const;
  await settleOutside(call, documentId, rest, undefined);
}
