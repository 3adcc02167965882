/** Other programs put other signs between the parts of a number: "FA2026-0021". */
const numberIn = (reference: string, prefix: string, year: string) =>
  `substring(${reference} FROM
     '^' || ${prefix} || '[-/. ]?' || ${year} || '[-/. ]?([0-9]{1,9})$')`;

/**
 * Every number that a series was given: also those of invoices that became deposits, and those that
 * another program gave before. `prefix` and `year` are SQL.
 */
export const numbersGiven = (prefix: string, year: string) => `
  SELECT id, (metadata->'sequence'->>'number')::int AS number, doc_date AS day,
    coalesce((metadata->'sequence'->>'digits')::int, 4) AS digits FROM document
  WHERE metadata->'sequence' @> jsonb_build_object('prefix', ${prefix}, 'year', ${year})
  UNION ALL
  SELECT id, number::int, day, length(number) FROM (
    SELECT piece.id, ${numberIn("extract_json->>'numero_facture'", prefix, year)} AS number,
      doc_date AS day
    FROM document piece JOIN source_file file ON file.id = source_file_id
    WHERE nature LIKE '%\\_CLIENT' AND piece.metadata->'sequence' IS NULL AND doc_date IS NOT NULL
    UNION ALL
    SELECT id, ${numberIn("piece_ref", prefix, year)}, entry_date FROM journal_entry_header header
    WHERE source_doc_id IS NULL AND source_txn_id IS NULL AND piece_ref LIKE ${prefix} || '%'
      AND EXISTS (SELECT FROM journal_entry_line WHERE header_id = header.id AND is_turnover(account_code))
  ) AS elsewhere WHERE number IS NOT NULL`;

/**
 * The law wants no number missing: only the last invoice of a series may go. Gives those among
 * `pieces`, a list of ids in SQL, that have to stay.
 */
export const neededInSeries = (pieces: string) => `
  SELECT id FROM (
    SELECT given.id, number < max(number) OVER (PARTITION BY prefix, year) AS is_needed
    FROM (SELECT DISTINCT metadata->'sequence'->>'prefix' AS prefix,
            metadata->'sequence'->>'year' AS year
          FROM document WHERE id IN (${pieces}) AND metadata ? 'sequence') series,
      LATERAL (${numbersGiven("series.prefix", "series.year")}) given
  ) numbered JOIN document USING (id)
  WHERE is_needed AND id IN (${pieces}) AND metadata ? 'sequence'`;

export const whyNeeded = (invoice: string) => ({
  error: `${invoice} n’est pas la dernière\u00a0: sans elle, il manquerait un numéro.`,
  suggested_alternative: "Modifiez-la, ou validez-la puis contrepassez-la.",
});
