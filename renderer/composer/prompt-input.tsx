/*
 * Joins the parts of the composer: the state, a history, an editor, attachments, the sending and
 * the keys, most of them built from those before. The button, the form and the key handler end in
 * the same send, which focuses the field and then submits. Three effects deal with what comes from
 * outside or goes there: the field for the caller, a change of route, and a prompt to edit. The
 * commands for attaching and for the two modes use the same functions as the view.
 */
import { useParams } from "@solidjs/router";
import { createEffect, on, onCleanup, Show } from "solid-js";
import { useCommand } from "../foundation/commands/context";
import { useLanguage } from "../foundation/language/context";
import { usePlatform } from "../foundation/platform/context";
import { listen } from "../foundation/window-events";
import { classNames } from "../kit/classes";
import { usePrompt } from "../state/prompt/context";
import type { PromptContextItem } from "../state/prompt/context-items";
import { clonePrompt, type Prompt } from "../state/prompt/parts";
import { createPromptAttachments } from "./attachments/attachments";
import { PromptDragOverlay } from "./attachments/drag-overlay";
import { PromptContextItems } from "./context/context-items";
import { PromptImageAttachments } from "./context/image-attachments";
import { createPromptEditor } from "./editor/editor";
import { PromptField } from "./field";
import { createPromptHistory } from "./history/prompt-history";
import { createPromptKeys } from "./keys";
import type { ComposerMode } from "./mode";
import { createPromptSubmit } from "./sending/submit";
import { createComposerState } from "./state";
import { PromptTray } from "./tray";
import "./prompt-input.css";

/** A prompt that was written before and goes on being written. */
interface EditedPrompt {
  readonly id: string;
  readonly prompt: Prompt;
  readonly context: readonly PromptContextItem[];
}

export interface PromptInputProps {
  /** Gets the editable element, to give it the focus. */
  ref?: ((field: HTMLElement) => void) | undefined;
  class?: string | undefined;
  edit?: EditedPrompt | undefined;
  onEditLoaded?: (() => void) | undefined;
  /** A prompt leaves the field. */
  onSubmit?: (() => void) | undefined;
  /** The user stops the agent. */
  onAbort?: (() => void) | undefined;
}

/**
 * Where the user writes to the agent: `<PromptInput ref={…} onSubmit={…} />`, wherever the services of a
 * session's route are. It follows the route by itself, without an id to a session that its prompt begins.
 */
export function PromptInput(props: PromptInputProps) {
  const prompt = usePrompt();
  const params = useParams<{ dir: string; id?: string }>();
  const platform = usePlatform();
  const state = createComposerState();
  const history = createPromptHistory(state.mode);
  // An edit ends the walk through history, and what stands in the field is then the user's own.
  const editor = createPromptEditor({ onEdit: history.leave });
  const attachments = createPromptAttachments(editor);
  const { submit, abort, isHeld, holdBack } = createPromptSubmit({
    ...state,
    history,
    // Read from props at the call, because a handler taken here once would miss a later one.
    onSubmit: () => props.onSubmit?.(),
    onAbort: () => props.onAbort?.(),
  });
  // A press on the send button can take the focus, so it goes back to the field before the prompt
  // leaves.
  const send = () => {
    editor.focus();
    void submit();
  };
  const onKeyDown = createPromptKeys({
    editor,
    state,
    history,
    submit: send,
    abort: () => void abort(),
    isHeld,
    holdBack,
    isMac: platform.os === "macos",
  });
  const switchTo = (mode: ComposerMode) => {
    state.setMode(mode);
    // The frame lets the view of the new mode appear before the field is focused.
    requestAnimationFrame(editor.focus);
  };
  registerCommands({ mode: state.mode, switchTo, attach: () => void attachments.pick() });

  createEffect(() => {
    const field = editor.field();
    // The field is missing until it is rendered, and the effect runs again once it is there.
    if (field) props.ref?.(field);
  });
  // Both parts count: a new session in folder d gives "d/undefined", which differs from "d/ses_1".
  // Deferred, so the first route resets nothing; after that, shell mode and a place in history do
  // not carry over to another session.
  createEffect(
    on(
      () => `${params.dir}/${params.id}`,
      () => {
        state.setMode("normal");
        history.leave();
      },
      { defer: true },
    ),
  );
  // Tracks the id alone: on() does not track what the body reads, so changing the prompt in here
  // does not run it again. New content under the same id is not loaded.
  createEffect(
    on(
      () => props.edit?.id,
      () => {
        // The id also changes when editing ends, and then the field stays as it is.
        if (!props.edit) return;
        // What stands in the field makes way; the arrow keys bring it back.
        if (!state.isBlank()) history.add(clonePrompt(prompt.current()), history.comments());
        // The old items go first, so the edited prompt carries its own context and no other.
        for (const { key } of prompt.context.items()) prompt.context.remove(key);
        for (const item of props.edit.context) prompt.context.add(item);
        prompt.set(props.edit.prompt);
        history.leave();
        switchTo("normal");
        // Called last, when the caller can drop its copy because everything has been taken over.
        props.onEditLoaded?.();
      },
      { defer: true },
    ),
  );

  return (
    <div class="tolvo-prompt-input-root">
      <form
        class={classNames("tolvo-canon-input-card tolvo-prompt-input-card", props.class)}
        data-dragging={attachments.dragged() ? "true" : undefined}
        onSubmit={(event) => {
          event.preventDefault();
          send();
        }}
      >
        <PromptContextItems items={state.contextItems()} />
        <PromptImageAttachments attachments={state.images()} onRemove={attachments.removeImage} />
        <PromptField
          editor={editor}
          state={state}
          attachments={attachments}
          isHeld={isHeld()}
          onKeyDown={onKeyDown}
        />
        <Show when={attachments.dragged()}>{(kind) => <PromptDragOverlay type={kind()} />}</Show>
      </form>
      <PromptTray state={state} onDone={editor.focus} switchTo={switchTo} />
    </div>
  );
}

/**
 * The mode comes as a function and is read inside the registered one, so that disabled follows the
 * current mode. This has to be called while the component is set up, since the contexts and the
 * cleanup belong to it.
 */
function registerCommands(input: {
  mode: () => ComposerMode;
  switchTo: (mode: ComposerMode) => void;
  attach: () => void;
}) {
  const { mode, switchTo, attach } = input;
  const { t } = useLanguage();
  onCleanup(listen("tolvo-attach-files", attach));
  useCommand().register("prompt-input", () => [
    {
      id: "file.attach",
      title: t("prompt.action.attachFile"),
      description: t("command.file.attach.description"),
      category: t("command.category.file"),
      keybind: "mod+u",
      disabled: mode() !== "normal",
      onSelect: attach,
    },
    {
      id: "prompt.mode.shell",
      title: t("command.prompt.mode.shell"),
      category: t("command.category.session"),
      keybind: "mod+shift+x",
      disabled: mode() === "shell",
      onSelect: () => switchTo("shell"),
    },
    {
      id: "prompt.mode.normal",
      title: t("command.prompt.mode.normal"),
      category: t("command.category.session"),
      keybind: "mod+shift+e",
      disabled: mode() === "normal",
      onSelect: () => switchTo("normal"),
    },
  ]);
}
