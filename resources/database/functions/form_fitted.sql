-- Totals, and their lines in whole euros. Totals follow from exact cents. Then the lines of each are
-- rounded, and the widest takes the rest: so the balance sheet balances, and the result is the same wherever
-- it stands. Its annexes, which come later by their names, are fitted to it. What is whole euros in the books
-- stays so, while others are not: nobody takes a capital for right that is one euro off.
CREATE FUNCTION form_fitted(cells ref_fiscal_form_cell[], INOUT exact jsonb, OUT printed jsonb)
LANGUAGE plpgsql STABLE AS $$
DECLARE
  uneven text[] := ARRAY(SELECT key FROM jsonb_each_text(exact) WHERE value::numeric % 1 <> 0);
  total record;
  line record;
  value numeric;
  rest numeric;
  widest text;
  width numeric;
  widest_sign integer;
BEGIN
  printed := '{}';
  FOR total IN SELECT form_code || ':' || cell_ref AS key, rule FROM unnest(cells)
    WHERE rule ->> 'kind' = 'total' ORDER BY calc_order
  LOOP
    exact := exact || jsonb_build_object(total.key, (
      SELECT sum((term ->> 'sign')::integer
        * coalesce((exact ->> ((term ->> 'form') || ':' || (term ->> 'ref')))::numeric, 0))
      FROM jsonb_array_elements(total.rule -> 'terms') AS term));
    IF jsonb_array_length(total.rule -> 'terms') > 1 AND EXISTS (
      SELECT FROM jsonb_array_elements(total.rule -> 'terms') AS term
      WHERE (term ->> 'form') || ':' || (term ->> 'ref') = ANY (uneven))
    THEN
      uneven := uneven || total.key;
    END IF;
  END LOOP;

  FOR total IN SELECT form_code || ':' || cell_ref AS key, rule FROM unnest(cells)
    WHERE rule ->> 'kind' = 'total' ORDER BY calc_order DESC, key
  LOOP
    IF NOT printed ? total.key THEN
      printed := printed || jsonb_build_object(total.key, round((exact -> total.key)::numeric));
    END IF;
    rest := (printed -> total.key)::numeric;
    widest := NULL;
    width := 0;
    FOR line IN
      SELECT (term ->> 'form') || ':' || (term ->> 'ref') AS key, (term ->> 'sign')::integer AS sign
      FROM jsonb_array_elements(total.rule -> 'terms') AS term
    LOOP
      IF NOT printed ? line.key THEN
        value := coalesce((exact ->> line.key)::numeric, 0);
        printed := printed || jsonb_build_object(line.key, round(value));
        value := abs(value) * CASE WHEN line.key = ANY (uneven) THEN 1 ELSE 1e-12 END;
        -- A line that only repeats another total has its value from there.
        IF value > width AND NOT EXISTS (
          SELECT FROM unnest(cells) WHERE form_code || ':' || cell_ref = line.key
            AND rule ->> 'kind' = 'total' AND jsonb_array_length(rule -> 'terms') = 1)
        THEN
          widest := line.key;
          widest_sign := line.sign;
          width := value;
        END IF;
      END IF;
      rest := rest - line.sign * (printed ->> line.key)::numeric;
    END LOOP;
    IF rest <> 0 AND widest IS NOT NULL THEN
      printed := printed
        || jsonb_build_object(widest, (printed -> widest)::numeric + widest_sign * rest);
    END IF;
  END LOOP;
END $$;
