import type { ChangeAnswer } from "../../platform/accounting/records/changes";
import { remarksOf } from "../data/calls/answers";
import type { useDatabase } from "../data/context";
import { tellFailure } from "./failure";
import { tellDone } from "./tell-done";

/** A question is gone with its answer, and nothing else leads back to it. */
export function tellAnswered(
  { undoAction }: Pick<ReturnType<typeof useDatabase>, "undoAction">,
  answer: object,
  chosen?: string,
) {
  const { presentation }: Partial<ChangeAnswer> = answer;
  if (!presentation) return;
  const { _correlation_id: id, _is_final: isFinal } = presentation;
  const takeBack = async () => {
    const result = await undoAction(id);
    if (!result.ok) tellFailure(result.error, "Annulation impossible");
  };
  // Months that were declared otherwise, say.
  const told = [chosen, remarksOf(answer)].filter(Boolean).join("\n");
  tellDone("Réponse enregistrée", told, isFinal ? undefined : () => void takeBack());
}
