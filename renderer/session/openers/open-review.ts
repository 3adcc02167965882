import type { WorkScope } from "../../data/work-context/work-context";
import { followIntoPanel } from "../../layout/panel-focus";
import type { Panes } from "../panes";
import type { ReviewState } from "../review/review-state";
import { parseReviewTarget, type ReviewTarget } from "../review/target";
import type { SessionScope } from "../scope/session-scope";
import type { ShownSession } from "../shown-session";
import type { HandToParent } from "./parent-session";

interface ReviewPlace {
  readonly shown: ShownSession;
  readonly panes: Panes;
  readonly review: ReviewState;
  readonly scope: SessionScope;
  readonly handToParent: HandToParent;
}

/** Opens the review area on what other screens and the user ask for. */
export function createReviewOpeners({ shown, panes, review, scope, handToParent }: ReviewPlace) {
  function show(target: ReviewTarget) {
    const follow = followIntoPanel();
    panes.openPanel();
    shown.tabs().setActive("review");
    review.show(target);
    follow();
  }

  function openReview(target: string) {
    if (!handToParent({ type: "review", target })) show(parseReviewTarget(target));
  }

  function openWorkflow() {
    openReview("__workflow__");
    if (!shown.isChild()) void scope.loadWorkflow(scope.context());
  }

  /** Whoever has gone on to another session doesn't want there what was asked for in this one. */
  async function switchScope(next: WorkScope, andThen: () => void) {
    const session = shown.sessionKey();
    await scope.switchTo(next);
    if (shown.sessionKey() === session) andThen();
  }

  /** Works on a period, or on the whole company, and shows what there is to do. */
  const openScope = (next: WorkScope) => switchScope(next, () => review.show({ kind: "plan" }));

  async function openDeclarations(periodId: string | null, formCode: string | null) {
    if (handToParent({ type: "declarations", periodId, formCode })) return;
    show({ kind: "plan" });
    const context = scope.context();
    // The whole company's returns stand in one list: whoever comes from there goes on there.
    if (!periodId || context.kind === "global") {
      review.focusDeclarations(scope.selectedPeriodId(), { periodId, formCode });
      return void scope.loadWorkflow(context);
    }
    review.focusDeclarations(periodId, { periodId, formCode });
    // The agent's work may have been shown meanwhile.
    await switchScope({ kind: "period", periodId }, () => review.setActivityTab("declarations"));
  }

  return { openReview, openWorkflow, openScope, openDeclarations };
}

export type ReviewOpeners = ReturnType<typeof createReviewOpeners>;
