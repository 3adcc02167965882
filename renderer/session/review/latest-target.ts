import { isForUser, viewIdentity, viewStepId } from "../../data/agent-views";
import type { AgentCall } from "../agent/calls";
import { isView } from "../agent/views";
import type { ReviewTarget } from "./target";

/** A look at the state of the work so soon after something else only checks what that did. */
const TRAILING_WORKFLOW_STATUS_GRACE_MS = 8000;

const isStatusCall = ({ tool }: AgentCall) => /(^|[._/-])workflow_status$/.test(tool);

const hasOwnSignal = ({ mutations, presentation }: AgentCall) =>
  mutations.length > 0 ||
  Boolean(presentation?._workflow_effects?.length || presentation?._tolvo_activity?.length);

export const opensDeclarations = ({ presentation }: AgentCall) =>
  presentation?.action === "open_declarations" || presentation?.component === "declarations";

/** Where the agent's work can be seen, by what its last calls showed. */
export function latestReviewTarget(calls: readonly AgentCall[]): ReviewTarget | undefined {
  for (let index = calls.length - 1; index >= 0; index--) {
    const call = calls[index];
    if (call?.status !== "completed") continue;
    const { presentation } = call;
    // Declarations are opened by the call itself, with the form that it prepared.
    if (opensDeclarations(call)) return undefined;
    if (presentation?.component === "workflow") {
      if (!isTrailing(calls, index)) return { kind: "plan" };
    } else if (isView(presentation) && isForUser(presentation)) {
      return { kind: "view", viewId: viewIdentity(presentation), stepId: viewStepId(presentation) };
    }
  }
  return undefined;
}

function isTrailing(calls: readonly AgentCall[], index: number): boolean {
  const call = calls[index];
  if (!call || !isStatusCall(call) || hasOwnSignal(call) || !call.at) return false;
  return calls
    .slice(0, index)
    .some(
      (earlier) =>
        earlier.turn === call.turn &&
        earlier.status === "completed" &&
        earlier.at > 0 &&
        call.at - earlier.at <= TRAILING_WORKFLOW_STATUS_GRACE_MS &&
        (opensDeclarations(earlier) || isView(earlier.presentation)),
    );
}
