import type { Answer } from "../core/tool";
import { askedAlike, type Blocking } from "../records/blockings";
import type { Action } from "./history";

/** More of them, after a changed regime for instance, come by `workflow_status`. */
const MOST = 5;

/** Payments and approvals are a later step of their own. */
const takesAnswer = ({ resolution_schema: how }: Blocking) =>
  how !== undefined && how.layout !== "acknowledge" && how.variant !== "reconciliation_builder";

/** What pieces ask since this change, for the agent: pages read their pieces again. */
export function newQuestions(
  { caller, blockings }: Pick<Action, "caller" | "blockings">,
  answer: Answer,
): Answer {
  if (caller.actor !== "LLM") return {};
  // A reading tells all questions of its own piece; others may ask whether it is the same as they are.
  const read = answer.blockings && answer.id;
  const questions = blockings.added
    .filter(({ entityType, entityId }) => entityType === "document" && entityId !== read)
    .filter(({ blocking }) => takesAnswer(blocking))
    .filter(({ blocking }, place, all) => {
      const alike = askedAlike(blocking);
      return !alike || all.findIndex((one) => askedAlike(one.blocking) === alike) === place;
    })
    .slice(0, MOST)
    .map(({ entityId, blocking }) => ({ document_id: entityId, ...blocking }));
  return questions.length > 0 ? { questions } : {};
}
