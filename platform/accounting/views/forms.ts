/*
 * Offers two views of the tax forms: the list of active ones, and a single form with its cells for
 * a period and for the year before. For the single form, place settles which period is shown and
 * under what label, and statement reads the cells. Both embed the same asked fragment, so they
 * choose the period by the same rules. The fragment expects the form code as $1 and the period id,
 * or null, as $2, and a query that embeds it must keep that order.
 */
import { z } from "zod";
import { text } from "../core/fields";
import { notFound } from "../core/refusal";
import { type PeriodRow, periodScope, wholeCompany } from "../periods/scope";
import { savedView } from "./saved-view";
import { waitingEntries } from "./waiting-entries";

export const forms = savedView({
  name: "formulaires",
  label: "Formulaires fiscaux",
  params: z.object({}),
  // The display order is text inside the JSON; without the cast to integer, 10 would sort before
  // 2.
  statement: () => ({
    sql: `SELECT code, label, form_type, frequency, cerfa,
            (metadata->>'display_order')::integer AS display_order, regime
          FROM ref_fiscal_form WHERE is_active`,
    order: "display_order, code",
  }),
});

/**
 * A yearly form is that of the exercise, whatever month is asked for. The others show the period that
 * is asked for where they are due for it, else the last one of its exercise, and before that its first:
 * instalments are paid before their quarter ends. Taxes on the result are declared for periods of their
 * own, with the days of the exercise.
 */
const asked = `due AS (
    SELECT period.*, due_date FROM period JOIN fiscal_obligation ON period_id = period.id
    WHERE form_code = $1
  ),
  asked AS (
    SELECT place.*
    FROM ref_fiscal_form form LEFT JOIN period target ON target.id = $2
    LEFT JOIN period exercise ON exercise.type = 'EXERCICE'
      AND target.end_date BETWEEN exercise.start_date AND exercise.end_date
    JOIN period place ON CASE
      WHEN frequency = 'Annuelle' THEN place.type = 'EXERCICE'
        AND coalesce(target.end_date, current_date) BETWEEN place.start_date AND place.end_date
      WHEN EXISTS (
        SELECT 1 FROM due WHERE due.start_date = target.start_date
          AND due.end_date = target.end_date) THEN place.id IN (SELECT id FROM due
            WHERE due.start_date = target.start_date AND due.end_date = target.end_date)
      ELSE place.id IN (SELECT id FROM due) AND place.end_date
        BETWEEN coalesce(exercise.start_date, '-infinity') AND coalesce(exercise.end_date, 'infinity')
      END
    LEFT JOIN LATERAL (
      SELECT current_date > CASE WHEN due_date > end_date THEN end_date ELSE start_date END AS is_past
      FROM due WHERE due.id = place.id) due_place ON true
    WHERE form.code = $1
    ORDER BY is_past DESC NULLS LAST, CASE WHEN is_past THEN place.end_date END DESC, place.end_date
    LIMIT 1
  )`;

/**
 * The cells are read twice, for the period itself (back 0) and for the one of the same type that
 * contains its end date a year earlier (back 1): a quarter ending 2025-03-31 is set beside the one
 * containing 2024-03-31. The second reading becomes amount_n1.
 */
export const form = savedView({
  name: "formulaire",
  label: "Formulaire fiscal",
  file: "views/formulaires.mdx",
  scoped: true,
  // Empty cells stay: their names are asked for to fill them in.
  brief: ({ cell_ref, cell_label, amount, amount_n1, text_value }) => ({
    cell_ref,
    cell_label,
    ...(amount != null && { amount }),
    ...(amount_n1 != null && { amount_n1 }),
    ...(text_value != null && { text_value }),
  }),
  params: z.object({ form_code: text.transform((code) => code.toUpperCase()) }),
  // Whoever names no period wants the return that comes next, and its period to prepare it.
  async place(tx, { periodId, insteadOf, label }, { form_code }) {
    // An unknown code must fail here. Further down it would merely find no period and be answered
    // as if there were nothing to declare.
    if (!(await tx.first("SELECT 1 FROM ref_fiscal_form WHERE code = $1", [form_code]))) {
      throw notFound(
        "Ce formulaire n’existe pas. La vue «\u00a0formulaires\u00a0» donne leurs codes.",
      );
    }
    // With insteadOf set, the period at hand does not count as named by the caller, so the next
    // open return is looked up instead.
    const named = insteadOf ? null : periodId;
    // Takes the open obligation with the earliest due date, so a late return comes before one that
    // is still pending. A form listed among the members of another is found through the obligation
    // of that other form.
    const next = named
      ? undefined
      : await tx.first<{ period_id: string }>(
          `SELECT period_id FROM v_declaration_dashboard
           JOIN ref_fiscal_form form ON form.code = form_code JOIN period ON period.id = period_id
           WHERE (form.code = $1 OR form.metadata->'members' ? $1)
             AND obligation_status IN ('PENDING', 'LATE') AND NOT is_unclaimed(period)
           ORDER BY due_date LIMIT 1`,
          [form_code],
        );
    // Two periods may cover the same days, one of them made for a tax on the result. The one that
    // carries the obligation for this form is preferred, and the asked one serves where there is
    // none.
    const found = await tx.first<PeriodRow>(
      `WITH ${asked}
       SELECT period.id, period.type, period.metadata->>'label' AS label, period.start_date, period.end_date
       FROM asked LEFT JOIN due USING (start_date, end_date)
       JOIN period ON period.id = coalesce(due.id, asked.id)`,
      [form_code, named ?? next?.period_id ?? null],
    );
    // Reached when the form exists but no period fits it, for instance when nothing was ever due
    // for it.
    if (!found) return { ...wholeCompany, label: "Aucune période à déclarer" };
    // The reader is told when the period shown is not the one named: a yearly form asked for March
    // comes back as its exercise, with March's label in insteadOf. If the two agree, the field is
    // left out.
    return { ...periodScope(found), ...(found.id !== named && { insteadOf: insteadOf ?? label }) };
  },
  // Cells are outer-joined to their values, so an empty one is still listed. Which cells exist and
  // how their labels read depends on the last day of the period, or on today if there is none. For
  // both years the period that carries the obligation is preferred over another with the same
  // days, since return_cells is asked by period id. The waiting query shares the values and thus
  // the numbering of the parameters.
  statement: ({ form_code }, { periodId }) => ({
    sql: `WITH ${asked},
          year AS (
            SELECT 0 AS back, id, start_date, end_date FROM asked
            UNION ALL
            SELECT 1, period.id, period.start_date, period.end_date FROM period, asked
            WHERE period.type = asked.type
              AND (asked.end_date - interval '1 year')::date
                BETWEEN period.start_date AND period.end_date
          ),
          declared AS (
            SELECT back, coalesce((
              SELECT period.id FROM period JOIN fiscal_obligation ON period_id = period.id
              WHERE form_code = $1 AND period.start_date = year.start_date
                AND period.end_date = year.end_date), id) AS period_id
            FROM year
          ),
          value AS (
            SELECT back, key AS cell_ref, (cell ->> 'amount')::numeric AS amount,
              cell ->> 'text_value' AS text_value
            FROM declared, jsonb_each(return_cells(period_id, $1)) AS printed (key, cell)
          )
          SELECT cell_ref, pdf_code, printed_label(cell_label, day) AS cell_label, row_type, column_type, column_group, display_order,
            depth, computed, not_applicable, cross_refs, now.amount, before.amount AS amount_n1,
            now.text_value, (SELECT metadata ->> 'label' FROM asked) AS period_label
          FROM ref_fiscal_form_cell cell
          CROSS JOIN (SELECT coalesce((SELECT end_date FROM asked), current_date) AS day) AS printed
          LEFT JOIN (SELECT * FROM value WHERE back = 0) AS now USING (cell_ref)
          LEFT JOIN (SELECT * FROM value WHERE back = 1) AS before USING (cell_ref)
          WHERE form_code = $1
            AND day BETWEEN valid_from AND valid_to`,
    order: "display_order, cell_ref",
    waiting: `WITH ${asked}
      ${waitingEntries("entry_date BETWEEN (SELECT start_date FROM asked) AND (SELECT end_date FROM asked)")}`,
    values: [form_code, periodId],
  }),
});
