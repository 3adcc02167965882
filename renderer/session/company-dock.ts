import { createMemo } from "solid-js";
import type { createSessionWorkflow } from "../data/workflow/session-workflow";
import type { AgentCall } from "./agent/calls";
import type { ReviewOpeners } from "./openers/open-review";
import type { Panes } from "./panes";
import type { ReviewState } from "./review/review-state";
import type { ShownSession } from "./shown-session";

interface DockDesk {
  readonly shown: ShownSession;
  readonly panes: Panes;
  readonly review: ReviewState;
  readonly workflow: ReturnType<typeof createSessionWorkflow>;
  readonly calls: () => readonly AgentCall[];
  readonly openers: ReviewOpeners;
}

/** The figures above the prompt, and where each of them leads. */
export function createCompanyDock({ shown, panes, review, workflow, calls, openers }: DockDesk) {
  /** Of what is loaded; the session's record knows of the rest. */
  const changedRows = createMemo(() =>
    calls()
      .flatMap(({ mutations }) => mutations)
      .reduce(
        (sum, { inserts = 0, updates = 0, deletes = 0 }) => sum + inserts + updates + deletes,
        0,
      ),
  );

  function showReview(tab: "actions" | "modifications") {
    review.setActivityTab(tab);
    shown.tabs().setActive("review");
    panes.openPanel();
    panes.showInNarrow("changes");
  }

  return {
    workflow: () => {
      const actionCount = workflow.actionCount();
      return actionCount === undefined ? undefined : { actionCount };
    },
    fileCount: () => shown.info()?.summary?.files ?? 0,
    dbTotal: () => (shown.historyMore() && shown.info()?.summary?.rows) || changedRows(),
    declarationCount: () => workflow.declarationsToDeposit().length,
    onOpenPanel: panes.openPanel,
    onOpenShortcut(shortcut: "actions" | "changes" | "declarations") {
      if (shortcut === "declarations") {
        const target = workflow.declarationsTarget();
        if (target) void openers.openDeclarations(target.periodId, target.formCode);
      } else if (shortcut === "changes") {
        showReview("modifications");
      } else {
        showReview("actions");
        review.setPlanMode("actions");
      }
    },
  };
}
