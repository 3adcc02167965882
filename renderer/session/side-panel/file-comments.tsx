/*
 * Ties the comments on a file's lines to the comment store, the file's stored selection and the
 * context of the next prompt. The controller's callbacks add, edit and delete a comment in the
 * store and in the prompt context together, under one id. Apart from that, an effect follows the
 * store's focus: it opens the focused comment when this file is shown, and leads the user to its
 * lines unless the comment has only just been added.
 */
import type { SelectedLineRange } from "@pierre/diffs";
import { createEffect, createSignal } from "solid-js";
import { selectionFromLines } from "../../composer/request/file-address";
import { useLanguage } from "../../foundation/language/context";
import { useComments } from "../../state/comments/context";
import { useFile } from "../../state/files/context";
import { usePrompt } from "../../state/prompt/context";
import { CommentMenu } from "../../viewers/comments/comment-menu";
import { createLineCommentController } from "../../viewers/comments/controller";
import { previewSelectedLines } from "../../viewers/lines/selected-lines";

type Range = SelectedLineRange | null;

/** The comments on a file's lines: each is kept with the session and goes along with the next prompt. */
export function createFileComments(path: string, text: () => string, isShown: () => boolean) {
  const file = useFile();
  const comments = useComments();
  const prompt = usePrompt();
  const { t } = useLanguage();
  const [opened, setOpened] = createSignal<string | null>(null);
  const [commenting, setCommenting] = createSignal<Range>(null);
  const [selected, setSelected] = createSignal<Range>(null);
  /** The selection made last, also before the page was loaded again. */
  const selection = (): Range => selected() ?? file.selectedLines(path) ?? null;

  const controller = createLineCommentController({
    comments: () => comments.list(path),
    label: t("ui.lineComment.submit"),
    draftKey: () => path,
    mention: { items: file.searchFilesAndDirectories },
    state: {
      opened,
      setOpened,
      commenting,
      setCommenting,
      selected,
      setSelected,
      // Selected and hovered ranges both go to the file's state, where `selection` finds them
      // while `selected` is null.
      syncSelected: (range) => file.setSelectedLines(path, range),
      hoverSelected: (range) => file.setSelectedLines(path, range),
    },
    getHoverSelectedRange: selection,
    cancelDraftOnCommentToggle: true,
    clearSelectionOnSelectionEndNull: true,
    editSubmitLabel: t("common.save"),
    onSubmit({ selection: lines, comment }) {
      // The store comes first because it gives the id. The prompt's item carries it as
      // `commentID`, so that a later edit or deletion can name the same comment in both places.
      const { id } = comments.add({ file: path, selection: lines, comment });
      const preview = previewSelectedLines(text(), lines);
      prompt.context.add({
        type: "file",
        path,
        selection: selectionFromLines(lines),
        comment,
        commentID: id,
        commentOrigin: "file",
        ...(preview !== undefined && { preview }),
      });
    },
    onUpdate({ id, comment, selection: lines }) {
      comments.update(path, id, comment);
      // The excerpt is taken again, since the file's text may have changed after the comment was
      // added.
      const preview = previewSelectedLines(text(), lines);
      prompt.context.updateComment(path, id, { comment, ...(preview && { preview }) });
    },
    onDelete({ id }) {
      comments.remove(path, id);
      prompt.context.removeComment(path, id);
    },
    renderCommentActions: (_comment, { edit, remove }) => (
      <CommentMenu
        labels={{
          moreLabel: t("common.moreOptions"),
          editLabel: t("common.edit"),
          deleteLabel: t("common.delete"),
        }}
        onEdit={edit}
        onDelete={remove}
      />
    ),
  });

  /** Where the user was led, until they go on by themselves or leave the tab. */
  const [revealed, setRevealed] = createSignal<SelectedLineRange>();
  const goOn = () => setRevealed(undefined);
  createEffect(() => {
    if (!isShown()) goOn();
  });
  // Whoever chose the comment beside the prompt is led to it; who has just written it is there.
  createEffect<readonly string[] | undefined>((before) => {
    const focus = comments.focus();
    const list = comments.list(path);
    // Returned on both paths, also while the tab is hidden, so that the next run can tell a new
    // comment from a known one.
    const known = list.map(({ id }) => id);
    const comment = list.find(({ id }) => id === focus?.id);
    if (!isShown() || focus?.file !== path || !comment) return known;
    // `before` is undefined on the first run and later holds the ids of the last one. With ["a"]
    // and the focus on "b", "b" is new and is only opened; with the focus on "a", its lines are
    // revealed as well. The copy is a new object, so revealing the same range twice still
    // notifies.
    if (!before || before.includes(comment.id)) setRevealed({ ...comment.selection });
    controller.note.openComment(comment.id, comment.selection, { cancelDraft: true });
    // Waits for the next frame, so that the focus is not cleared while this effect, which reads
    // it, is still running.
    requestAnimationFrame(comments.clearFocus);
    return known;
  });

  return {
    selection,
    revealed,
    goOn,
    commented: () => comments.list(path).map((comment) => comment.selection),
    controller,
  };
}
