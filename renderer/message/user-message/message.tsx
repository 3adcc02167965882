/*
 * Draws a message of the user from its parts. `readPrompt` sorts them into text, attachments,
 * dropped files and mentions, and all that is shown derives from that one memo. Files become tiles
 * or pictures, the text is cut into highlighted spans, and a last line carries agent, model and
 * time with the buttons. Clicks leave by three ways: a window event opens a file, the dialog stack
 * shows a picture, and the caller's action reverts.
 */
import { createMemo, createSignal, For, Show } from "solid-js";
import type { FilePart, Message as MessageInfo, Part } from "../../../platform/agent-server/client";
import { capitalise } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { useI18n } from "../../i18n/ui";
import { IconButton } from "../../kit/button/icon-button";
import { useDialog } from "../../kit/dialog/stack";
import { FileIcon } from "../../kit/icons/file-icon";
import { Tooltip } from "../../kit/tooltip/tooltip";
import { withFileNames } from "../../state/prompt/dropped-files";
import { CopyButton } from "../copy-button";
import { useData } from "../data";
import { clockTime } from "../formats";
import { ImagePreview } from "../image-preview/image-preview";
import { modelName } from "../parts/texts";
import { WhenResting } from "../when-resting";
import { highlightSegments, readPrompt } from "./segments";
import "./message.css";

/**
 * The spaces don't break, so a line can't end or begin with the dot.
 */
const SEPARATOR = "\u00a0\u00b7\u00a0";

/**
 * Without `revert` there is no button for it. What it returns is awaited, so it must hand back its
 * promise for the button to stay disabled until the work is over.
 */
export interface MessageActions {
  /** Takes the conversation back to before this message; tells of a failure itself. */
  revert?: ((place: { sessionID: string; messageID: string }) => unknown) | undefined;
}

interface MessageProps {
  message: MessageInfo;
  parts: readonly Part[];
  actions?: MessageActions | undefined;
}

interface FileTileProps {
  readonly name: string;
  readonly type: "file" | "directory";
  /** Where it lies, if it can be shown. */
  readonly path?: string | undefined;
}

function FileTile(props: FileTileProps) {
  // A function, since JSX makes real nodes in Solid: each branch below needs its own.
  const content = () => (
    <>
      <FileIcon node={{ path: props.name, type: props.type }} />
      <span>{props.name}</span>
    </>
  );
  return (
    <Show
      when={props.path}
      fallback={
        <div data-slot="user-message-file" title={props.name}>
          {content()}
        </div>
      }
    >
      {(path) => (
        <button
          type="button"
          data-slot="user-message-file"
          title={props.name}
          onClick={() => announce("openfile", { path: path() })}
        >
          {content()}
        </button>
      )}
    </Show>
  );
}

/**
 * Only images can be opened here. Another type, such as "application/pdf", becomes a tile without
 * a path, which is no button.
 */
function Attachment(props: { file: FilePart }) {
  const i18n = useI18n();
  const dialog = useDialog();
  const name = () => props.file.filename ?? i18n.t("ui.message.attachment.alt");

  return (
    <Show
      when={props.file.mime.startsWith("image/")}
      fallback={<FileTile name={name()} type="file" />}
    >
      <button
        type="button"
        data-slot="user-message-image"
        onClick={() => dialog.show(() => <ImagePreview src={props.file.url} alt={name()} />)}
      >
        <img src={props.file.url} alt={name()} />
      </button>
    </Show>
  );
}

function RevertButton(props: { revert: () => unknown }) {
  const i18n = useI18n();
  // Keeps a second click from starting another revert while the first is under way.
  const [busy, setBusy] = createSignal(false);
  const label = () => i18n.t("ui.message.revertMessage");

  async function revert() {
    setBusy(true);
    try {
      await props.revert();
    } catch {
      // `revert` has told the failure already.
    } finally {
      // Also after a failure, so that the user can try again.
      setBusy(false);
    }
  }

  // Cancelling the default of the mouse press leaves the focus and the selected text where they
  // are.
  return (
    <Tooltip value={label()} placement="top">
      <IconButton
        icon="reset"
        variant="ghost"
        aria-label={label()}
        disabled={busy()}
        onMouseDown={(event) => event.preventDefault()}
        onClick={(event) => {
          event.stopPropagation();
          // Nothing needs to wait for it or catch from it: `revert` swallows what is thrown.
          void revert();
        }}
      />
    </Tooltip>
  );
}

/** What the user said: files above, words in a bubble, and under the pointer what can be done with them. */
export function Message(props: MessageProps) {
  const i18n = useI18n();
  const data = useData();
  const prompt = createMemo(() => readPrompt(props.parts));
  const text = () => prompt().text;
  const segments = createMemo(() =>
    highlightSegments(text(), prompt().references, prompt().agents),
  );

  const meta = () => {
    const { message } = props;
    // The type allows two shapes: a message with a `model` of its own, or one that is itself
    // handed to `modelName`.
    const model = "model" in message ? message.model : message;
    // Empty pieces are dropped before joining, so a model without a name leaves no dot standing
    // alone.
    return [
      capitalise(message.agent),
      modelName(data.store, model),
      clockTime(i18n.locale()).format(message.time.created),
    ]
      .filter(Boolean)
      .join(SEPARATOR);
  };

  // Each block has its own condition. A prompt that consists only of dropped files has no words
  // left for a bubble, but its text isn't empty, so the last line stays. Without any text that
  // line is missing, and with it the buttons to revert and copy.
  return (
    <div data-component="user-message">
      <Show when={prompt().attachments.length + prompt().dropped.length > 0}>
        <div data-slot="user-message-attachments">
          <For each={prompt().attachments}>{(file) => <Attachment file={file} />}</For>
          <For each={prompt().dropped}>{(file) => <FileTile {...file} />}</For>
        </div>
      </Show>
      <Show when={segments().some((segment) => segment.text.trim())}>
        <div data-slot="user-message-text">
          <For each={segments()}>
            {(segment) => <span data-highlight={segment.type}>{segment.text}</span>}
          </For>
        </div>
      </Show>
      <Show when={text()}>
        <div data-slot="user-message-meta">
          <WhenResting>
            <span>{meta()}</span>
            <Show when={props.actions?.revert}>
              {(revert) => (
                <RevertButton
                  revert={() =>
                    revert()({ sessionID: props.message.sessionID, messageID: props.message.id })
                  }
                />
              )}
            </Show>
            <CopyButton
              text={() => withFileNames(text())}
              label={i18n.t("ui.message.copyMessage")}
            />
          </WhenResting>
        </div>
      </Show>
    </div>
  );
}
