import type { ChangeAnswer } from "../../platform/accounting/records/changes";
import { remarksOf } from "../data/calls/answers";
import type { useDatabase } from "../data/context";
import { tellFailure } from "./failure";
import { tellDone } from "./tell-done";

type Undo = Pick<ReturnType<typeof useDatabase>, "undoAction">;

/** A question is gone with its answer, and nothing else leads back to it. */
export const tellAnswered = (database: Undo, answer: object, chosen?: string) =>
  tellUndoable(database, answer, "Réponse enregistrée", chosen);

/** Tells a change of the books, and the way back from it. */
export function tellUndoable({ undoAction }: Undo, answer: object, title: string, more?: string) {
  const { presentation }: Partial<ChangeAnswer> = answer;
  if (!presentation) return;
  const { _correlation_id: id, _is_final: isFinal } = presentation;
  const takeBack = async () => {
    const result = await undoAction(id);
    if (!result.ok) tellFailure(result.error, "Annulation impossible");
  };
  // Months that were declared otherwise, say.
  const told = [more, remarksOf(answer)].filter(Boolean).join("\n");
  tellDone(title, told, isFinal ? undefined : () => void takeBack());
}
