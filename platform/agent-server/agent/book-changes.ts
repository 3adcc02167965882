import { z } from "zod";
import { isLasting, leftKey } from "../client/lasting-tools";
import type { Part, PromptPart, SessionChange, ToolPart } from "../client/records";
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
    if (info.role !== "assistant") return entry.parts.flatMap(leftChanges);
    const { parentID } = info;
    return toolParts(entry).flatMap((part) => {
      if (changedBooks(part)) return { parentID, part: withoutOutput(part) };
      return isLasting(part.tool) ? { parentID, part } : [];
    });
  });
}

/**
 * What was done in answer to messages that the user took back: the books still have it. The next message
 * carries it, for the list of the conversation's changes and for the agent, who would do it again.
 */
export function leftWork(entries: readonly Entry[]): PromptPart[] {
  const changes = bookChanges(entries).filter(({ part }) => part.tool !== "question");
  const tasks = entries.flatMap(toolParts).filter(({ tool }) => tool === "task");
  const done = [...changes.map(({ part }) => part), ...tasks].flatMap(({ tool, state }) => {
    const title = "title" in state ? state.title : undefined;
    return `- ${title ?? tool} : ${JSON.stringify(state.input).slice(0, 500)}`;
  });
  if (done.length === 0) return [];
  const text = `(L’utilisateur a annulé des messages. Ce que tu avais fait pour y répondre reste fait :\n${done.join("\n")})`;
  return [{ type: "text", text, synthetic: true, metadata: { [leftKey]: changes } }];
}

function leftChanges(part: Part): SessionChange[] {
  const changes = part.type === "text" ? part.metadata?.[leftKey] : undefined;
  return Array.isArray(changes) ? changes : [];
}
