import { createSignal } from "solid-js";
import { cloneSelectedLineRange, type SelectedLineRange } from "../lines/selected-lines";

type Range = SelectedLineRange | null;

/** What the host of a viewer keeps for its comments; the setters get copies. */
export interface LineCommentView {
  /** The id of the opened comment. */
  readonly opened: () => string | null;
  readonly setOpened: (id: string | null) => void;
  readonly selected: () => Range;
  readonly setSelected: (range: Range) => void;
  /** The lines of a comment being written. */
  readonly commenting: () => Range;
  readonly setCommenting: (range: Range) => void;
  /** Also told of each selection made here. */
  readonly syncSelected?: ((range: Range) => void) | undefined;
  /** Told of the lines of a hovered comment, in place of selecting them. */
  readonly hoverSelected?: ((range: SelectedLineRange) => void) | undefined;
}

interface OpenOptions {
  readonly cancelDraft?: boolean | undefined;
}

const copy = (range: Range) => range && cloneSelectedLineRange(range);

export function createLineCommentState(view: LineCommentView) {
  const [draft, setDraft] = createSignal("");
  /** The saved comment that is being changed, as it was. */
  const [editing, setEditing] = createSignal<{ id: string; text: string } | null>(null);

  function select(range: Range) {
    view.setSelected(copy(range));
    view.syncSelected?.(copy(range));
  }
  const closeComment = () => view.setOpened(null);
  function cancelDraft() {
    setDraft("");
    setEditing(null);
    view.setCommenting(null);
  }

  /** The user goes on elsewhere; what they wrote stays. */
  function leaveDraft() {
    if (draft().trim() === "") cancelDraft();
  }

  function finishSelection(range: SelectedLineRange) {
    closeComment();
    select(range);
    leaveDraft();
  }

  return {
    ...view,
    draft,
    setDraft,
    isOpen: (id: string) => view.opened() === id,
    isEditing: (id: string) => editing()?.id === id,
    select,
    cancelDraft,
    leaveDraft,
    reset() {
      cancelDraft();
      closeComment();
      view.setSelected(null);
    },
    openComment(id: string, range: SelectedLineRange, options: OpenOptions = {}) {
      if (options.cancelDraft) cancelDraft();
      view.setOpened(id);
      select(range);
    },
    toggleComment(id: string, range: SelectedLineRange, options: OpenOptions = {}) {
      if (options.cancelDraft) cancelDraft();
      view.setOpened(view.opened() === id ? null : id);
      select(range);
    },
    openDraft(range: SelectedLineRange) {
      const before = editing();
      const isChanged = before !== null && draft().trim() !== "" && draft() !== before.text;
      // One comment is written at a time, and this one's text has its place on other lines.
      if (isChanged) return finishSelection(range);
      const begun = before ? "" : draft();
      cancelDraft();
      setDraft(begun);
      closeComment();
      select(range);
      view.setCommenting(copy(range));
    },
    openEditor(id: string, range: SelectedLineRange, text: string) {
      cancelDraft();
      closeComment();
      select(range);
      setEditing({ id, text });
      setDraft(text);
    },
    hoverComment(range: SelectedLineRange) {
      if (view.hoverSelected) view.hoverSelected(cloneSelectedLineRange(range));
      else select(range);
    },
    finishSelection,
  };
}
