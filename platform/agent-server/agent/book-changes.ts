import { z } from "zod";
import { isLasting } from "../client/lasting-tools";
import type { SessionChange, ToolPart } from "../client/records";
import { type Entry, toolParts } from "./conversation";

const noted = z.object({ _db_mutations: z.array(z.unknown()).nonempty() });

const changedBooks = ({ state }: ToolPart) =>
  state.status === "completed" && noted.safeParse(state.metadata).success;

/** What a call changed is told by its metadata: its output is left out. */
function withoutOutput(part: ToolPart): ToolPart {
  const { state } = part;
  return state.status === "completed" ? { ...part, state: { ...state, output: "" } } : part;
}

export function bookChanges(entries: readonly Entry[]): SessionChange[] {
  return entries.flatMap((entry) => {
    const { info } = entry;
    if (info.role !== "assistant") return [];
    const { parentID } = info;
    return toolParts(entry).flatMap((part) => {
      if (changedBooks(part)) return { parentID, part: withoutOutput(part) };
      return isLasting(part.tool) ? { parentID, part } : [];
    });
  });
}
