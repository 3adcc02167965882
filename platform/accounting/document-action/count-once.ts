import { changedMeanwhile } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { bookAgain, isBooked, reverseDocument } from "../entries/reverse";
import { countedQuestions } from "../evaluation/counted-questions";
import { isVatDeclared } from "../periods/locks";
import { remember } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { explainMovement, findMovement, replaceItems } from "../reconciliation/groups";
import { counted } from "../records/counted";
import { type Cents, noCents } from "../records/money";
import { findBilledPayouts } from "../takings/billed-payouts";
import { approvedBeside, findCounted } from "../takings/counted-by-source";
import { followInvoicedSales, takeOffSentBack } from "../takings/rest-of-sales";
import { findSameSales, passPayoutsOn } from "../takings/same-sales";
import { findSentBack } from "../takings/sent-back";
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
 * A card service's statement goes where closings or invoices count its sales: its payouts pay these. One that tells of
 * other sales too stays for them. Gives the answer to be kept.
 */
export async function leaveStatement(call: ChangeCall, piece: Piece): Promise<"reject"> {
  const { tx } = call;
  const same = await findSameSales(tx, piece);
  if (!same) throw changedMeanwhile("Cette pièce a");
  await takeOff(
    call,
    new Map(same.pieces.flatMap(({ id, sentBack }) => (sentBack ? [[id, sentBack]] : []))),
  );
  await passPayoutsOn(tx, piece.id, same.pieces);
  await leaveOut(call, piece);
  return "reject";
}

/** What nobody paid of a closing was no sale. */
export async function leaveSentBack(call: ChangeCall, piece: Piece): Promise<void> {
  const sentBack = await findSentBack(call.tx, piece);
  if (!sentBack) throw changedMeanwhile("Cette pièce a");
  await takeOff(call, new Map(sentBack.parts.map(({ id, amount }) => [id, amount])));
}

async function takeOff(call: ChangeCall, sentBack: ReadonlyMap<string, Cents>): Promise<void> {
  for (const closing of await loadPieces(call.tx, [...sentBack.keys()])) {
    await takeOffSentBack(call.tx, closing, sentBack.get(closing.id) ?? noCents);
    await bookAgain(call, [closing.id]);
  }
}

/** What was said of one statement goes for those that were approved before and ask the same. */
export async function leaveApprovedStatements(call: ChangeCall, statement: string): Promise<void> {
  const { tx } = call;
  const asking = await tx.all<{ readonly id: string; readonly about: readonly string[] }>(
    `SELECT other.id, question->'about' AS about FROM document mine JOIN document other USING (third_party_id)
     CROSS JOIN LATERAL jsonb_array_elements(other.blocking_reasons) AS question
     WHERE mine.id = $1 AND other.id <> mine.id AND other.stage = 'done' AND question->>'code' = 'payment_counted'
       AND question #> '{details,context,listed_document_ids}' IS NOT NULL ORDER BY other.doc_date, other.id`,
    [statement],
  );
  const about = new Map(asking.map((one) => [one.id, one.about]));
  for (const piece of await loadPieces(tx, [...about.keys()])) {
    const same = await findSameSales(tx, piece);
    if (!same?.isKnown) continue;
    const answer = await leaveStatement(call, piece);
    await remember(tx, piece.id, "payment_counted", { answer, about: about.get(piece.id) });
  }
}

/** What a till counts leaves its invoice, and that one's money pays the closing. */
export async function leaveToTill(call: ChangeCall, piece: Piece): Promise<void> {
  const [asked] = await countedQuestions(call.tx, piece, piece.stage === "done");
  if (!asked?.about) throw changedMeanwhile("Cette pièce a");
  const closings = asked.about.map((closing) => ({ id: closing, name: "" }));
  await passPayoutsOn(call.tx, piece.id, closings);
  await leaveOut(call, piece);
}

/**
 * Approved invoices that a till, a card service or a shop counts too are looked at anew, and go or wait for it. Where
 * the return of their month is filed, a paper that comes later gives way instead.
 */
export async function recountInvoices(call: ChangeCall, source: string): Promise<void> {
  const { tx } = call;
  const takenBack: string[] = [];
  let isAnyDeclared = false;
  for (const piece of await loadPieces(tx, await approvedBeside(tx, source))) {
    const found = await findCounted(tx, piece);
    if (found?.is !== "counted" && found?.is !== "awaited") continue;
    if (piece.answers.invoices_counted?.answer === "deposit") continue;
    const isKept = found.is === "awaited" || !found.papers.some((one) => one.is_approved);
    const isDeclared = await isVatDeclared(tx, piece.facts.date ?? "");
    if (isKept && isDeclared) continue;
    takenBack.push(piece.id);
    isAnyDeclared ||= isDeclared;
  }
  if (takenBack.length === 0) return;
  await bookAgain(call, takenBack);
  const invoices = counted(takenBack.length, "facture déjà validée", "factures déjà validées");
  const remark = `${invoices}\u00a0: ces ventes comptent désormais avec les recettes.`;
  const twice = " Si leur TVA a été déclarée deux fois, la déclaration déposée est à corriger.";
  call.tellAtEnd(async () => ({ to_check: [isAnyDeclared ? remark + twice : remark] }));
}

/** The invoices that counted a part of a statement's sales have changed since it was approved. */
export async function countRestAgain(call: ChangeCall, piece: Piece): Promise<void> {
  await followInvoicedSales(call.tx, piece);
  await bookAgain(call, [piece.id]);
}

async function leaveOut(call: ChangeCall, { id }: Piece): Promise<void> {
  if (await isBooked(call.tx, id)) await reverseDocument(call, id, undefined);
  else await rejectPiece(call, id, "Ventes déjà comptées");
}
