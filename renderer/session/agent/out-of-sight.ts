/*
 * Raises a toast while the agent is blocked on a request and the panel hides the conversation. Its
 * action brings the conversation back and puts the focus on the request.
 */
import { createEffect, onCleanup } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { showToast, toaster } from "../../kit/toast/toast";
import type { SessionComposerState } from "../../timeline/docks/composer-state";
import type { Panes } from "../panes";

/** Tells what the agent asks while something else stands in place of the conversation, and leads there. */
export function tellRequestsOutOfSight(docks: SessionComposerState, panes: Panes): void {
  const { t } = useLanguage();

  function answer() {
    panes.showConversation();
    // The dock can take the focus only once it is in the page, hence the wait for the next frame.
    requestAnimationFrame(() =>
      document.querySelector<HTMLElement>('[data-slot="request-dock"]')?.focus(),
    );
  }
  createEffect(() => {
    if (!docks.blocked() || !panes.isPanelAlone()) return;
    const question = docks.questionRequest()?.questions[0]?.question;
    const toast = showToast({
      persistent: true,
      icon: question ? "bubble-5" : "checklist",
      title: t(question ? "notification.question.title" : "notification.permission.title"),
      description: question,
      actions: [{ label: t("notification.action.goToSession"), onClick: answer }],
    });
    // Runs before each new run of the effect too, so an answered or changed request never leaves
    // its toast behind.
    onCleanup(() => toaster.dismiss(toast));
  });
}
