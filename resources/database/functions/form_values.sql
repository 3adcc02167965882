-- Values of forms and of those that they draw on, in whole euros. "rule" of a cell, by "kind":
--   accounts, vat  what the entries give, see form_amounts; "beside": with another cell; "percentage": as much of
--             it as another cell tells
--   total     sum of "terms" in exact cents: its lines are made to fit it, see form_fitted
--   cells     sum of "terms" as they are printed, not below "min"; "percentage" as above
--   rate      "percent" of the cell "ref", a figure or the name of one of the law; with "after" the rest of
--             what both come to together, so that a tax at two rates is rounded once
--   previous  what the last return hands on, see taken_over
--   instalment  see instalment_value
--   paid_before  what was paid with the versions that a correction replaces
--   losses    what the profit in the first of "terms" takes of the former losses in the others: all up
--             to a limit, then half of what is above
--   reduced_rate  the part of the cell "ref" that bears the reduced rate of corporate tax; without
--             "ref" 1, or 0 when the company has no right to it
--   text      the words of "text"
--   due_day   no value: takes the day of the month on which VAT is due, see vat_due_day
--   nothing   1 when no other cell of the form has an amount, and no entry with VAT waits for approval
--   input     given by the user; such a value also replaces what any other rule would give. "kept": it
--             holds until another one is given for a later period
CREATE FUNCTION form_values(period_id text, form_codes text[])
RETURNS TABLE (form_code text, cell_ref text, amount numeric, text_value text)
LANGUAGE plpgsql STABLE AS $$
#variable_conflict use_column
DECLARE
  target public.period := (SELECT p FROM public.period p WHERE id = $1);
  exercise public.period := (SELECT p FROM public.period p
    WHERE type = 'EXERCICE' AND target.end_date BETWEEN start_date AND end_date);
  forms text[] := public.needed_forms($1, $2);
  cells public.ref_fiscal_form_cell[] := (
    SELECT array_agg(c ORDER BY calc_order, c.form_code, display_order)
    FROM public.form_cells($1, forms) AS c);
  exact jsonb;
  printed jsonb;
  -- Of the last return of VAT, by box: what came to it after it was sent, and changes no tax.
  left_over jsonb := CASE WHEN $2 && '{CA3,CA12}' THEN (
    SELECT told_later FROM public.last_return($1, '{CA3,CA12}') last
    JOIN public.fiscal_declaration sent ON sent.period_id = last.period_id AND sent.form_code = last.form_code
    WHERE is_filed AND state <> 'ARCHIVED' ORDER BY created_at DESC, id DESC LIMIT 1) END;
  unknown text[] := '{}';
  cell record;
  value numeric;
  percentage numeric;
  whole text;
BEGIN
  SELECT fitted.exact, fitted.printed INTO exact, printed
  FROM public.form_fitted(cells, public.form_exact($1, exercise.id, forms, $2)) AS fitted;

  FOR cell IN
    SELECT c.*, c.form_code || ':' || c.cell_ref AS key, rule ->> 'kind' AS kind,
      i.amount AS given, i.text_value,
      coalesce(c.cross_refs ->> 'value_unit' = 'percent', false) AS is_percent
    FROM unnest(cells) c
    LEFT JOIN public.fiscal_input i ON i.form_code = c.form_code AND i.cell_ref = c.cell_ref
      AND i.period_id = CASE WHEN c.form_code = ANY ($2) THEN $1 ELSE exercise.id END
    WHERE rule ->> 'kind' <> 'due_day'
    ORDER BY c.calc_order, c.form_code, c.display_order
  LOOP
    IF printed ? cell.key THEN
      value := (printed ->> cell.key)::numeric;
    ELSIF cell.given IS NOT NULL THEN
      value := CASE WHEN cell.is_percent THEN cell.given ELSE round(cell.given) END;
    ELSIF cell.rule ? 'kept' THEN
      value := (
        SELECT i.amount FROM public.fiscal_input i JOIN public.period former ON former.id = i.period_id
        WHERE i.form_code = cell.form_code AND i.cell_ref = cell.cell_ref AND i.amount IS NOT NULL
          AND former.end_date < target.end_date
        ORDER BY former.end_date DESC LIMIT 1);
    ELSE
      percentage := coalesce(
        (printed ->> (cell.form_code || ':' || (cell.rule -> 'percentage' ->> 'ref')))::numeric, 100);
      -- A kind that nobody knows ends here with an error: nothing would look like a figure.
      CASE cell.kind
      WHEN 'cells' THEN
        value := (
          SELECT sum((t ->> 'sign')::integer
            * coalesce((printed ->> ((t ->> 'form') || ':' || (t ->> 'ref')))::numeric, 0))
          FROM jsonb_array_elements(cell.rule -> 'terms') AS t);
        value := greatest(coalesce(value, 0), (cell.rule -> 'min')::numeric);
        IF percentage <> 100 THEN value := round(value * percentage / 100); END IF;
      WHEN 'rate' THEN
        SELECT round(sum(share)) - round(coalesce(sum(share) FILTER (WHERE NOT is_own), 0)) INTO value
        FROM (
          SELECT is_own, (printed ->> (cell.form_code || ':' || (part ->> 'ref')))::numeric
            * CASE jsonb_typeof(part -> 'percent') WHEN 'string' THEN public.law(part ->> 'percent', target.end_date)
              ELSE (part -> 'percent')::numeric END / 100 AS share
          FROM (VALUES (true, cell.rule), (false, cell.rule -> 'after')) AS parts (is_own, part)) AS shares;
      WHEN 'previous' THEN
        value := public.taken_over($1, cell.rule);
      WHEN 'paid_before' THEN
        value := round(public.paid_before($1, cell.form_code));
      WHEN 'instalment' THEN
        value := public.instalment_value($1, cell.form_code, cell.rule, exact, printed);
      WHEN 'losses' THEN
        SELECT round(least(greatest(sum(amount) FILTER (WHERE place > 1), 0),
            max(least(amount, (public.law('losses_in_full', target.end_date) + amount) / 2))
              FILTER (WHERE place = 1)))
        INTO value FROM (
          SELECT place, coalesce((printed ->> ((t ->> 'form') || ':' || (t ->> 'ref')))::numeric, 0) AS amount
          FROM jsonb_array_elements(cell.rule -> 'terms') WITH ORDINALITY AS term (t, place)) AS known;
      WHEN 'reduced_rate' THEN
        value := CASE
          WHEN NOT public.takes_reduced_rate(target.end_date) THEN 0
          WHEN cell.rule ? 'ref' THEN least(
            round(public.law('reduced_corporate_tax_profit', target.end_date)
              * public.years_of(target.start_date, target.end_date)),
            (printed ->> (cell.form_code || ':' || (cell.rule ->> 'ref')))::numeric)
          ELSE 1 END;
      WHEN 'nothing' THEN
        value := CASE WHEN EXISTS (
          SELECT FROM jsonb_each(printed) AS other, unnest(cells) AS box
          WHERE other.key = box.form_code || ':' || box.cell_ref AND box.form_code = cell.form_code
            AND box.row_type <> 'EDI_ONLY'
            AND box.cross_refs ->> 'value_unit' IS DISTINCT FROM 'percent' AND other.value NOT IN ('0', 'null')
        ) OR EXISTS (
          SELECT FROM public.journal_entry_header h JOIN public.journal_entry_line l ON l.header_id = h.id
          WHERE h.decision = 'PENDING' AND h.entry_date BETWEEN target.start_date AND target.end_date
            AND l.account_code LIKE '445%'
        ) THEN 0 ELSE 1 END;
      WHEN 'text' THEN
        value := NULL;
      WHEN 'accounts', 'vat', 'input' THEN
        value := (exact ->> cell.key)::numeric;
        IF left_over ? cell.cell_ref THEN
          value := greatest(value + (left_over ->> cell.cell_ref)::numeric, 0);
        END IF;
        IF cell.rule ? 'beside' THEN
          value := coalesce(value, 0)
            + coalesce((printed ->> (cell.form_code || ':' || (cell.rule -> 'beside' ->> 'ref')))::numeric, 0);
        END IF;
        value := value * percentage / 100;
        -- Where all of line 244 (taxes) is CFE, its part 243 shows the same euros: rounded alone, 100.50
        -- would be 101 there, while the line may read 100 to fit its total.
        whole := cell.form_code || ':' || (cell.cross_refs ->> 'contained_in');
        value := CASE WHEN abs(value - (exact ->> whole)::numeric) < 1 AND value <> 0
          THEN (printed ->> whole)::numeric ELSE round(value) END;
      END CASE;
    END IF;
    -- What rests on an unknown amount is unknown too: zero would look like a figure.
    IF value IS NULL AND cell.kind = 'instalment' OR cell.kind = 'cells' AND EXISTS (
      SELECT FROM jsonb_array_elements(cell.rule -> 'terms') AS t
      WHERE (t ->> 'form') || ':' || (t ->> 'ref') = ANY (unknown)
    ) THEN
      value := NULL;
      unknown := unknown || cell.key;
    END IF;
    printed := printed || jsonb_build_object(cell.key, value);
    RETURN QUERY SELECT cell.form_code, cell.cell_ref, value,
      coalesce(cell.text_value, cell.rule ->> 'text');
  END LOOP;
END $$;
