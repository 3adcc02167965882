-- One row for each printed cell, headings without a column. "rule" is written short:
--   D 601 602 !6021     accounts on the debit side (C: credit), without those after "!"
--   D+ 40               only accounts that stand on that side
--   D 44581 closing     balance at the end of the period
--   base 20.00 @dom x   VAT base (tax: the tax) of a rate, a zone, operations ("-": no special
--                       one), without those after "!", on accounts after "/"
--   = FA + FB - FC      sum of cells, also of another form (2052:FR) or for one regime only
--                       (2058A:XN@RN); "min 0", "max 42500"
--   25% FA above 3000   share of a cell
--   < 27                cell of the last declaration submitted
--   ?                   given by the user
CREATE TEMPORARY TABLE printed_cell (
  form text, place integer, depth integer, label text, column_type text, ref text, rule text
) ON COMMIT DROP;

CREATE FUNCTION pg_temp.read_rule(rule text, basis text) RETURNS jsonb
LANGUAGE plpgsql STRICT AS $$
DECLARE
  head text := split_part(rule, ' ', 1);
  rest text := substr(rule, length(head) + 2);
  words text[] := string_to_array(rest, ' ');
  plain jsonb := (SELECT jsonb_agg(word) FROM unnest(words) word WHERE word ~ '^[0-9]');
  excepted jsonb := (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^!');
BEGIN
  RETURN jsonb_strip_nulls(CASE
    WHEN head = '?' THEN jsonb_build_object('kind', 'input')
    WHEN head = '<' THEN jsonb_build_object('kind', 'previous',
      'ref', split_part(rest, ':', -1), 'form', substring(rest FROM '(\w+):'))
    WHEN head ~ '%$' THEN jsonb_build_object('kind', 'rate', 'ref', words[1],
      'percent', rtrim(head, '%')::numeric, 'above', substring(rest FROM 'above (\d+)')::numeric)
    WHEN head = '=' THEN jsonb_build_object('kind', 'cells',
      'min', substring(rest FROM 'min (\d+)')::numeric,
      'max', substring(rest FROM 'max (\d+)')::numeric,
      'terms', (
        SELECT jsonb_agg(jsonb_build_object('sign', (part[1] || '1')::integer, 'form', part[2],
          'ref', part[3], 'regime', part[4]))
        FROM regexp_matches('+ ' || regexp_replace(rest, ' (min|max) .*', ''),
          '([+-]) (?:(\w+):)?(\w+)(?:@(\w+))?', 'g') AS part))
    WHEN head IN ('base', 'tax') THEN jsonb_build_object('kind', 'vat', 'measure', head,
      'rate', plain -> 0, 'except', excepted,
      'zone', (SELECT substr(word, 2) FROM unnest(words) word WHERE word ~ '^@'),
      'prefixes', (SELECT jsonb_agg(substr(word, 2)) FROM unnest(words) word WHERE word ~ '^/'),
      'operations', (SELECT jsonb_agg(replace(word, '-', ''))
        FROM unnest(words) word WHERE word ~ '^[a-z-]'))
    ELSE jsonb_build_object('kind', 'accounts', 'side', left(head, 1),
      'basis', CASE WHEN 'closing' = ANY (words) THEN 'closing' ELSE basis END,
      'positive_only', CASE WHEN head ~ '\+$' THEN true END, 'prefixes', plain, 'except', excepted)
  END);
END $$;
