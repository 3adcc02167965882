import { z } from "zod";
import type { FileDiff } from "../client/records";
import { type Entry, toolParts } from "./conversation";
import { fileDiff } from "./file-diff";

/** What the tools that write files note with their calls. */
const noted = z.object({
  filediff: z.object({
    file: z.string(),
    status: z.string(),
    before: z.string(),
    after: z.string(),
  }),
});

/** What the answers changed in files, each file once: from before the first to after the last change. */
export function changedFiles(entries: readonly Entry[]): FileDiff[] {
  const files = new Map<string, { before: string | undefined; after: string }>();
  for (const { state } of entries.flatMap(toolParts)) {
    const change = state.status === "completed" && noted.safeParse(state.metadata).data?.filediff;
    if (!change) continue;
    const { file, status, before, after } = change;
    const first = files.get(file);
    files.set(file, {
      before: first ? first.before : status === "added" ? undefined : before,
      after,
    });
  }
  return [...files].flatMap(([file, { before, after }]) => {
    if (before === after) return [];
    // The patch says it all: whole texts would double the conversation.
    const { before: _before, after: _after, ...diff } = fileDiff(file, before, after);
    return [diff];
  });
}
