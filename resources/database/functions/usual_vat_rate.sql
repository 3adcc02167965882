-- The VAT rate at which the company sells nearly all; the normal one where it has several, or until its books
-- tell: who sells at two would get the one of the invoice before. Who sells care or lessons beside it billed a patient
-- without VAT, and does so again: in a franchise everybody was. What a till sells tells the rate of an invoice only
-- until there is one, be it a deposit's.
CREATE FUNCTION usual_vat_rate(buyer text DEFAULT NULL) RETURNS numeric LANGUAGE sql STABLE AS $$
  SELECT coalesce((
    SELECT CASE WHEN NOT EXISTS (
      SELECT FROM public.journal_entry_header entry JOIN public.journal_entry_line ON header_id = entry.id
      WHERE source_doc_id = last.id AND decision <> 'REJECTED' AND account_code LIKE '445%') THEN 0 END
    FROM (
      SELECT id FROM public.document
      WHERE third_party_id = buyer AND nature = 'FACTURE_CLIENT' AND public.counts(document)
        AND public.charges_vat(doc_date)
      ORDER BY doc_date DESC, created_at DESC LIMIT 1) AS last
    JOIN public.settings_on(current_date) ON ventes_exonerees
  ), (
    SELECT CASE WHEN percentile_disc(0.1) WITHIN GROUP (ORDER BY rate)
      = percentile_disc(0.9) WITHIN GROUP (ORDER BY rate)
      THEN percentile_disc(0.5) WITHIN GROUP (ORDER BY rate) END
    FROM (
      SELECT rate, of_till, bool_and(of_till) OVER () AS is_till_alone FROM (
        SELECT coalesce((fiscal_metadata ->> 'taux_tva')::numeric,
          public.charged_rate(entry.id, credit)) AS rate, coalesce(public.is_of_till(party.name), false) AS of_till
        FROM public.journal_entry_header entry
        JOIN public.journal_entry_line tax ON tax.header_id = entry.id
        LEFT JOIN public.document ON document.id = source_doc_id
        LEFT JOIN public.third_party party ON party.id = document.third_party_id
        WHERE decision <> 'REJECTED' AND account_code ~ '^445[78]' AND credit > 0 AND EXISTS (
          SELECT FROM public.journal_entry_line sold
          WHERE sold.header_id = entry.id AND sold.account_code ~ '^(70|4191)' AND sold.credit > 0)
        ORDER BY of_till, entry_date DESC, entry.id LIMIT 100
      ) AS sold
      WHERE rate > 0
    ) AS sale
    WHERE of_till = is_till_alone
  ), 20)
$$;
