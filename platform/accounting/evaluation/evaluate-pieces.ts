import { isDeepStrictEqual } from "node:util";
import { asStored, json, type Transaction } from "../core/database";
import { noteExamined, noteToExamine } from "../core/progress";
import { renewPendingEntries } from "../entries/renew";
import { whilePeriodsStay } from "../periods/locks";
import { loadAssetRules } from "../pieces/assets";
import type { Raised } from "../pieces/blocking";
import { loadCompany } from "../pieces/company-facts";
import type { Stage } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { type EntryCounts, sectionsOf, stageOf } from "../pieces/progress";
import { loadRules } from "../qualification/rules";
import type { Day } from "../records/days";
import { entryQuestions } from "./entry-questions";
import { type Context, type Examined, entryKindOf, examine, isFixed } from "./examine";
import { inFormerOrder } from "./former-order";
import { overtakenLists } from "./listed-bills";
import { loadStates, type PieceState } from "./states";

const many = 50;
/** What grows with many pieces at once. */
const grown = `document, source_file, document_link, journal_entry_header, journal_entry_line, reconciliation_group,
  reconciliation_item`;

const readyStages: readonly Stage[] = ["reconciled", "posted", "done"];

/**
 * Brings pieces in line with their data and with everything that hangs on them: the record, its
 * third party, the open questions, the stage, the entries to approve.
 */
export async function evaluatePieces(tx: Transaction, ids: readonly string[]): Promise<void> {
  if (ids.length > 0) await whilePeriodsStay(tx, () => evaluateAll(tx, ids));
}

async function evaluateAll(tx: Transaction, ids: readonly string[]): Promise<void> {
  const context = await loadContext(tx);
  // The server plans by what it knew of the tables before: papers that just came, or reversals of this very change.
  if (ids.length > many) await tx.run(`ANALYZE ${grown}`);
  const before = await loadStates(tx, ids);
  const examined: Examined[] = [];
  noteToExamine(before.size);
  for (const piece of await loadPieces(tx, ids, context.assets)) {
    const state = before.get(piece.id) ?? newPiece;
    const one = await examine(tx, piece, state, context);
    examined.push(one);
    if (!state.follows) await announce(tx, one);
    noteExamined();
  }
  const { reasons, corrections } = await renewPendingEntries(tx, ids, context);
  const after = await loadStates(tx, ids);
  const concluded = examined.flatMap((one) => {
    const state = after.get(one.piece.id);
    return state ? conclude(one, state, reasons.get(one.piece.id), context.now) : [];
  });
  if (concluded.length > 0) {
    await tx.run(
      `UPDATE document SET stage = now.stage, blocking_reasons = now.blocking_reasons, sections = now.sections
       FROM jsonb_to_recordset($1) AS now (id text, stage text, blocking_reasons jsonb, sections jsonb)
       WHERE document.id = now.id`,
      [json(concluded)],
    );
  }
  await evaluatePieces(tx, [...corrections, ...(await overtakenLists(tx, ids))]);
}

async function loadContext(tx: Transaction): Promise<Context> {
  const moment = await tx.first<{ today: Day; now: string; founding: Day | null }>(
    "SELECT current_date AS today, now() AS now, founding_day() AS founding",
  );
  return {
    today: moment?.today ?? "",
    now: moment?.now ?? "",
    founding: moment?.founding ?? undefined,
    company: await loadCompany(tx),
    rulesOn: await loadRules(tx),
    assets: await loadAssetRules(tx),
  };
}

const noEntries: EntryCounts = { pending: 0, approved: 0, rejected: 0 };
const newPiece = { entries: noEntries, follows: false };

function reached(
  { piece, known, isApproved }: Examined,
  asked: readonly Raised[],
  entries: EntryCounts,
): Stage {
  if (isFixed(piece.stage)) return piece.stage;
  const { nature } = piece;
  const open = isApproved ? [] : asked;
  return stageOf({ nature, entryKind: entryKindOf(piece), hasData: known, open, entries });
}

/** Entries are written for pieces that are ready, and taken back from those that no longer are. */
async function announce(tx: Transaction, one: Examined): Promise<void> {
  const stage = reached(one, one.open, noEntries);
  // Ready pieces may be further already; the entries will tell.
  const further = stage === "reconciled" && readyStages.includes(one.piece.stage);
  if (stage !== one.piece.stage && !further) await tx.update("document", one.piece.id, { stage });
}

/** What only waits for its payment is booked as unpaid; a receipt has to tell how it was paid. */
function isApprovable(one: Examined): boolean {
  return (
    ["qualified", "reconciled"].includes(reached(one, one.open, noEntries)) &&
    !one.open.some(({ code }) => code === "payment_method_undetermined")
  );
}

/** How far the piece has got, with the questions on its entries; nothing where that is stored already. */
function conclude(
  one: Examined,
  state: PieceState,
  postingError: string | undefined,
  now: string,
): readonly object[] {
  const { piece } = one;
  const open = isApprovable(one)
    ? [...one.open, ...entryQuestions(state.entries, state.parent_unposted, postingError)]
    : one.open;
  const stage = reached(one, open, state.entries);
  const blockings = open.map((raised) => {
    const known = state.blocking_reasons?.find(({ code }) => code === raised.code);
    return { ...inFormerOrder(raised, known), created_at: known?.created_at ?? now };
  });
  const sections = sectionsOf(
    { nature: piece.nature, entryKind: entryKindOf(piece) },
    stage,
    piece.skipped,
    new Set(state.filled),
  );
  const next = { stage, blocking_reasons: blockings.length > 0 ? blockings : null, sections };
  const { blocking_reasons, sections: shown } = state;
  const isStored = isDeepStrictEqual(asStored<object>(next), {
    stage: state.stage,
    blocking_reasons,
    sections: shown,
  });
  return isStored ? [] : [{ id: piece.id, ...next }];
}
