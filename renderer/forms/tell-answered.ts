import type { ChangeAnswer } from "../../platform/accounting/records/changes";
import { remarksOf } from "../data/calls/answers";
import type { useDatabase } from "../data/context";
import { tellFailure } from "./failure";
import { tellDone } from "./tell-done";

type Undo = Pick<ReturnType<typeof useDatabase>, "undoAction">;

/** A question is gone with its answer, and nothing else leads back to it. */
export function tellAnswered(database: Undo, answer: object, chosen?: string) {
  if ("presentation" in answer) tellUndoable(database, answer, "Réponse enregistrée", chosen);
}

/** Tells a change of the books, and the way back from it. */
export function tellUndoable({ undoAction }: Undo, answer: object, title: string, more?: string) {
  const { presentation }: Partial<ChangeAnswer> = answer;
  async function takeBack() {
    const result = await undoAction(presentation?._correlation_id ?? "");
    if (!result.ok) tellFailure(result.error, "Annulation impossible");
  }
  const isFinal = presentation?._is_final ?? !presentation;
  // Months that were declared otherwise, say.
  const told = [more, remarksOf(answer)].filter(Boolean).join("\n");
  tellDone(title, told, isFinal ? undefined : () => void takeBack());
}
