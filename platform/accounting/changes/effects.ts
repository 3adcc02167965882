/*
 * Works out what a carried-out action did to the periods and puts it in words. `effectsOf`
 * compares the period records from before and after, picks and ranks the periods worth telling,
 * and gives each its stages and transitions; the first in rank also becomes the scope of the
 * summary. Returns that now need correcting come from comparing the obligations of both states.
 * The count of open questions is read through `tx`, which must already see the action's writes for
 * the count to match.
 */
import type { WorkContext } from "../core/company";
import type { Reader } from "../core/database";
import { rowOf } from "../core/recorded";
import type { PeriodRecord } from "../periods/load";
import { blockingTitle } from "../records/blockings";
import type {
  BlockingReference,
  EffectsSummary,
  PeriodEffects,
  PeriodTransitions,
  ReturnToCorrect,
} from "../records/changes";
import type { AddedBlocking } from "./blocking-changes";
import type { Action } from "./history";

/** What an action changed in the state of the work, period by period. */
export interface Effects {
  readonly periods: readonly PeriodEffects[];
  readonly summary: EffectsSummary;
}

export async function effectsOf(
  tx: Reader,
  action: Pick<Action, "blockings" | "changes" | "periodIds" | "request">,
  before: readonly PeriodRecord[],
  after: readonly PeriodRecord[],
  context: WorkContext,
): Promise<Effects> {
  const { blockings, changes, periodIds } = action;
  // Skipped blockings are listed among the resolved ones here; only the messages keep the two
  // apart.
  const resolved = blockings.ended.map(reference);
  const skipped = blockings.ended.filter(({ outcome }) => outcome === "skipped");
  const settled = blockings.ended.filter(({ outcome }) => outcome !== "skipped");
  // Ids of rows that an update left with `managed_externally` true. Blockings that ended on them
  // get a wording of their own instead of being called resolved.
  const elsewhere = new Set(
    changes.flatMap((change) =>
      change.op === "update" && change.after.managed_externally === true ? change.id : [],
    ),
  );
  const isElsewhere = ({ entityId }: AddedBlocking) => elsewhere.has(entityId);
  const messages = [
    ...titles(
      settled.filter((one) => !isElsewhere(one)),
      "Point résolu",
    ),
    ...titles(settled.filter(isElsewhere), "N’est plus suivi ici"),
    ...titles(skipped, "Point ignoré"),
    ...titles(blockings.added, "À traiter"),
  ];
  // A piece lies in several periods. The one that the session works on comes first.
  const itself = new Set(changes.flatMap(({ table, id }) => (table === "period" ? id : [])));
  const declared = new Set(
    changes.flatMap((change) =>
      change.table === "fiscal_declaration" ? String(rowOf(change).period_id) : [],
    ),
  );
  // Lower ranks come first, and the first case that fits decides. With the session on a TVA
  // period, that one gets 0 and its year 4, so TVA leads; without such a context the year's 4
  // comes before TVA's 5. Of the periods at rank 5, only those of type TVA are kept below.
  const rank = ({ id, type }: PeriodRecord) => {
    if (context.kind === "period" && context.periodId === id) return 0;
    // A year that is reopened takes the returns of others along.
    if (action.request.params.period_id === id) return 1;
    if (declared.has(id)) return 2;
    if (itself.has(id)) return 3;
    return type === "EXERCICE" ? 4 : 5;
  };
  const told = after
    .filter(
      (period) => periodIds.includes(period.id) && (period.type === "TVA" || rank(period) < 5),
    )
    .sort((one, other) => rank(one) - rank(other));
  const [main] = told;
  // A piece whose day nobody knows lies in no period, and has its questions all the same.
  const isAsked = blockings.ended.length + blockings.added.length > 0;
  // The single `undefined` yields one entry with null id and stages that still carries the
  // messages. With neither a period nor a question, the list stays empty.
  const places = main || !isAsked ? told : [undefined];
  const periods = places.map((period) => {
    const former = before.find(({ id }) => id === period?.id);
    return {
      period_id: period?.id ?? null,
      messages,
      resolved_blockings: resolved,
      added_blockings: blockings.added.map(reference),
      stage_before: former?.stage ?? null,
      stage_after: period?.stage ?? null,
      transitions: transitionsOf(action, former, period),
    };
  });
  const toCorrect = returnsToCorrect(action, before, after);
  return {
    periods,
    summary: {
      scope: main ? "period" : "global",
      period_id: main?.id ?? null,
      remaining: await openBlockings(tx, main?.id),
      messages,
      resolved_blockings: resolved,
      transitions: (main && periods[0]?.transitions) ?? {},
      ...(toCorrect.length > 0 && { returns_to_correct: toCorrect }),
    },
  };
}

/**
 * What was sent before stays sent: only a correction puts it right. A period that was merely reopened says what
 * was sent.
 */
function returnsToCorrect(
  { changes }: Pick<Action, "changes">,
  before: readonly PeriodRecord[],
  after: readonly PeriodRecord[],
): ReturnToCorrect[] {
  // Tells whether the action's own changes hold this return as PREPARED, in which case it is not
  // announced as still to correct.
  const isPrepared = (period_id: string, form_code: string) =>
    changes.some((change) => {
      const row = change.table === "fiscal_declaration" ? rowOf(change) : undefined;
      return (
        row?.state === "PREPARED" && row.period_id === period_id && row.form_code === form_code
      );
    });
  return after.flatMap(({ id, label, obligations }) => {
    const former = before.find((period) => period.id === id);
    return obligations.flatMap(({ form_code, to_correct }) => {
      const filed = former?.obligations.find((one) => one.form_code === form_code);
      // Only a return that was FILED and not yet marked counts. One already `to_correct` is no
      // news, and a form absent from `before` has no status and drops out too.
      if (!to_correct || filed?.to_correct || filed?.status !== "FILED") return [];
      return isPrepared(id, form_code) ? [] : { period_id: id, form_code, label };
    });
  });
}

function transitionsOf(
  { changes }: Pick<Action, "changes">,
  before: PeriodRecord | undefined,
  after: PeriodRecord | undefined,
): PeriodTransitions {
  // An update counts only if the state moved: PREPARED to SUBMITTED is kept, SUBMITTED to
  // SUBMITTED is not. An insert has no former state, so the one it starts with counts.
  const returns = changes.flatMap((change) => {
    if (change.table !== "fiscal_declaration" || change.op === "delete") return [];
    const former = change.op === "update" ? change.before.state : undefined;
    const { state, period_id, form_code } = change.after;
    return period_id === after?.id && state !== former ? [{ state, form: String(form_code) }] : [];
  });
  // With `before` missing, a defined `declarable` or `closable` counts as changed.
  // `final_entry_generated` looks at the changes without regard to the period, so all periods told
  // get the same value.
  return {
    phase_before: before?.phase ?? null,
    phase_after: after?.phase ?? null,
    declarable_changed: before?.declarable !== after?.declarable,
    closable_changed: before?.closable !== after?.closable,
    submitted: returns.some(({ state }) => state === "SUBMITTED"),
    final_entry_generated: changes.some(
      (change) =>
        change.table === "journal_entry_header" &&
        change.op === "insert" &&
        change.after.journal_code === "AN",
    ),
    period_finalized: before?.stage === "open" && after?.stage === "closed",
    declaration_states_changed: returns.map(({ form }) => form),
  };
}

/** Open questions of a period and of the pieces dated in it; of the whole company without one. */
async function openBlockings(tx: Reader, periodId: string | undefined): Promise<number> {
  // For a null `$1` the left join keeps each document once and the date test is passed over, while
  // `coalesce($1, id)` matches every period. `sum` over no rows is null, hence the zeros. A
  // document without `doc_date` counts only company-wide.
  const counted = await tx.first<{ count: number }>(
    `SELECT (SELECT coalesce(sum(jsonb_array_length(document.blocking_reasons)), 0)
             FROM document LEFT JOIN period ON period.id = $1
             WHERE document.blocking_reasons IS NOT NULL
               AND ($1 IS NULL OR doc_date BETWEEN start_date AND end_date))
       + (SELECT coalesce(sum(jsonb_array_length(blocking_reasons)), 0)
          FROM period WHERE id = coalesce($1, id)) AS count`,
    [periodId ?? null],
  );
  return counted?.count ?? 0;
}

function reference({ entityType, entityId, blocking }: AddedBlocking): BlockingReference {
  return { entity_type: entityType, entity_id: entityId, code: blocking.code };
}

function titles(blockings: readonly AddedBlocking[], verb: string): string[] {
  // The set keeps each wording once: three pieces with the same code give one line.
  return [
    ...new Set(blockings.map(({ blocking }) => `${verb}\u00a0: ${blockingTitle(blocking.code)}`)),
  ];
}
