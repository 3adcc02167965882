import { accounts, ownerAccount } from "../core/accounts";
import type { Reader, Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import { isVatDeclared, laterDeduction, ofLaterReturn } from "../periods/locks";
import type { Piece } from "../pieces/facts";
import { removeGroups } from "../pieces/settlements";
import { amountDue } from "../reconciliation/settlement";
import { type Day, todayIso } from "../records/days";
import { add, negate, noCents, toCents } from "../records/money";
import { removeGeneratedPiece } from "./generated-piece";
import { isCorrectedInPlace } from "./late-deduction";
import { onOpenDay } from "./ledger";
import { paymentItems } from "./payment-items";
import { bearsVat, type Entry, type Line } from "./rules/entry";
import { bookPayment } from "./rules/payment";
import type { Settlement } from "./settlements";
import { besideReversal, removePending, type StoredEntry, savePending, saysTheSame } from "./store";
import { isFinal, type Work } from "./work";
import { writeReversals } from "./write-reversals";

/** A payment from the cash box, the manager's own pocket or an insurer, whose damages are income. */
export async function renewOutsideBank(
  tx: Transaction,
  settlement: Settlement,
  work: Work,
): Promise<void> {
  const { group_id, entry_id, replaced_entry_id, settled_on } = settlement;
  const known = work.entries.find(({ id }) => id === entry_id);
  const replaced = work.entries.find(({ id }) => id === replaced_entry_id);
  if (!group_id) return;
  if (known && isFinal(known)) return replaced && takeBack(tx, replaced, work);
  const paid = work.itemsOf(settlement);
  const [piece] = paid.flatMap(({ doc_id }) => work.pieces.get(doc_id ?? "") ?? []);
  const isDue = piece !== undefined && work.isDue(piece);
  // Reversed alone it is still to be paid; reversed with its piece it is booked anew with it.
  const stands = work.entries.some((entry) => entry.source_doc_id === piece?.id && isFinal(entry));
  if (known?.reversed && stands && isDue) return removeGroups(tx, "id = $1", [group_id]);
  const stored = known?.reversed ? undefined : known;
  const before = work.entries.filter(({ source_doc_id }) => source_doc_id === piece?.id);
  const entry = isDue ? await entryOf(tx, settlement, piece, before, work) : undefined;
  if (entry && replaced && isFinal(replaced) && saysTheSame(replaced, entry)) {
    if (stored) await removePending(tx, [stored]);
    return keepReplaced(tx, group_id, replaced);
  }
  if (replaced) await takeBack(tx, replaced, work);
  if (!entry) {
    if (!stored) return;
    await removePending(tx, [stored]);
    await tx.run("UPDATE reconciliation_group SET metadata = metadata - 'entry_id' WHERE id = $1", [
      group_id,
    ]);
    return;
  }
  const id = await savePending(
    tx,
    await onOpenDay(tx, await besideReversal(tx, entry, before), settled_on),
    { source_doc_id: piece?.id ?? null, source_txn_id: null },
    stored,
  );
  if (id === entry_id) return;
  await tx.run(
    `UPDATE reconciliation_group
     SET metadata = metadata || jsonb_build_object('entry_id', $2::text) WHERE id = $1`,
    [group_id, id],
  );
}

/** None while nobody can tell what it pays. */
async function entryOf(
  tx: Reader,
  settlement: Settlement,
  piece: Piece,
  before: readonly StoredEntry[],
  work: Work,
): Promise<Entry | undefined> {
  const { source_kind } = settlement;
  const paid = work.itemsOf(settlement);
  const amount = add(
    ...paid.map((part) => {
      // A difference in rates goes the way of its piece.
      const facts = (part.doc_id ? work.pieces.get(part.doc_id) : piece)?.facts;
      const cents = facts ? toCents(part.amount) : noCents;
      return facts && amountDue(facts) < 0 ? negate(cents) : cents;
    }),
  );
  const items = paymentItems(settlement, amount, work);
  if (!items) return undefined;
  const cash = source_kind === "CASH";
  const booked = work.booked(piece);
  const { chart, company } = work.books.on(settlement.paid_on ?? piece.facts.date);
  const account =
    source_kind === "INSURER"
      ? chart.accountOf("indemnite_assurance", "in")
      : cash
        ? accounts.cash
        : ownerAccount(company);
  const lines = bookPayment({ amount, account, items }, chart);
  const date = await dayOfPayment(tx, settlement, piece, lines, before);
  return {
    journal: cash ? "CA" : "OD",
    date: work.books.dayOf(date),
    label: `Règlement ${booked.label}`,
    reference: booked.reference,
    voucherDate: date,
    lines,
  };
}

const reversalOf = (tx: Reader, { id }: StoredEntry) =>
  tx.first<{ readonly id: string; readonly decision: string; readonly piece: string }>(
    "SELECT id, decision, source_doc_id AS piece FROM journal_entry_header WHERE reversal_of_header_id = $1",
    [id],
  );

/** What was approved of another piece leaves it with an entry to approve, as this one's comes. */
async function takeBack(tx: Transaction, entry: StoredEntry, work: Work): Promise<void> {
  if (!isFinal(entry) || (await reversalOf(tx, entry))) return;
  await writeReversals(tx, [{ entry, ofPiece: { again: true } }], todayIso());
  const written = await reversalOf(tx, entry);
  if (written) work.corrections.push(written.piece);
}

/** Who deletes that entry has the money twice: it is written again. */
export const replacedPaymentTies: TiesOf = (changed) => [
  [
    changed.values("reversal_of_header_id"),
    `SELECT doc_id FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
     WHERE recon.metadata->>'replaced_entry_id' = ANY ($)`,
  ],
];

/** Somebody changed his mind twice: the money pays what it was approved for. */
async function keepReplaced(tx: Transaction, group: string, entry: StoredEntry): Promise<void> {
  const reversal = await reversalOf(tx, entry);
  if (reversal) {
    await removePending(tx, [reversal]);
    await removeGeneratedPiece(tx, reversal.piece);
  }
  await tx.run(
    `UPDATE reconciliation_group
     SET metadata = metadata - 'replaced_entry_id' || jsonb_build_object('entry_id', $2::text) WHERE id = $1`,
    [group, entry.id],
  );
}

/**
 * Without a told day money is taken to have come with its piece, unless the VAT of that day was declared: the
 * return was right, and what is told since belongs to the next one.
 */
async function dayOfPayment(
  tx: Reader,
  { paid_on, settled_on, is_automatic, source_kind }: Settlement,
  { facts }: Piece,
  lines: readonly Line[],
  before: readonly StoredEntry[],
): Promise<Day> {
  const day = paid_on ?? facts.date ?? settled_on ?? "";
  const isPurchase = facts.kind === "invoice" && facts.side === "purchase";
  // The owner is owed it with its bill, without which no VAT is deducted.
  if (isPurchase && source_kind === "CCA" && facts.date && bearsVat(lines)) {
    if (await ofLaterReturn(tx, day, facts.date)) return facts.date;
  }
  if (!bearsVat(lines) || !settled_on || day >= settled_on) return day;
  if (!(await isVatDeclared(tx, day))) return day;
  // What a return lacks of a sale has to be corrected there, and the next one deducts what it lacks of a purchase.
  const isDayTold = paid_on !== null || is_automatic;
  if (isPurchase ? await isCorrectedInPlace(tx, day, before) : isDayTold) return day;
  const later = await laterDeduction(tx, day);
  // What was paid in a year counts there, and so does what an insurer paid: rather that year's last return is corrected.
  const isOfItsYear = isDayTold || lines.some(({ account }) => account.startsWith("7"));
  return isOfItsYear && later?.in_same_year === false ? day : (later?.day ?? settled_on);
}
