-- Of two pieces the other one is compared with: an approved one, else the invoice, which proves more than a receipt, and
-- a receipt more than a card's slip, which tells no VAT, else the older one. What was put aside is compared with all that
-- counts; and whoever was asked about both and kept them isn't asked again by the other one. Two totals under one number
-- that are the same by now are a new question.
CREATE FUNCTION stands_before(other document, mine document) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT ((other.stage <> 'done', other.nature = 'FRAIS', public.is_slip(other), other.created_at, other.id)
        < (mine.stage <> 'done', mine.nature = 'FRAIS', public.is_slip(mine), mine.created_at, mine.id)
      OR mine.stage = 'rejected')
    AND NOT EXISTS (
      SELECT FROM (
        SELECT key AS code, coalesce(value->'about', '[]') || coalesce(value->'others', '[]') AS about
        FROM jsonb_each(other.metadata->'answers')
        UNION ALL
        SELECT one->>'code', one->'about' FROM jsonb_array_elements(other.metadata->'skipped_blockings') AS one) AS told
      WHERE about ? mine.id AND NOT (code = 'number_used_twice' AND other.amount = mine.amount))
$$;
