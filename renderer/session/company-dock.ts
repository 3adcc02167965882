/*
 * Supplies the counts shown above the prompt and the handlers that open what they stand for. The
 * counts are functions, so they are read from the workflow and the activity when asked. Actions
 * and changes lead to the review tab of the side panel, declarations to an opener of their own.
 */
import type { SessionActivity } from "../activity/activity";
import type { createSessionWorkflow } from "../data/workflow/session-workflow";
import { followIntoPanel } from "../layout/panel-focus";
import type { ReviewOpeners } from "./openers/open-review";
import type { Panes } from "./panes";
import type { ReviewState } from "./review/review-state";
import type { ShownSession } from "./shown-session";

interface DockDesk {
  readonly shown: ShownSession;
  readonly panes: Panes;
  readonly review: ReviewState;
  readonly workflow: ReturnType<typeof createSessionWorkflow>;
  readonly activity: SessionActivity;
  readonly openers: ReviewOpeners;
}

/** The figures above the prompt, and where each of them leads. */
export function createCompanyDock({ shown, panes, review, workflow, activity, openers }: DockDesk) {
  function showReview(tab: "actions" | "modifications") {
    // Taken before the panel changes and run after it is open: tab and panel must be set in
    // between.
    const follow = followIntoPanel();
    review.setActivityTab(tab);
    shown.tabs().setActive("review");
    panes.openPanel();
    follow();
  }

  return {
    workflow: () => {
      // An unknown count hides the whole figure, while a known 0 still gives an object with 0.
      const actionCount = workflow.actionCount();
      return actionCount === undefined ? undefined : { actionCount };
    },
    /** As many as the activity lists, but for what was only asked. */
    changeCount: () => activity.events().filter(({ typology }) => typology !== "questions").length,
    declarationCount: () => workflow.declarationsToDeposit().length,
    onOpenPanel: panes.openPanel,
    onOpenShortcut(shortcut: "actions" | "changes" | "declarations") {
      if (shortcut === "declarations") {
        const target = workflow.declarationsTarget();
        // Without a declaration to lead to, the shortcut does nothing.
        if (target) void openers.openDeclarations(target.periodId, target.formCode);
      } else if (shortcut === "changes") {
        showReview("modifications");
      } else {
        // The actions also need the plan's mode set, or the tab could show another one.
        showReview("actions");
        review.setPlanMode("actions");
      }
    },
  };
}
