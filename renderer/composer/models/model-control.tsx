import { Show } from "solid-js";
import { useCommand } from "../../foundation/commands/context";
import { useLanguage } from "../../foundation/language/context";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { ProviderIcon } from "../../kit/icons/provider-icon";
import { Tooltip, TooltipKeybind } from "../../kit/tooltip/tooltip";
import { openProviderDialog } from "../../settings/providers/provider-dialog";
import { useLocal } from "../../state/models/local";
import { tolvoSupportsRequiredAttachments } from "../../state/models/reference";
import { ComposerControlButton } from "./control-button";
import { ModelSelectorPopover } from "./model-selector";

/** The model that answers, or the way to get one. */
export function ComposerModelControl(props: { onDone: () => void }) {
  const { model } = useLocal();
  const { t } = useLanguage();
  const { keybind } = useCommand();
  const hasCompatibleModel = () => model.list().some(tolvoSupportsRequiredAttachments);

  return (
    <Show when={hasCompatibleModel()} fallback={<ConnectControl />}>
      <TooltipKeybind
        title={t("command.model.choose")}
        keybind={keybind("model.choose")}
        placement="top"
      >
        <ModelSelectorPopover onDone={props.onDone}>
          <Show when={model.current()}>
            {(current) => (
              <ProviderIcon
                id={current().provider.id}
                class="tolvo-prompt-input-control-provider"
              />
            )}
          </Show>
          <span class="tolvo-prompt-input-control-label">
            {model.current()?.name ?? t("dialog.model.select.title")}
          </span>
          <OutlineIcon name="chevron-down" class="tolvo-prompt-input-select-chevron" />
        </ModelSelectorPopover>
      </TooltipKeybind>
    </Show>
  );
}

function ConnectControl() {
  const dialog = useDialog();
  const { t } = useLanguage();
  return (
    <Tooltip value={t("command.provider.connect")} placement="top">
      <ComposerControlButton onClick={() => openProviderDialog(dialog)}>
        <OutlineIcon name="plus" />
        {t("command.provider.connect")}
      </ComposerControlButton>
    </Tooltip>
  );
}
