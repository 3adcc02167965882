import { batch, createEffect, createSignal, on } from "solid-js";
import type { ShownSession } from "../shown-session";
import { type ActivityTab, type ReviewTarget, tabOfTarget } from "./target";

/** The declarations to bring forward. A new `nonce` asks for the same ones again. */
export interface DeclarationFocus {
  readonly periodId: string | null;
  /** "SUMMARY" for all forms of the period. */
  readonly formCode: string | null;
  readonly nonce: number;
}

/** What the review area shows of the session. */
export function createReviewState(shown: ShownSession) {
  const [target, setTarget] = createSignal<ReviewTarget>();
  const [activityTab, setActivityTab] = createSignal<ActivityTab>("actions");
  const [declarationFocus, setDeclarationFocus] = createSignal<DeclarationFocus | null>(null);

  createEffect(on(shown.sessionKey, () => setTarget(undefined), { defer: true }));

  return {
    target,
    activityTab,
    setActivityTab,
    declarationFocus,
    show(next: ReviewTarget) {
      batch(() => {
        setTarget(next);
        setActivityTab((tab) => tabOfTarget(next) ?? tab);
      });
    },
    focusDeclarations(periodId: string | null, formCode: string | null) {
      const code = formCode?.trim().toUpperCase() || null;
      batch(() => {
        setActivityTab("declarations");
        setDeclarationFocus({ periodId, formCode: code, nonce: Date.now() });
      });
    },
  };
}

export type ReviewState = ReturnType<typeof createReviewState>;
