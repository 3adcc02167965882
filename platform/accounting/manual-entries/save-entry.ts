/*
 * Checks entries written by hand, prints them as vouchers and keeps them as pieces.
 * saveWithReversal goes round saveEntry: it saves the entry, then writes, rewrites or cancels a
 * mirror entry on the first day after the exercise. The two pieces are tied by the entry's id,
 * which the mirror keeps in its metadata. The mirror goes through saveEntry too, so its date has
 * to lie in an exercise by then. refuseTwice is part of neither save: a caller runs it apart.
 */
import type { Reader } from "../core/database";
import { Refusal } from "../core/refusal";
import type { ChangeCall } from "../core/tool";
import { loadChart } from "../entries/load-chart";
import { hasOpening } from "../periods/has-opening";
import { refuseClosed } from "../periods/locks";
import { exerciseFrom } from "../periods/opening-entry";
import { findPiece, refuseLocked } from "../pieces/data";
import { letterhead, saveWrittenPiece } from "../pieces/written-piece";
import { print } from "../printing/print";
import { addDays, type Day, formatDay } from "../records/days";
import { add, subtract, toCents } from "../records/money";
import { checkLines, mirrorOf, openingKind, voucherOf, type WrittenEntry } from "./written-entry";

interface Kept {
  /** The piece that is written anew. */
  readonly id?: string | undefined;
  /**
   * Spread before the entry's own type_od, libelle and justification, which win where a key is the
   * same.
   */
  readonly metadata?: Readonly<Record<string, unknown>>;
}

/** Opening balances are a nature of their own. */
const dataOf = ({ type_od, ...told }: WrittenEntry) =>
  type_od === openingKind ? told : { type_od, ...told };

/** Keeps an entry written by hand as a piece: the entry to approve follows from it. */
export async function saveEntry(call: ChangeCall, entry: WrittenEntry, { id, metadata }: Kept) {
  const { tx } = call;
  checkLines(entry);
  const chart = await loadChart(tx);
  chart.checkAll(entry.lignes.map(({ compte }) => compte));
  const opens = entry.type_od === openingKind;
  // What VAT is owed or carried forward was declared elsewhere.
  const hasVat = !opens && entry.lignes.some(({ compte }) => /^445[267]/.test(compte));
  // The flag is true for 44566 or 44571 and false for 44551, since the pattern takes 4452, 4456
  // and 4457 alone. An opening passes false whatever its accounts.
  await refuseClosed(tx, entry.date_piece, hasVat);
  const kind = await tx.first<{ label: string }>(
    "SELECT label FROM ref_fiscal_category WHERE category_type = 'type_od' AND code = $1",
    [entry.type_od],
  );
  if (entry.type_od === "affectation_resultat") await refuseSecondAllocation(call, entry, id);
  const head = await letterhead(tx, entry.date_piece);
  // Has to come before the check for a second opening, which lets a date outside the exercises
  // through.
  if (!head.period) {
    throw new Refusal(
      `Aucun exercice ne contient la date du ${formatDay(entry.date_piece)}. Corrigez la date ou ajoutez l’exercice.`,
    );
  }
  if (opens) await refuseSecondOpening(call, entry.date_piece, id);
  const { type_od, libelle, justification } = entry;
  const saved = await saveWrittenPiece(
    call,
    {
      nature: opens ? "OPENING_BALANCES" : "OD",
      date: entry.date_piece,
      label: libelle,
      data: dataOf(entry),
      metadata: { ...metadata, type_od, libelle, justification },
      filename: `${libelle.slice(0, 80)}.pdf`,
      paper: await print(voucherOf(entry, kind?.label ?? "", head)),
    },
    id,
  );
  return saved.id;
}

/** What the plan proposes can be open in two windows, and each would write it. */
export async function refuseTwice(tx: Reader, entry: WrittenEntry, id: string): Promise<void> {
  // The whole data is compared, label included, so a new label is enough to get past. Both sides
  // have to be built by dataOf, as saveEntry does, or equal entries would no longer match. A stock
  // entry is held up only by a twin that is still pending.
  const twin = await tx.first<{ waits: boolean }>(
    `SELECT decision = 'PENDING' AS waits FROM standing_entries() JOIN document ON document.id = source_doc_id
     JOIN source_file file ON file.id = source_file_id
     WHERE entry_date = $1 AND extract_json = $2 AND document.id <> $3
       -- A stock is counted against the books: what one entry changed, the next one doesn't.
       AND (decision = 'PENDING' OR NOT extract_json ? 'stock')`,
    [entry.date_piece, dataOf(entry), id],
  );
  if (!twin) return;
  const where = twin.waits ? "attend déjà votre validation" : "est déjà dans les comptes";
  throw new Refusal(
    `Cette écriture ${where}\u00a0: elle compterait deux fois. Si c’en est une autre, changez son libellé.`,
  );
}

async function refuseSecondOpening({ tx }: ChangeCall, day: Day, id: string | undefined) {
  // Any day of the exercise will do: openings are looked for from its start, not from the date of
  // this entry.
  const exercise = await tx.first<{ label: string; start: Day }>(
    `SELECT metadata->>'label' AS label, start_date AS start FROM period
     WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date`,
    [day],
  );
  if (!exercise || !(await hasOpening(tx, exercise.start, id))) return;
  throw new Refusal(
    `${exercise.label} a déjà ses soldes de départ\u00a0: ils seraient en double. Corrigez ceux qui y sont, ou contrepassez-les d’abord.`,
  );
}

/** A result may be allocated part by part, but no more of it than there is. */
async function refuseSecondAllocation(
  { tx }: ChangeCall,
  { date_piece, lignes }: WrittenEntry,
  id: string | undefined,
): Promise<void> {
  // Debits less credits on 12: taking a profit of 10 000 gives 10 000, taking a loss of 10 000
  // gives -10 000.
  const taken = add(
    ...lignes.flatMap(({ compte, debit, credit }) =>
      compte.startsWith("12") ? subtract(toCents(debit ?? 0), toCents(credit ?? 0)) : [],
    ),
  );
  // Adds up what stands on 12 in the exercise, without rejected entries and without the piece
  // being rewritten. HAVING gives a row only where another allocation exists, so a first one
  // passes whatever its size. Of a profit of 10 000 with 4 000 already taken, left is -6 000:
  // taking 6 000 more leaves 0 and passes, taking 7 000 leaves 1 000 on the other side and is
  // refused.
  const others = await tx.first<{ left: number; waits: boolean }>(
    `SELECT sum(debit - credit) AS left,
       bool_or(decision = 'PENDING' AND type_od = 'affectation_resultat') AS waits
     FROM period JOIN journal_entry_header header ON exercise_id = period.id AND decision <> 'REJECTED'
     JOIN journal_entry_line ON header_id = header.id AND account_code LIKE '12%'
     LEFT JOIN LATERAL (
       SELECT metadata->>'type_od' AS type_od FROM document
       WHERE id = source_doc_id AND counts(document)) AS piece ON true
     WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date
       AND source_doc_id IS DISTINCT FROM $2
     HAVING bool_or(type_od = 'affectation_resultat')`,
    // A closing brings the result by an entry without a piece: null would leave that one out.
    [date_piece, id ?? ""],
  );
  // A profit of 10 000 stands there as -10 000: whoever takes 10 000 twice leaves 10 000.
  if (!others || taken * add(toCents(others.left), taken) <= 0) return;
  throw new Refusal(
    others.waits
      ? "Une affectation de ce résultat attend déjà votre validation\u00a0: il serait affecté deux fois. Validez-la, ou modifiez-la."
      : "Ce résultat est déjà affecté\u00a0: il le serait deux fois. Pour changer l’affectation, contrepassez d’abord la première.",
  );
}

/** An entry of which the next exercise begins by taking it back, when that is asked. */
export async function saveWithReversal(
  call: ChangeCall,
  entry: WrittenEntry,
  known: string | undefined,
  needs_reversal: boolean,
): Promise<string> {
  // Comes before saveEntry, which would otherwise write over a piece that follows from another.
  if (known) await refuseOthers(call, known);
  const id = await saveEntry(call, entry, { id: known, metadata: { needs_reversal } });
  // A new entry finds none. One that is rewritten finds its earlier mirror, whose id is used again
  // below, so that the entry isn't taken back twice.
  const mirror = await call.tx.first<{ id: string }>(
    `SELECT id FROM document WHERE metadata->>'type_od' = 'extourne' AND metadata->>'mirrors' = $1
       AND counts(document)`,
    [id],
  );
  if (needs_reversal) {
    const day = await firstDayAfter(call, entry.date_piece);
    // It stands there early on purpose.
    const skipped_blockings = [{ code: "date_future", reason: "Extourne prévue" }];
    // Calls saveEntry directly, since refuseOthers would turn down an existing mirror for the
    // "mirrors" in its metadata. The mirror gets no reversal of its own this way.
    await saveEntry(call, mirrorOf(entry, day), {
      id: mirror?.id,
      metadata: { mirrors: id, skipped_blockings },
    });
  } else if (mirror) {
    // Cancelling passes by saveEntry and its checks, so the lock is checked here, before the
    // update.
    await refuseLocked(call.tx, mirror.id);
    await call.tx.update("document", mirror.id, { stage: "cancelled" });
  }
  return id;
}

/** Pieces that follow from others are changed there. */
async function refuseOthers({ tx }: ChangeCall, id: string): Promise<void> {
  const { nature } = await findPiece(tx, id);
  // One of the four keys is enough, or a file marked as generated that has no storage_url. Without
  // a file the coalesce makes that second test false instead of null.
  const own = await tx.first<{ type: string | null; follows: boolean }>(
    `SELECT document.metadata->>'type_od' AS type,
       document.metadata ?| '{mirrors,settles,reverses,vehicle_id}'
       OR coalesce((file.metadata->>'generated')::boolean AND storage_url IS NULL, false) AS follows
     FROM document LEFT JOIN source_file file ON file.id = source_file_id WHERE document.id = $1`,
    [id],
  );
  if ((nature === "OD" || own?.type === openingKind) && !own?.follows) return;
  throw new Refusal("Cette pièce ne se modifie pas ici\u00a0: elle découle d’une autre opération.");
}

async function firstDayAfter({ tx }: ChangeCall, day: Day): Promise<Day> {
  const exercise = await tx.first<{ end_date: Day }>(
    "SELECT end_date FROM period WHERE type = 'EXERCICE' AND $1 BETWEEN start_date AND end_date",
    [day],
  );
  // In an exercise that ends on 2026-12-31, entries of 30 June and of 31 December are both taken
  // back on 2027-01-01.
  const next = addDays(exercise?.end_date ?? day, 1);
  // Awaited before the day is returned, because saveEntry refuses a mirror whose date no exercise
  // contains.
  await exerciseFrom(tx, next);
  return next;
}
