import type { PromptEditor } from "./editor/editor";
import type { PromptHistory } from "./history/prompt-history";
import type { ComposerState } from "./state";

interface KeysInput {
  readonly editor: PromptEditor;
  readonly state: ComposerState;
  readonly history: PromptHistory;
  readonly submit: () => void;
  readonly abort: () => void;
  /** Whether the prompt was sent and waits for its files. */
  readonly isHeld: () => boolean;
  readonly holdBack: () => void;
  readonly isMac: boolean;
}

/** What the keys do in the field of the prompt, beside writing. */
export function createPromptKeys(input: KeysInput) {
  const { editor, state, history } = input;

  /** True when the field takes the key. */
  function leave(): boolean {
    if (state.mode() === "shell") state.setMode("normal");
    else if (input.isHeld()) input.holdBack();
    else if (state.isWorking()) input.abort();
    else if (input.isMac) editor.field()?.blur();
    else return false;
    return true;
  }

  function take(event: KeyboardEvent): boolean {
    const { key, code, shiftKey, ctrlKey, metaKey, altKey } = event;
    const isPlain = !shiftKey && !ctrlKey && !metaKey && !altKey;
    if (key === "Enter" && shiftKey) return editor.insertText("\n");
    if (editor.isImeComposing(event)) return false;

    if (key === "Escape") return leave();
    if (code === "KeyG" && ctrlKey && !metaKey && !altKey && !shiftKey) {
      const isWorking = state.isWorking();
      if (isWorking) input.abort();
      return isWorking;
    }
    if (key === "Backspace" && state.mode() === "shell" && !editor.field()?.textContent) {
      state.setMode("normal");
      return true;
    }
    if ((key === "ArrowUp" || key === "ArrowDown") && isPlain && editor.isCaret()) {
      return history.walk(key === "ArrowUp" ? "up" : "down", editor.caret());
    }
    if (key === "Enter") {
      // A blank prompt would stop the agent: that is for Escape.
      if (!event.repeat && !state.isBlank()) input.submit();
      return true;
    }
    return false;
  }

  return function onKeyDown(event: KeyboardEvent) {
    if (!take(event)) return;
    event.preventDefault();
    event.stopPropagation();
  };
}
