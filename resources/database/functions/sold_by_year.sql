-- What each of the last exercises sold, without VAT, and the first day with VAT where that was too much for the
-- franchise: the day beyond its upper limit, else the one after the exercise. Services that are exempt by their nature
-- count for neither limit.
CREATE FUNCTION sold_by_year() RETURNS TABLE (exercise_id text, "all" numeric, services numeric, franchise_ended date)
LANGUAGE sql STABLE AS $$
  WITH year AS MATERIALIZED (
    SELECT id, end_date,
      -- The lower limits of a short exercise are shorter too.
      public.law('franchise_sales', end_date) * part AS all_most,
      public.law('franchise_services', end_date) * part AS services_most,
      public.law('franchise_sales_at_once', end_date) AS all_at_once,
      public.law('franchise_services_at_once', end_date) AS services_at_once,
      coalesce((SELECT ventes_exonerees FROM public.fiscal_settings), false) AS is_exempt
    FROM public.period CROSS JOIN LATERAL least((end_date - start_date + 1) / 365.0, 1) AS part
    WHERE type = 'EXERCICE' AND end_date > current_date - 1100
  ), day AS (
    SELECT header.exercise_id, entry_date, sum(credit - debit) AS sold,
      -- All but goods, and what was taken off their price.
      coalesce(sum(credit - debit) FILTER (WHERE account_code !~ '^70([1237]|9[127])'), 0) AS services
    FROM year JOIN public.journal_entry_header header ON header.exercise_id = year.id AND decision <> 'REJECTED'
    JOIN public.journal_entry_line ON header_id = header.id AND account_code LIKE '70%'
    LEFT JOIN public.document ON document.id = source_doc_id
    -- The entry that closes a year takes its sales away.
    WHERE document.metadata ->> 'type_od' IS DISTINCT FROM 'cloture_resultat'
    GROUP BY header.exercise_id, entry_date
  ), until AS (
    SELECT day.*, year.*, sold - exempt AS counted, day.services - exempt AS counted_services,
      sum(sold - exempt) OVER days AS all_until, sum(day.services - exempt) OVER days AS services_until
    FROM day JOIN year ON year.id = day.exercise_id
    CROSS JOIN LATERAL (SELECT CASE WHEN is_exempt THEN day.services ELSE 0 END AS exempt) AS by_nature
    WINDOW days AS (PARTITION BY day.exercise_id ORDER BY entry_date)
  )
  SELECT until.exercise_id, sum(sold), sum(until.services), CASE
    WHEN sum(counted) > all_at_once OR sum(counted_services) > services_at_once
      THEN min(entry_date) FILTER (WHERE all_until > all_at_once OR services_until > services_at_once)
    WHEN sum(counted) > all_most OR sum(counted_services) > services_most THEN end_date + 1 END
  FROM until GROUP BY until.exercise_id, end_date, all_most, services_most, all_at_once, services_at_once
$$;
