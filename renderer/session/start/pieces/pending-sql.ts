import { sql } from "../../../foundation/sql";

export interface ExerciseDays {
  readonly start_date: string;
  readonly end_date: string;
}

export const OPEN_EXERCISES_SQL = sql<ExerciseDays>`
SELECT start_date, end_date
FROM period
WHERE type = 'EXERCICE' AND stage = 'open' AND NOT managed_externally
`;

/** Asks which of the files the books hold already. Nothing but digests reaches the SQL. */
export function importedPiecesSql(files: readonly { readonly sha256: string }[]) {
  const digests = files.map(({ sha256 }) => sha256).filter((text) => /^[0-9a-f]{64}$/.test(text));
  if (digests.length === 0) return undefined;
  const list = digests.map((digest) => `'${digest}'`).join(",");
  return sql<{ readonly sha256: string }>`
    SELECT sha256 FROM source_file WHERE sha256 IN (${list})`;
}
