-- One row for each printed cell, headings without a column. "rule" is written short:
--   D 601 602 !6021     accounts on the debit side (C: credit), without those after "!"
--   D+ 40               only what stands on that side
--   D 44581 closing     balance at the end of the period; "opening": at its beginning;
--                       "lines": what was entered on that side, whatever was taken back;
--                       "entries": what each entry brought in all, without what it only moved
--   D 44566 !x lines    without the deductions of operation x
--   D 44566 lines of 22A   the percentage of it that another cell tells; all where that one is empty
--   D 44566 lines with x of 22A   and another cell with them, before its percentage
--   base 20.00 @dom x   VAT base (tax: the tax) of a rate, of zones, operations ("-": no special
--                       one), without those after "!", on accounts after "/"; "base- …" counts the
--                       credit notes, "base …" leaves them out, "net …" takes them off
--   == 044 + 096        total of exact cents, whose lines are made to fit it
--   = FA + FB - FC      sum of cells as printed, also of another form (2052:FR); "min 0"; "of 22A" as above
--   55% FA              share of a cell; "after 15% FB": the two add up to their exact sum, rounded once. Rates
--                       of the law go by their names: "corporate_tax% FA"
--   < 27 CA12:51        cell of the last return, whichever of these forms that was; "opening 44567":
--                       where the books begin, this account; "for instalment": of the return that an
--                       instalment of VAT rests on
--   losses 352 982      losses of former years in the cells that follow, as far as the profit in the
--                       first one may take them
--   instalment due, reduced_rate, paid_before, nothing, due_day    see form_values
--   ?                   given by the user; "kept": for the next years too
--   "Oui"               always this text
--   IR: D 644 | ?       by the company's tax (IS, IR) and annual return (RN, RSI): the first rule whose
--                       words fit counts. Where none does, the cell isn't for this company
--   > …                 computed by one of these rules, yet reported: the tax office's own form only adds
--                       up what is written on it
-- "years": "until 2024" or "since 2025" for cells that changed, by the year in which the period ends.
CREATE TEMPORARY TABLE printed_cell (
  form text, place integer, depth integer, label text, column_type text, ref text, rule text,
  years text, code text, links jsonb
) ON COMMIT DROP;

-- Lines of a balance sheet with gross value, depreciation and net value side by side.
CREATE TEMPORARY TABLE gross_and_net (
  form text, place integer, depth integer, label text, gross_box text, loss_box text, gross text,
  loss text, years text
) ON COMMIT DROP;

CREATE FUNCTION pg_temp.refuse(form text, ref text, rule text, wrong text) RETURNS void
LANGUAGE plpgsql AS $$
BEGIN
  RAISE EXCEPTION 'Cell % of form %: "%" is wrong in its rule "%"', ref, form, wrong, rule;
END $$;

-- A word that nobody knows would leave its cell empty for ever.
CREATE FUNCTION pg_temp.check_rule(form text, ref text, rule text) RETURNS void
LANGUAGE plpgsql AS $$
DECLARE
  head text := split_part(rule, ' ', 1);
  rest text := substr(rule, length(head) + 1);
  shape text := CASE
    WHEN head ~ '^[DC]\+?$' THEN '( !?\d+| ![a-z]\w+)+( (closing|opening|lines|entries|period))?( with \w+)?( of \w+)?'
    WHEN head ~ '^(base|tax|net)-?$' THEN '( \d+\.\d\d| -| [@!]?[a-z]\w+| /\d+)*'
    WHEN head ~ '^==?$' THEN ' (\w+:)?\w+( [+-] (\w+:)?\w+)*( min \d+)?( of \w+)?'
    WHEN head ~ '^[\w.]+%$' THEN ' \w+( after \w+% \w+)?'
    WHEN head = 'losses' THEN '( (\w+:)?\w+){2,}'
    WHEN head = '<' THEN '( (\w+:)?\w+)+?( opening \d+| for instalment)?'
    WHEN head = 'instalment' THEN ' (rank|last_tax|former_tax|due|late|excess|ahead|paid|vat|loans|other_debts)'
    WHEN head = 'reduced_rate' THEN '( \w+)?'
    WHEN head = '?' THEN '( kept)?'
    WHEN head IN ('paid_before', 'nothing', 'due_day') THEN ''
  END;
  wrong text;
BEGIN
  IF rule ~ '^".+"$' THEN RETURN; END IF;
  IF shape IS NULL THEN PERFORM pg_temp.refuse(form, ref, rule, head); END IF;
  IF rest !~ ('^(' || shape || ')$') THEN PERFORM pg_temp.refuse(form, ref, rule, rest); END IF;
  SELECT word INTO wrong
  FROM regexp_split_to_table(rest, ' ') AS word, LATERAL (SELECT CASE
    WHEN word ~ '^\d+\.' THEN 'taux_tva' WHEN word ~ '^@' THEN 'zone_geo'
    WHEN word ~ '^![a-z]' OR word ~ '^[a-z]' AND head ~ '^(base|tax|net)' THEN 'type_operation_tva'
    END AS kind) AS told
  WHERE kind IS NOT NULL AND NOT EXISTS (
    SELECT FROM ref_fiscal_category WHERE category_type = kind AND code = ltrim(word, '!@'));
  IF FOUND THEN PERFORM pg_temp.refuse(form, ref, rule, wrong); END IF;
END $$;

CREATE FUNCTION pg_temp.read_rate(word text) RETURNS jsonb LANGUAGE sql
RETURN CASE WHEN word ~ '^\d' THEN to_jsonb(rtrim(word, '%')::numeric) ELSE to_jsonb(rtrim(word, '%')) END;

CREATE FUNCTION pg_temp.read_rule(form text, ref text, rule text, basis text) RETURNS jsonb
LANGUAGE plpgsql STRICT AS $$
DECLARE
  head text := split_part(rule, ' ', 1);
  rest text := substr(rule, length(head) + 2);
  words text[] := string_to_array(regexp_replace(rest, ' of \w+$', ''), ' ');
  plain jsonb := (SELECT jsonb_agg(word) FROM unnest(words) word WHERE word ~ '^[0-9]');
  excepted jsonb := (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^!');
  percentage jsonb := CASE WHEN rest ~ ' of ' THEN
    jsonb_build_object('ref', substring(rest FROM ' of (\w+)$')) END;
  wrong text;
BEGIN
  IF rule ~ '^[A-Z ]+: ' OR rule ~ ' \| ' THEN
    SELECT word INTO wrong
    FROM regexp_matches(rule, '(?:^|\| )([A-Z ]+): ', 'g') AS told, regexp_split_to_table(told[1], ' ') AS word
    WHERE word NOT IN ('IS', 'IR', 'RN', 'RSI');
    IF FOUND THEN PERFORM pg_temp.refuse(form, ref, rule, wrong); END IF;
    RETURN jsonb_build_object('cases', (
      SELECT jsonb_agg(jsonb_build_object(
        'for', to_jsonb(string_to_array(coalesce(substring(one FROM '^([A-Z ]+): '), ''), ' ')),
        'rule', pg_temp.read_rule(form, ref, regexp_replace(one, '^[A-Z ]+: ', ''), basis)) ORDER BY place)
      FROM regexp_split_to_table(rule, ' \| ') WITH ORDINALITY AS choice (one, place)));
  END IF;
  PERFORM pg_temp.check_rule(form, ref, rule);
  RETURN jsonb_strip_nulls(CASE
    WHEN rule ~ '^"' THEN jsonb_build_object('kind', 'text', 'text', trim(rule, '"'))
    WHEN head = '?' THEN jsonb_build_object('kind', 'input',
      'kept', CASE rest WHEN 'kept' THEN true END)
    WHEN head IN ('paid_before', 'nothing', 'due_day') THEN jsonb_build_object('kind', head)
    WHEN head = 'reduced_rate' THEN jsonb_build_object('kind', head, 'ref', nullif(rest, ''))
    WHEN head = 'instalment' THEN jsonb_build_object('kind', head, 'measure', rest,
      'ref', CASE rest WHEN 'due' THEN 'rang' WHEN 'vat' THEN 'base' WHEN 'paid' THEN 'versements'
        WHEN 'other_debts' THEN 'EC' END)
    WHEN head = '<' THEN jsonb_build_object('kind', 'previous',
      'sources', (
        SELECT jsonb_agg(jsonb_build_object(
          'form', coalesce(substring(word FROM '(\w+):'), $1), 'cell', split_part(word, ':', -1)))
        FROM unnest(string_to_array(regexp_replace(rest, ' (opening|for) .*', ''), ' ')) AS word),
      'for_instalment', CASE WHEN rest ~ ' for ' THEN true END,
      'opening', substring(rest FROM ' opening (\w+)'))
    WHEN head ~ '%$' THEN jsonb_build_object('kind', 'rate', 'ref', words[1],
      'percent', pg_temp.read_rate(head),
      'after', CASE words[2] WHEN 'after' THEN jsonb_build_object(
        'ref', words[4], 'percent', pg_temp.read_rate(words[3])) END)
    WHEN head ~ '^(=|losses)' THEN jsonb_build_object(
      'kind', CASE head WHEN '==' THEN 'total' WHEN '=' THEN 'cells' ELSE head END,
      'min', substring(rest FROM 'min (\d+)')::numeric, 'percentage', percentage,
      'terms', (
        SELECT jsonb_agg(jsonb_build_object('sign', (part[1] || '1')::integer,
          'form', coalesce(part[2], $1), 'ref', part[3]))
        FROM regexp_matches('+ ' || CASE head WHEN 'losses' THEN replace(rest, ' ', ' + ')
            ELSE regexp_replace(rest, ' min .*', '') END,
          '([+-]) (?:(\w+):)?(\w+)', 'g') AS part))
    WHEN head ~ '^(base|tax|net)' THEN jsonb_build_object('kind', 'vat', 'measure', rtrim(head, '-'),
      'taken_back', CASE WHEN head ~ '-$' THEN true END,
      'rate', plain -> 0, 'except', excepted,
      'zones', (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^@'),
      'prefixes', (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^/'),
      'operations', (SELECT jsonb_agg(replace(word, '-', ''))
        FROM unnest(words) word WHERE word ~ '^[a-z-]'))
    ELSE jsonb_build_object('kind', 'accounts', 'side', left(head, 1),
      'basis', coalesce(
        (SELECT word FROM unnest(words) word WHERE word IN ('closing', 'opening', 'lines', 'entries', 'period')), basis),
      'beside', CASE WHEN rest ~ ' with ' THEN jsonb_build_object('ref', substring(rest FROM ' with (\w+)')) END,
      'positive_only', CASE WHEN head ~ '\+$' THEN true END, 'prefixes', plain, 'except', excepted,
      'percentage', percentage)
  END);
END $$;
