/*
 * Changes accounting periods on request: closes, reopens or adds them, says who keeps them, and
 * settles their open questions. Each action has its parameters checked by a schema and then runs
 * in the transaction it is handed, mostly by passing the work to the period helpers. Closing,
 * reopening and adding are put together here, and their order matters: refusals come before the
 * update, and what is read before or after a write decides what the caller is told. The opening of
 * the next exercise is found by the day after the end of the closed one, so exercises have to
 * follow each other without a gap.
 */
import { z } from "zod";
import type { Transaction } from "../core/database";
import { boolean, choice, month, optional, record, text } from "../core/fields";
import { notFound, Refusal } from "../core/refusal";
import { type ActionTool, type ChangeCall, changes } from "../core/tool";
import { askPeriodAgain, resolveQuestion, skipPeriodQuestion } from "../periods/answers";
import { besides, overlaps, periodHolding } from "../periods/calendar";
import { carryForward } from "../periods/opening-entry";
import { addExercise, addPeriod, planObligations } from "../periods/plan";
import { restingReturns } from "../periods/resting-returns";
import { calendarRules, loadSettings } from "../periods/settings";
import { sayWhoDeclared, sayWhoKept } from "../periods/who-kept";
import { refuseIncomplete, refuseUnended } from "../periods/year-end";
import { addDays, type Day, endOfMonth } from "../records/days";
import { formalityForm } from "../records/declarations";
import { exerciseHolding, type Span } from "../records/exercise";
import { FISCAL_FORM_DISPLAY } from "../records/fiscal-forms";
import { formatAmount, toCents } from "../records/money";
import type { PeriodType } from "../records/periods";
import { leftToAllocate } from "./equity-actions";
import { leftInYear } from "./left-in-year";

const question = { period_id: text, code: text };

export const periodAction = {
  name: "period_action",
  description: "Closes, reopens and adds accounting periods, and settles their open questions.",
  domain: "workflow",
  actions: {
    RESOLVE_BLOCKING: changes({
      label: "Période modifiée",
      params: z.object({ ...question, resolution: optional(record) }),
      run: ({ period_id, code, resolution }, { tx }) =>
        resolveQuestion(tx, period_id, code, resolution),
    }),
    SKIP_BLOCKING: changes({
      label: "Formalité faite ailleurs",
      params: z.object({ ...question, reason: optional(text) }),
      run: ({ period_id, code, reason }, { tx, detail }) => {
        // A code that belongs to no form adds no detail; a form without a short display name is
        // shown by its own code.
        const form = formalityForm(code);
        if (form) detail(FISCAL_FORM_DISPLAY[form]?.short ?? form);
        return skipPeriodQuestion(tx, period_id, code, reason ?? "");
      },
    }),
    UNSKIP_BLOCKING: changes({
      label: "Formalité à nouveau attendue",
      params: z.object(question),
      run: ({ period_id, code }, { tx }) => askPeriodAgain(tx, period_id, code),
    }),
    CLOSE: changes({
      label: "Période clôturée",
      params: z.object({ period_id: text }),
      run: ({ period_id }, { tx }) => closePeriod(tx, period_id),
    }),
    REOPEN: changes({
      label: "Période rouverte",
      params: z.object({ period_id: text, reason: text }),
      run: ({ period_id, reason }, call) => reopenPeriod(call, period_id, reason),
    }),
    SET_MANAGED_EXTERNALLY: changes({
      label: "Gestion de la période modifiée",
      params: z.object({
        period_id: text,
        value: boolean,
        with_earlier: optional(boolean).describe(
          "With value true: earlier ones of its kind go with it, back to the beginning of the exercise, unless this is false. With value false: only if true, those that went with it come back too",
        ),
      }),
      run: async ({ period_id, value, with_earlier }, { tx, caller, detail }) => {
        // Looked up first, so that an unknown id is refused before a detail is noted.
        const known = await findPeriod(tx, period_id);
        detail(value ? "Gérée en dehors de l’application" : "Gérée dans l’application");
        // An explicit with_earlier wins, since `??` binds more loosely than `===`. Without one it
        // is true when value and "the caller is an LLM" agree: an LLM that says true takes the
        // earlier periods along and one that says false does not, while for any other caller it is
        // the other way round.
        return {
          earlier: await sayWhoDeclared(
            tx,
            known.id,
            value,
            with_earlier ?? value === (caller.actor === "LLM"),
          ),
        };
      },
    }),
    SET_KEPT_ELSEWHERE: changes({
      label: "Gestion de la période modifiée",
      params: z.object({
        period_id: text,
        value: boolean.describe(
          "Answers « tenu ailleurs ? » and « faites ailleurs ? »: whether somebody else did, all of its year or the part before the work here",
        ),
        until: optional(month).describe(
          "Last month that somebody else did (« 2026-10 » for an accountant until October); what ends later is to be declared here. Say it for a year that goes on here",
        ),
      }),
      run: async ({ period_id, value, until }, { tx, detail }) => {
        const known = await findPeriod(tx, period_id);
        // « 2026-10 » becomes 2026-10-31, so the month named still belongs to the other keeper.
        // Without until, last stays undefined.
        const last = until && endOfMonth(`${until}-01`);
        // The period serves only to find a year: sayWhoKept gets its end date, not its id.
        const { elsewhere, here } = await sayWhoKept(tx, known.end_date, value, last);
        detail(value ? "Gérée en dehors de l’application" : "Gérée dans l’application");
        // Spreading false adds nothing, so an empty list leaves its key out of the answer.
        return {
          ...(elsewhere.length > 0 && { kept_elsewhere: elsewhere }),
          ...(here.length > 0 && { kept_here: here }),
        };
      },
    }),
    INITIALIZE_PERIOD: changes({
      label: "Période ajoutée",
      params: z.object({
        type: choice(["TVA", "EXERCICE", "IS_ACOMPTE", "IS_SOLDE"]),
        period_month: month,
      }),
      run: ({ type, period_month }, { tx }) => initializePeriod(tx, type, period_month),
    }),
  },
} as const satisfies ActionTool;

const unknown = () => notFound("Cette période n’existe pas.");

/**
 * The row as findPeriod selects it. The type is asserted, not checked, so a change here has to be
 * made in the query too; label is no column but is read from the metadata.
 */
interface StoredPeriod {
  readonly id: string;
  readonly type: PeriodType;
  readonly stage: "open" | "closed";
  readonly start_date: Day;
  readonly end_date: Day;
  readonly label: string;
  readonly managed_externally: boolean;
}

/**
 * Throws when there is no such period, so callers use the result without a check of their own.
 */
async function findPeriod(tx: Transaction, id: string): Promise<StoredPeriod> {
  const period = await tx.first<StoredPeriod>(
    `SELECT id, type, stage, start_date, end_date, metadata->>'label' AS label,
       managed_externally
     FROM period WHERE id = $1`,
    [id],
  );
  if (!period) throw unknown();
  return period;
}

/**
 * Closes a period and returns what is left to look at in to_check, or an empty object when there
 * is nothing to say.
 */
async function closePeriod(tx: Transaction, id: string) {
  const period = await findPeriod(tx, id);
  // Leaves before carryForward, so closing a closed year does not carry it forward again.
  if (period.stage === "closed") return {};
  const isYear = period.type === "EXERCICE";
  if (isYear) await refuseUnended(tx, period, "closing");
  await refuseIncomplete(tx, period);
  // Asked while the year is still open and before it is carried forward. A year managed externally
  // gets no such remarks.
  const left = isYear && !period.managed_externally ? await leftInYear(tx, id) : undefined;
  if (isYear) await carryForward(tx, period);
  await tx.run("UPDATE period SET stage = 'closed', closed_at = now() WHERE id = $1", [id]);
  // Read after carryForward, so that entries it has just written count as waiting too.
  const opening = isYear ? await waitingOpening(tx, period) : [];
  const unallocated = opening.length > 0 ? await unallocatedResult(tx, period) : undefined;
  // A remark that doesn't apply leaves false, undefined or 0 in the list, and the filter keeps
  // strings only. A result of zero cents is dropped in this way as well.
  const to_check = [
    opening.length > 0 &&
      `À valider pour l’ouverture de l’exercice suivant\u00a0: ${opening.join("\u00a0; ")}.`,
    unallocated && `Puis, pour l’affectation du résultat, ${leftToAllocate(unallocated)}`,
    left?.skipped.length &&
      `Clôturé sans\u00a0: ${left.skipped.join("\u00a0; ")}. Pour y revenir, réouvrez la période.`,
    // The plan goes on showing it.
    left?.toDo.length && `Reste à faire pour cet exercice\u00a0: ${left.toDo.join("\u00a0; ")}.`,
  ].filter((remark) => typeof remark === "string");
  return to_check.length > 0 ? { to_check } : {};
}

/** Until they are approved, the next exercise begins with what the former closing left. */
async function waitingOpening(tx: Transaction, { end_date }: StoredPeriod): Promise<string[]> {
  // Pending entries dated the day after the end, such as 2026-01-01 for a year that ends on
  // 2025-12-31: those of journal AN, and those whose document is an « extourne ». The left join
  // keeps entries without a document. False sorts before true, so AN comes first.
  const entries = await tx.all<{ label: string; amount: number }>(
    `SELECT header.label, total_debit AS amount
     FROM journal_entry_header header LEFT JOIN document ON document.id = source_doc_id
     WHERE entry_date = $1 AND decision = 'PENDING'
       AND (journal_code = 'AN' OR document.metadata->>'type_od' = 'extourne')
     ORDER BY journal_code <> 'AN', header.created_at`,
    [addDays(end_date, 1)],
  );
  return entries.map(({ label, amount }) => `${label} (${formatAmount(toCents(amount))})`);
}

/** What its owners had decided on was another result: the opening that waits brings the difference. */
async function unallocatedResult(tx: Transaction, { end_date }: StoredPeriod) {
  // Without GROUP BY all the lines found form one group, and HAVING lets its sum through only if
  // one of them comes from an « affectation_resultat » document. Before any such decision there is
  // no row, and the function returns undefined. The sum is debit less credit, so a profit comes
  // out negative.
  const left = await tx.first<{ result: number }>(
    `SELECT sum(debit - credit) AS result
     FROM period next JOIN journal_entry_header header ON exercise_id = next.id
     JOIN journal_entry_line ON header_id = header.id
     WHERE type = 'EXERCICE' AND start_date = $1 AND decision <> 'REJECTED' AND account_code LIKE '12%'
     HAVING bool_or(source_doc_id IN (
       SELECT id FROM document WHERE metadata->>'type_od' = 'affectation_resultat'))`,
    [addDays(end_date, 1)],
  );
  return left && toCents(left.result);
}

async function reopenPeriod({ tx, caller }: ChangeCall, id: string, reason: string): Promise<void> {
  const period = await findPeriod(tx, id);
  // An open period is left as it is, and gains no entry in its list of reopenings.
  if (period.stage === "open") return;
  // Appends to the earlier reopenings, or starts the list. « unrevised » notes which returns were
  // not yet in NEEDS_REVISION, so this has to run before the next update, which puts them all in
  // that state. The SQL of restingReturns is set into both statements and takes the period as $1.
  await tx.run(
    `UPDATE period SET stage = 'open', closed_at = NULL, metadata = jsonb_set(metadata, '{reopens}',
       coalesce(metadata->'reopens', '[]')
       || jsonb_build_array(jsonb_build_object('at', now(), 'reason', $2::text, 'actor', $3::text,
         'unrevised', (SELECT jsonb_agg(id) FROM (${restingReturns}) resting
                       WHERE state <> 'NEEDS_REVISION'))))
     WHERE id = $1`,
    [id, reason, caller.actor],
  );
  await tx.run(
    `UPDATE fiscal_declaration SET state = 'NEEDS_REVISION'
     WHERE id IN (SELECT id FROM (${restingReturns}) resting)`,
    [id],
  );
}

/**
 * Adds the period of a type that holds a given month, and answers with its id; noop tells that it
 * was there already.
 */
async function initializePeriod(tx: Transaction, type: PeriodType, month: string) {
  const settings = await loadSettings(tx);
  if (!settings) throw new Refusal("Renseignez d’abord le régime fiscal de la société.");
  const rules = calendarRules(settings);
  const first = `${month}-01`;
  const last = endOfMonth(first);
  const periods = await tx.all<Span & { id: string; type: PeriodType }>(
    `SELECT id, type, start_date AS start, end_date AS "end" FROM period ORDER BY start_date`,
  );
  const existing = periods.filter((period) => period.type === type);
  // The whole month is compared, and the latest period that touches it is the answer.
  const there = existing.findLast((period) => overlaps(period, { start: first, end: last }));
  if (there) return { period_id: there.id, noop: true };
  // Only the last day of the month counts: for a company created on 2026-05-20, May is accepted
  // and April refused.
  if (rules.creationDate && last < rules.creationDate) {
    throw new Refusal("La société n’existait pas encore à cette date.");
  }
  const exercises = periods.filter((period) => period.type === "EXERCICE");
  // A stored exercise that holds the last day of the month goes before one worked out from the
  // rules.
  const exercise =
    exercises.findLast((other) => overlaps(other, { start: last, end: last })) ??
    besides(exerciseHolding(last, rules), exercises);
  const span = exercise && periodHolding(type, last, rules, exercise);
  if (!span) throw new Refusal("Le régime fiscal de la société ne prévoit pas cette période.");
  if (type === "EXERCICE") {
    return { period_id: await addExercise(tx, span, settings), noop: false };
  }
  // The span can be longer than the month asked for. If May is asked for and the rules give April
  // to June, a stored period for April passes the check on the month and is caught here.
  if (existing.some((period) => overlaps(period, span))) {
    throw new Refusal("Une autre période recouvre déjà une partie de ces dates.");
  }
  const period_id = await addPeriod(tx, { type, ...span });
  // Comes after the insertion, so that the new period is there when obligations are planned.
  await planObligations(tx, settings);
  return { period_id, noop: false };
}
