/*
 * Builds the SQL that finds what blocks the undoing of actions in the audit history, and words
 * each obstacle for the user. The query takes the changes of the chosen actions that still stand,
 * pairs each action with itself and with later actions that touched the same rows or explained its
 * bank movements, and gives each pair a kind; pairs without one are dropped. The condition
 * fragments rely on the query's aliases mine and since, so renaming these means changing both. A
 * row's kind and title then become an error with a suggested alternative.
 */
import { neededInSeries, whyNeeded } from "./invoice-numbers";
import { uncountedStages } from "./stages";

/** What keeps an action from being taken back. */
export interface UndoObstacle {
  /** The action. */
  readonly id: string;
  /**
   * The first match wins. With an approved entry behind `by`, closed is tried first, then
   * answered, then reversed, and approved is what remains. Without one come filed, then gap, which
   * needs `by` to be the action itself, then later. So a later action that touched an approved
   * entry is reported as approved, not as later.
   */
  readonly kind: "approved" | "reversed" | "answered" | "closed" | "filed" | "gap" | "later";
  /** The action that stands in the way: itself, or a later one on the same rows. */
  readonly by: string;
  /**
   * Tells of the action in `by`, not the one in `id`. A summary "A · B" whose first subject is
   * labelled "C" gives "A · C"; concat_ws leaves out a part that is NULL.
   */
  readonly title: string;
}

/**
 * True for an update whose `before` holds nothing but these three keys: one with sections and a
 * label leaves the label over, isn't '{}', and fails. Where `before` has no stage, coalesce gives
 * '' so that NOT IN yields true or false instead of NULL.
 */
const isEvaluated = (change: string) => `${change}.op = 'update'
  AND ${change}.before - ARRAY['blocking_reasons', 'sections', 'stage'] = '{}'
  AND coalesce(${change}.before->>'stage', '') NOT IN ${uncountedStages}`;

/** Both only brought a piece in line with what hangs on it, as the undo will do again. */
const isEvaluation = `since.table_name = 'document' AND ${isEvaluated("mine")}
  AND ${isEvaluated("since")}
  AND NOT EXISTS (SELECT FROM document WHERE id = since.row_id AND NOT counts(document))`;

/** Which returns are due follows from the books, until they are filed or their exercise is closed. */
const isDueAnew = `mine.op = 'update' AND (
  mine.table_name = 'fiscal_obligation' AND mine.before - 'status' = '{}' AND mine.before->>'status' <> 'FILED'
    AND NOT EXISTS (SELECT FROM fiscal_obligation WHERE id = mine.row_id AND status = 'FILED')
  OR mine.table_name = 'period' AND mine.before - 'blocking_reasons' = '{}'
    AND NOT EXISTS (SELECT FROM period WHERE id = mine.row_id AND stage = 'closed'))`;

/** A changed calendar took an entry along: nothing else of it is another one. */
const isTakenAlong = (change: string) => `${change}.table_name = 'journal_entry_header'
  AND ${change}.op = 'update' AND ${change}.before - ARRAY['exercise_id', 'ecriture_num'] = '{}'`;

/** An entry of the history that was neither taken back nor takes back another. */
export const stands = (action: string) => `${action}.undo_of IS NULL
  AND NOT EXISTS (SELECT FROM audit_action undo WHERE undo.undo_of = ${action}.correlation_id)`;

/** `which` is a condition on `action`, an entry of the history. */
export const undoObstacles = (which: string) => `
  WITH mine AS (
    SELECT change.* FROM audit_action action JOIN audit_change change USING (correlation_id)
    WHERE ${which} AND ${stands("action")}
  ), written AS (
    SELECT correlation_id, row_id FROM mine WHERE table_name = 'document' AND op = 'insert'
  -- Otherwise each invoice has its whole series read again.
  ), needed AS MATERIALIZED (${neededInSeries("SELECT row_id FROM written")}
  ), involved AS (
    SELECT DISTINCT correlation_id AS id, correlation_id AS by FROM mine
    UNION
    SELECT mine.correlation_id, since.correlation_id
    FROM mine JOIN audit_change since ON since.table_name = mine.table_name
      AND since.row_id = mine.row_id AND since.id > mine.id
      AND since.correlation_id <> mine.correlation_id
    JOIN audit_action later ON later.correlation_id = since.correlation_id
    WHERE ${stands("later")} AND NOT (${isEvaluation}) AND NOT (${isDueAnew})
      AND NOT (${isTakenAlong("since")})
    UNION
    -- What explains a movement goes with it, whatever else it changed.
    SELECT mine.correlation_id, since.correlation_id
    FROM mine JOIN reconciliation_group recon
      ON mine.table_name = 'bank_transaction' AND mine.op = 'insert' AND txn_id = mine.row_id
    JOIN audit_change since ON since.table_name = 'reconciliation_group' AND since.row_id = recon.id
      AND since.op = 'insert' AND since.correlation_id <> mine.correlation_id
    JOIN audit_action later ON later.correlation_id = since.correlation_id
    WHERE ${stands("later")}
  ), judged AS (
    SELECT involved.*, action_at,
      concat_ws(' · ', split_part(summary, ' · ', 1), subjects->0->>'label') AS title,
      CASE WHEN EXISTS (SELECT FROM audit_change change JOIN journal_entry_header header
                        ON table_name = 'journal_entry_header' AND header.id = row_id
                        WHERE correlation_id = by AND decision = 'APPROVED'
                          AND NOT (${isTakenAlong("change")}))
        THEN CASE WHEN EXISTS (SELECT FROM audit_change JOIN period
                               ON table_name = 'period' AND period.id = row_id
                               WHERE correlation_id = by AND before ? 'stage' AND stage = 'closed')
          THEN 'closed'
          WHEN EXISTS (SELECT FROM audit_change WHERE correlation_id = by AND table_name = 'sales_source'
                       AND op = 'update')
          THEN 'answered'
          WHEN EXISTS (SELECT FROM audit_change JOIN journal_entry_header header
                       ON table_name = 'journal_entry_header' AND header.id = row_id
                       WHERE correlation_id = by AND reversal_of_header_id IS NOT NULL)
          THEN 'reversed' ELSE 'approved' END
      WHEN EXISTS (SELECT FROM audit_change change JOIN fiscal_declaration declaration
                   ON table_name = 'fiscal_declaration' AND declaration.id = row_id
                   WHERE correlation_id = by AND state IN ('SUBMITTED', 'RECTIFIED')
                     -- Whoever only marked it, as a correction does, has not filed it.
                     AND NOT (op = 'update' AND before - 'state' = '{}'))
        THEN 'filed'
      WHEN involved.id = by
        AND by IN (SELECT correlation_id FROM written JOIN needed ON needed.id = row_id)
        THEN 'gap'
      WHEN involved.id <> by THEN 'later' END AS kind
    FROM involved JOIN audit_action ON correlation_id = by
  )
  SELECT id, kind, by, title FROM judged WHERE kind IS NOT NULL
  ORDER BY id, kind = 'later', by <> id, action_at DESC`;

const final = "Cette action a produit des écritures validées\u00a0: elle ne s’annule plus.";

/** Approved entries and filed returns are final: they are corrected, not taken back. */
export function whyNotUndone({ kind, title }: Pick<UndoObstacle, "kind" | "title">) {
  // There is no default because the cases cover the whole union: a kind added to UndoObstacle
  // without a case here would return undefined.
  switch (kind) {
    case "approved":
      return { error: final, suggested_alternative: "Contrepasser l’écriture" };
    // An entry that the action touched reverses another one, so the advice is to book the piece
    // anew, not to reverse the reversal.
    case "reversed":
      return {
        error: "Une contrepassation validée ne s’annule plus.",
        suggested_alternative: "Comptabiliser la pièce à nouveau",
      };
    // The action updated a sales_source row besides touching approved entries, so the way back is
    // to give the former answer again.
    case "answered":
      return {
        error:
          "Cette réponse sur vos ventes a changé des écritures validées\u00a0: elle ne s’annule plus.",
        suggested_alternative:
          "Redonnez l’ancienne réponse dans les réglages de la société, sous «\u00a0Caisse et encaissements\u00a0».",
      };
    // Holds only while the period whose stage the action changed is closed. Once it is reopened,
    // the same action falls through to answered, reversed or approved if its entries are still
    // approved.
    case "closed":
      // What a closing handed on stands in the next year: nobody reverses opening balances.
      return { error: final, suggested_alternative: "Rouvrir l’exercice" };
    // Tested after approved entries, so an action with both gets one of the kinds above.
    case "filed":
      return {
        error: "Cette action concerne une déclaration déposée\u00a0: elle ne s’annule plus.",
        suggested_alternative:
          "Préparez une déclaration rectificative. Si la première n’a jamais été envoyée, envoyez celle-ci à sa place\u00a0: elle demande tout ce qui n’est pas payé.",
      };
    // Given to an action that inserted a document which neededInSeries returns; the wording comes
    // from the module that holds that rule.
    case "gap":
      return whyNeeded("Cette facture");
    // The obstacle is another action here, so the title is needed to find it. These rows sort last
    // within an id, since false comes before true: a final obstacle shows first.
    case "later":
      return {
        error: `Une action plus récente a modifié les mêmes données\u00a0: «\u00a0${title}\u00a0».`,
        suggested_alternative:
          "Annulez d’abord l’action plus récente, ou corrigez ces données vous-même.",
      };
  }
}
