-- Settings that have a day, and where the history keeps what they were.
CREATE TEMPORARY TABLE dated_setting AS
SELECT setting, source, path, present, since
FROM (SELECT to_jsonb(settings) AS told, created_at::date AS since FROM fiscal_settings settings) AS fiscal
CROSS JOIN LATERAL (
  SELECT name AS setting, 'fiscal_settings' AS source, ARRAY[name] AS path, told AS present
  FROM unnest('{regime_imposition,regime_fiscal,categorie_activite,caisse_retraite,zone_geo}'::text[]) AS name
  UNION ALL SELECT 'reduced_rate', 'fiscal_settings', '{metadata,reduced_rate}', told
  UNION ALL SELECT 'legal_form', 'company', '{legal_form}', (SELECT to_jsonb(company) FROM company)) AS kept;
-- Of legal forms, from before they had their present names.
CREATE FUNCTION pg_temp.is_old_name(value text) RETURNS boolean LANGUAGE sql AS $$
  SELECT coalesce(value ~ '^(\d{4}|SARL \(.*|SA à .*|SAS - .*|Association déclarée)$', false)
$$;
-- What the settings said right after a change of the history: of what changed since, it kept the former values.
CREATE FUNCTION pg_temp.settings_after(change bigint) RETURNS jsonb LANGUAGE sql AS $$
  SELECT jsonb_object_agg(setting, coalesce((
      SELECT coalesce(before #> path, 'null') FROM public.audit_change
      WHERE table_name = source AND id > change AND before ? path[1] AND NOT pg_temp.is_old_name(before #>> path)
      ORDER BY id LIMIT 1), present #> path, 'null'))
  FROM pg_temp.dated_setting
$$;

-- Years that were filed or closed get the settings of that moment.
UPDATE period year SET metadata = metadata || jsonb_build_object('settings', pg_temp.settings_after(settled))
FROM (
  SELECT exercise.id, min(change) AS settled
  FROM period exercise CROSS JOIN LATERAL (
    SELECT max(id) AS change FROM audit_change
    WHERE table_name = 'period' AND row_id = exercise.id AND before ->> 'stage' = 'open' AND stage = 'closed'
    UNION ALL
    SELECT max(noted.id) FROM period told JOIN fiscal_declaration filed ON period_id = told.id
    JOIN ref_fiscal_form form ON form.code = form_code
    JOIN audit_change noted ON table_name = 'fiscal_declaration' AND row_id = filed.id
      AND noted.before -> 'submitted_at' = 'null'
    WHERE told.end_date = exercise.end_date AND submitted_at IS NOT NULL AND state <> 'ARCHIVED'
      AND (form_type = 'LIASSE' OR form_code IN ('2065', '2572', 'REVENU_DIRIGEANT'))
    GROUP BY filed.id) AS moment
  WHERE type = 'EXERCICE' AND NOT managed_externally
  GROUP BY exercise.id) AS known
WHERE year.id = known.id AND settled IS NOT NULL AND NOT metadata ? 'settings';

-- A choice that outlived its year is remembered. It was right until the exercise in which it changed where a year
-- was filed or closed by it; else it may have been a mistake, and the settings ask.
DO $$
DECLARE
  former jsonb := coalesce((SELECT metadata -> 'former' FROM fiscal_settings), '{}');
  found jsonb := '{}';
  turn record;
BEGIN
  FOR turn IN
    SELECT * FROM (
      SELECT *, EXISTS (
          SELECT FROM period settled WHERE type = 'EXERCICE' AND end_date < year
            AND metadata -> 'settings' -> setting = was) AS was_right,
        lead(was, 1, present #> path) OVER (PARTITION BY setting ORDER BY year) AS next FROM (
        SELECT DISTINCT ON (setting, start_date) setting, path, present, since, start_date AS year,
          action_at::date AS day, before #> path AS was
        FROM pg_temp.dated_setting
        JOIN audit_change change ON table_name = source AND op = 'update' AND before ? path[1]
        JOIN audit_action USING (correlation_id)
        JOIN period ON type = 'EXERCICE' AND action_at::date BETWEEN start_date AND end_date
        ORDER BY setting, start_date, change.id) AS first_change) AS yearly
    WHERE was <> 'null' AND was <> next AND (was_right OR since < year) AND NOT former ? setting
      AND NOT pg_temp.is_old_name(was #>> '{}')
    ORDER BY year
  LOOP
    found := found || jsonb_build_object(turn.setting, jsonb_strip_nulls(jsonb_build_object(
      'was', turn.was, 'on', turn.day, 'until', CASE WHEN turn.was_right THEN turn.year END,
      'before', found -> turn.setting)));
  END LOOP;
  IF found <> '{}' THEN
    UPDATE fiscal_settings SET metadata = metadata || jsonb_build_object('former', former || found);
  END IF;
END $$;
-- What is due by them is planned when the company opens next.
UPDATE fiscal_settings SET metadata = metadata || '{"years_settled": true}'
WHERE EXISTS (SELECT FROM period WHERE metadata -> 'settings' <> pg_temp.settings_after(9223372036854775807));
DROP TABLE pg_temp.dated_setting;
DROP FUNCTION pg_temp.settings_after, pg_temp.is_old_name;
