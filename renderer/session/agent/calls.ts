import { createMemo, mapArray } from "solid-js";
import type { TableMutations } from "../../../platform/accounting/records/changes";
import type { ToolPresentation } from "../../../platform/accounting/records/presentation";
import type { AssistantMessage, ToolPart } from "../../../platform/agent-server/client";
import { type Fields, isRecord, listOf } from "../../foundation/values";
import { useSync } from "../../sync/bundles/contexts";
import type { ShownSession } from "../shown-session";

/** A call of a tool that is under way or has ended well, as the page follows it. */
export interface AgentCall {
  /** Names it among all calls of the session. */
  readonly key: string;
  /** The user message that the agent was answering. */
  readonly turn: string;
  readonly tool: string;
  readonly status: "running" | "completed";
  readonly input: Fields;
  readonly presentation: ToolPresentation | undefined;
  readonly mutations: readonly TableMutations[];
  /** In milliseconds; 0 when unknown. */
  readonly at: number;
  /** As the tool answered it: may be long, and is parsed only by who shows it. */
  readonly output: string;
}

/** None of one that failed, or hasn't begun. */
export function toCalls(
  { parentID }: Pick<AssistantMessage, "parentID">,
  part: ToolPart,
): AgentCall[] {
  const { state } = part;
  if (state.status !== "running" && state.status !== "completed") return [];
  const { presentation, _db_mutations } = state.metadata ?? {};
  const call: AgentCall = {
    key: `${part.messageID}:${part.id}`,
    turn: parentID,
    tool: part.tool,
    status: state.status,
    input: state.input,
    presentation: isRecord(presentation) ? (presentation as ToolPresentation) : undefined,
    mutations: listOf(_db_mutations),
    at: state.status === "completed" ? state.time.end || state.time.start || 0 : 0,
    output: state.status === "completed" ? state.output : "",
  };
  return [call];
}

/** Whether the agent's work in the session has told what it did to a period, or to any. */
export const tellsWorkflowEffects = (calls: readonly AgentCall[], periodId: string | null) =>
  calls.some(({ presentation }) =>
    presentation?._workflow_effects?.some((effect) => !periodId || effect.period_id === periodId),
  );

/** The session's calls in their order. While the agent writes, only its last message is read again. */
export function createAgentCalls(shown: ShownSession) {
  const { data } = useSync();
  const byMessage = mapArray(
    () => shown.messages().filter((message) => message.role === "assistant"),
    (message) =>
      createMemo(() =>
        listOf<ToolPart>(data.part[message.id])
          .filter((part) => part.type === "tool")
          .flatMap((part) => toCalls(message, part)),
      ),
  );
  return createMemo<readonly AgentCall[]>(() => byMessage().flatMap((calls) => calls()));
}
