import type { Reader } from "../core/database";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import type { PeriodType } from "../records/periods";
import { missingWork } from "./load-missing-work";
import { type MissingWork, missingFrom, neededFor } from "./missing-work";
import { type PeriodState, type PeriodStatus, periodStatus } from "./status";

export interface PeriodRecord extends PeriodState, PeriodStatus {
  readonly id: string;
  readonly type: PeriodType;
  readonly label: string;
  readonly closed_at: string | null;
  /** The exercise that holds its end; an exercise is its own. */
  readonly exercise_id: string | null;
  readonly exercise_label: string | null;
  /** Somebody else may have kept it: its owner is asked before anything is late in it. */
  readonly is_unclaimed: boolean;
  /** Somebody else may have filed its returns: they are late until its owner says so. */
  readonly was_due_before_company: boolean;
}

type PeriodRow = Omit<PeriodRecord, keyof PeriodStatus | "obstacles"> & {
  readonly today: Day;
  /** Hard ones of the period itself. */
  readonly questions: number;
};

/** How many things the books lack of the same days. */
type Gap = Pick<MissingWork, "first_day" | "last_day" | "concerns_vat"> & {
  readonly count: number;
};

/**
 * Every period with its state; exercises newest first, each followed by its periods. Whoever has
 * read already what the books lack gives it along.
 */
export async function loadPeriods(
  tx: Reader,
  known?: readonly MissingWork[],
): Promise<PeriodRecord[]> {
  const gaps: readonly Gap[] =
    (known && countGaps(known)) ??
    (await tx.all(
      `SELECT first_day, last_day, concerns_vat, count(*)::int AS count
       FROM (${missingWork}) missing GROUP BY first_day, last_day, concerns_vat`,
    ));
  const rows = await tx.all<PeriodRow>(
    `SELECT period.id, period.type, period.start_date, period.end_date, period.stage,
       period.closed_at, period.metadata->>'label' AS label,
       period.managed_externally OR coalesce(exercise.managed_externally, false)
         AS managed_externally,
       is_open_here AND is_unclaimed(period, (SELECT work_begins())) AS is_unclaimed,
       is_open_here AND was_due_before_company(period) AS was_due_before_company,
       exercise.id AS exercise_id, exercise.metadata->>'label' AS exercise_label,
       current_date AS today,
       (SELECT coalesce(jsonb_agg(jsonb_build_object(
            'form_code', form_code, 'due_date', due_date, 'status', status,
            'ready_on', ready_on(form.code, period.id),
            'to_correct', correction.form_code IS NOT NULL)
          ORDER BY due_date, obligation.form_code), '[]')
        FROM fiscal_obligation obligation JOIN ref_fiscal_form form ON form.code = form_code
        LEFT JOIN v_return_to_correct correction USING (period_id, form_code)
        WHERE period_id = period.id) AS obligations,
       (SELECT count(*)::int FROM jsonb_array_elements(period.blocking_reasons) AS blocking
        WHERE blocking->>'kind' = 'hard') AS questions
     FROM period LEFT JOIN period exercise
       ON exercise.type = 'EXERCICE'
       AND period.end_date BETWEEN exercise.start_date AND exercise.end_date
     CROSS JOIN LATERAL (SELECT period.stage = 'open'
       AND NOT coalesce(exercise.managed_externally, false) AS is_open_here) place
     ORDER BY exercise.end_date DESC NULLS LAST, period.type <> 'EXERCICE', period.start_date,
       period.type, period.end_date`,
  );
  return rows.map(({ today, questions, ...row }) => {
    const missing = missingFrom(row, neededFor(row.type), gaps);
    const obstacles = missing.reduce((sum, { count }) => sum + count, questions);
    const status = periodStatus({ ...row, obstacles }, today);
    // Whoever may have had it filed elsewhere isn't late with it.
    const isAsked = row.is_unclaimed || row.was_due_before_company;
    return { ...row, obstacles, ...status, ...(isAsked && { due_date: null }) };
  });
}

function countGaps(missing: readonly MissingWork[]): Gap[] {
  const alike = groupBy(missing, (one) => `${one.first_day} ${one.last_day} ${one.concerns_vat}`);
  return [...alike.values()].flatMap(([first, ...others]) =>
    first ? { ...first, count: others.length + 1 } : [],
  );
}
