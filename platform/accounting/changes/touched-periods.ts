/*
 * Finds the periods that an action reached, by their id or by a date that falls within them. Dates
 * come from the changed rows and, for touched movements, documents and source files, from what is
 * stored now.
 */
import type { Reader } from "../core/database";
import { type RowChange, rowOf } from "../core/recorded";
import type { Entity } from "./entities";

const dateColumns = ["doc_date", "value_date", "entry_date"];

/** Periods that were touched themselves, or whose days hold something touched. */
export async function touchedPeriods(
  tx: Reader,
  changes: readonly RowChange[],
  entities: readonly Entity[],
): Promise<string[]> {
  const rows = changes.map(rowOf);
  const idsOf = (type: string) =>
    entities.filter((entity) => entity.type === type).map((entity) => entity.id);
  const named = rows.flatMap((row) => (row.period_id ? [row.period_id] : []));
  // One row may give several days, and each counts.
  const days = rows.flatMap((row) => dateColumns.flatMap((name) => (row[name] ? [row[name]] : [])));
  // BETWEEN includes both ends, and periods may overlap: 31 March reaches a month of March and
  // also the exercise around it.
  const found = await tx.all<{ id: string }>(
    `SELECT id FROM period
     WHERE id = ANY ($1) OR EXISTS (
       SELECT 1 FROM (
         SELECT unnest($2::date[]) AS day
         UNION ALL SELECT value_date FROM bank_transaction WHERE id = ANY ($3)
         UNION ALL SELECT doc_date FROM document WHERE id = ANY ($4) OR source_file_id = ANY ($5)
       ) touched WHERE touched.day BETWEEN period.start_date AND period.end_date)
     ORDER BY start_date, id`,
    [
      [...idsOf("period"), ...named],
      days,
      idsOf("bank_transaction"),
      idsOf("document"),
      idsOf("source_file"),
    ],
  );
  return found.map(({ id }) => id);
}
