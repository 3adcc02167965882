import {
  type AgentView,
  upsertViewStep,
  type ViewPresentation,
  type ViewStepSnapshot,
  viewStepSnapshot,
} from "../../data/agent-views";
import { readJson } from "../../foundation/values";
import type { AgentCall } from "./calls";

export const isView = (
  presentation: AgentCall["presentation"],
): presentation is NonNullable<AgentCall["presentation"]> & ViewPresentation =>
  Boolean(presentation?.component && presentation.name);

interface Answer {
  readonly length: number;
  readonly data: unknown;
  readonly snapshot: ViewStepSnapshot | undefined;
}

/** Answers are long: each is parsed once, also when the session is left and shown again. */
const parsed = new Map<string, Answer>();
const KEPT = 60;

function answerOf({ key, output }: AgentCall): Answer {
  const known = parsed.get(key);
  if (known?.length === output.length) return known;
  const data = readJson(output);
  const answer = { length: output.length, data, snapshot: viewStepSnapshot(data) };
  parsed.delete(key);
  parsed.set(key, answer);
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
        ? { data: answer?.data }
        : { snapshot: answer?.snapshot };
    upsertViewStep(views, presentation, { ...shown, at });
  }
  return [...views.values()];
}
