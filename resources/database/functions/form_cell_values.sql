-- Values of a form's cells as the books stand, in whole euros. "rule" of a cell, by "kind":
--   accounts  balance of the accounts with these "prefixes", without "except", on "side" D or C;
--             "basis" period (movements) or closing; "positive_only": accounts on that side only
--   vat       "measure" base or tax of the lines on collected VAT (or on "prefixes") whose
--             fiscal_metadata has this "rate" and "zone", one of the "operations" ('' = no special
--             one) and none of "except"
--   cells     sum of "terms" {ref, sign, form, regime}, kept between "min" and "max" (for 12 months)
--   rate      "percent" of the cell "ref"; nothing unless that cell is above "above"
--   previous  the cell "ref" of the last declaration submitted for an earlier period
--   input     given by the user; such a value also replaces what any other rule would give
CREATE FUNCTION form_cell_values(period_id text, form_code text)
RETURNS TABLE (cell_ref text, amount numeric, text_value text)
LANGUAGE plpgsql STABLE AS $$
#variable_conflict use_column
DECLARE
  target public.period;
  exercise_id text;
  regime text := coalesce((SELECT regime_fiscal FROM public.fiscal_settings), 'RSI');
  years numeric;
  known jsonb;
  others jsonb := '{}';
  cell record;
  term jsonb;
  source text;
  value numeric;
BEGIN
  SELECT * INTO target FROM public.period WHERE id = $1;
  years := (
    SELECT extract(year FROM span) + extract(month FROM span) / 12 + extract(day FROM span) / 360
    FROM age(target.end_date + 1, target.start_date) AS span);
  exercise_id := (SELECT id FROM public.period WHERE type = 'EXERCICE'
    AND target.end_date BETWEEN start_date AND end_date);

  WITH line AS MATERIALIZED (
    SELECT * FROM public.form_lines($1, EXISTS (
      SELECT FROM public.ref_fiscal_form_cell
      WHERE form_code = $2 AND rule ->> 'basis' = 'closing'))
  ),
  account AS MATERIALIZED (
    -- What one client is owed never makes another's debt smaller.
    SELECT account_code, sum(movement) AS movement, sum(balance) AS balance
    FROM line GROUP BY account_code, third_party_id
  ),
  vat AS MATERIALIZED (
    SELECT account_code, -movement AS tax, rate, zone,
      coalesce(fiscal_metadata ->> 'type_operation_tva', '') AS operation,
      coalesce(
        sign(-movement) * abs((fiscal_metadata ->> 'base_ht')::numeric),
        CASE WHEN account_code LIKE '445%' THEN -movement * 100 / nullif(rate, 0) END,
        -movement) AS base
    FROM line, LATERAL (SELECT
      -- Entries of other programs bear no rate: the normal one is the rule.
      coalesce((fiscal_metadata ->> 'taux_tva')::numeric, 20) AS rate,
      coalesce(fiscal_metadata ->> 'zone_geo', (SELECT zone_geo FROM public.fiscal_settings),
        'france_continentale') AS zone
    ) AS fact
    WHERE movement <> 0 AND account_code !~ '^44578'
      AND (account_code ~ '^445[27]'
        OR fiscal_metadata ?| '{taux_tva,base_ht,type_operation_tva}')
  ),
  ruled AS (
    SELECT cell_ref, rule,
      ARRAY(SELECT jsonb_array_elements_text(rule -> 'prefixes') || '%') AS prefixes,
      ARRAY(SELECT jsonb_array_elements_text(rule -> 'except')) AS except_values
    FROM public.ref_fiscal_form_cell
    WHERE form_code = $2 AND rule ->> 'kind' IN ('accounts', 'vat')
  ),
  computed AS (
    SELECT cell_ref, (
      SELECT sum(on_side) FROM (
        SELECT CASE rule ->> 'basis' WHEN 'closing' THEN balance ELSE movement END
          * CASE rule ->> 'side' WHEN 'C' THEN -1 ELSE 1 END AS on_side
        FROM account
        WHERE account_code LIKE ANY (prefixes)
          AND NOT account_code LIKE ANY (SELECT unnest(except_values) || '%')
      ) AS counted
      WHERE on_side > 0 OR NOT coalesce((rule -> 'positive_only')::boolean, false)
    ) AS amount
    FROM ruled WHERE rule ->> 'kind' = 'accounts'
    UNION ALL
    SELECT cell_ref, (
      SELECT sum(CASE rule ->> 'measure' WHEN 'tax' THEN tax ELSE base END)
      FROM vat
      WHERE account_code LIKE ANY (
          CASE WHEN prefixes = '{}' THEN '{4452%,4457%}' ELSE prefixes END)
        AND (rule -> 'rate' IS NULL OR rate = (rule ->> 'rate')::numeric)
        AND (rule -> 'zone' IS NULL OR zone = rule ->> 'zone')
        AND (rule -> 'operations' IS NULL OR rule -> 'operations' ? operation)
        AND NOT operation = ANY (except_values)
    )
    FROM ruled WHERE rule ->> 'kind' = 'vat'
  )
  SELECT coalesce(jsonb_object_agg(cell_ref, round(coalesce(amount, 0))), '{}')
  INTO known FROM computed;

  FOR cell IN
    SELECT c.cell_ref, c.rule, c.rule ->> 'kind' AS kind, i.amount, i.text_value,
      c.cross_refs ->> 'value_unit' = 'percent' AS is_percent
    FROM public.ref_fiscal_form_cell c
    LEFT JOIN public.fiscal_input i
      ON i.period_id = $1 AND i.form_code = c.form_code AND i.cell_ref = c.cell_ref
    WHERE c.form_code = $2 AND (c.rule IS NOT NULL OR i.cell_ref IS NOT NULL)
    ORDER BY c.calc_order NULLS FIRST, c.display_order
  LOOP
    value := (known ->> cell.cell_ref)::numeric;
    IF cell.amount IS NOT NULL THEN
      value := CASE WHEN cell.is_percent THEN cell.amount ELSE round(cell.amount) END;
    ELSIF cell.kind = 'cells' THEN
      value := 0;
      FOR term IN SELECT jsonb_array_elements(cell.rule -> 'terms') LOOP
        CONTINUE WHEN term ->> 'regime' <> regime;
        source := term ->> 'form';
        IF source IS NOT NULL AND NOT others ? source THEN
          -- Other forms are those of the annual return, which belongs to the exercise.
          others := others || jsonb_build_object(source, (
            SELECT jsonb_object_agg(other.cell_ref, other.amount)
            FROM public.form_cell_values(exercise_id, source) AS other));
        END IF;
        value := value + coalesce((term -> 'sign')::integer, 1) * coalesce(
          (CASE WHEN source IS NULL THEN known ELSE others -> source END
            ->> (term ->> 'ref'))::numeric, 0);
      END LOOP;
      value := least(greatest(value, (cell.rule -> 'min')::numeric),
        round((cell.rule -> 'max')::numeric * years));
    ELSIF cell.kind = 'rate' THEN
      value := coalesce((known ->> (cell.rule ->> 'ref'))::numeric, 0);
      value := CASE WHEN value > coalesce((cell.rule -> 'above')::numeric, value - 1)
        THEN round(value * (cell.rule -> 'percent')::numeric / 100) ELSE 0 END;
    ELSIF cell.kind = 'previous' THEN
      source := coalesce(cell.rule ->> 'form', $2);
      value := (
        SELECT (d.payload_json -> source -> (cell.rule ->> 'ref') ->> 'amount')::numeric
        FROM public.fiscal_declaration d JOIN public.period p ON p.id = d.period_id
        WHERE d.payload_json ? source AND d.state IN ('SUBMITTED', 'RECTIFIED')
          AND p.end_date < target.end_date
        ORDER BY p.end_date DESC, d.submitted_at DESC LIMIT 1);
    END IF;
    known := known || jsonb_build_object(cell.cell_ref, value);
    RETURN QUERY SELECT cell.cell_ref, value, cell.text_value;
  END LOOP;
END $$;
