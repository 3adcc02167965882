import { z } from "zod";
import { type Entry, isRequest, textOf, toolParts } from "./conversation";

/** Of an import, and of a piece that was cut or got another nature. */
const answer = z.object({
  id: z.string().optional(),
  /** Of an earlier import, whose reader was stopped. */
  unread_id: z.string().optional(),
  segments_to_annotate: z.array(z.object({ segment_id: z.string() })).default([]),
});

/**
 * Who reads what a stranger wrote changes no other piece, whatever stands there: only those that its task
 * names, and those that it has brought into the books itself.
 */
export function isOwnPiece(entries: readonly Entry[], id: string): boolean {
  return entries.some((entry) =>
    isRequest(entry) ? textOf(entry).includes(id) : broughtIn(entry).includes(id),
  );
}

function broughtIn(entry: Entry): string[] {
  return toolParts(entry).flatMap(({ state }) => {
    const output = "output" in state ? state.output : undefined;
    // Calls whose outcome is unknown answer a sentence.
    if (!output?.startsWith("{")) return [];
    if (!/^(IMPORT|RECLASSIFY_DOCUMENT)$/.test(`${state.input.action}`)) return [];
    const { id, unread_id, segments_to_annotate } = answer.parse(JSON.parse(output));
    const segments = segments_to_annotate.map(({ segment_id }) => segment_id);
    return [id, unread_id, ...segments].filter((one) => one !== undefined);
  });
}
