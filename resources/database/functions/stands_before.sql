-- Which of two pieces the other one is compared with: an approved one, else the older one. What was put aside is compared
-- with all that counts; and whoever was asked about both and kept them isn't asked again by the other one.
CREATE FUNCTION stands_before(other document, mine document) RETURNS boolean LANGUAGE sql STABLE AS $$
  SELECT ((other.stage <> 'done', other.created_at, other.id) < (mine.stage <> 'done', mine.created_at, mine.id)
      OR mine.stage = 'rejected')
    AND NOT jsonb_path_exists(other.metadata, '$.**.about[*] ? (@ == $mine)', jsonb_build_object('mine', mine.id))
$$;
