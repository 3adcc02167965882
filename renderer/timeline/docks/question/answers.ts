import type { Question } from "../../../../platform/agent-server/client";

/** What the user has answered to one question so far. */
export interface DraftAnswer {
  readonly chosen: readonly string[];
  /** Words of the user's own; they stay while another answer is chosen. */
  readonly own: string;
  readonly isOwnChosen: boolean;
}

export const noAnswer: DraftAnswer = { chosen: [], own: "", isOwnChosen: false };

export function chooseOption(
  draft: DraftAnswer,
  label: string,
  { multiple }: Pick<Question, "multiple">,
): DraftAnswer {
  if (!multiple) return { ...draft, chosen: [label], isOwnChosen: false };
  const others = draft.chosen.filter((chosen) => chosen !== label);
  const isNew = others.length === draft.chosen.length;
  return { ...draft, chosen: isNew ? [...others, label] : others };
}

export const chooseOwn = (draft: DraftAnswer, { multiple }: Pick<Question, "multiple">) => ({
  ...draft,
  chosen: multiple ? draft.chosen : [],
  isOwnChosen: true,
});

/** The answer as the agent gets it; none is an answer too. */
export function answerOf({ chosen, own, isOwnChosen }: DraftAnswer): string[] {
  const text = isOwnChosen ? own.trim() : "";
  return text && !chosen.includes(text) ? [...chosen, text] : [...chosen];
}
