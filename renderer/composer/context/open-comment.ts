/*
 * Marks a comment as active, shows the panel, picks the review or the file's own tab, and sets the
 * focus on the comment last.
 */
import { announce } from "../../foundation/window-events";
import { useComments } from "../../state/comments/context";
import { useFile } from "../../state/files/context";
import { useLayout } from "../../state/layout/context";
import { useSessionLayout } from "../../state/layout/current-session";
import type { PromptContextItem } from "../../state/prompt/context-items";
import { useSync } from "../../sync/bundles/contexts";

/** Leads from a comment that goes with the prompt to the lines that it is about. */
export function useOpenComment() {
  const comments = useComments();
  const file = useFile();
  const layout = useLayout();
  const { params, tabs } = useSessionLayout();
  const { data } = useSync();

  // A session without a loaded diff counts as having no changes.
  const isChanged = (path: string) =>
    data.session_diff[params.id ?? ""]?.some((change) => change.file === path) ?? false;

  // The origins "review" and "file" decide by themselves. With no origin, a file in the session's
  // diff opens in the review, and one outside it in its own tab.
  return async function openComment({ path, commentID, commentOrigin }: PromptContextItem) {
    if (!commentID) return;
    const comment = { file: path, id: commentID };
    comments.setActive(comment);
    announce("tolvo-show-panel");
    if (commentOrigin === "review" || (commentOrigin !== "file" && isChanged(path))) {
      layout.fileTree.setTab("changes");
      tabs().setActive("review");
    } else {
      layout.fileTree.setTab("all");
      const tab = file.tab(path);
      void tabs().open(tab);
      tabs().setActive(tab);
      // The focus waits for the file; if loading rejects, it is never set.
      await file.load(path);
    }
    comments.setFocus(comment);
  };
}
