/*
 * Shows below the field either the choice of model and effort or, in shell mode, a label with a
 * way back to normal. The mode comes from the shared composer state, while changes go out through
 * switchTo and onDone. Beside both stands a warning button for as long as everything is allowed.
 */
import { Show } from "solid-js";
import { useCommand } from "../foundation/commands/context";
import { useLanguage } from "../foundation/language/context";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { TooltipKeybind } from "../kit/tooltip/tooltip";
import { useAllAllowed } from "../state/permissions/all-allowed";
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
  // The props are read through the object and not taken apart, since Solid would otherwise lose
  // track of their changes. In normal mode the choices stay away until agents and models have
  // loaded; the way out of shell mode doesn't wait for that.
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
      <AllAllowedControl onDone={props.onDone} />
    </div>
  );
}

/** Nobody forgets that the agent asks nothing, and one press ends it. */
function AllAllowedControl(props: Pick<TrayProps, "onDone">) {
  const { t } = useLanguage();
  const { keybind, trigger } = useCommand();
  const allAllowed = useAllAllowed();
  return (
    <Show when={allAllowed.isOn()}>
      <TooltipKeybind
        title={t("command.permissions.autoaccept.disable")}
        keybind={keybind("permissions.autoaccept")}
        placement="top"
      >
        <ComposerControlButton
          data-tone="warning"
          onClick={() => {
            // The button triggers the same command whose keys the tooltip shows, so both ways do
            // the same. It is there only while allAllowed is on, which is why a command that is
            // titled here as disabling can be triggered without asking for the state first.
            trigger("permissions.autoaccept");
            props.onDone();
          }}
        >
          <OutlineIcon name="triangle-alert" />
          {t("prompt.allAllowed")}
        </ComposerControlButton>
      </TooltipKeybind>
    </Show>
  );
}
