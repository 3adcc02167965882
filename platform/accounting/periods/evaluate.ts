import { json, type Transaction } from "../core/database";
import type { Blocking } from "../records/blockings";
import type { Day } from "../records/days";
import { type PlannedPeriod, periodNames } from "./calendar";
import { type ExerciseQuestions, exerciseBlockings } from "./questions";
import { renewVatDueDates } from "./vat-due-dates";

interface ExerciseRow extends ExerciseQuestions {
  readonly id: string;
  readonly blocking_reasons: readonly Blocking[] | null;
  readonly managed_externally: boolean;
  readonly today: Day;
  readonly now: string;
}

/**
 * Brings the open questions of the exercises in line with their obligations. A closed exercise
 * keeps those it had.
 */
export async function evaluatePeriods(tx: Transaction): Promise<void> {
  await namePeriods(tx);
  await exemptFromFees(tx);
  await exemptFromRents(tx);
  await exemptFromInstalments(tx);
  await renewVatDueDates(tx, ["3514"]);
  await exemptFromVatInstalments(tx);
  await noteLateness(tx);
  const exercises = await tx.all<ExerciseRow>(
    `SELECT period.id, end_date, blocking_reasons, current_date AS today, now() AS now,
       managed_externally,
       coalesce(period.metadata->'skipped_blockings', '[]') AS skipped,
       regime_imposition IS NOT NULL AND regime_fiscal IS NULL AS "returnUndecided",
       (SELECT coalesce(jsonb_agg(jsonb_build_object(
            'form_code', form_code, 'due_date', due_date, 'status', status,
            'ready_on', ready_on(form_code, period.id)) ORDER BY due_date, form_code), '[]')
        FROM fiscal_obligation
        WHERE period_id = period.id) AS obligations
     FROM period, settings_on(end_date)
     WHERE type = 'EXERCICE' AND (stage = 'open' OR managed_externally)`,
  );
  for (const exercise of exercises) {
    const open = exercise.blocking_reasons ?? [];
    const asked = exercise.managed_externally
      ? []
      : exerciseBlockings(exercise, exercise.today, exercise.now);
    const next = asked.map(
      (blocking) => open.find(({ code }) => code === blocking.code) ?? blocking,
    );
    if (JSON.stringify(next) === JSON.stringify(open)) continue;
    await tx.update("period", exercise.id, {
      blocking_reasons: next.length > 0 ? json(next) : null,
    });
  }
}

/** What `told` says of obligations, as ids with their status: they are exempt, or due after all. */
const exempt = (tx: Transaction, told: string) =>
  tx.run(
    `UPDATE fiscal_obligation obligation SET status = told.status FROM (${told}) AS told
     WHERE obligation.id = told.id
       AND (told.status = 'EXEMPT') <> (obligation.status = 'EXEMPT')`,
  );

async function namePeriods(tx: Transaction): Promise<void> {
  const periods = await tx.all<PlannedPeriod & { readonly id: string; readonly label: string }>(
    `SELECT id, type, start_date AS start, end_date AS "end", metadata->>'label' AS label FROM period`,
  );
  for (const [index, name] of periodNames(periods).entries()) {
    const period = periods[index];
    if (!period || period.label === name) continue;
    await tx.run(
      "UPDATE period SET metadata = jsonb_set(metadata, '{label}', to_jsonb($2::text)) WHERE id = $1",
      [period.id, name],
    );
  }
}

/**
 * Each instalment follows the last tax that was known a quarter before: that of an exercise which ended
 * by the 19th of the month before such a payment. None is due while the company had no such exercise, when
 * its owners paid the tax on that one, when that tax was declared and was small for twelve months, or when
 * nothing came out as the instalment was prepared. Once the balance of its own year is filed, no part of that is
 * left to pay ahead.
 */
async function exemptFromInstalments(tx: Transaction): Promise<void> {
  await exempt(
    tx,
    `SELECT instalment.id, CASE WHEN EXISTS (
         SELECT 1 FROM fiscal_declaration prepared
         WHERE prepared.period_id = period.id AND prepared.form_code = '2571'
           AND state = 'PREPARED' AND payable = 0)
       OR EXISTS (
         SELECT 1 FROM period exercise
         WHERE exercise.type = 'EXERCICE' AND creation_date >= exercise.start_date
           AND creation_date <= exercise.end_date AND exercise.end_date > last_day)
       OR (
         SELECT balance.status = 'FILED' FROM fiscal_obligation balance JOIN period own ON own.id = balance.period_id
         WHERE balance.form_code = '2572' AND own.end_date > last_day + interval '3 months'
         ORDER BY own.end_date LIMIT 1)
       OR (
         SELECT state IN ('SUBMITTED', 'RECTIFIED') AND corporate_tax(
           ((cells->'103'->>'amount')::numeric + (cells->'base_25'->>'amount')::numeric)
             / years_of(start_date, end_date), 1, end_date) <= law('corporate_tax_instalments', period.end_date)
         FROM period balance LEFT JOIN LATERAL (
           SELECT state, payload_json->'2572' AS cells FROM fiscal_declaration
           WHERE period_id = balance.id AND form_code = '2572' AND state <> 'ARCHIVED'
           ORDER BY created_at DESC, id DESC LIMIT 1) declared ON true
         WHERE type = 'IS_SOLDE' AND end_date <= last_day ORDER BY end_date DESC LIMIT 1)
       OR (
         SELECT regime_imposition = 'IR' FROM settings_on(coalesce(
           (SELECT max(end_date) FROM period exercise WHERE type = 'EXERCICE' AND end_date <= last_day),
           last_day::date)))
       THEN 'EXEMPT' ELSE 'PENDING' END AS status
     FROM fiscal_obligation instalment JOIN period ON period.id = period_id
     JOIN company ON true
     CROSS JOIN LATERAL (SELECT date_trunc('quarter', period.end_date)
       + interval '1 month 18 days' - interval '3 months' AS last_day) taxed
     WHERE form_code = '2571' AND status <> 'FILED' AND period.stage = 'open'`,
  );
}

/**
 * Once the year is declared, no part of its VAT is left to pay ahead. Nor is any due after a yearly return
 * that came to little, nor before the books came here: it was paid elsewhere. Until the owner says who kept that
 * year, nobody is late with what was due before the company came.
 */
async function exemptFromVatInstalments(tx: Transaction): Promise<void> {
  await exempt(
    tx,
    `SELECT instalment.id, CASE WHEN yearly.status = 'FILED' OR instalment.due_date < movements_begin()
       OR instalment.due_date <@ kept_elsewhere() OR (
         SELECT amount < law('vat_instalments', end_date)
         FROM form_cell_values(instalment.period_id, '3514'), period
         WHERE period.id = instalment.period_id AND cell_ref = 'base')
       OR (instalment.due_date < (SELECT created_at::date FROM company) AND EXISTS (
         SELECT FROM period own JOIN period asked ON asked.type <> 'TVA'
           AND asked.end_date BETWEEN own.start_date AND own.end_date
         WHERE own.id = instalment.period_id
           AND (is_unclaimed(asked) OR was_due_before_company(asked))))
       THEN 'EXEMPT' ELSE 'PENDING' END AS status
     FROM fiscal_obligation instalment
     LEFT JOIN fiscal_obligation yearly
       ON yearly.period_id = instalment.period_id AND yearly.form_code = 'CA12'
     WHERE instalment.form_code = '3514' AND instalment.status <> 'FILED'`,
  );
}

/** What is due after all may be late already. A clock may have been ahead, and right again since. */
const noteLateness = (tx: Transaction) =>
  tx.run(
    `UPDATE fiscal_obligation SET status = CASE WHEN due_date < current_date THEN 'LATE' ELSE 'PENDING' END
     WHERE status IN ('PENDING', 'LATE') AND (status = 'LATE') <> (due_date < current_date)`,
  );

/** Who rented no premises has no rent to declare. */
const exemptFromRents = (tx: Transaction) =>
  exempt(
    tx,
    `SELECT declared.id, CASE WHEN EXISTS (
         SELECT FROM journal_entry_line line JOIN standing_entries() header ON header.id = header_id
         WHERE account_code ~>=~ '6132' AND account_code ~<~ '6133' AND exercise_id = period.id)
       THEN 'PENDING' ELSE 'EXEMPT' END AS status
     FROM fiscal_obligation declared JOIN period ON period.id = period_id
     WHERE form_code = 'DECLOYER' AND declared.status <> 'FILED' AND stage = 'open'
       AND end_date < current_date`,
  );

/** No fees above the legal amount to anyone: nothing to declare for that exercise. */
const exemptFromFees = (tx: Transaction) =>
  exempt(
    tx,
    `SELECT declared.id, CASE WHEN most <= law('undeclared_fees', end_date)
       THEN 'EXEMPT' ELSE 'PENDING' END AS status
     FROM fiscal_obligation declared JOIN period ON period.id = period_id
     -- What opening balances hold is without its VAT, and may be anybody's.
     CROSS JOIN LATERAL (
       SELECT coalesce(CASE WHEN bool_or(is_taken_over)
          THEN sum(amount * CASE WHEN is_taken_over THEN 1.2 ELSE 1 END) ELSE max(amount) END, 0) AS most
       FROM fees_paid(period_id)) AS paid
     WHERE form_code = 'DAS2' AND declared.status <> 'FILED' AND stage = 'open'
       AND end_date < current_date`,
  );
