/*
 * Shows the button for the current model, or one that connects a provider while no listed model
 * passes the attachment check. With a paid provider the button opens the popover to choose from,
 * and without one it opens the dialog for unpaid models. The lists are read while rendering, so
 * the control changes by itself when providers or models do. The popover and the connect button
 * get onDone, to hand the focus back when they are finished.
 */
import { lazy, onCleanup, type ParentProps, Show } from "solid-js";
import { useCommand } from "../../foundation/commands/context";
import { useLanguage } from "../../foundation/language/context";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { ProviderIcon } from "../../kit/icons/provider-icon";
import { Tooltip, TooltipKeybind } from "../../kit/tooltip/tooltip";
import { openProviderDialog } from "../../settings/providers/provider-dialog";
import { useLocal } from "../../state/models/local";
import { useProviders } from "../../state/models/providers";
import { tolvoSupportsRequiredAttachments } from "../../state/models/reference";
import { ComposerControlButton } from "./control-button";
import { ModelSelectorPopover } from "./model-selector";

const DialogSelectModelUnpaid = lazy(() => import("../../settings/models/select-model-unpaid"));

/** The model that answers, or the way to get one. */
export function ComposerModelControl(props: { onDone: () => void }) {
  const { model } = useLocal();
  const { t } = useLanguage();
  const { keybind } = useCommand();
  const providers = useProviders();
  // One fitting model is enough; an empty list gives false and so leads to the connect button.
  const hasCompatibleModel = () => model.list().some(tolvoSupportsRequiredAttachments);

  // Chooses what surrounds the label, while the label itself is written once below. Both branches
  // get the same children, so the icon, name and chevron stay alike whatever a press opens.
  const Selector = (inner: ParentProps) => (
    <Show
      when={providers.paid().length > 0}
      fallback={<FreeModelsButton>{inner.children}</FreeModelsButton>}
    >
      <ModelSelectorPopover onDone={props.onDone}>{inner.children}</ModelSelectorPopover>
    </Show>
  );

  return (
    <Show when={hasCompatibleModel()} fallback={<ConnectControl onDone={props.onDone} />}>
      <TooltipKeybind
        title={t("command.model.choose")}
        keybind={keybind("model.choose")}
        placement="top"
      >
        <Selector>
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
        </Selector>
      </TooltipKeybind>
    </Show>
  );
}

/** Without a paid provider the choice is small, and the way to more stands beside it. */
function FreeModelsButton(props: ParentProps) {
  const dialog = useDialog();
  const { model } = useLocal();
  return (
    <ComposerControlButton
      onClick={() => dialog.show(() => <DialogSelectModelUnpaid model={model} />)}
    >
      {props.children}
    </ComposerControlButton>
  );
}

function ConnectControl(props: { onDone: () => void }) {
  const dialog = useDialog();
  const { t } = useLanguage();
  let button: HTMLButtonElement | undefined;
  // It goes with the first model: what follows is to write to it.
  onCleanup(() => {
    // Cleanup runs while the button is still in the page, so this can see whether it has the
    // focus, which would be lost with it. The call waits a frame for the new control to stand; a
    // user who is elsewhere is left there.
    if (button && button === document.activeElement) requestAnimationFrame(props.onDone);
  });
  return (
    <Tooltip value={t("command.provider.connect")} placement="top">
      <ComposerControlButton ref={button} onClick={() => openProviderDialog(dialog)}>
        <OutlineIcon name="plus" />
        {t("command.provider.connect")}
      </ComposerControlButton>
    </Tooltip>
  );
}
