/*
 * Takes back one action of the history as a new action of its own. The order in undo matters: it
 * first refuses what can't be undone, then restores the rows, then looks at what the restoring
 * itself deleted, and only after that moves files and carries closed exercises forward. Two views
 * of the same changes run through it: the recorded ones, which restoreRows replays backwards, and
 * the net ones, from which the checks, file moves and follow-up work are chosen. Refusals carry a
 * message for the user and a suggestion of what to do instead.
 */
import { z } from "zod";
import type { Reader } from "../core/database";
import { text } from "../core/fields";
import { moveFile, placeOf, trashPath } from "../core/files";
import { netChanges, type Row, type RowChange, recordedChanges, rowOf } from "../core/recorded";
import { notFound, Refusal } from "../core/refusal";
import { wayBack } from "../core/reversed";
import { type ActionTool, type ChangeCall, changes } from "../core/tool";
import { followSettings } from "../made-records/follow-settings";
import { carryForward } from "../periods/opening-entry";
import { type EndingPeriod, refuseIncomplete } from "../periods/year-end";
import { refuseTaken } from "../pieces/invoice-series";
import { stands, type UndoObstacle, undoObstacles, whyNotUndone } from "../records/undo-obstacles";
import { restoreRows } from "./restore";

export const undoAction = {
  name: "undo_action",
  description:
    "Takes back an action of the history, named by its correlation id; what approved entries is reversed instead. An undoing isn't undone: to bring back what it took, do the original action again.",
  domain: "workflow",
  actions: {
    UNDO: changes({
      label: "Action annulée",
      params: z.object({ correlation_id: text }),
      run: ({ correlation_id }, call) => undo(call, correlation_id),
    }),
  },
} as const satisfies ActionTool;

async function undo(call: ChangeCall, correlationId: string) {
  const { tx } = call;
  const action = await findUndoable(call, correlationId);
  const recorded = await recordedChanges(tx, correlationId);
  const changed = netChanges(recorded);
  await refuseObstacles(call, correlationId);
  // Worked out before anything is restored, so that an incomplete period refuses the undo while
  // the rows are still untouched.
  const closing = await closedAgain(tx, changed);
  for (const period of closing) await refuseIncomplete(tx, period);
  call.undoes(correlationId);
  call.detail(action.title);
  try {
    await restoreRows(tx, recorded);
    // Only now can this be asked: which rows vanish along with the deleted ones is known from what
    // the restoring has recorded.
    await refuseLosses(tx, correlationId);
  } catch (error) {
    // Errors that isStillUsed doesn't recognise go on as they are, which keeps the more precise
    // refusal of refuseLosses from being replaced by the general one below.
    if (!isStillUsed(error)) throw error;
    throw new Refusal(
      "Cette action ne peut plus être annulée\u00a0: d’autres données reposent dessus.",
      {
        suggested_alternative: "Annulez d’abord les actions plus récentes sur les mêmes données.",
      },
    );
  }
  for (const { table, id, op } of changed) {
    // The document is back at this point. It passes the check for its invoice series only now, and
    // a refusal here still comes before any file has moved.
    if (table === "document" && op === "delete") await refuseTaken(tx, id);
  }
  // The founding date may have been put right since: returns follow what the settings say together.
  if (changed.some(({ table }) => table === "fiscal_settings" || table === "company")) {
    await followSettings(tx);
  }
  // Files are outside the database transaction, so they move only once the restoring and the
  // refusals above are through.
  for (const change of changed) await putFileBack(call, change);
  // Carrying forward needs the rows as restored. Periods that are no exercise were checked for
  // completeness but have nothing to carry.
  for (const period of closing) {
    if (period.type === "EXERCICE") await carryForward(tx, period);
  }
  // The records that the action inserted are gone again and their files lie in the trash, so the
  // answer tells where.
  const aside = setAside(call, changed, "insert");
  return {
    period_id: await periodToRefresh(call, action.period_ids),
    message: `Action annulée\u00a0: ${action.title}`,
    // From there they can be imported again.
    ...(aside.length > 0 && { files_set_aside: aside }),
  };
}

/** Where the files lie that were imported with records that an action made or deleted, once these are gone. */
function setAside({ company }: ChangeCall, changed: readonly RowChange[], op: "insert" | "delete") {
  // With "insert" these are files the action brought and its undo removed; with "delete", files
  // whose records the given action deleted, as an undoing does.
  return changed.flatMap((change) => {
    if (change.table !== "source_file" || change.op !== op) return [];
    const file = rowOf(change);
    const path = storedPath(file);
    // The voucher of an entry comes with its entry: imported, it would be a piece of its own.
    if (!path || Object(file.metadata).generated) return [];
    // The record still holds the path from before the move, so the place in the trash is derived
    // from its id and that path.
    return placeOf(company.folder, trashPath({ id: change.id, storage_url: path }));
  });
}

async function findUndoable(call: ChangeCall, correlationId: string) {
  const { tx } = call;
  // The title is the summary up to its first " · ". An action counts as undone as soon as any
  // other action names it in undo_of.
  const action = await tx.first<{
    title: string;
    period_ids: string[];
    undo_of: string | null;
    undone: boolean;
  }>(
    `SELECT split_part(summary, ' · ', 1) AS title, period_ids, undo_of,
       EXISTS (SELECT 1 FROM audit_action other WHERE other.undo_of = action.correlation_id) AS undone
     FROM audit_action action WHERE correlation_id = $1`,
    [correlationId],
  );
  if (!action) throw notFound("Cette action n’existe pas dans l’historique.");
  if (action.undo_of) {
    // These are the changes of the undoing itself: the source files it deleted are those that the
    // original action had imported, which are needed to do that action again.
    const changed = netChanges(await recordedChanges(tx, correlationId));
    const files = setAside(call, changed, "delete");
    // Only the agent is given the paths, since it can import the files from there; other callers
    // get the sentence without them.
    const where = call.caller.actor === "LLM" && files.length > 0 ? ` (${files.join(", ")})` : "";
    throw new Refusal("Une annulation ne s’annule pas.", {
      suggested_alternative: `Refaites l’action d’origine${where}.`,
    });
  }
  if (action.undone) {
    throw new Refusal("Cette action est déjà annulée.", {
      suggested_alternative: "Refaites l’action si elle était nécessaire.",
    });
  }
  return action;
}

/** Where the agent has a way of its own. */
const waysOfAgent: Partial<Record<UndoObstacle["kind"], string>> = {
  reversed: wayBack,
  answered:
    "Redonne l’ancienne réponse\u00a0: entity_action PATCH de la caisse ou du service (sales_source).",
};

async function refuseObstacles({ tx, caller }: ChangeCall, correlationId: string): Promise<void> {
  const sql = undoObstacles("correlation_id = $1");
  const obstacle = await tx.first<UndoObstacle>(sql, [correlationId]);
  // Stays falsy unless there is an obstacle, the caller is the agent and its kind has an entry
  // above. Otherwise the general suggestion applies.
  const own = obstacle && caller.actor === "LLM" && waysOfAgent[obstacle.kind];
  // The reason stays the same for everyone; only the suggestion is replaced.
  if (own) throw new Refusal(whyNotUndone(obstacle).error, { suggested_alternative: own });
  if (obstacle) refuse(obstacle);
}

/** Rows that go take along what rests on them: later work may not vanish with them. */
async function refuseLosses(tx: Reader, correlationId: string): Promise<void> {
  // Looks for rows deleted under the running undo that another action, still standing, had
  // inserted and that the undone action never touched. Say an action made a document and a later
  // one added a row resting on it: undoing the first would sweep that row away, so the later
  // action is named and the undo refused.
  const lost = await tx.first<{ title: string }>(
    `SELECT split_part(summary, ' · ', 1) AS title
     FROM audit_change gone JOIN audit_change made USING (table_name, row_id)
     JOIN audit_action later ON later.correlation_id = made.correlation_id
     WHERE gone.correlation_id = current_setting('tolvo.correlation_id') AND gone.op = 'delete'
       AND made.op = 'insert' AND made.correlation_id <> $1 AND ${stands("later")}
       AND NOT EXISTS (SELECT FROM audit_change mine WHERE mine.correlation_id = $1
                       AND mine.table_name = gone.table_name AND mine.row_id = gone.row_id)`,
    [correlationId],
  );
  if (lost) refuse({ kind: "later", title: lost.title });
}

/**
 * Needs only kind and title, so refuseLosses can describe an obstacle that it found by itself. The
 * return type never tells TypeScript that nothing runs after a call.
 */
function refuse(obstacle: Pick<UndoObstacle, "kind" | "title">): never {
  const { error, suggested_alternative } = whyNotUndone(obstacle);
  throw new Refusal(error, { suggested_alternative });
}

/** The period that the session works on, when the action reached into it, else an exercise. */
async function periodToRefresh(
  { tx, company, caller }: ChangeCall,
  periodIds: readonly string[],
): Promise<string | null> {
  const context = company.workContext(caller.session);
  // True sorts after false, so DESC puts the session's period first if the action reached it. The
  // next term, ascending, puts exercises ahead of other periods, and the earliest start decides
  // between equals.
  const period = await tx.first<{ id: string }>(
    `SELECT id FROM period WHERE id = ANY ($1)
     ORDER BY id = $2 DESC, type <> 'EXERCICE', start_date LIMIT 1`,
    [periodIds, context.kind === "period" ? context.periodId : ""],
  );
  // An action that reached no period gives null.
  return period?.id ?? null;
}

/** Periods that close by an undo: what came in the meantime has to be complete too. */
function closedAgain(tx: Reader, changed: readonly RowChange[]): Promise<EndingPeriod[]> {
  // The action had opened these periods, so taking it back closes them. The stages come from its
  // own changes, not from how the periods stand now.
  const reopened = changed.flatMap((change) =>
    change.table === "period" &&
    change.op === "update" &&
    change.before.stage === "closed" &&
    change.after.stage === "open"
      ? change.id
      : [],
  );
  // With no such period the list is empty, no row matches, and the loops over the result do
  // nothing.
  return tx.all(
    `SELECT id, type, start_date, end_date, metadata->>'label' AS label, managed_externally
     FROM period WHERE id = ANY ($1)`,
    [reopened],
  );
}

/** A file follows its record: out of the trash, into it, or back to where it lay. */
async function putFileBack(call: ChangeCall, change: RowChange): Promise<void> {
  if (change.table !== "source_file") return;
  // An inserted record had no path before and a deleted one has none after; undefined marks that
  // side.
  const before = change.op === "insert" ? undefined : storedPath(change.before);
  const after = change.op === "delete" ? undefined : storedPath(change.after);
  const { id } = change;
  // The missing side is the trash. Undoing an import moves the file from its path into the trash,
  // undoing a deletion moves it from the trash to its old path, and undoing a move goes from the
  // new path to the old.
  const from = after ?? (before && trashPath({ id, storage_url: before }));
  const to = before ?? (after && trashPath({ id, storage_url: after }));
  // When neither side has a stored path there is no file to move.
  if (from && to) await moveFile(call, from, to);
}

function storedPath({ storage_url: url }: Row): string | undefined {
  // A value with "://" is an address and not a path in the company's folder, so it is treated like
  // no file at all.
  return typeof url === "string" && !url.includes("://") ? url : undefined;
}

/**
 * The three codes are PostgreSQL's for a broken foreign key, a duplicate unique value and a
 * violated exclusion constraint. The code is read as text and matched whole.
 */
function isStillUsed(error: unknown): boolean {
  // Foreign keys and unique values, in the way of rows that come back or go.
  return (
    error instanceof Error && "code" in error && /^(23503|23505|23P01)$/.test(String(error.code))
  );
}
