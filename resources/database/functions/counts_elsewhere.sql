-- Whether a piece was put aside because another one tells the same, and not as somebody else's paper.
CREATE FUNCTION counts_elsewhere(piece document) RETURNS boolean LANGUAGE sql IMMUTABLE AS $$
  SELECT piece.stage = 'rejected' AND EXISTS (
    SELECT FROM jsonb_each(piece.metadata -> 'answers') AS given (code, told)
    WHERE told ->> 'answer' = 'reject'
      AND code NOT IN ('orientation_undetermined', 'classification_needs_review'))
$$;
