import { answerOrThrow } from "../../data/calls/answers";
import type { Database } from "../../data/database";
import { normalizeNature } from "../../forms/schema/labels";
import { resolveSchema, type SchemaField } from "../../forms/schema/schema-fields";

/** Schemas are the same for all companies. */
const known = new Map<string, Promise<readonly SchemaField[]>>();

/** The fields that pieces of this nature have. */
export function loadDataFields(
  database: Database,
  nature: string,
): Promise<readonly SchemaField[]> {
  const doc_type = normalizeNature(nature);
  const there = known.get(doc_type);
  if (there) return there;
  const fields = database
    .mcpCall("get_annotation_schema", { doc_type })
    .then((answer) => resolveSchema(answerOrThrow(answer)));
  known.set(doc_type, fields);
  fields.catch(() => known.delete(doc_type));
  return fields;
}
