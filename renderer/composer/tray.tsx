import { Show } from "solid-js";
import { useLanguage } from "../foundation/language/context";
import { OutlineIcon } from "../kit/icons/outline-icon";
import type { ComposerMode } from "./mode";
import { ComposerControlButton } from "./models/control-button";
import { ComposerEffortControl } from "./models/effort-control";
import { ComposerModelControl } from "./models/model-control";
import type { ComposerState } from "./state";

interface TrayProps {
  state: ComposerState;
  /** A choice was made, and the user goes on writing. */
  onDone: () => void;
  switchTo: (mode: ComposerMode) => void;
}

/** Who answers, or that a command is being written. */
export function PromptTray(props: TrayProps) {
  const { t } = useLanguage();
  return (
    <div class="tolvo-canon-input-tray tolvo-prompt-input-mode-tray">
      <Show
        when={props.state.mode() === "shell"}
        fallback={
          <Show when={!props.state.isLoading()}>
            <div class="tolvo-prompt-input-mode-row">
              <ComposerModelControl onDone={props.onDone} />
              <ComposerEffortControl onDone={props.onDone} />
            </div>
          </Show>
        }
      >
        <div class="tolvo-prompt-input-mode-row tolvo-prompt-input-mode-current">
          <OutlineIcon name="terminal" />
          {t("prompt.mode.shell")}
          <ComposerControlButton onClick={() => props.switchTo("normal")}>
            {t("common.cancel")}
          </ComposerControlButton>
        </div>
      </Show>
    </div>
  );
}
