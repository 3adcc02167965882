/*
 * Turns the saved comments and the open draft into line annotations, and keeps a DOM element for
 * each row that has been drawn. The `annotations` memo gives rows with stable keys;
 * `renderAnnotation` looks a key up in `mounted` and mounts the row the first time; an effect
 * disposes of rows whose key has gone. Presses and selections change the shared `note` state,
 * which feeds back into the memo. Saving, updating and deleting go out through the host's
 * callbacks, so a saved list changes only when `options.comments()` does.
 */
import {
  type Accessor,
  createEffect,
  createMemo,
  createRoot,
  createSignal,
  getOwner,
  type JSX,
  onCleanup,
  type Setter,
  Show,
} from "solid-js";
import { insert } from "solid-js/web";
import { useI18n } from "../../i18n/ui";
import type { GetHoveredLine, LineAnnotation } from "../file/props";
import type { Line } from "../lines/line-at";
import {
  cloneSelectedLineRange,
  formatSelectedLineLabel,
  lineInSelectedRange,
  type SelectedLineRange,
  type Side,
} from "../lines/selected-lines";
import { createLineCommentState, type LineCommentView } from "./comment-state";
import { LineCommentEditor } from "./editor";
import { createHoverCommentUtility } from "./hover-button";
import { LineComment } from "./line-comment";
import type { MentionSource } from "./mentions";

/** What is read of a saved comment; the host's records may hold more. */
export interface SavedLineComment {
  /**
   * Has to be unique in the list: it makes the row's key, and two rows with one key would share a
   * single element.
   */
  readonly id: string;
  readonly selection: SelectedLineRange;
  readonly comment: string;
}

interface LineCommentOptions<Comment extends SavedLineComment> {
  comments: Accessor<readonly Comment[]>;
  /** Names the "+" button. */
  label: string;
  /**
   * Part of the draft row's key, so a new value gives the draft a new element and editor.
   */
  draftKey: Accessor<string>;
  mention?: MentionSource | undefined;
  state: LineCommentView;
  /** For diffs: the side of a range's row. */
  getSide?: ((range: SelectedLineRange) => Side) | undefined;
  /** What "+" takes for the current selection, when it isn't the state's. */
  getHoverSelectedRange?: (() => SelectedLineRange | null | undefined) | undefined;
  cancelDraftOnCommentToggle?: boolean | undefined;
  clearSelectionOnSelectionEndNull?: boolean | undefined;
  onSubmit: (comment: Pick<SavedLineComment, "selection" | "comment">) => void;
  onUpdate: (comment: SavedLineComment) => void;
  /**
   * Gets the host's whole record, whereas `onUpdate` gets a new object with the id, the text and
   * the range alone.
   */
  onDelete: (comment: Comment) => void;
  editSubmitLabel?: string | undefined;
  renderCommentActions?:
    | ((comment: Comment, controls: { edit: () => void; remove: () => void }) => JSX.Element)
    | undefined;
}

/**
 * The key is the row's identity between renders; its prefix also fixes the kind, so a key never
 * passes from a comment to a draft.
 */
type Row<Comment> =
  | { readonly kind: "comment"; readonly key: string; readonly comment: Comment }
  | { readonly kind: "draft"; readonly key: string; readonly range: SelectedLineRange };

interface Mounted<Comment> {
  readonly host: HTMLElement;
  readonly setRow: Setter<Row<Comment>>;
  readonly dispose: () => void;
}

/** The comments of one shown file: their rows, the one being written, and what the user does with them. */
export function createLineCommentController<Comment extends SavedLineComment>(
  options: LineCommentOptions<Comment>,
) {
  const { t } = useI18n();
  // Kept now because `renderAnnotation` can be called later, when no owner is current.
  const owner = getOwner();
  const note = createLineCommentState(options.state);

  const annotations = createMemo((): LineAnnotation<Row<Comment>>[] => {
    const place = (range: SelectedLineRange) => ({
      lineNumber: Math.max(range.start, range.end),
      ...(options.getSide && { side: options.getSide(range) }),
    });
    const saved = options.comments().map((comment) => ({
      ...place(comment.selection),
      metadata: { kind: "comment", key: `comment:${comment.id}`, comment } as const,
    }));
    const range = note.commenting();
    if (!range) return saved;
    // The range is left out of the key, so a draft whose range changes keeps its element and the
    // focus in it.
    const draft = { kind: "draft", key: `draft:${options.draftKey()}`, range } as const;
    return [...saved, { ...place(range), metadata: draft }];
  });

  const Saved = (props: { comment: Comment }) => {
    // Read through functions, since `setRow` can put a newer record into a row that is already
    // drawn.
    const id = () => props.comment.id;
    const range = () => props.comment.selection;
    const selection = () => formatSelectedLineLabel(range(), t);
    const controls = {
      edit: () => note.openEditor(id(), range(), props.comment.comment),
      remove() {
        // Taken before the reset, so that `onDelete` gets the record the press was on, whatever
        // the reset changes.
        const { comment } = props;
        note.reset();
        options.onDelete(comment);
      },
    };
    return (
      <Show
        when={note.isEditing(id())}
        fallback={
          <LineComment
            id={id()}
            open={note.isOpen(id())}
            comment={props.comment.comment}
            selection={selection()}
            actions={options.renderCommentActions?.(props.comment, controls)}
            onMouseEnter={() => note.hoverComment(range())}
            onClick={() =>
              note.toggleComment(id(), range(), { cancelDraft: options.cancelDraftOnCommentToggle })
            }
          />
        }
      >
        <LineCommentEditor
          id={id()}
          value={note.draft()}
          selection={selection()}
          mention={options.mention}
          submitLabel={options.editSubmitLabel}
          onInput={note.setDraft}
          onCancel={note.cancelDraft}
          onSubmit={(comment) => {
            options.onUpdate({ id: id(), comment, selection: cloneSelectedLineRange(range()) });
            // Comes after the callback: if that throws, the written text is still in the state.
            note.cancelDraft();
          }}
        />
      </Show>
    );
  };

  const Draft = (props: { range: SelectedLineRange }) => (
    <LineCommentEditor
      value={note.draft()}
      selection={formatSelectedLineLabel(props.range, t)}
      mention={options.mention}
      onInput={note.setDraft}
      onCancel={note.cancelDraft}
      onSubmit={(comment) => {
        options.onSubmit({ comment, selection: cloneSelectedLineRange(props.range) });
        note.cancelDraft();
      }}
    />
  );

  // Filled by `renderAnnotation` and emptied by the effect below; a key that comes back after its
  // removal is mounted anew.
  const mounted = new Map<string, Mounted<Comment>>();

  // Gives the row a root of its own, so it outlives the call that asked for it. The owner passed
  // along lets its components find their context, but doesn't dispose of the root.
  function mount(first: Row<Comment>): Mounted<Comment> {
    return createRoot((dispose) => {
      const [row, setRow] = createSignal(first);
      const host = document.createElement("div");
      host.dataset.preventAutofocus = "";
      // `Show` hands its child an accessor, so a new record under the same key updates the row in
      // place and doesn't build it again.
      const saved = () => {
        const current = row();
        return current.kind === "comment" ? current.comment : undefined;
      };
      const draft = () => {
        const current = row();
        return current.kind === "draft" ? current.range : undefined;
      };
      insert(host, () => (
        <>
          <Show when={saved()}>{(comment) => <Saved comment={comment()} />}</Show>
          <Show when={draft()}>{(range) => <Draft range={range()} />}</Show>
        </>
      ));
      return { host, setRow, dispose };
    }, owner);
  }

  // Runs whenever the rows change. Without it, removed comments and closed drafts would keep their
  // computations alive.
  createEffect(() => {
    const keys = new Set(annotations().map(({ metadata }) => metadata.key));
    for (const [key, { dispose }] of mounted) {
      if (keys.has(key)) continue;
      dispose();
      mounted.delete(key);
    }
  });
  onCleanup(() => {
    // The roots are detached from the owner, so those still mounted have to be ended by hand.
    for (const { dispose } of mounted.values()) dispose();
  });

  /** "+" comments the selection when it is pressed on one of its lines, else its own line. */
  function pick({ lineNumber, side }: Line) {
    const { getHoverSelectedRange } = options;
    // When the host gives its own function, its null is an answer too and doesn't fall back to the
    // state's selection.
    const chosen = getHoverSelectedRange ? getHoverSelectedRange() : note.selected();
    const current = note.opened() === null ? chosen : null;
    note.openDraft(
      current && lineInSelectedRange(current, lineNumber, side)
        ? current
        : { start: lineNumber, end: lineNumber, ...(side && { side }) },
    );
  }

  return {
    note,
    annotations,
    renderAnnotation({ metadata }: LineAnnotation): HTMLElement {
      // The cast isn't checked: the annotations passed in have to be those of the memo above.
      const row = metadata as Row<Comment>;
      const known = mounted.get(row.key);
      if (known) {
        // Updates the drawn row through its signal and returns the same element, so an editor in
        // it keeps its caret.
        known.setRow(() => row);
        return known.host;
      }
      const next = mount(row);
      mounted.set(row.key, next);
      return next.host;
    },
    renderHoverUtility: (hovered: GetHoveredLine) =>
      createHoverCommentUtility(options.label, hovered, pick),
    onLineSelected(range: SelectedLineRange | null) {
      note.select(range);
      if (!range) note.leaveDraft();
    },
    // A null end leaves the selection standing unless the host asked for it to be cleared; the
    // draft is left in both cases.
    onLineSelectionEnd(range: SelectedLineRange | null) {
      if (range) return note.finishSelection(range);
      if (options.clearSelectionOnSelectionEndNull) note.select(null);
      note.leaveDraft();
    },
    onLineNumberSelectionEnd: note.openDraft,
  };
}
