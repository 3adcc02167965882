/*
 * Offers the full detail of one piece through two read-only tools that share one loader. The first
 * returns it unchanged and takes the piece as id; the second takes doc_id and adds what a screen
 * needs to open the piece.
 */
import { z } from "zod";
import { text } from "../core/fields";
import { reads, type SimpleTool } from "../core/tool";
import { natureLabel } from "../records/labels";
import { loadDetail } from "./load";

/** For the pages, through the agent server's own route. */
export const databaseDocument = {
  name: "database_document",
  description: "Gives everything about one piece.",
  domain: "documents",
  operation: reads({
    label: "Pièce consultée",
    params: z.object({ id: text }),
    run: ({ id }, { tx }) => loadDetail(tx, id),
  }),
} as const satisfies SimpleTool;

/** For the agent; the piece opens on the user's screen. */
export const documentDetail = {
  name: "document_detail",
  description: "Gives everything about one piece: data, settlement, entries, open questions.",
  domain: "documents",
  operation: reads({
    label: "Pièce consultée",
    params: z.object({ doc_id: text }),
    run: async ({ doc_id }, { tx }) => {
      const detail = await loadDetail(tx, doc_id);
      // The loader has already refused an unknown id, so the document is there. Its general type
      // tells nothing of the columns, hence the cast; a piece without a label is titled by its
      // nature.
      const { label, nature } = detail.document as { label: string | null; nature: string };
      return {
        ...detail,
        presentation: {
          component: "document-detail",
          name: "document-detail",
          label: label ?? natureLabel(nature),
          params: { doc_id },
        },
      };
    },
  }),
} as const satisfies SimpleTool;
