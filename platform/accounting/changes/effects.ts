import { type BlockingCode, blockingTitles } from "../blockings";
import type { Reader } from "../core/database";
import type { AddedBlocking } from "./blocking-changes";
import type { Action } from "./history";
import type { Row } from "./recorded";

interface BlockingReference {
  readonly entity_type: string;
  readonly entity_id: string;
  readonly code: BlockingCode;
}

/** What an action changed in the state of the work, period by period. */
export interface PeriodEffects {
  readonly period_id: string;
  readonly messages: readonly string[];
  readonly resolved_blockings: readonly BlockingReference[];
  readonly added_blockings: readonly BlockingReference[];
  readonly stage_before: unknown;
  readonly stage_after: unknown;
  readonly transitions: Transitions;
}

export interface Transitions {
  readonly period_finalized: boolean;
  readonly submitted: boolean;
  readonly declaration_states_changed: readonly string[];
}

export interface Effects {
  readonly periods: readonly PeriodEffects[];
  readonly summary: Row;
}

export async function effectsOf(tx: Reader, action: Action): Promise<Effects> {
  const { blockings, changes, periodIds } = action;
  const resolved = blockings.ended.map(reference);
  const added = blockings.added.map(reference);
  const messages = [
    ...titles(blockings.ended, "Point résolu"),
    ...titles(blockings.added, "À traiter"),
  ];
  const declarations = changes.filter(
    (change) => change.table === "fiscal_declaration" && change.op !== "delete",
  );
  const periods = await tx.all<{ id: string; type: string; stage: string; open: number }>(
    `SELECT id, type, stage, (
       SELECT count(*)::int FROM document, jsonb_array_elements(blocking_reasons)
       WHERE doc_date BETWEEN start_date AND end_date) AS open
     FROM period WHERE id = ANY ($1) ORDER BY type = 'EXERCICE' DESC, start_date DESC`,
    [periodIds],
  );
  const touched = new Map(
    changes.flatMap((change) => (change.table === "period" ? [[change.id, change]] : [])),
  );
  // A piece lies in several periods; its exercise stands for them all.
  const told = periods.filter(({ id, type }) => touched.has(id) || type === "EXERCICE");
  const effects = told.map(({ id, stage }) => {
    const change = touched.get(id);
    const before = change?.op === "update" ? change.before.stage : stage;
    const states = declarations.filter(
      (declaration) => declaration.op !== "delete" && declaration.after.period_id === id,
    );
    return {
      period_id: id,
      messages,
      resolved_blockings: resolved,
      added_blockings: added,
      stage_before: before,
      stage_after: stage,
      transitions: {
        period_finalized: before === "open" && stage === "closed",
        submitted: states.some(
          (declaration) => declaration.op !== "delete" && declaration.after.state === "SUBMITTED",
        ),
        declaration_states_changed: states.map((declaration) => declaration.id),
      },
    };
  });
  const main = effects[0];
  return {
    periods: effects,
    summary: {
      scope: main ? "period" : "global",
      period_id: main?.period_id ?? null,
      remaining: told[0]?.open ?? 0,
      messages,
      resolved_blockings: resolved,
      transitions: main?.transitions ?? {},
    },
  };
}

function reference({ entityType, entityId, blocking }: AddedBlocking): BlockingReference {
  return { entity_type: entityType, entity_id: entityId, code: blocking.code };
}

function titles(blockings: readonly AddedBlocking[], verb: string): string[] {
  return [
    ...new Set(blockings.map(({ blocking }) => `${verb}\u00a0: ${blockingTitles[blocking.code]}`)),
  ];
}
