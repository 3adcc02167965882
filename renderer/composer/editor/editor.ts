import { useParams } from "@solidjs/router";
import { createEffect, createMemo, createSignal } from "solid-js";
import { pause } from "../../foundation/pause";
import { usePrompt } from "../../state/prompt/context";
import { keepForDraft } from "../../state/prompt/early-typing";
import {
  clonePrompt,
  DEFAULT_PROMPT,
  type ImagePromptPart,
  isPromptEqual,
  type Prompt,
  promptText,
} from "../../state/prompt/parts";
import {
  endsField,
  getCursorPosition,
  isCaret,
  revealCaret,
  selectedText,
  selectText,
  setCursorPosition,
} from "./caret";
import { change, deleteLineFeed, endOfChange, insert } from "./edits";
import {
  createPill,
  isNormalizedEditor,
  layOut,
  layOutText,
  type Pill,
  parseEditor,
} from "./layout";

/** Line feeds as the field has them, and none of the invisible spaces of web pages. */
const cleanText = (text: string) => text.replace(/\r\n?|\v/g, "\n").replaceAll("\u200b", "");

/**
 * The field of the prompt. What the user does there is written to the prompt of the place on screen, and
 * what others do to that prompt shows in the field.
 */
export function createPromptEditor(input: { onEdit: () => void }) {
  const prompt = usePrompt();
  const params = useParams<{ dir: string; id?: string }>();
  const [field, setField] = createSignal<HTMLElement>();
  const [isComposing, setComposing] = createSignal(false);

  const wanted = createMemo(() =>
    clonePrompt(prompt.current()).filter(({ type }) => type !== "image"),
  );
  /** What stands in the field, as it was last read or written. */
  let shown: Prompt = DEFAULT_PROMPT;
  let shownPlace: string | undefined;
  let isShowing = false;
  let lastCaret: number | undefined;

  const images = () =>
    prompt.current().filter((part): part is ImagePromptPart => part.type === "image");

  function putCaret(editor: HTMLElement, position = prompt.cursor()) {
    setCursorPosition(editor, position ?? Number.POSITIVE_INFINITY);
    revealCaret(editor);
  }

  function show(editor: HTMLElement, next: Prompt, isSamePlace: boolean) {
    const isFocused = document.activeElement === editor;
    // A field that was sent begins anew, and undoing never brings the words of another session.
    const canUndo = isFocused && isSamePlace && promptText(next) !== "";
    isShowing = true;
    if (!canUndo || !change(editor, next)) editor.replaceChildren(layOut(next));
    isShowing = false;
    shown = next;
    lastCaret = undefined;
    if (isFocused) putCaret(editor);
  }

  createEffect(() => {
    const [editor, next, place] = [field(), wanted(), `${params.dir}/${params.id}`];
    const isSamePlace = place === shownPlace;
    if (!editor || (isComposing() && isSamePlace)) return;
    shownPlace = place;
    if (!isPromptEqual(shown, next) || !isNormalizedEditor(editor)) show(editor, next, isSamePlace);
  });

  function onInput(event: InputEvent) {
    const editor = field();
    if (!editor || isShowing) return;
    input.onEdit();
    const before = promptText(shown);
    shown = parseEditor(editor);
    // Browsers put the caret before a pill that comes back.
    if (event.inputType.startsWith("history") && isCaret(editor)) {
      setCursorPosition(editor, endOfChange(before, promptText(shown)));
    }
    const isEmpty = images().length === 0 && /^\n*$/.test(promptText(shown));
    if (isEmpty) {
      shown = DEFAULT_PROMPT;
      if (prompt.dirty()) prompt.reset();
    } else prompt.set([...shown, ...images()], getCursorPosition(editor));
  }

  function focus() {
    field()?.focus();
  }

  function insertText(text: string): boolean {
    focus();
    const editor = field();
    if (!editor) return false;
    const clean = cleanText(text);
    const end = clean.endsWith("\n") && endsField(editor) ? "\n" : "";
    return insert(editor, ...layOutText(clean + end));
  }

  /** A text that was dragged here comes without its looks. */
  function takeDrop(event: InputEvent) {
    const [place] = event.getTargetRanges();
    event.preventDefault();
    focus();
    if (place) getSelection()?.collapse(place.startContainer, place.startOffset);
    insertText(event.dataTransfer?.getData("text/plain") ?? "");
  }

  /** Takes the files among the selected words along, which browsers leave out. */
  function take(target: DataTransfer | null): boolean {
    const editor = field();
    if (!editor || isCaret(editor)) return false;
    target?.setData("text/plain", selectedText(editor));
    return true;
  }
  function copy(event: ClipboardEvent) {
    if (!take(event.clipboardData)) return;
    event.preventDefault();
    if (event.type === "cut") document.execCommand("delete");
  }

  return {
    field,
    focus,
    /** Where the caret is, or would be if the field had the focus. */
    caret: () => {
      const editor = field();
      const isFocused = editor !== undefined && document.activeElement === editor;
      return (isFocused ? getCursorPosition(editor) : lastCaret) ?? prompt.cursor() ?? 0;
    },
    isCaret: () => {
      const editor = field();
      return editor !== undefined && isCaret(editor);
    },
    /** The end of the word that an input method composes: until then the field is its own. */
    async composed() {
      while (isComposing()) await pause(50);
    },
    /** Input methods tell of their keys in three ways, none of them always. */
    isImeComposing: (event: KeyboardEvent) =>
      event.isComposing || isComposing() || event.keyCode === 229,
    insertText,
    /** A pill stands at the end, in the place of the "@" and the letters that were begun there. */
    addPill(pill: Pill): boolean {
      focus();
      const editor = field();
      if (!editor) return false;
      setCursorPosition(editor, Number.POSITIVE_INFINITY);
      const caret = getCursorPosition(editor) ?? 0;
      const [word = ""] = /@\S*$/.exec(promptText(shown).slice(0, caret)) ?? [];
      if (word) selectText(editor, caret - word.length, caret);
      return insert(editor, createPill(pill), " ");
    },
    events: {
      ref: setField,
      onInput,
      onCopy: copy,
      onCut: copy,
      onDragStart: (event: DragEvent) => void take(event.dataTransfer),
      onCompositionStart: () => setComposing(true),
      onCompositionEnd: () => requestAnimationFrame(() => setComposing(false)),
      onBeforeInput(event: InputEvent) {
        const editor = field();
        const { inputType, data } = event;
        // A prompt that is still being read must not be written over.
        if (!prompt.ready()()) {
          event.preventDefault();
          keepForDraft(event);
        }
        // It has no formats.
        else if (inputType.startsWith("format")) event.preventDefault();
        else if (inputType === "insertFromDrop") takeDrop(event);
        else if (inputType === "insertText" && data?.includes("\n")) {
          // Dictated, or typed by a program: browsers would make a block of each line.
          event.preventDefault();
          insertText(data);
        } else if (editor && inputType === "deleteContentForward" && isCaret(editor)) {
          if (deleteLineFeed(editor, event.getTargetRanges())) event.preventDefault();
        }
      },
      onBlur() {
        setComposing(false);
        const editor = field();
        lastCaret = editor && getCursorPosition(editor);
      },
      // A browser puts the caret to the start when it wasn't a click that gave the focus.
      onFocus() {
        const editor = field();
        if (editor && isCaret(editor) && getCursorPosition(editor) === 0) {
          putCaret(editor, lastCaret);
        }
      },
    },
  };
}

export type PromptEditor = ReturnType<typeof createPromptEditor>;
