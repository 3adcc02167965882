-- One row for each printed cell, headings without a column. "rule" is written short:
--   D 601 602 !6021     accounts on the debit side (C: credit), without those after "!"
--   D+ 40               only what stands on that side
--   D 44581 closing     balance at the end of the period; "opening": at its beginning;
--                       "lines": what was entered on that side, whatever was taken back; "timely":
--                       the same without deductions that an earlier return missed
--   base 20.00 @dom x   VAT base (tax: the tax) of a rate, of zones, operations ("-": no special
--                       one), without those after "!", on accounts after "/"; "base- …" counts the
--                       credit notes, "base …" leaves them out, "net …" takes them off
--   == 044 + 096        total of exact cents, whose lines are made to fit it
--   = FA + FB - FC      sum of cells as printed, also of another form (2052:FR) or for one regime
--                       only (2058A:XN@RN); "min 0"
--   25% FA              share of a cell; "after 15% FB": the two add up to their exact sum, rounded once
--   < 27 CA12:51        cell of the last return, whichever of these forms that was; "opening 44567":
--                       where the books begin, this account
--   losses 352 982      losses of former years in the cells that follow, as far as the profit in the
--                       first one may take them
--   instalment due, reduced_rate, paid_before, nothing, due_day    see form_values
--   ?                   given by the user; "kept": for the next years too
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

CREATE FUNCTION pg_temp.read_rule(form text, rule text, basis text) RETURNS jsonb
LANGUAGE plpgsql STRICT AS $$
DECLARE
  head text := split_part(rule, ' ', 1);
  rest text := substr(rule, length(head) + 2);
  words text[] := string_to_array(rest, ' ');
  plain jsonb := (SELECT jsonb_agg(word) FROM unnest(words) word WHERE word ~ '^[0-9]');
  excepted jsonb := (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^!');
BEGIN
  IF head !~ '^([DC]\+?|==?|<|\?|[\d.]+%|(base|tax|net)-?|losses|instalment|reduced_rate|paid_before|nothing|due_day)$'
  THEN
    RAISE EXCEPTION 'Form % has an unknown rule: %', form, rule;
  END IF;
  RETURN jsonb_strip_nulls(CASE
    WHEN head = '?' THEN jsonb_build_object('kind', 'input',
      'kept', CASE rest WHEN 'kept' THEN true END)
    WHEN head IN ('paid_before', 'nothing', 'due_day') THEN jsonb_build_object('kind', head)
    WHEN head = 'reduced_rate' THEN jsonb_build_object('kind', head, 'ref', nullif(rest, ''))
    WHEN head = 'instalment' THEN jsonb_build_object('kind', head, 'measure', rest,
      'ref', CASE rest WHEN 'due' THEN 'rang' WHEN 'vat' THEN 'base' WHEN 'paid' THEN 'versements' END)
    WHEN head = '<' THEN jsonb_build_object('kind', 'previous',
      'sources', (
        SELECT jsonb_agg(jsonb_build_object(
          'form', coalesce(substring(word FROM '(\w+):'), $1), 'ref', split_part(word, ':', -1)))
        FROM unnest(string_to_array(split_part(rest, ' opening', 1), ' ')) AS word),
      'opening', substring(rest FROM ' opening (\w+)'))
    WHEN head ~ '%$' THEN jsonb_build_object('kind', 'rate', 'ref', words[1],
      'percent', rtrim(head, '%')::numeric,
      'after', CASE words[2] WHEN 'after' THEN jsonb_build_object(
        'ref', words[4], 'percent', rtrim(words[3], '%')::numeric) END)
    WHEN head ~ '^(=|losses)' THEN jsonb_build_object(
      'kind', CASE head WHEN '==' THEN 'total' WHEN '=' THEN 'cells' ELSE head END,
      'min', substring(rest FROM 'min (\d+)')::numeric,
      'terms', (
        SELECT jsonb_agg(jsonb_build_object('sign', (part[1] || '1')::integer,
          'form', coalesce(part[2], $1), 'ref', part[3], 'regime', part[4]))
        FROM regexp_matches('+ ' || CASE head WHEN 'losses' THEN replace(rest, ' ', ' + ')
            ELSE regexp_replace(rest, ' min .*', '') END,
          '([+-]) (?:(\w+):)?(\w+)(?:@(\w+))?', 'g') AS part))
    WHEN head ~ '^(base|tax|net)' THEN jsonb_build_object('kind', 'vat', 'measure', rtrim(head, '-'),
      'taken_back', CASE WHEN head ~ '-$' THEN true END,
      'rate', plain -> 0, 'except', excepted,
      'zones', (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^@'),
      'prefixes', (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^/'),
      'operations', (SELECT jsonb_agg(replace(word, '-', ''))
        FROM unnest(words) word WHERE word ~ '^[a-z-]'))
    ELSE jsonb_build_object('kind', 'accounts', 'side', left(head, 1),
      'basis', coalesce(
        (SELECT word FROM unnest(words) word WHERE word IN ('closing', 'opening', 'lines', 'timely', 'period')), basis),
      'positive_only', CASE WHEN head ~ '\+$' THEN true END, 'prefixes', plain, 'except', excepted)
  END);
END $$;
