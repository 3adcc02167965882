NOT EXISTS (
      SELECT FROM document _dc
      WHERE _dc.id = source_doc_id AND _dc.metadata->>'type_od' = 'cloture_resultat'
    )