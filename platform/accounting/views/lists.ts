import { z } from "zod";
import { optional, text } from "../core/fields";
import { remarksOnLevies } from "./owed-levies";
import { asList, savedView } from "./saved-view";

export const thirdParties = savedView({
  name: "tiers",
  label: "Tiers",
  file: "views/tiers.mdx",
  scoped: true,
  place: asList,
  remarks: remarksOnLevies,
  params: z.object({}),
  statement: (_, { from, to }) => ({
    sql: `SELECT * FROM v_tiers_summary party
          WHERE $1::date IS NULL OR EXISTS (
            SELECT 1 FROM document WHERE third_party_id = party.id AND doc_date BETWEEN $1 AND $2)`,
    order: "name, id",
    values: [from, to],
  }),
});

export const pieces = savedView({
  name: "documents",
  label: "Pièces",
  file: "views/documents.mdx",
  scoped: true,
  place: asList,
  // Named and meant as in the table that the user sees meanwhile.
  params: z.object({ nature: optional(text), effective_stage: optional(text) }),
  statement: ({ nature, effective_stage }, { from, to }) => ({
    // A piece that nobody has read yet has no date, and may belong to any period.
    sql: `SELECT * FROM v_document_list
          WHERE ($1::date IS NULL OR doc_date IS NULL OR doc_date BETWEEN $1 AND $2)
            AND ($3::text IS NULL OR nature = $3) AND ($4::text IS NULL OR effective_stage = $4)`,
    order: "doc_date DESC NULLS FIRST, created_at DESC, id",
    values: [from, to, nature ?? null, effective_stage ?? null],
  }),
});
