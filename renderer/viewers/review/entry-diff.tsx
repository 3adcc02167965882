/*
 * Draws the diff of one file and ties the comments of the review to its lines. The change is
 * resolved into a diff once and serves both the drawing and the previews in comments. Selections
 * go from the file component to the comment controller, which returns annotations to draw and
 * reports what was submitted, edited or deleted; these reports go on to the review's callbacks
 * with the path added. The parent learns through `onDrawn` when the diff is there and when it is
 * gone.
 */
import { createMemo, onCleanup, Show } from "solid-js";
import { Dynamic } from "solid-js/web";
import { useFileComponent } from "../../foundation/file-component";
import { useI18n } from "../../i18n/ui";
import type { CommentReference, LineCommentRecord } from "../../state/comments/session";
import { CommentMenu, type CommentMenuLabels } from "../comments/comment-menu";
import { createLineCommentController } from "../comments/controller";
import type { MentionSource } from "../comments/mentions";
import { type FileChange, resolveFileDiff } from "../diffs/file-diff";
import type { DiffStyle } from "../file/worker-pools";
import { previewDiffLines } from "../lines/diff-rows";
import type { SelectedLineRange } from "../lines/selected-lines";
import type { MediaOptions } from "../media/file-media";
import type { ReviewState } from "./review-state";

/**
 * What is handed out for a new or edited comment: enough to quote the lines without having the
 * diff at hand.
 */
interface ReviewedComment {
  readonly file: string;
  readonly selection: SelectedLineRange;
  readonly comment: string;
  /** The first two of the lines. */
  readonly preview: string | undefined;
}

/** What the entries of one review have in common. */
export interface ReviewOptions {
  diffStyle?: DiffStyle | undefined;
  focusedFile?: string | undefined;
  comments?: readonly LineCommentRecord[] | undefined;
  /** Without it nothing can be commented. */
  onLineComment?: ((comment: ReviewedComment) => void) | undefined;
  onLineCommentUpdate?: ((comment: ReviewedComment & { id: string }) => void) | undefined;
  onLineCommentDelete?: ((comment: CommentReference) => void) | undefined;
  /**
   * Without these labels the comments get no menu, so they can't be edited or deleted from here.
   */
  lineCommentActions?: (CommentMenuLabels & { readonly saveLabel: string }) | undefined;
  lineCommentMention?: MentionSource | undefined;
  /**
   * Used by the entry's header, which leaves out its button for opening the file when this is
   * missing.
   */
  onViewFile?: ((path: string) => void) | undefined;
  readFile?: MediaOptions["readFile"];
  onDiffRendered?: (() => void) | undefined;
}

/**
 * The part of an entry's props that its body and this diff share; `state` holds what has to
 * outlast a diff that is unmounted while scrolling.
 */
export interface EntryDiffProps {
  change: FileChange;
  review: ReviewOptions;
  state: ReviewState;
  revealedLines: SelectedLineRange | undefined;
}

/** One file's changes, with the comments on them. */
export function EntryDiff(props: EntryDiffProps & { onDrawn: (isDrawn: boolean) => void }) {
  const { t } = useI18n();
  const File = useFileComponent();
  // Both objects are taken from the props once, so they have to stay the same for as long as this
  // component lives.
  const { review, state } = props;
  // Tells the parent that the diff is gone, so that the placeholder's height applies again.
  onCleanup(() => props.onDrawn(false));
  const path = () => props.change.file;
  const fileDiff = createMemo(() => resolveFileDiff(props.change));
  // The review's list covers several files; those of other paths are left out, and a missing list
  // counts as empty.
  const comments = createMemo(() => (review.comments ?? []).filter(({ file }) => file === path()));
  const canComment = () => review.onLineComment !== undefined;

  // The preview is taken from the diff at the moment of the report, so an edited comment gets a
  // fresh one for its selection.
  const described = (selection: SelectedLineRange) => ({
    file: path(),
    selection,
    preview: previewDiffLines(fileDiff(), selection),
  });
  // The path serves as key of the draft, which keeps unfinished comments on different files apart.
  const controller = createLineCommentController({
    comments,
    label: t("ui.lineComment.submit"),
    draftKey: path,
    mention: review.lineCommentMention,
    state: state.viewOf(path()),
    // The side where the selection ends decides: from `deletions` to `additions` gives
    // `additions`. A range that names no side counts as `additions` too.
    getSide: (range) => range.endSide ?? range.side ?? "additions",
    onSubmit: ({ comment, selection }) =>
      review.onLineComment?.({ ...described(selection), comment }),
    onUpdate: ({ id, comment, selection }) =>
      review.onLineCommentUpdate?.({ id, ...described(selection), comment }),
    onDelete: ({ id }) => review.onLineCommentDelete?.({ id, file: path() }),
    editSubmitLabel: review.lineCommentActions?.saveLabel,
    renderCommentActions: (_, { edit, remove }) => (
      <Show when={review.lineCommentActions}>
        {(labels) => <CommentMenu labels={labels()} onEdit={edit} onDelete={remove} />}
      </Show>
    ),
  });

  // Selecting lines and the button in the gutter hang on the same condition, since both lead to a
  // comment. A deleted file gets no `readFile`, because there is nothing left to read under its
  // path.
  return (
    <Dynamic
      component={File}
      mode="diff"
      fileDiff={fileDiff()}
      diffStyle={review.diffStyle ?? "unified"}
      onRendered={() => {
        // Comes first, so that the placeholder's height is lifted before the review hears of it
        // and perhaps measures.
        props.onDrawn(true);
        review.onDiffRendered?.();
      }}
      enableLineSelection={canComment()}
      enableGutterUtility={canComment()}
      annotations={controller.annotations()}
      renderAnnotation={controller.renderAnnotation}
      renderHoverUtility={canComment() ? controller.renderHoverUtility : undefined}
      onLineSelected={controller.onLineSelected}
      onLineSelectionEnd={controller.onLineSelectionEnd}
      onLineNumberSelectionEnd={controller.onLineNumberSelectionEnd}
      selectedLines={state.selection.of(path())}
      revealedLines={props.revealedLines}
      commentedLines={comments().map(({ selection }) => selection)}
      media={{
        mode: "auto",
        path: path(),
        deleted: props.change.status === "deleted",
        readFile: props.change.status === "deleted" ? undefined : review.readFile,
      }}
    />
  );
}
