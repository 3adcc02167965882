/*
 * Reads the field schema of a document type through the database and keeps the promise, not the
 * result, so that callers who ask at the same time share one request.
 */
import { answerOrThrow } from "../../data/calls/answers";
import type { Database } from "../../data/database";
import { normalizeNature } from "../../forms/schema/labels";
import { resolveSchema, type SchemaField } from "../../forms/schema/schema-fields";

/** Schemas are the same for all companies. */
const known = new WeakMap<Database, Map<string, Promise<readonly SchemaField[]>>>();

/** The fields that pieces of this nature have. */
export function loadDataFields(
  database: Database,
  nature: string,
): Promise<readonly SchemaField[]> {
  const doc_type = normalizeNature(nature);
  const byType = known.get(database) ?? new Map<string, Promise<readonly SchemaField[]>>();
  known.set(database, byType);
  const there = byType.get(doc_type);
  if (there) return there;
  const fields = database
    .mcpCall("get_annotation_schema", { doc_type })
    .then((answer) => resolveSchema(answerOrThrow(answer)));
  byType.set(doc_type, fields);
  // A failed read is forgotten, so the next caller asks again; whoever holds this promise still
  // sees it fail.
  fields.catch(() => byType.delete(doc_type));
  return fields;
}
