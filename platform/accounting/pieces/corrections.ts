/*
 * Rebuilds what pieces said before the current action updated or deleted them, so that the older
 * reading can stand beside the present state. Both loaders pick the rows of `audit_change` whose
 * correlation id equals the setting `tolvo.correlation_id`; they must run on the connection where
 * it is set, after the changes were logged, and Postgres raises an error if it was never set. The
 * old data and nature then go through `readFacts`.
 */
import type { Reader } from "../core/database";
import type { Nature } from "../records/labels";
import { withAnswers } from "./answers";
import type { Data, Facts, Piece } from "./facts";
import { loadPieces } from "./load";
import { readFacts } from "./read-facts";

/** A piece that was read before, and says something else now. */
export interface Correction {
  readonly piece: Piece;
  /**
   * Old data and old nature, but with the present answers laid over them, unlike the reading of a
   * removal, which has none.
   */
  readonly readBefore: Facts;
}

/** A piece that was read before, and is gone. */
export interface Removal {
  readonly id: string;
  readonly thirdPartyId: string | null;
  readonly readBefore: Facts;
}

/** What the action under way has deleted. */
export async function loadRemovals(tx: Reader): Promise<Removal[]> {
  // The deleted row survives only as its `before` image. Its file may have been deleted in the
  // same action or may still exist, hence the `coalesce` of both. Pieces whose data is no JSON
  // object, null included, are left out.
  const removed = await tx.all<{ id: string; party: string | null; nature: Nature; data: Data }>(
    `SELECT piece.row_id AS id, piece.before->>'third_party_id' AS party,
       piece.before->>'nature' AS nature, coalesce(gone.before->'extract_json', extract_json) AS data
     FROM audit_change piece
     LEFT JOIN source_file file ON file.id = piece.before->>'source_file_id'
     LEFT JOIN audit_change gone ON gone.correlation_id = piece.correlation_id AND gone.op = 'delete'
       AND gone.table_name = 'source_file' AND gone.row_id = piece.before->>'source_file_id'
     WHERE piece.correlation_id = current_setting('tolvo.correlation_id')
       AND piece.table_name = 'document' AND piece.op = 'delete'
       AND jsonb_typeof(coalesce(gone.before->'extract_json', extract_json)) = 'object'`,
  );
  return removed.map(({ id, party, nature, data }) => ({
    id,
    thirdPartyId: party,
    readBefore: readFacts(nature, data),
  }));
}

/** What the action under way has corrected. */
export async function loadCorrections(tx: Reader): Promise<Correction[]> {
  // `DISTINCT ON` with the order by `id` keeps the first update of each row: of changes 7 and 9 to
  // one file, 7 holds what stood before the action. Whichever of data and nature did not change
  // comes from the current row.
  const corrected = await tx.all<{ id: string; nature: Nature; data: Data }>(
    `WITH changed AS (
       SELECT DISTINCT ON (table_name, row_id) table_name, row_id, before FROM audit_change
       WHERE correlation_id = current_setting('tolvo.correlation_id') AND op = 'update'
         AND (table_name = 'source_file' AND before ? 'extract_json'
           OR table_name = 'document' AND before ? 'nature')
       ORDER BY table_name, row_id, id)
     SELECT document.id, coalesce(kind.before->>'nature', nature) AS nature,
       coalesce(told.before->'extract_json', extract_json) AS data
     FROM document JOIN source_file file ON file.id = source_file_id
     LEFT JOIN changed told ON told.table_name = 'source_file' AND told.row_id = file.id
     LEFT JOIN changed kind ON kind.table_name = 'document' AND kind.row_id = document.id
     -- Named by the changes: a look at all pieces would come with each change.
     WHERE document.id IN (
         SELECT row_id FROM changed WHERE table_name = 'document'
         UNION SELECT piece.id FROM changed JOIN document piece ON source_file_id = row_id)
       AND jsonb_typeof(coalesce(told.before->'extract_json', extract_json)) = 'object'`,
  );
  if (corrected.length === 0) return [];
  const readings = new Map(corrected.map((one) => [one.id, one]));
  return (await loadPieces(tx, [...readings.keys()])).flatMap((piece) => {
    // Pieces are matched by id, so the order of `loadPieces` does not matter; one without a
    // reading yields undefined here and is dropped below.
    const { nature, data } = readings.get(piece.id) ?? {};
    // What was answered is said of both.
    const facts = nature && data && readFacts(nature, withAnswers(data, piece.answers));
    return facts ? [{ piece, readBefore: facts }] : [];
  });
}
