-- Values of forms and of those that they draw on, in whole euros. "rule" of a cell, by "kind":
--   accounts, vat  what the entries give, see form_amounts
--   total     sum of "terms" in exact cents: its lines are made to fit it
--   cells     sum of "terms" as they are printed, not below "min"
--   rate      "percent" of the cell "ref"
--   previous  what the last return hands on, see taken_over
--   instalment  "measure" rank, last_tax, former_tax or due, see instalment_basis; "late": the one
--             that was paid after the exercise, see late_instalment; "excess": what is left of the tax
--             paid too much, see tax_excess; "paid": those on the year's VAT, see vat_instalments, else
--             what the cell "ref" tells; "vat": a part of the yearly VAT in "ref", see
--             vat_instalment_share, nothing when that is below 1 000 €
--   paid_before  what was paid with the versions that a correction replaces
--   losses    what the profit in the first of "terms" takes of the former losses in the others: all up
--             to a million, then half of what is above
--   reduced_rate  the part of the cell "ref" that bears the reduced rate of corporate tax; without
--             "ref" 1, or 0 when the company has no right to it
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
  regime text := coalesce(exercise.metadata ->> 'regime_fiscal',
    (SELECT regime_fiscal FROM public.fiscal_settings), 'RSI');
  years numeric := public.years_of(target.start_date, target.end_date);
  basis record;
  forms text[];
  cells public.ref_fiscal_form_cell[];
  exact jsonb;
  printed jsonb := '{}';
  unknown text[] := '{}';
  cell record;
  term record;
  value numeric;
  rest numeric;
  uneven text[];
  widest text;
  whole text;
  width numeric;
BEGIN
  -- The forms of an annual return are fitted to each other: one of them alone would round otherwise.
  WITH RECURSIVE needed (code) AS (
    SELECT unnest($2)
    UNION
    SELECT found.code
    FROM needed, LATERAL (
      SELECT term ->> 'form' AS code
      FROM public.ref_fiscal_form_cell c, jsonb_array_elements(rule -> 'terms') AS term
      WHERE c.form_code = needed.code AND target.end_date BETWEEN valid_from AND valid_to
        AND coalesce(term ->> 'regime', regime) = regime
      UNION
      SELECT jsonb_array_elements_text(metadata -> 'members')
      FROM public.ref_fiscal_form WHERE metadata -> 'members' ? needed.code) AS found
  )
  SELECT array_agg(code) INTO forms FROM needed;
  SELECT array_agg(c ORDER BY calc_order, c.form_code, display_order) INTO cells
  FROM public.ref_fiscal_form_cell c
  WHERE c.form_code = ANY (forms) AND target.end_date BETWEEN valid_from AND valid_to;

  SELECT coalesce(jsonb_object_agg(form_code || ':' || cell_ref, coalesce(amount, 0)), '{}')
  INTO exact FROM public.form_amounts($1, forms);

  -- What the user gave. The annual return belongs to the exercise, whatever period draws on it.
  exact := exact || coalesce((
    SELECT jsonb_object_agg(i.form_code || ':' || i.cell_ref, i.amount)
    FROM public.fiscal_input i JOIN public.ref_fiscal_form form ON form.code = i.form_code
    WHERE i.form_code = ANY (forms) AND i.amount IS NOT NULL
      AND i.period_id = CASE WHEN i.form_code = ANY ($2) THEN $1 ELSE exercise.id END), '{}');

  -- Totals follow from exact cents. Then the lines of each are rounded, the widest takes the rest:
  -- so the balance sheet balances, and the result is the same wherever it stands. Its annexes, which
  -- come later by their names, are fitted to it. What is whole euros in the books stays so, while others
  -- are not: nobody takes a capital for right that is one euro off.
  uneven := ARRAY(SELECT key FROM jsonb_each_text(exact) WHERE value::numeric % 1 <> 0);
  FOR cell IN SELECT form_code || ':' || cell_ref AS key, rule FROM unnest(cells)
    WHERE rule ->> 'kind' = 'total' ORDER BY calc_order
  LOOP
    exact := exact || jsonb_build_object(cell.key, (
      SELECT sum((term ->> 'sign')::integer
        * coalesce((exact ->> ((term ->> 'form') || ':' || (term ->> 'ref')))::numeric, 0))
      FROM jsonb_array_elements(cell.rule -> 'terms') AS term));
    IF jsonb_array_length(cell.rule -> 'terms') > 1 AND EXISTS (
      SELECT FROM jsonb_array_elements(cell.rule -> 'terms') AS term
      WHERE (term ->> 'form') || ':' || (term ->> 'ref') = ANY (uneven))
    THEN
      uneven := uneven || cell.key;
    END IF;
  END LOOP;
  FOR cell IN SELECT form_code || ':' || cell_ref AS key, rule FROM unnest(cells)
    WHERE rule ->> 'kind' = 'total' ORDER BY calc_order DESC, key
  LOOP
    IF NOT printed ? cell.key THEN
      printed := printed || jsonb_build_object(cell.key, round((exact -> cell.key)::numeric));
    END IF;
    rest := (printed -> cell.key)::numeric;
    widest := NULL;
    width := 0;
    FOR term IN
      SELECT (t ->> 'form') || ':' || (t ->> 'ref') AS key, (t ->> 'sign')::integer AS sign
      FROM jsonb_array_elements(cell.rule -> 'terms') AS t
    LOOP
      IF NOT printed ? term.key THEN
        value := coalesce((exact ->> term.key)::numeric, 0);
        printed := printed || jsonb_build_object(term.key, round(value));
        value := abs(value) * CASE WHEN term.key = ANY (uneven) THEN 1 ELSE 1e-12 END;
        -- A line that only repeats another total has its value from there.
        IF value > width AND NOT EXISTS (
          SELECT FROM unnest(cells) WHERE form_code || ':' || cell_ref = term.key
            AND rule ->> 'kind' = 'total' AND jsonb_array_length(rule -> 'terms') = 1)
        THEN
          widest := term.key;
          width := value;
          cell.rule := cell.rule || jsonb_build_object('sign', term.sign);
        END IF;
      END IF;
      rest := rest - term.sign * (printed ->> term.key)::numeric;
    END LOOP;
    IF rest <> 0 AND widest IS NOT NULL THEN
      printed := printed || jsonb_build_object(widest,
        (printed -> widest)::numeric + (cell.rule -> 'sign')::integer * rest);
    END IF;
  END LOOP;

  FOR cell IN
    SELECT c.*, c.form_code || ':' || c.cell_ref AS key, rule ->> 'kind' AS kind,
      i.amount AS given, i.text_value,
      coalesce(c.cross_refs ->> 'value_unit' = 'percent', false) AS is_percent
    FROM unnest(cells) c
    LEFT JOIN public.fiscal_input i ON i.form_code = c.form_code AND i.cell_ref = c.cell_ref
      AND i.period_id = CASE WHEN c.form_code = ANY ($2) THEN $1 ELSE exercise.id END
    WHERE (rule IS NOT NULL OR i.cell_ref IS NOT NULL) AND rule ->> 'kind' <> 'due_day'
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
    ELSIF cell.kind = 'cells' THEN
      value := (
        SELECT sum((t ->> 'sign')::integer
          * coalesce((printed ->> ((t ->> 'form') || ':' || (t ->> 'ref')))::numeric, 0))
        FROM jsonb_array_elements(cell.rule -> 'terms') AS t
        WHERE coalesce(t ->> 'regime', regime) = regime);
      value := greatest(coalesce(value, 0), (cell.rule -> 'min')::numeric);
    ELSIF cell.kind = 'rate' THEN
      value := round((printed ->> (cell.form_code || ':' || (cell.rule ->> 'ref')))::numeric
        * (cell.rule -> 'percent')::numeric / 100);
    ELSIF cell.kind = 'previous' THEN
      value := public.taken_over($1, cell.rule);
    ELSIF cell.kind = 'paid_before' THEN
      value := round(public.paid_before($1, cell.form_code));
    ELSIF cell.rule ->> 'measure' = 'vat' AND cell.kind = 'instalment' THEN
      value := (printed ->> (cell.form_code || ':' || (cell.rule ->> 'ref')))::numeric;
      value := CASE WHEN value < 1000 THEN 0
        ELSE round(value * public.vat_instalment_share($1)) END;
    ELSIF cell.rule ->> 'measure' = 'paid' AND cell.kind = 'instalment' THEN
      value := coalesce(public.vat_instalments($1),
        (printed ->> (cell.form_code || ':' || (cell.rule ->> 'ref')))::numeric, 0);
    ELSIF cell.rule ->> 'measure' = 'late' AND cell.kind = 'instalment' THEN
      value := round(public.late_instalment($1));
    ELSIF cell.rule ->> 'measure' = 'excess' AND cell.kind = 'instalment' THEN
      value := public.tax_excess($1);
    ELSIF cell.kind = 'instalment' THEN
      IF basis IS NULL THEN
        SELECT * INTO basis FROM public.instalment_basis($1);
      END IF;
      value := CASE cell.rule ->> 'measure'
        WHEN 'rank' THEN basis.rank
        WHEN 'last_tax' THEN round(basis.last_tax)
        WHEN 'former_tax' THEN round(basis.former_tax)
        ELSE public.instalment_due(
          (printed ->> (cell.form_code || ':rang'))::integer,
          coalesce((exact ->> (cell.form_code || ':impot_reference'))::numeric, basis.last_tax),
          coalesce((exact ->> (cell.form_code || ':impot_precedent'))::numeric, basis.former_tax))
        END;
    ELSIF cell.kind = 'losses' THEN
      SELECT least(sum(amount) FILTER (WHERE place > 1),
          max(least(amount, 500000 + amount / 2)) FILTER (WHERE place = 1))
      INTO value FROM (
        SELECT place, coalesce((printed ->> ((t ->> 'form') || ':' || (t ->> 'ref')))::numeric, 0) AS amount
        FROM jsonb_array_elements(cell.rule -> 'terms') WITH ORDINALITY AS term (t, place)) AS known;
      value := round(value);
    ELSIF cell.kind = 'reduced_rate' THEN
      value := CASE WHEN public.corporate_tax(100, 1) < 25 THEN 1 ELSE 0 END * CASE
        WHEN cell.rule ? 'ref' THEN least(round(42500 * years),
          (printed ->> (cell.form_code || ':' || (cell.rule ->> 'ref')))::numeric)
        ELSE 1 END;
    ELSIF cell.kind = 'nothing' THEN
      value := CASE WHEN EXISTS (
        SELECT FROM jsonb_each(printed) AS other, unnest(cells) AS box
        WHERE other.key = box.form_code || ':' || box.cell_ref AND box.form_code = cell.form_code
          AND box.row_type <> 'EDI_ONLY' AND other.value NOT IN ('0', 'null')
      ) OR EXISTS (
        SELECT FROM public.journal_entry_header h JOIN public.journal_entry_line l ON l.header_id = h.id
        WHERE h.decision = 'PENDING' AND h.entry_date BETWEEN target.start_date AND target.end_date
          AND l.account_code LIKE '445%'
      ) THEN 0 ELSE 1 END;
    ELSE
      value := (exact ->> cell.key)::numeric;
      -- What is all of its line has the euros that the line was fitted to.
      whole := cell.form_code || ':' || (cell.cross_refs ->> 'contained_in');
      value := CASE WHEN abs(value - (exact ->> whole)::numeric) < 1 AND value <> 0
        THEN (printed ->> whole)::numeric ELSE round(value) END;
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
    RETURN QUERY SELECT cell.form_code, cell.cell_ref, value, cell.text_value;
  END LOOP;
END $$;
