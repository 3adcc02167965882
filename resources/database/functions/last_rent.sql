-- How a tenant's last rent was billed: a dwelling is let without VAT, the shop beside it may bear some.
CREATE FUNCTION last_rent(tenant text) RETURNS TABLE (vat_rate numeric, notes text) LANGUAGE sql STABLE AS $$
  SELECT (extract_json #>> '{facture,lignes,0,tva}')::numeric, extract_json #>> '{facture,metadata,notes}'
  FROM public.document JOIN public.source_file file ON file.id = source_file_id
  WHERE third_party_id = $1 AND nature = 'FACTURE_CLIENT' AND public.counts(document)
    AND extract_json->>'accounting_category' = 'revenus_immeubles' AND extract_json ? 'facture'
  ORDER BY doc_date DESC, document.created_at DESC LIMIT 1
$$;
