/*
 * Finds the document or the declaration behind a file path, also when the path is written in
 * another form or the record has since got another file. `pathValues` gives the path as asked and
 * its tail from a known folder on; `atPath` and `leftPath` read them as `$1` and `$2`, so each
 * statement must put them first in its values. The audit history serves for files that have left
 * the place.
 */
import { basename } from "node:path";
import { z } from "zod";
import { optional, text, verbatim } from "../core/fields";
import { isDropped } from "../core/files";
import { savedView } from "./saved-view";

/**
 * Condition on `storage_url` for a path of any form. Addresses that are not the same to the letter
 * are compared from the folder on that the application itself makes.
 */
const atPath = `(storage_url = $1 OR right('/' || replace(storage_url, '\\', '/'), length($2)) = $2)`;

function pathValues(path: string): [string, string | null] {
  // The greedy prefix makes the last known folder count: `/x/pieces/y/pieces/2024/a.pdf` gives
  // `/pieces/2024/a.pdf`. The folder must open the path or follow a slash, so `autres-pieces/`
  // doesn't match. Without a tail `$2` is null, and a comparison with null finds nothing, which
  // leaves only the exact address.
  const tail = /^(?:.*\/)?((?:pieces|exports|reports)\/.+)$/s.exec(path.replaceAll("\\", "/"));
  return [path, tail?.[1] ? `/${tail[1]}` : null];
}

/** Last time that a file left this place: it was filed elsewhere, or its record got a new one. */
const leftPath = (table: "document" | "fiscal_declaration") => `
  -- Read first: for the last one alone the whole history would be gone through.
  WITH file AS MATERIALIZED (
    SELECT id, row_id, correlation_id FROM audit_change
    WHERE table_name = 'source_file' AND before->>'storage_url' = coalesce(substr($2, 2), $1))
  SELECT file.row_id AS file_id, owner.row_id AS owner_id
  FROM file LEFT JOIN audit_change owner
    ON owner.correlation_id = file.correlation_id AND owner.table_name = '${table}'
    AND owner.before->>'source_file_id' = file.row_id
  ORDER BY file.id DESC LIMIT 1`;

export const pieceByPath = savedView({
  name: "document-by-path",
  label: "Pièce d’un fichier",
  params: z.object({ path: verbatim.min(1) }),
  // Three searches in turn, each held back by the success of those before: the exact address, then
  // a like one or a dropped file's name, then the history. `$3` is null unless the path is that of
  // a dropped file, and then matches nothing. In the first two the oldest document wins when
  // several share a file.
  statement: ({ path }) => ({
    sql: `WITH same AS (
            SELECT document.id FROM document JOIN source_file ON source_file.id = source_file_id
            WHERE storage_url = $1 ORDER BY document.created_at, document.id LIMIT 1
          ), alike AS (
            -- Looks at every file: only for an address that isn't the same to the letter.
            SELECT document.id FROM document JOIN source_file ON source_file.id = source_file_id
            WHERE NOT EXISTS (SELECT FROM same)
              AND (${atPath} OR source_file.metadata->>'dropped_as' = $3)
            ORDER BY document.created_at, document.id LIMIT 1
          ), found AS (SELECT id FROM same UNION ALL SELECT id FROM alike), moved AS (
            SELECT document.id FROM (${leftPath("document")}) file
            JOIN document ON source_file_id = file_id OR document.id = owner_id
            WHERE NOT EXISTS (SELECT FROM found) LIMIT 1
          )
          SELECT document.id, nature, stage, source_file_id, storage_url
          FROM document JOIN source_file ON source_file.id = source_file_id
          WHERE document.id IN (SELECT id FROM found UNION ALL SELECT id FROM moved)`,
    values: [...pathValues(path), isDropped(path) ? basename(path) : null],
  }),
});

/**
 * Each parameter may be missing, but the check on the whole object asks for at least one of them.
 */
export const declarationByFile = savedView({
  name: "declaration-artifact",
  label: "Déclaration d’un fichier",
  params: z
    .object({ declaration_id: optional(text), path: optional(verbatim) })
    .refine(({ declaration_id, path }) => declaration_id ?? path, "Valeur obligatoire"),
  // An id decides alone, and the path is then no condition. Without an id, the path may match the
  // declaration's present file or one that the history shows it had.
  statement: ({ declaration_id, path }) => ({
    sql: `SELECT declaration.id AS declaration_id, period_id, form_code, form.label AS form_label,
            filename, state, submitted_at, payable, storage_url
          FROM fiscal_declaration declaration
          JOIN ref_fiscal_form form ON form.code = form_code
          LEFT JOIN source_file ON source_file.id = source_file_id
          WHERE CASE WHEN $3::text IS NOT NULL THEN declaration.id = $3
            ELSE ${atPath} OR declaration.id =
              (SELECT owner_id FROM (${leftPath("fiscal_declaration")}) former) END
          ORDER BY ${atPath} DESC, storage_url = $1 DESC, declaration.created_at DESC LIMIT 1`,
    values: [...pathValues(path ?? ""), declaration_id ?? null],
  }),
});
