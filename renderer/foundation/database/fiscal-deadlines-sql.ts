import type { FiscalDeadline } from "../fiscal-deadline";
import { sql } from "../sql";

/** Stored obligations, and those that the rules expect but nobody stored yet. */
export const FISCAL_DEADLINES_SQL = sql<FiscalDeadline>`
WITH eligible AS (
  SELECT p.id, p.type, p.metadata->>'label' AS name, p.start_date, p.end_date, p.stage,
    was_due_before_company(p) AS is_asked
  FROM period p
  WHERE p.managed_externally IS NOT TRUE
    AND (p.stage = 'closed' OR NOT is_unclaimed(p))
    AND NOT EXISTS (
      SELECT 1 FROM period exercise
      WHERE exercise.type = 'EXERCICE'
        AND exercise.managed_externally
        AND exercise.start_date <= p.start_date
        AND exercise.end_date >= p.end_date
    )
),
persisted AS (
  SELECT o.id::text AS id, form_code, coalesce(f.label, form_code) AS label,
         o.due_date::text AS due_date,
         ready_on(f.code, p.id)::text AS prep_date, f.prep_offset_days,
         p.id::text AS period_id, p.name AS period_label, p.start_date::text AS period_start, p.end_date::text AS period_end,
         CASE WHEN p.is_asked AND o.status IN ('PENDING', 'LATE') THEN 'ASKED'
           WHEN correction.form_code IS NOT NULL THEN 'TO_CORRECT'
           ELSE o.status::text END AS status
  FROM fiscal_obligation o
  JOIN eligible p ON p.id = o.period_id
  JOIN ref_fiscal_form f ON f.code = o.form_code
  LEFT JOIN v_return_to_correct correction USING (period_id, form_code)
),
expected AS (
  SELECT 'virtual:' || p.id || ':' || r.form_code AS id, r.form_code,
         coalesce(f.label, r.form_code) AS label,
         compute_due_date(r.form_code, p.id)::text AS due_date,
         ready_on(f.code, p.id)::text AS prep_date, f.prep_offset_days,
         p.id::text AS period_id, p.name AS period_label, p.start_date::text AS period_start, p.end_date::text AS period_end,
         'PENDING' AS status
  FROM eligible p
  CROSS JOIN LATERAL settings_on(p.end_date) s
  CROSS JOIN LATERAL rules_on(p.end_date) r
  JOIN ref_fiscal_form f ON f.code = r.form_code
  WHERE p.stage <> 'closed'
    AND (r.valid_from IS NULL OR r.valid_from <= p.end_date)
    AND (r.valid_to IS NULL OR r.valid_to >= p.start_date)
    AND (
      p.type <> 'TVA'
      OR (s.regime_tva = 'MENSUEL'
          AND p.end_date = (p.start_date + interval '1 month' - interval '1 day')::date)
      OR (s.regime_tva = 'TRIMESTRIEL'
          AND p.end_date = (p.start_date + interval '3 months' - interval '1 day')::date)
      OR (s.regime_tva = 'SIMPLIFIE' AND EXISTS (
        SELECT 1 FROM period exercise
        WHERE exercise.type = 'EXERCICE'
          AND exercise.start_date = p.start_date
          AND exercise.end_date = p.end_date
      ))
    )
    AND CASE p.type
      WHEN 'TVA' THEN f.form_type = 'TVA'
      WHEN 'IS_ACOMPTE' THEN f.code = '2571'
      WHEN 'IS_SOLDE' THEN f.code = '2572'
      WHEN 'EXERCICE' THEN f.form_type <> 'TVA' AND f.code NOT IN ('2571', '2572')
      ELSE false
    END
    AND NOT EXISTS (
      SELECT 1 FROM fiscal_obligation o WHERE o.period_id = p.id AND o.form_code = r.form_code
    )
)
SELECT * FROM (SELECT * FROM persisted UNION ALL SELECT * FROM expected) deadlines
WHERE period_end::date >= date_trunc('year', current_date) - interval '1 year'
  AND period_end::date < date_trunc('year', current_date) + interval '2 years'
ORDER BY period_end, due_date, form_code
`;
