import { z } from "zod";
import type { SessionChange, ToolPart } from "../client/records";
import { type Entry, toolParts } from "./conversation";

const rows = z.number().catch(0);
const noted = z.object({
  _db_mutations: z.array(z.object({ inserts: rows, updates: rows, deletes: rows })),
});

/** The tables of the books that a call changed. */
function changedTables({ state }: ToolPart) {
  if (state.status !== "completed") return [];
  return noted.safeParse(state.metadata).data?._db_mutations ?? [];
}

export function countChangedRows(entries: readonly Entry[]): number {
  return entries
    .flatMap(toolParts)
    .flatMap(changedTables)
    .reduce((sum, { inserts, updates, deletes }) => sum + inserts + updates + deletes, 0);
}

export function bookChanges(entries: readonly Entry[]): SessionChange[] {
  return entries.flatMap((entry) => {
    const { info } = entry;
    if (info.role !== "assistant") return [];
    const { parentID } = info;
    return toolParts(entry)
      .filter((part) => changedTables(part).length > 0)
      .map(({ state, ...part }) => ({
        parentID,
        part: { ...part, state: { ...state, ...("output" in state && { output: "" }) } },
      }));
  });
}
