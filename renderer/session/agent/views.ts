import {
  type AgentView,
  upsertViewStep,
  type ViewPresentation,
  viewStepSnapshot,
} from "../../data/agent-views";
import type { AgentCall } from "./calls";

export const isView = (
  presentation: AgentCall["presentation"],
): presentation is NonNullable<AgentCall["presentation"]> & ViewPresentation =>
  Boolean(presentation?.component && presentation.name);

/** Answers are long: each is parsed once, also when the session is left and shown again. */
const parsed = new Map<string, { length: number; answer: unknown }>();
const KEPT = 60;

function answerOf({ key, output }: AgentCall): unknown {
  const known = parsed.get(key);
  if (known?.length === output.length) return known.answer;
  let answer: unknown;
  try {
    answer = JSON.parse(output);
  } catch {
    // What can't be read counts as no answer.
  }
  parsed.delete(key);
  parsed.set(key, { length: output.length, answer });
  const [oldest] = parsed.keys();
  if (parsed.size > KEPT && oldest) parsed.delete(oldest);
  return answer;
}

/**
 * The views that the agent opened in the session, each with the steps that it went through. What the
 * steps answered is left out unless a screen shows it.
 */
export function collectAgentViews(calls: readonly AgentCall[], withAnswers = false): AgentView[] {
  const views = new Map<string, AgentView>();
  for (const call of calls) {
    const { presentation, status, at } = call;
    if (status !== "completed" || !isView(presentation)) continue;
    const answer = withAnswers ? answerOf(call) : undefined;
    const shown =
      presentation.component === "document-detail"
        ? { data: answer }
        : { snapshot: viewStepSnapshot(answer) };
    upsertViewStep(views, presentation, { ...shown, at });
  }
  return [...views.values()];
}
