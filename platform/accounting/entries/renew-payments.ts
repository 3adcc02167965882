import { createHash } from "node:crypto";
import { accounts } from "../core/accounts";
import { json, type Reader, type Transaction } from "../core/database";
import { Refusal } from "../core/refusal";
import type { Piece } from "../pieces/facts";
import { removeExplanations } from "../pieces/settlements";
import { type Day, todayIso } from "../records/days";
import { saysItReplaces } from "../records/invoice-mentions";
import { natureLabel } from "../records/labels";
import { toCents } from "../records/money";
import { isOfTill } from "../records/settling";
import {
  type GeneratedPiece,
  removeGeneratedPiece,
  saveGeneratedPiece,
  saveGeneratedPieces,
} from "./generated-piece";
import { type BilledVat, deductedBy, deductedWithPayment, withWaitingVat } from "./late-deduction";
import { dayWithinReach, onOpenDay } from "./ledger";
import { paymentItems, vatOfFee, vatOfRent } from "./payment-items";
import { bearsVat, type Entry, type Line, mergeLines, mirrored } from "./rules/entry";
import { bookPayment } from "./rules/payment";
import type { BookedPiece } from "./rules/piece";
import type { Settlement } from "./settlements";
import {
  addPending,
  besideReversal,
  isAsStored,
  readLine,
  refuseUnbookable,
  removePending,
  type StoredEntry,
  savePending,
  saysTheSame,
} from "./store";
import { isFinal, ready, type Work } from "./work";

/** The entry of a bank movement; none while nothing explains it. `addCorrections` writes what is new of approved ones. */
export async function renewMovement(
  tx: Transaction,
  movement: Settlement,
  work: Work,
): Promise<void> {
  const { txn_id, statement_id, header_id } = movement;
  const stored = work.entriesOf(txn_id).filter((entry) => !entry.reversal_of_header_id);
  const entry = movementEntry(movement, work);
  const basis = basisOf(movement, work);
  const billed = entry ? await billedAfter(tx, movement, work) : [];
  const final = stored.filter(isFinal);
  const waiting = stored.find(({ decision }) => decision === "PENDING");
  if (final.length > 0) {
    // Settings that changed since are no reason to book it anew.
    const settled = latest(final)?.basis === basis;
    const change = entry && !settled ? correction(entry, final) : undefined;
    // What is deducted with later bills has a day of each.
    const isOfBills = change && billed.length > 0 && deductedBy(change) > 0;
    const known = waiting?.entry_date;
    const placed = change && (await withPiece(tx, change, movement, work, { known, isOfBills }));
    const dated = placed && (await besideReversal(tx, placed, stored));
    const late = dated && (await deductedWithPayment(tx, dated, stored, billed));
    return renewCorrection(tx, movement, work, late, waiting);
  }
  // Once everything approved is reversed nothing is left to correct.
  const isCorrection = waiting && waiting.source_doc_id !== statement_id;
  if (isCorrection) await removeCorrection(tx, waiting);
  const pending = isCorrection ? undefined : waiting;
  const refused = stored.find(({ id, reversed }) => reversed && id === header_id);
  const placed = entry && (await besideReversal(tx, entry, stored));
  const late = placed && (await deductedWithPayment(tx, placed, stored, billed));
  // With a correction that waited it is in another form, and yet what was taken back.
  const isRefused =
    placed &&
    refused &&
    (isCorrection ||
      [placed, withWaitingVat(placed), late?.entry].some(
        (one) => one && saysTheSame(refused, one),
      ) ||
      paysReversed(movement, work));
  if (!late || isRefused) {
    if (pending) await removePending(tx, [pending]);
    // What someone reversed comes back by itself in another form only.
    if (refused && txn_id) await reopenMovement(tx, txn_id);
    return;
  }
  const source = { source_doc_id: statement_id, source_txn_id: txn_id };
  const told = { ...source, basis: late.whole ? basis : null };
  const id = await savePending(tx, late.entry, told, pending);
  if (txn_id && header_id !== id) await tx.update("bank_transaction", txn_id, { header_id: id });
}

/** What paid a piece that was taken back bears no VAT any more: its entry would come back in another form. */
const paysReversed = (movement: Settlement, work: Work) =>
  work.itemsOf(movement).some(({ doc_id }) => work.pieces.get(doc_id ?? "")?.stage === "reversed");

/** A movement whose entry was taken back is as open as one that nobody has explained yet. */
async function reopenMovement(tx: Transaction, id: string): Promise<void> {
  await tx.run("UPDATE bank_transaction SET header_id = NULL WHERE id = $1", [id]);
  await removeExplanations(tx, [id]);
}

/** The reconciliation of a movement, with what it takes from the entries of the pieces. */
function basisOf(movement: Settlement, work: Work): string {
  const parts = work.itemsOf(movement).map((item) => {
    const { id, role, amount, doc_id, direct_category } = item;
    const piece = work.pieces.get(doc_id ?? "");
    const { account, thirdPartyId, waiting = [] } = piece ? tryBooking(piece, work) : {};
    const vat = waiting.map((line) => [line.account, line.amount]);
    const category = direct_category ?? movement.direct_category;
    const progress = work.progress.get(id);
    const told = [role, amount, doc_id, category, account, thirdPartyId, vat, progress];
    const returned = work.returns.get(doc_id ?? "");
    const vatBack = vatOfFee(item, movement, work) ?? vatOfRent(item, movement, work);
    return [...told, ...(returned ? [returned] : []), ...(vatBack ? [vatBack] : [])];
  });
  // A contract that was read late tells the interest in what was approved.
  const loan = work.loans.get(movement.txn_id ?? "");
  const basis = [movement.mode, parts, ...(loan ? [loan] : [])];
  const digest = createHash("sha256").update(JSON.stringify(basis));
  return digest.digest("hex").slice(0, 32);
}

/** The last day on which money came back for a piece that was taken back after this payment. */
const returnOf = (movement: Settlement, { itemsOf, returns }: Work) =>
  itemsOf(movement)
    .flatMap(({ doc_id }) => returns.get(doc_id ?? "") ?? [])
    .toSorted()
    .at(-1);

/** What was paid too much before is no payment of a later bill until that is there: its VAT isn't due earlier. */
function billedLater({ date }: Settlement, { lines }: Entry, days: readonly Day[]) {
  const last = days.toSorted().at(-1);
  const isVatAlone = lines.every(({ account }) => account.startsWith("445"));
  return isVatAlone && last && last > (date ?? "") ? last : undefined;
}

/** Work that was billed before it was paid, and once more since, owes its VAT from the payment on. */
const paysReplaced = (tx: Reader, ids: readonly (string | null)[], { date }: Settlement) =>
  tx.first(
    `SELECT 1 FROM document own JOIN source_file file ON file.id = own.source_file_id
     JOIN document former ON former.nature = own.nature AND former.doc_date <= $2
     JOIN source_file told ON told.id = former.source_file_id
     WHERE own.id = ANY ($1) AND ${saysItReplaces("file", "told")}`,
    [ids, date],
  );

/** A deposit, or a card, often pays before the bill is written without which nobody deducts VAT. */
async function billedAfter(
  tx: Reader,
  movement: Settlement,
  work: Work,
): Promise<readonly BilledVat[]> {
  const paid = paymentItems(movement, toCents(movement.amount ?? 0), work) ?? [];
  const billed: BilledVat[] = [];
  for (const [index, { doc_id }] of work.itemsOf(movement).entries()) {
    const facts = work.pieces.get(doc_id ?? "")?.facts;
    const item = paid[index];
    if (facts?.kind !== "invoice" || facts.side !== "purchase" || item?.kind !== "piece") continue;
    const { date: day } = facts;
    if (!day || day <= (movement.date ?? "") || item.vat.length === 0) continue;
    if (!(await paysReplaced(tx, [doc_id], movement))) billed.push({ day, vat: item.vat });
  }
  return billed;
}

/**
 * VAT of money that returned goes with it, and that of a piece which was taken back since with its correction: a
 * month that was declared stays as it was.
 */
async function withPiece(
  tx: Transaction,
  change: Entry,
  movement: Settlement,
  work: Work,
  { known, isOfBills }: { readonly known?: Day | undefined; readonly isOfBills?: boolean },
): Promise<Entry> {
  const paid = new Set(work.itemsOf(movement).map(({ doc_id }) => doc_id));
  const facts = [...paid].flatMap((id) => work.pieces.get(id ?? "")?.facts ?? []);
  // What a till counts bears its VAT by itself: this payment had that of an invoice, which the till counts too.
  const isOfTakings = facts.some((one) => one.kind === "invoice" && isOfTill(one.receiver?.name));
  const isTakenBack =
    isOfTakings || work.entries.some((one) => one.reversed && paid.has(one.source_doc_id));
  const days = facts.flatMap(({ date }) => date ?? []);
  const last = isOfBills ? undefined : billedLater(movement, change, days);
  const billed = last && (await paysReplaced(tx, [...paid], movement)) ? change.date : last;
  if (!isTakenBack && !billed) return change;
  const day = returnOf(movement, work) ?? billed ?? change.date;
  const later = known && known > day ? known : todayIso();
  return { ...change, date: await dayWithinReach(tx, day, bearsVat(change.lines), later) };
}

/** Nothing where the piece can't be booked: its own question says why. */
function tryBooking(piece: Piece, work: Work): Partial<BookedPiece> {
  try {
    return work.booked(piece);
  } catch (error) {
    if (error instanceof Refusal) return {};
    throw error;
  }
}

function latest(entries: readonly StoredEntry[]): StoredEntry | undefined {
  return entries.toSorted((one, other) => one.created_at.localeCompare(other.created_at)).at(-1);
}

function movementEntry(movement: Settlement, work: Work): Entry | undefined {
  const { date, group_id, statement_stage, bank_account_id, is_taken_over } = movement;
  const isOpen = !statement_stage || ready.has(statement_stage);
  if (!date || !group_id || !isOpen || is_taken_over) return undefined;
  const amount = toCents(movement.amount ?? 0);
  const items = paymentItems(movement, amount, work);
  if (!items) return undefined;
  const payment = { amount, account: accounts.bank, bankAccountId: bank_account_id, items };
  return {
    journal: "BQ",
    date: work.books.dayOf(date),
    label: movement.label || "Mouvement bancaire",
    reference: movement.reference || natureLabel("RELEVE_BANCAIRE"),
    voucherDate: date,
    lines: bookPayment(payment, work.books.on(date).chart),
  };
}

/**
 * What was approved stays. When a piece comes later, or turns out to be another one, one more entry
 * takes the movement off 471, the suspense account, and its VAT to where it belongs.
 */
function correction(whole: Entry, final: readonly StoredEntry[]): Entry | undefined {
  const known = final.flatMap(({ lines }) => lines.map(readLine));
  const lines = mergeLines(
    [...whole.lines, ...known.map(mirrored)].map(({ label: _, ...line }) => line),
  );
  if (lines.length === 0) return undefined;
  const label = `${isClearing(lines) ? "Rapprochement" : "Régularisation"} ${whole.label}`;
  return { ...whole, journal: "OD", label, lines };
}

function isClearing(lines: readonly Line[]): boolean {
  return lines.some(({ account }) => account === accounts.waiting);
}

/** Corrections have a piece of their own, tied to the one that was paid. */
async function renewCorrection(
  tx: Transaction,
  movement: Settlement,
  work: Work,
  change: { readonly entry: Entry; readonly whole: boolean } | undefined,
  pending: StoredEntry | undefined,
): Promise<void> {
  if (!change) {
    if (pending) await removeCorrection(tx, pending);
    return;
  }
  const { entry, whole } = change;
  const dated = await onOpenDay(tx, entry, pending?.entry_date);
  const basis = whole ? basisOf(movement, work) : null;
  if (!pending) {
    await refuseUnbookable(tx, dated);
    work.added.push({ movement, entry: dated, basis });
    return;
  }
  const { source_doc_id } = pending;
  const source = { source_txn_id: movement.txn_id, source_doc_id, basis };
  if (isAsStored(pending, dated, source)) return;
  const piece = await saveGeneratedPiece(tx, pieceOf(movement, dated), source_doc_id);
  await savePending(tx, dated, { ...source, source_doc_id: piece }, pending);
  work.corrections.push(piece);
}

const pieceOf = ({ label }: Settlement, entry: Entry): GeneratedPiece => ({
  entry,
  kind: "reclassement",
  justification: `Mouvement bancaire «\u00a0${label ?? ""}\u00a0»`,
});

/** Writes those that are new, with what ties them to the pieces that were paid. */
export async function addCorrections(
  tx: Transaction,
  { added, corrections, itemsOf }: Work,
): Promise<void> {
  if (added.length === 0) return;
  const pieces = await saveGeneratedPieces(
    tx,
    added.map(({ movement, entry }) => pieceOf(movement, entry)),
  );
  const written = added.map((one, index) => ({
    ...one,
    piece: String(pieces[index]),
    kind: isClearing(one.entry.lines) ? "CLEARING" : "ADJUSTMENT",
  }));
  await addPending(
    tx,
    written.map(({ entry, movement: { txn_id }, basis, piece }) => ({
      entry,
      source: { source_doc_id: piece, source_txn_id: txn_id, basis },
    })),
  );
  await tx.run(
    `UPDATE reconciliation_group recon SET
       clearing_doc_id = CASE kind WHEN 'CLEARING' THEN piece ELSE clearing_doc_id END,
       adjustment_doc_id = CASE kind WHEN 'ADJUSTMENT' THEN piece ELSE adjustment_doc_id END
     FROM jsonb_to_recordset($1) AS written (id text, piece text, kind text) WHERE recon.id = written.id`,
    [json(written.map(({ movement, piece, kind }) => ({ id: movement.group_id, piece, kind })))],
  );
  await tx.insertAll(
    "document_link",
    written.flatMap(({ movement, piece, kind }) => {
      const paid = new Set(itemsOf(movement).flatMap(({ doc_id }) => doc_id ?? []));
      return [...paid].map((id) => ({ parent_id: id, child_id: piece, kind }));
    }),
  );
  corrections.push(...pieces);
}

async function removeCorrection(tx: Transaction, pending: StoredEntry): Promise<void> {
  await removePending(tx, [pending]);
  if (pending.source_doc_id) await removeGeneratedPiece(tx, pending.source_doc_id);
}
