import { z } from "zod";
import type { SessionChange, ToolPart } from "../client/records";
import { type Entry, toolParts } from "./conversation";

const noted = z.object({ _db_mutations: z.array(z.unknown()).nonempty() });

const changedBooks = ({ state }: ToolPart) =>
  state.status === "completed" && noted.safeParse(state.metadata).success;

export function bookChanges(entries: readonly Entry[]): SessionChange[] {
  return entries.flatMap((entry) => {
    const { info } = entry;
    if (info.role !== "assistant") return [];
    const { parentID } = info;
    return toolParts(entry)
      .filter(changedBooks)
      .map(({ state, ...part }) => ({
        parentID,
        part: { ...part, state: { ...state, ...("output" in state && { output: "" }) } },
      }));
  });
}
