import { changedMeanwhile } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { bookAgain, isBooked, reverseDocument } from "../entries/reverse";
import { takingsOf } from "../evaluation/aside";
import { countedQuestions } from "../evaluation/counted-questions";
import { type Aside, putAside } from "../evaluation/put-aside";
import { isVatDeclared, whilePeriodsStay } from "../periods/locks";
import { takesOff } from "../pieces/amount-lines";
import { remember } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { loadPieces, loadPiecesOf } from "../pieces/load";
import { explainMovement, findMovement, replaceItems } from "../reconciliation/groups";
import { counted } from "../records/counted";
import { add, type Cents, noCents } from "../records/money";
import { findBilledPayouts } from "../takings/billed-payouts";
import { approvedBeside, findCounted, hasDeposits } from "../takings/counted-by-source";
import { payPapersInstead } from "../takings/customer-payments";
import { staysAsFiled } from "../takings/filed-invoices";
import { findNetRefund } from "../takings/net-refunds";
import { passPayoutsOn } from "../takings/pass-payouts";
import { alreadySentBack, followInvoicedSales, takeOffSentBack } from "../takings/rest-of-sales";
import { findSentBack } from "../takings/sent-back";
import { findToldTwice } from "../takings/told-twice";
import { rejectPiece } from "./reject-piece";

/** Sales that a closing counts leave their invoice: its money pays the closing, and the invoice goes. */
export async function countOnce(call: ChangeCall, piece: Piece): Promise<void> {
  const { tx } = call;
  const billed = await findBilledPayouts(tx, piece);
  if (!billed || billed.closings.length === 0) {
    throw changedMeanwhile("Cette pièce a");
  }
  for (const { payout, items } of billed.shares) {
    if (payout.group_id) await replaceItems(call, payout.group_id, items, {});
    else await explainMovement(call, await findMovement(tx, payout.id), items, {});
  }
  await leaveOut(call, piece);
}

/**
 * What its owner was asked about goes where another one counts these sales, with all approved papers of that service: their
 * payouts pay that one's papers. Others follow by themselves.
 */
export async function recountPapers(call: ChangeCall, asked: string): Promise<void> {
  const { tx } = call;
  const approved = await tx.all<{ readonly id: string }>(
    `SELECT other.id FROM document mine JOIN document other USING (sales_source_id)
     WHERE mine.id = $1 AND (other.stage = 'done' OR other.id = mine.id)`,
    [asked],
  );
  for (const piece of await loadPiecesOf(tx, approved)) {
    const found = await findToldTwice(tx, piece);
    if (found?.is !== "same") continue;
    await takeOff(
      call,
      new Map(found.pieces.flatMap(({ id, sentBack }) => (sentBack ? [[id, sentBack]] : []))),
    );
    await passPayoutsOn(tx, piece.id, found.pieces);
    await leaveOut(call, piece);
    const about = found.pieces.map(({ id }) => id);
    await remember(tx, piece.id, "sales_told_twice", { answer: "reject", about });
  }
}

/** A credit note for what a closing took off already. */
export async function leaveRefund(call: ChangeCall, piece: Piece): Promise<void> {
  if (!(await findNetRefund(call.tx, piece))) throw changedMeanwhile("Cette pièce a");
  await leaveOut(call, piece);
}

/** What nobody paid of a closing was no sale. */
export async function leaveSentBack(call: ChangeCall, piece: Piece): Promise<void> {
  const sentBack = await findSentBack(call.tx, piece);
  if (!sentBack) throw changedMeanwhile("Cette pièce a");
  const closings = await loadPieces(
    call.tx,
    sentBack.parts.map(({ id }) => id),
  );
  const sums = closings.map((closing) => {
    const left = sentBack.parts.find(({ id }) => id === closing.id)?.amount ?? noCents;
    return [closing.id, add(left, alreadySentBack(closing))] as const;
  });
  await takeOff(call, new Map(sums));
}

async function takeOff(call: ChangeCall, sentBack: ReadonlyMap<string, Cents>): Promise<void> {
  for (const closing of await loadPieces(call.tx, [...sentBack.keys()])) {
    await takeOffSentBack(call.tx, closing, sentBack.get(closing.id) ?? noCents);
    await bookAgain(call, [closing.id]);
  }
}

/** What a till counts leaves its invoice, and that one's money pays the closing: unless it was declared before. */
export async function leaveToTill(call: ChangeCall, piece: Piece): Promise<void> {
  const counted = piece.stage === "done" ? await findCounted(call.tx, piece) : undefined;
  if (counted?.is === "unsaid" && (await staysAsFiled(call.tx, piece, counted.papers))) return;
  const [asked] = await countedQuestions(call.tx, piece, piece.stage === "done");
  if (!asked?.about) throw changedMeanwhile("Cette pièce a");
  const closings = asked.about.map((closing) => ({ id: closing }));
  await passPayoutsOn(call.tx, piece.id, closings);
  await leaveOut(call, piece);
}

/**
 * Approved invoices that a till, a card service or a shop counts too are looked at anew, and go or wait for it. Where
 * the return of their month is filed, a paper that comes later gives way instead.
 */
export const recountInvoices = (call: ChangeCall, source: string): Promise<void> =>
  whilePeriodsStay(call.tx, () => recount(call, source));

async function recount(call: ChangeCall, source: string): Promise<void> {
  const { tx } = call;
  const takenBack: string[] = [];
  const asides = new Map<string, Aside>();
  let isAnyDeclared = false;
  for (const piece of await loadPieces(tx, await approvedBeside(tx, source))) {
    const found = await findCounted(tx, piece);
    if (found?.is !== "counted" && found?.is !== "awaited") continue;
    const isForDeposit = piece.answers.invoices_counted?.answer === "deposit";
    if (isForDeposit && !(await hasDeposits(tx, piece, found.source))) continue;
    const isKept = found.is === "awaited" || !found.papers.some((one) => one.is_approved);
    const isDeclared = await isVatDeclared(tx, piece.facts.date ?? "");
    if (isKept && isDeclared) continue;
    takenBack.push(piece.id);
    const aside = isPlain(piece) ? await takingsOf(tx, piece, found) : undefined;
    if (aside) asides.set(piece.id, aside);
    isAnyDeclared ||= isDeclared;
  }
  if (takenBack.length === 0) return;
  await bookAgain(call, takenBack);
  // What is known already needn't be found out once more for each. The agent's reversals wait for approval.
  const open = await tx.all<{ id: string }>(
    "SELECT id FROM document WHERE id = ANY ($1) AND stage = 'extracted'",
    [[...asides.keys()]],
  );
  const free = new Set(open.map(({ id }) => id));
  const known = [...asides].filter(([id]) => free.has(id));
  await putAside(tx, known);
  await payPapersInstead(
    tx,
    known.map(([id]) => id),
  );
  const invoices = counted(takenBack.length, "facture déjà validée", "factures déjà validées");
  const remark = `${invoices}\u00a0: ces ventes comptent désormais avec les recettes.`;
  const twice = " Si leur TVA a été déclarée deux fois, la déclaration déposée est à corriger.";
  call.tellAtEnd(async () => ({ to_check: [isAnyDeclared ? remark + twice : remark] }));
}

/** Nothing but its sale follows from it, and nobody was asked about it. */
const isPlain = ({ nature, facts, answers }: Piece) =>
  nature === "FACTURE_CLIENT" &&
  facts.kind === "invoice" &&
  !facts.lines.some(takesOff) &&
  Object.keys(answers).length === 0;

/** The invoices that counted a part of a statement's sales have changed since it was approved. */
export async function countRestAgain(call: ChangeCall, piece: Piece): Promise<void> {
  await followInvoicedSales(call.tx, piece);
  await bookAgain(call, [piece.id]);
}

async function leaveOut(call: ChangeCall, { id }: Piece): Promise<void> {
  if (await isBooked(call.tx, id)) await reverseDocument(call, id, undefined);
  else await rejectPiece(call, id, "Ventes déjà comptées");
}
