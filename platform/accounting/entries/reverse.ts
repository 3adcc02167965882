import { anyOf, type Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import { isLeaving, isReversed, reversalWaits, wayBack } from "../core/reversed";
import type { ChangeCall } from "../core/tool";
import { refuseSettling } from "../periods/locks";
import { findPiece } from "../pieces/data";
import { type Day, formatDay, todayIso } from "../records/days";
import { isOfFormerBooks } from "../records/pieces";
import { approveEntries, findEntries } from "./approve";
import type { StoredEntry } from "./store";
import { type Leaving, writeReversals } from "./write-reversals";

/** In SQL: approved, and nobody has asked to take it back. */
export const isReversible = `decision = 'APPROVED' AND NOT EXISTS (
  SELECT 1 FROM journal_entry_header back WHERE back.reversal_of_header_id = header.id)`;

/** In SQL: movements, each with the other half of its transfer, which means nothing alone. */
export const withTransfers = (which: string) => `
  SELECT unnest(ARRAY[txn.id, recon.metadata->>'paired_txn_id'])
  FROM bank_transaction txn LEFT JOIN reconciliation_group recon ON txn_id = txn.id WHERE ${which}`;

/** Takes back all that a piece brought into the books; `again` has it booked anew, as it is understood now. */
export async function reverseDocument(
  call: ChangeCall,
  documentId: string,
  date: Day | undefined,
  again = false,
) {
  const entries = await entriesToReverse(call, documentId);
  return reverseEntries(call, entries, date, { reverses: documentId, ...(again && { again }) });
}

/**
 * Has those that are booked understood as they are now. Their reversals are approved together: each approval letters
 * accounts, and looks for VAT that falls due.
 */
export async function bookAgain(call: ChangeCall, documentIds: readonly string[]): Promise<void> {
  const found = await call.tx.all<{ id: string }>(
    `SELECT source_doc_id AS id FROM journal_entry_header header WHERE source_doc_id = ANY ($1) AND ${isReversible}`,
    [documentIds],
  );
  const booked = new Set(found.map(({ id }) => id));
  const leaving: Leaving[] = [];
  for (const id of documentIds) {
    if (!booked.has(id)) continue;
    const ofPiece = { reverses: id, again: true };
    for (const entry of await entriesToReverse(call, id)) leaving.push({ entry, ofPiece });
  }
  if (leaving.length === 0) return;
  await refuseIrreversible(
    call,
    leaving.map(({ entry }) => entry),
  );
  await concludeReversals(call, await writeReversals(call.tx, leaving, todayIso()));
}

export const isBooked = (tx: Reader, id: string) =>
  tx.first(
    `SELECT 1 FROM journal_entry_header header WHERE source_doc_id = $1 AND ${isReversible} LIMIT 1`,
    [id],
  );

async function entriesToReverse(
  call: ChangeCall,
  documentId: string,
): Promise<readonly StoredEntry[]> {
  // With a sale goes the entry that took what it sold out of the books.
  const entries = await findEntries(
    call.tx,
    `(source_doc_id = $1
      OR source_txn_id IN (${withTransfers("document_id = $1")})
      OR source_doc_id IN (
        SELECT leaving.id FROM document leaving
        JOIN fixed_asset asset ON asset.id = leaving.metadata->>'removes'
        WHERE asset.metadata->>'sold_by' = $1))
     AND ${isReversible}`,
    [documentId],
  );
  if (entries.length === 0) {
    const [leaving] = await findEntries(
      call.tx,
      `source_doc_id = $1 AND ${isLeaving("header.id")}`,
      [documentId],
    );
    if (leaving) throw new Refusal(reversalWaits);
    if (isOfFormerBooks((await findPiece(call.tx, documentId)).nature)) {
      throw new Refusal("Les écritures d’un import se contrepassent une à une.", {
        suggested_alternative:
          "Si rien d’autre n’est fait dans cette société, supprimez-la dans les paramètres, créez-la de nouveau et reprenez ses comptes.",
      });
    }
    throw new Refusal("Cette pièce n’a pas d’écriture validée à contrepasser.");
  }
  // What the next year took back goes with it, on the day on which it did so.
  const mirrors = await findEntries(
    call.tx,
    `source_doc_id IN (SELECT id FROM document
       WHERE metadata->>'type_od' = 'extourne' AND metadata->>'mirrors' = $1) AND ${isReversible}`,
    [documentId],
  );
  if (mirrors.length > 0) await reverseEntries(call, mirrors);
  return entries;
}

interface OfPiece {
  readonly reverses: string;
  readonly again?: boolean;
}

/**
 * Takes approved entries back by entries the other way round, each on a piece of its own. What the
 * user asks for is approved at once. Today is the day of those who chose none.
 */
export async function reverseEntries(
  call: ChangeCall,
  entries: readonly StoredEntry[],
  date: Day = todayIso(),
  ofPiece?: OfPiece,
) {
  const { tx, caller } = call;
  await refuseIrreversible(call, entries);
  const leaving = entries.map((entry) => ({ entry, ofPiece: { ...ofPiece } }));
  const reversals = await writeReversals(tx, leaving, date);
  await concludeReversals(call, reversals);
  const to_check: string[] = [];
  const payments = ofPiece && !ofPiece.again ? await paymentsLeft(tx, ofPiece.reverses) : [];
  if (caller.actor === "LLM") {
    to_check.push(...payments.map(wayOfPayment));
  } else if (payments.some(({ has_vat }) => has_vat)) {
    // Pages offer what comes next by themselves.
    to_check.push(
      "Son règlement reste comptabilisé, avec sa TVA\u00a0: corrigez la pièce, ou contrepassez aussi le règlement.",
    );
  }
  const ending = ofPiece && (await endingEntry(tx, ofPiece.reverses));
  if (ending) {
    to_check.push(
      `«\u00a0${ending}\u00a0» soldait cette facture sans règlement\u00a0: contrepassez aussi cette écriture.`,
    );
  }
  if (await takenBackTwice(tx, entries)) {
    to_check.push(
      "Son extourne dans l’exercice suivant est déjà validée\u00a0: contrepassez-la aussi.",
    );
  }
  if (await writtenOff(tx, entries)) {
    to_check.push("Ses amortissements restent dans les comptes\u00a0: retirez-les aussi.");
  }
  return {
    output: { data: { reversed_count: reversals.length } },
    // Until then the piece can't be changed.
    ...(caller.actor !== "USER" && { awaiting_approval: reversals }),
    ...(to_check.length > 0 && { to_check }),
  };
}

async function concludeReversals(
  { tx, caller, detail }: ChangeCall,
  reversals: readonly string[],
): Promise<void> {
  if (caller.actor === "USER") {
    await approveEntries(tx, await findEntries(tx, "header.id = ANY ($1)", [reversals]));
  }
  detail(
    reversals.length > 1
      ? `${reversals.length} écritures contrepassées`
      : "1 écriture contrepassée",
  );
}

/** The next year has taken an accrual back for good before it was reversed. */
async function takenBackTwice(tx: Reader, originals: readonly StoredEntry[]): Promise<boolean> {
  const approved = await tx.first(
    `SELECT 1 FROM document mirror JOIN journal_entry_header header ON source_doc_id = mirror.id
     WHERE mirror.metadata->>'type_od' = 'extourne' AND mirror.metadata->>'mirrors' = ANY ($1)
       AND decision = 'APPROVED' AND NOT ${isReversed("header.id")} LIMIT 1`,
    [originals.flatMap(({ source_doc_id }) => source_doc_id ?? [])],
  );
  return approved !== undefined;
}

/** A debt that was given up stays so in the accounts of its third party, though nothing is owed any more. */
async function endingEntry(tx: Reader, pieceId: string): Promise<string | undefined> {
  const entry = await tx.first<{ label: string }>(
    `SELECT header.label FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
     WHERE settled_doc_id = $1 AND ${isReversible} AND reversal_of_header_id IS NULL LIMIT 1`,
    [pieceId],
  );
  return entry?.label;
}

/** What went back to its seller lost its value in entries of their own. */
async function writtenOff(tx: Reader, originals: readonly StoredEntry[]): Promise<boolean> {
  // Whoever takes back its payment alone still has it.
  const purchases = originals.filter(({ journal_code }) => journal_code === "AC");
  const posted = await tx.first(
    `SELECT 1 FROM fixed_asset asset JOIN depreciation_schedule ON fixed_asset_id = asset.id
     WHERE source_doc_id = ANY ($1) AND posted_header_id IS NOT NULL LIMIT 1`,
    [purchases.flatMap(({ source_doc_id }) => source_doc_id ?? [])],
  );
  return posted !== undefined;
}

interface PaymentLeft {
  readonly id: string;
  readonly entry_date: Day;
  /** VAT on services is told by the entry of their payment. */
  readonly has_vat: boolean;
}

/** What the bank paid stands when the piece is taken back. */
const paymentsLeft = (tx: Reader, pieceId: string) =>
  tx.all<PaymentLeft>(
    `SELECT header.id, entry_date, EXISTS (
       SELECT 1 FROM journal_entry_line WHERE header_id = header.id AND account_code LIKE '445%'
     ) AS has_vat
     FROM journal_entry_header header
     WHERE source_txn_id IN (
       SELECT txn_id FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id
       WHERE doc_id = $1)
       AND reversal_of_header_id IS NULL AND ${isReversible}
     ORDER BY entry_date, header.id`,
    [pieceId],
  );

const wayOfPayment = ({ id, entry_date, has_vat }: PaymentLeft) =>
  `Son règlement du ${formatDay(entry_date)} reste comptabilisé${has_vat ? ", avec sa TVA" : ""}\u00a0: la pièce qui la remplace peut le reprendre (RECONCILE_DOC)\u00a0; sans elle, contrepasse-le aussi (REVERSE_ENTRY, header_id ${id}).`;

async function refuseIrreversible(
  { tx, caller }: Pick<ChangeCall, "tx" | "caller">,
  entries: readonly StoredEntry[],
): Promise<void> {
  if (entries.some(({ decision }) => decision !== "APPROVED")) {
    throw new Refusal(
      "Cette écriture n’est pas encore validée\u00a0: corrigez plutôt la pièce, l’écriture suivra.",
    );
  }
  if (entries.some(({ reversal_of_header_id }) => reversal_of_header_id)) {
    throw new Refusal(
      "Une contrepassation ne se contrepasse pas\u00a0: comptabilisez de nouveau la pièce ou le mouvement d’origine.",
      caller.actor === "LLM" ? { suggested_alternative: wayBack } : {},
    );
  }
  const reversed = await tx.first(
    `SELECT 1 FROM journal_entry_header WHERE reversal_of_header_id = ${anyOf("$1")}`,
    [entries.map(({ id }) => id)],
  );
  if (reversed) throw new Refusal("Cette écriture a déjà une contrepassation.");
  const pieces = entries.flatMap(({ source_doc_id }) => source_doc_id ?? []);
  await refuseSettling(tx, pieces);
  const follows = await tx.first(
    `SELECT 1 FROM document WHERE id = ${anyOf("$1")} AND metadata ? 'brings_due'`,
    [pieces],
  );
  if (follows) {
    throw new Refusal(
      "La TVA de cette écriture suit ce qui a soldé la pièce\u00a0: contrepassez plutôt l’avoir, le règlement ou la pièce, elle sera corrigée d’elle-même.",
    );
  }
}
