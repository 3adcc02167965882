/*
 * Offers a tool that turns the name of a document type, or of an invoice nature, into the JSON
 * schema of its data.
 */
import { z } from "zod";
import { text } from "../core/fields";
import { notFound } from "../core/refusal";
import { plain, type SimpleTool } from "../core/tool";
import { documentSchemas, documentType } from "./documents";

/**
 * Used in the description and in the refusal, so both name a new type as soon as it has a schema.
 */
const types = Object.keys(documentSchemas).join(", ");

export const getAnnotationSchema = {
  name: "get_annotation_schema",
  description: `Gives the JSON schema of the data to extract from a kind of document: ${types}. The invoice natures count as FACTURE.`,
  domain: "documents",
  operation: plain({
    label: "Données attendues d’une pièce",
    params: z.object({ doc_type: text }),
    run: async ({ doc_type }) => {
      const type = documentType(doc_type);
      if (!type) throw notFound(`Ce type de pièce n’existe pas. Il y a\u00a0: ${types}.`);
      // A shallow copy: the nested parts are still those of the shared constant.
      return { ...documentSchemas[type] };
    },
  }),
} as const satisfies SimpleTool;
