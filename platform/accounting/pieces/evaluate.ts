/*
 * Recomputes stage, open questions and filled sections of pieces in two passes over one shared
 * context. The first examines each piece and stores the stage that its own questions allow; the
 * second counts the entries, adds the questions on them and stores the final result. The first
 * pass must end for all pieces before the second starts, because a piece may wait for a parent in
 * the same batch, whose stage is read from the database.
 */
import type { Blocking, BlockingSection } from "../blockings";
import { json, type Transaction } from "../core/database";
import type { Day } from "../core/days";
import { loadRules } from "../qualification/rules";
import { loadAssetRules } from "./assets";
import type { Raised } from "./blocking";
import { changeColumns } from "./columns";
import { loadCompany } from "./company-facts";
import { countEntries, entryQuestions, isParentUnposted } from "./entries";
import { type Context, type Examined, entryKindOf, examine, isFixed } from "./examine";
import type { Piece, Stage } from "./facts";
import { loadPieces } from "./load";
import { type EntryCounts, sectionsOf, stageOf } from "./progress";

/**
 * Stages at or past the point where a piece is ready; `announce` does not set these back to
 * "reconciled".
 */
const readyStages: readonly Stage[] = ["reconciled", "posted", "done"];
const noErrors: ReadonlyMap<string, string> = new Map();

/**
 * Brings pieces in line with their data and with everything that hangs on them: the record, its
 * third party, the open questions, the stage, the entries to approve.
 */
export async function evaluatePieces(tx: Transaction, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  // Loaded once, so that all pieces of a call are judged by the same day, company and rules.
  const context = await loadContext(tx);
  const examined: Examined[] = [];
  for (const piece of await loadPieces(tx, ids)) {
    const one = await examine(tx, piece, context);
    examined.push(one);
    await announce(tx, one);
  }
  const postingErrors = noErrors;
  for (const one of examined) {
    await conclude(tx, one, postingErrors.get(one.piece.id), context.now);
  }
}

async function loadContext(tx: Transaction): Promise<Context> {
  // Postgres freezes both values at the start of the transaction, so questions first raised in it
  // share one time.
  const moment = await tx.first<{ today: Day; now: string }>(
    "SELECT current_date AS today, now() AS now",
  );
  return {
    today: moment?.today ?? "",
    now: moment?.now ?? "",
    company: await loadCompany(tx),
    book: await loadRules(tx),
    assets: await loadAssetRules(tx),
  };
}

/**
 * Zero counts, to ask what stage a piece reaches by its questions alone.
 */
const noEntries: EntryCounts = { pending: 0, approved: 0, rejected: 0 };

/**
 * A fixed stage is returned untouched, whatever the questions and entries say.
 */
function reached({ piece, known }: Examined, open: readonly Raised[], entries: EntryCounts): Stage {
  if (isFixed(piece.stage)) return piece.stage;
  const { nature } = piece;
  return stageOf({ nature, entryKind: entryKindOf(piece), hasData: known, open, entries });
}

/** Entries are written for pieces that are ready, and taken back from those that no longer are. */
async function announce(tx: Transaction, one: Examined): Promise<void> {
  // A posted piece that still comes out as "reconciled" here keeps its stage until `conclude` has
  // the real counts. If a new question holds it back, the lower stage is stored at once.
  const stage = reached(one, one.open, noEntries);
  // Ready pieces may be further already; the entries will tell.
  if (stage === "reconciled" && readyStages.includes(one.piece.stage)) return;
  await changeColumns(tx, one.piece.id, { stage });
}

/** Adds the questions on the entries, and stores how far the piece has got. */
async function conclude(
  tx: Transaction,
  one: Examined,
  postingError: string | undefined,
  now: string,
): Promise<void> {
  const { piece } = one;
  const entries = await countEntries(tx, piece.id);
  // Same test as in `announce`. A piece that is not ready gets no questions on its entries, and
  // its parent is not looked up.
  const ready = reached(one, one.open, noEntries) === "reconciled";
  const open = ready
    ? [...one.open, ...entryQuestions(entries, await isParentUnposted(tx, piece.id), postingError)]
    : one.open;
  // Computed again, since the questions on entries and the real counts can both move the stage.
  const stage = reached(one, open, entries);
  // Must be read before the update below overwrites the column, or the times of earlier questions
  // would be lost.
  const stored = await tx.first<{ open: readonly Blocking[] | null }>(
    "SELECT blocking_reasons AS open FROM document WHERE id = $1",
    [piece.id],
  );
  // A question still open keeps the time it was first raised, matched by `code`; one that was
  // closed in between and comes back gets the present time.
  const blockings = open.map((raised): Blocking => {
    const known = stored?.open?.find(({ code }) => code === raised.code);
    return { ...raised, created_at: known?.created_at ?? now };
  });
  const sections = sectionsOf(
    { nature: piece.nature, entryKind: entryKindOf(piece) },
    stage,
    piece.skipped,
    await filledSections(tx, piece, entries),
  );
  // Without questions the column becomes NULL, not an empty list, which is why the read above
  // allows for null.
  await changeColumns(tx, piece.id, {
    stage,
    blocking_reasons: blockings.length > 0 ? json(blockings) : null,
    sections: json(sections),
  });
}

async function filledSections(
  tx: Transaction,
  { id, data, hasAsset }: Piece,
  { pending, approved, rejected }: EntryCounts,
): Promise<ReadonlySet<BlockingSection>> {
  // For a statement, reconciliation also counts when just one of its bank movements belongs to a
  // group.
  const filled = await tx.first<Partial<Record<BlockingSection, boolean>>>(
    `SELECT third_party_id IS NOT NULL AS tiers,
       EXISTS (SELECT 1 FROM commitment WHERE source_doc_id = $1) AS commitment,
       metadata ? 'qualification' AS qualification,
       EXISTS (SELECT 1 FROM reconciliation_item WHERE doc_id = $1)
         OR EXISTS (SELECT 1 FROM reconciliation_group JOIN bank_transaction txn ON txn.id = txn_id
                    WHERE document_id = $1) AS reconciliation
     FROM document WHERE id = $1`,
    [id],
  );
  const all: Partial<Record<BlockingSection, boolean>> = {
    ...filled,
    annotation: data !== null,
    immobilisation: hasAsset,
    accounting: pending + approved + rejected > 0,
  };
  // Keeps the names whose value is true; false and NULL, as from a NULL `metadata`, both drop out.
  return new Set((Object.keys(all) as BlockingSection[]).filter((section) => all[section]));
}
