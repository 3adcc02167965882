import type { Reader } from "../core/database";
import type { Nature } from "../records/labels";
import { withAnswers } from "./answers";
import type { Data } from "./data";
import type { Facts, Piece } from "./facts";
import { loadPieces } from "./load";
import { readFacts } from "./read-facts";

/** A piece that was read before, and says something else now. */
export interface Correction {
  readonly piece: Piece;
  readonly former: Facts;
}

/** What the action under way has corrected. */
export async function loadCorrections(tx: Reader): Promise<Correction[]> {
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
     WHERE (told.row_id IS NOT NULL OR kind.row_id IS NOT NULL)
       AND jsonb_typeof(coalesce(told.before->'extract_json', extract_json)) = 'object'`,
  );
  if (corrected.length === 0) return [];
  const former = new Map(corrected.map((one) => [one.id, one]));
  return (await loadPieces(tx, [...former.keys()])).flatMap((piece) => {
    const { nature, data } = former.get(piece.id) ?? {};
    // What was answered is said of both.
    const facts = nature && data && readFacts(nature, withAnswers(data, piece.answers));
    return facts ? [{ piece, former: facts }] : [];
  });
}
