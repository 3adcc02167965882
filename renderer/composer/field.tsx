import { useCommand } from "../foundation/commands/context";
import { useLanguage } from "../foundation/language/context";
import { TolvoIconButton } from "../kit/button/tolvo-icon-button";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { TooltipKeybind } from "../kit/tooltip/tooltip";
import { usePrompt } from "../state/prompt/context";
import type { PromptAttachments } from "./attachments/attachments";
import type { PromptEditor } from "./editor/editor";
import { createExample, promptPlaceholder } from "./placeholder";
import type { ComposerState } from "./state";

interface FieldProps {
  editor: PromptEditor;
  state: ComposerState;
  attachments: PromptAttachments;
  /** The prompt was sent, and waits for its files or its session. */
  isHeld: boolean;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** The text being written, with its two buttons floating below it. */
export function PromptField(props: FieldProps) {
  const { t } = useLanguage();
  const prompt = usePrompt();
  const { mode, commentCount, isNew, isBeginning } = props.state;
  const example = createExample(isBeginning);
  const placeholderWith = (example?: string) =>
    promptPlaceholder({ mode: mode(), commentCount: commentCount(), example, t });
  const placeholder = () => placeholderWith(isNew() ? t(example()) : undefined);
  const isShell = () => mode() === "shell";

  /** The empty parts around the text belong to it. */
  function onMouseDown(event: MouseEvent) {
    const isOnText = event.target instanceof Node && props.editor.field()?.contains(event.target);
    if (isOnText || (event.target instanceof Element && event.target.closest("button"))) return;
    event.preventDefault();
    props.editor.focus();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the text box inside is the control
    <div class="tolvo-prompt-input-body" data-mode={mode()} onMouseDown={onMouseDown}>
      <div class="tolvo-prompt-input-scroll">
        {/* biome-ignore lint/a11y/useSemanticElements: a text area can't hold pills */}
        <div
          {...props.editor.events}
          class="tolvo-prompt-input-editor"
          role="textbox"
          data-main-field
          tabIndex={0}
          aria-multiline="true"
          aria-readonly={!prompt.ready()()}
          // Examples take turns; a voice would read each as a new name.
          aria-label={placeholderWith()}
          contentEditable
          inputMode="text"
          autocapitalize={isShell() ? "off" : "sentences"}
          autocorrect={isShell() ? "off" : "on"}
          spellcheck={!isShell()}
          on:keydown={props.onKeyDown}
          onPaste={(event) => void props.attachments.onPaste(event)}
        />
        {/* Elements that come or go would end what one undo takes back. */}
        <div
          class="tolvo-prompt-input-placeholder"
          aria-hidden="true"
          hidden={!prompt.ready()() || prompt.dirty()}
        >
          {placeholder()}
        </div>
      </div>
      <div class="tolvo-prompt-input-fade" aria-hidden="true" />
      <AttachButton isOff={isShell()} onClick={() => void props.attachments.pick()} />
      <SendButton state={props.state} isHeld={props.isHeld} />
    </div>
  );
}

function AttachButton(props: { isOff: boolean; onClick: () => void }) {
  const { t } = useLanguage();
  const { keybind } = useCommand();
  return (
    <div
      class="tolvo-prompt-input-corner"
      data-side="left"
      data-off={props.isOff ? "" : undefined}
      aria-hidden={props.isOff}
    >
      <TooltipKeybind
        title={t("prompt.action.attachFile")}
        keybind={keybind("file.attach")}
        placement="top"
      >
        <TolvoIconButton
          icon="plus"
          class="tolvo-prompt-input-attach"
          data-action="prompt-attach"
          aria-label={t("prompt.action.attachFile")}
          disabled={props.isOff}
          onClick={(event) => {
            // A second chooser would open behind the first one.
            if (event.detail < 2) props.onClick();
          }}
        />
      </TooltipKeybind>
    </div>
  );
}

function SendButton(props: Pick<FieldProps, "state" | "isHeld">) {
  const { t } = useLanguage();
  const { mode, isStopping, isBlank } = props.state;
  const isOff = () => isBlank() && !isStopping();
  const label = () => t(isStopping() ? "prompt.action.stop" : "prompt.action.send");
  const icon = () => {
    if (isStopping()) return "square";
    return mode() === "shell" ? "corner-down-left" : "arrow-up";
  };
  return (
    <div class="tolvo-prompt-input-corner" data-side="right">
      <TooltipKeybind
        title={label()}
        keybind={t(isStopping() ? "common.key.esc" : "common.key.enter")}
        placement="top"
        disabled={isOff()}
      >
        <button
          type="submit"
          class="tolvo-canon-send tolvo-prompt-input-submit"
          data-action="prompt-submit"
          data-stopping={isStopping() ? "true" : undefined}
          aria-label={label()}
          aria-busy={props.isHeld}
          disabled={isOff()}
          onClick={(event) => {
            // By the second press of a double click, the button would stop what the first one sent.
            if (event.detail > 1) event.preventDefault();
          }}
          tabIndex={mode() === "shell" ? -1 : undefined}
        >
          <OutlineIcon name={icon()} />
        </button>
      </TooltipKeybind>
    </div>
  );
}
