import type { Part, TextPart, ToolPart } from "../../../platform/agent-server/client";
import { sameList } from "../../foundation/values";
import { CONTEXT_GROUP_TOOLS, HIDDEN_TOOLS, isCardTool } from "../tools/names";
import { isRunning } from "../tools/props";

interface PartRef {
  readonly messageID: string;
  readonly partID: string;
}

/** Runs of alike tool calls are told together; their key stays while they grow. */
type RunType = "context" | "tolvo-mcp";

type PartGroup =
  | { readonly key: string; readonly type: "part"; readonly ref: PartRef }
  | { readonly key: string; readonly type: RunType; readonly refs: readonly PartRef[] };

export const isPending = ({ state }: ToolPart) => isRunning(state.status);

/** Text that says something; the end of a background task is reported as text too. */
export const isAnswerText = (part: Part): part is TextPart =>
  part.type === "text" && part.text.trim() !== "" && !part.metadata?.taskResult;

/** Whether the conversation shows a part of an answer at all. */
export function renderable(part: Part, showReasoningSummaries = true): boolean {
  switch (part.type) {
    case "tool":
      // An open question stands in the composer's place.
      return !HIDDEN_TOOLS.has(part.tool) && !(part.tool === "question" && isPending(part));
    case "text":
      return isAnswerText(part);
    case "reasoning":
      return showReasoningSummaries && part.text.trim() !== "";
    default:
      return part.type === "compaction";
  }
}

/** The run that a part belongs to. A failed call of an accounting tool stands for itself. */
function toolPartGroupType(part: Part): RunType | undefined {
  if (part.type !== "tool") return undefined;
  if (CONTEXT_GROUP_TOOLS.has(part.tool)) return "context";
  return part.state.status === "error" || isCardTool(part.tool) ? undefined : "tolvo-mcp";
}

interface GroupItem {
  readonly messageID: string;
  readonly part: Part;
}

export function groupParts(items: readonly GroupItem[]): PartGroup[] {
  const groups: PartGroup[] = [];
  let run: { key: string; type: RunType; refs: PartRef[] } | undefined;
  for (const { messageID, part } of items) {
    const type = toolPartGroupType(part);
    const ref = { messageID, partID: part.id };
    if (!type) {
      run = undefined;
      groups.push({ key: `part:${messageID}:${part.id}`, type: "part", ref });
    } else if (run?.type === type) {
      run.refs.push(ref);
    } else {
      run = { key: `${type}:${part.id}`, type, refs: [ref] };
      groups.push(run);
    }
  }
  return groups;
}

const refsOf = (group: PartGroup) => (group.type === "part" ? [group.ref] : group.refs);
const sameRef = (a: PartRef, b: PartRef) => a.messageID === b.messageID && a.partID === b.partID;

const sameGroup = (a: PartGroup, b: PartGroup) =>
  a === b || (a.key === b.key && sameList<PartRef>(refsOf(a), refsOf(b), sameRef));

export const sameGroups = (a?: readonly PartGroup[], b?: readonly PartGroup[]) =>
  sameList(a, b, sameGroup);

/** Whether a call's card begins open, by the user's settings; other cards know it themselves. */
export function partDefaultOpen(part: Part, shell = false, edit = false): boolean | undefined {
  if (part.type !== "tool") return undefined;
  if (part.tool === "bash") return shell;
  return ["edit", "write", "apply_patch"].includes(part.tool) ? edit : undefined;
}
