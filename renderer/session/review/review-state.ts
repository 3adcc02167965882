import { batch, createEffect, createSignal, on } from "solid-js";
import { resetViewStepSelections } from "../../activity/views/view-steps";
import { useDatabase } from "../../data/context";
import { createDeclarationDesk } from "../../declarations/desk";
import { useFilingQuestion } from "../../declarations/filing-question";
import type { ShownSession } from "../shown-session";
import { createKeptPlace } from "./kept-place";
import { type ReviewTarget, tabOfTarget } from "./target";

/** What the review area shows of the session. */
export function createReviewState(shown: ShownSession) {
  const [target, setTarget] = createSignal<ReviewTarget>();
  const { returns, typed, ...place } = createKeptPlace();
  const declarations = createDeclarationDesk(useDatabase(), useFilingQuestion(), returns, typed);

  createEffect(on(shown.sessionKey, () => setTarget(undefined), { defer: true }));
  createEffect(on(shown.id, resetViewStepSelections));
  // A form that one reads while writing the first message stays beside its answer.
  createEffect(on(shown.id, (_, earlier) => earlier && declarations.reset()));

  return {
    target,
    ...place,
    declarations,
    show(next: ReviewTarget) {
      const tab = tabOfTarget(next);
      batch(() => {
        setTarget(next);
        if (tab) place.setActivityTab(tab);
      });
    },
    /** The form that was asked for is shown once it is there; without one the screen stays. */
    focusDeclarations(
      shown: string | null,
      asked: { readonly periodId: string | null; readonly formCode: string | null },
    ) {
      const code = asked.formCode?.trim().toUpperCase();
      const periodId = asked.periodId ?? shown;
      batch(() => {
        place.setActivityTab("declarations");
        if (code) declarations.show(shown, code === "SUMMARY" ? undefined : { periodId, code });
      });
    },
  };
}

export type ReviewState = ReturnType<typeof createReviewState>;
