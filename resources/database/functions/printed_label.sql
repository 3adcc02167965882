-- The label of a cell as its form prints it for a day: "{corporate_tax} %" is the rate of then.
CREATE FUNCTION printed_label(label text, day date) RETURNS text LANGUAGE sql STABLE AS $$
  SELECT CASE WHEN label LIKE '%{%' THEN regexp_replace(label, '\{\w+\}',
    replace(trim_scale(public.law(substring(label FROM '\{(\w+)\}'), day))::text, '.', ',')) ELSE label END
$$;
