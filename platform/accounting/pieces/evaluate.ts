import type { Blocking, BlockingSection } from "../blockings";
import { json, type Transaction } from "../core/database";
import type { Day } from "../core/days";
import { qualifyPiece } from "../qualification/qualify-piece";
import { deductibilityQuestions, vatQuestions } from "../qualification/questions";
import { loadRules, type RuleBook } from "../qualification/rules";
import { type AssetRules, assetQuestions, loadAssetRules } from "./assets";
import { type Raised, raise } from "./blocking";
import { changeColumns, columnsOf, metadataOf } from "./columns";
import { type CompanyFacts, loadCompany } from "./company-facts";
import { countEntries, entryQuestions, isParentUnposted } from "./entries";
import type { Piece, Stage } from "./facts";
import { loadPieces } from "./load";
import { settleOutsideBank } from "./outside-bank";
import { hasSection, sectionsOf, stageOf } from "./progress";
import { dataQuestions, duplicateQuestion, isReadable } from "./questions";
import { loadSettlement, settlementQuestions, statementQuestions } from "./settlement";
import { readStatement } from "./statement";
import { classificationOf, missingFields, periodAt, twinInvoice } from "./surroundings";
import { identify } from "./third-parties";

interface Context {
  readonly today: Day;
  readonly now: string;
  readonly company: CompanyFacts | undefined;
  readonly book: RuleBook;
  readonly assets: AssetRules;
}

/** What was found out about a piece before its entries are written. */
interface Examined {
  readonly piece: Piece;
  readonly open: readonly Raised[];
}

const endStages: readonly Stage[] = ["rejected", "reversed", "cancelled"];
const readyStages: readonly Stage[] = ["reconciled", "posted", "done"];
const noErrors: ReadonlyMap<string, string> = new Map();

/**
 * Brings pieces in line with their data and with everything that hangs on them: the record, its
 * third party, the open questions, the stage, the entries to approve.
 */
export async function evaluatePieces(tx: Transaction, ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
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

/** Fills the record from the data, and asks what comes first among the open questions. */
async function examine(tx: Transaction, piece: Piece, context: Context): Promise<Examined> {
  if (endStages.includes(piece.stage)) return { piece, open: [] };
  if (piece.stage === "draft") return { piece, open: [draftQuestion] };
  if (!piece.data) return { piece, open: [] };
  const { facts } = piece;
  if (facts.kind !== "none") await changeColumns(tx, piece.id, { ...columnsOf(facts) });
  const statement = facts.kind === "statement" ? await readStatement(tx, piece, facts) : undefined;
  // What was approved answered everything before it; statements are approved line by line.
  if (!statement && (await countEntries(tx, piece.id)).approved > 0) return { piece, open: [] };

  const onData = dataQuestions(piece, {
    today: context.today,
    company: context.company,
    missing: missingFields(piece),
    period: await periodAt(tx, facts),
    classification: classificationOf(piece.data),
    statement,
  });
  const readable = isReadable(onData);
  const other = readable ? await identify(tx, piece, context.company) : undefined;
  const thirdPartyId = other ? other.id : piece.thirdPartyId;
  const qualification = qualifyPiece(piece, other?.name ?? null, context.company, context.book);
  const known: Piece = { ...piece, thirdPartyId, qualification };
  await changeMetadata(tx, known);

  const steps: readonly (() => Promise<readonly Raised[]>)[] = [
    async () => [
      ...onData,
      ...(other?.questions ?? []),
      ...duplicateQuestion(await twinInvoice(tx, known)),
    ],
    async () => [
      ...deductibilityQuestions(qualification),
      ...vatQuestions(facts, context.company?.chargesVat ?? true),
      ...assetQuestions(facts, context.assets, piece.hasAsset),
    ],
    async () => {
      if (statement) return statementQuestions(tx, piece.id);
      if (!hasSection(piece.nature, "reconciliation", entryKindOf(piece))) return [];
      await settleOutsideBank(tx, known);
      return settlementQuestions(known, await loadSettlement(tx, known));
    },
  ];
  for (const step of steps) {
    const open = (await step()).filter((raised) => !isAnswered(raised, piece));
    if (open.length > 0) return { piece: known, open };
  }
  return { piece: known, open: [] };
}

const draftQuestion = raise(
  "draft_pending_confirmation",
  "Ce brouillon attend votre confirmation.",
  {
    resolution_schema: {
      layout: "choice",
      choices: [
        { value: "confirm", label: "Confirmer" },
        { value: "reject", label: "Rejeter" },
      ],
      extra_fields: { reason: { type: "string", label: "Motif" } },
    },
  },
);

function isAnswered({ code, kind }: Raised, { skipped, answers }: Piece): boolean {
  return code in answers || (kind === "soft" && skipped.some((one) => one.code === code));
}

function entryKindOf({ facts }: Piece): string | undefined {
  return facts.kind === "entry" ? facts.entryKind : undefined;
}

async function changeMetadata(tx: Transaction, { id, facts, qualification }: Piece) {
  await tx.run(
    `UPDATE document SET metadata = (metadata - 'qualification') || $2::jsonb
     WHERE id = $1 AND metadata IS DISTINCT FROM (metadata - 'qualification') || $2::jsonb`,
    [id, { ...metadataOf(facts), ...(qualification && { qualification }) }],
  );
}

/** Entries are written for pieces that are ready, and taken back from those that no longer are. */
async function announce(tx: Transaction, { piece, open }: Examined): Promise<void> {
  if (isFixed(piece.stage)) return;
  const stage = stageBefore(piece, open);
  // Ready pieces may be further already; the entries will tell.
  if (stage === "reconciled" && readyStages.includes(piece.stage)) return;
  await changeColumns(tx, piece.id, { stage });
}

const noEntries = { pending: 0, approved: 0, rejected: 0 };

function stageBefore(piece: Piece, open: readonly Raised[]): Stage {
  return stageOf({ ...progressOf(piece), open, entries: noEntries });
}

function progressOf(piece: Piece) {
  return { nature: piece.nature, entryKind: entryKindOf(piece), hasData: piece.data !== null };
}

function isFixed(stage: Stage): boolean {
  return stage === "draft" || endStages.includes(stage);
}

/** Adds the questions on the entries, and stores how far the piece has got. */
async function conclude(
  tx: Transaction,
  { piece, open: before }: Examined,
  postingError: string | undefined,
  now: string,
): Promise<void> {
  const entries = await countEntries(tx, piece.id);
  const ready =
    !isFixed(piece.stage) &&
    stageBefore(piece, before) === "reconciled" &&
    hasSection(piece.nature, "accounting");
  const open = ready
    ? entryQuestions(entries, await isParentUnposted(tx, piece.id), postingError)
    : before;
  const stage = isFixed(piece.stage)
    ? piece.stage
    : stageOf({ ...progressOf(piece), open, entries });
  const stored = await tx.first<{ open: readonly Blocking[] | null; filled: BlockingSection[] }>(
    `SELECT blocking_reasons AS open, array_remove(ARRAY[
       CASE WHEN $2 THEN 'annotation' END,
       CASE WHEN third_party_id IS NOT NULL THEN 'tiers' END,
       CASE WHEN EXISTS (SELECT 1 FROM commitment WHERE source_doc_id = $1) THEN 'commitment' END,
       CASE WHEN metadata ? 'qualification' THEN 'qualification' END,
       CASE WHEN EXISTS (SELECT 1 FROM fixed_asset WHERE source_doc_id = $1)
         THEN 'immobilisation' END,
       CASE WHEN EXISTS (SELECT 1 FROM reconciliation_item WHERE doc_id = $1)
         OR EXISTS (SELECT 1 FROM reconciliation_group JOIN bank_transaction txn ON txn.id = txn_id
                    WHERE document_id = $1) THEN 'reconciliation' END,
       CASE WHEN $3 THEN 'accounting' END], NULL) AS filled
     FROM document WHERE id = $1`,
    [piece.id, piece.data !== null, entries.pending + entries.approved + entries.rejected > 0],
  );
  const blockings = open.map((raised): Blocking => {
    const known = stored?.open?.find(({ code }) => code === raised.code);
    return { ...raised, created_at: known?.created_at ?? now };
  });
  await changeColumns(tx, piece.id, {
    stage,
    blocking_reasons: blockings.length > 0 ? json(blockings) : null,
    sections: json(sectionsOf(progressOf(piece), stage, piece.skipped, new Set(stored?.filled))),
  });
}
