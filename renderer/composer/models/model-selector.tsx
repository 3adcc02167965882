/*
 * Puts the model list in a popover behind the composer's button, and again in a dialog. The
 * popover's open state is held here, and its closing decides where the focus goes: onDone is
 * called after a choice, or when the focus has come back to the trigger. The dialog has no such
 * callback and closes through the dialog stack when a model is chosen.
 */
import { createSignal, createUniqueId, lazy, type ParentProps } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { useDialog } from "../../kit/dialog/stack";
import { TolvoDialog, TolvoDialogMenu } from "../../kit/dialog/tolvo-dialog";
import { Popover } from "../../kit/popover/popover";
import { openProviderDialog } from "../../settings/providers/provider-dialog";
import { ComposerControlButton } from "./control-button";
import { TolvoModelSelectorList } from "./model-list";

const DialogManageModels = lazy(() => import("../../settings/models/manage-models"));

interface ModelSelectorPopoverProps {
  /** The user is done here, and has not gone elsewhere. */
  onDone: () => void;
}

/** The model in use; pressed, it offers the others. */
export function ModelSelectorPopover(props: ParentProps<ModelSelectorPopoverProps>) {
  const dialog = useDialog();
  const { t } = useLanguage();
  const [isOpen, setOpen] = createSignal(false);
  // Lets the check after closing recognise the trigger without a reference to it.
  const triggerId = createUniqueId();

  function changeOpen(open: boolean) {
    setOpen(open);
    if (open) return;
    // A press elsewhere takes the focus there.
    requestAnimationFrame(() => {
      // The frame leaves time for the closing popover to give the focus back to its trigger.
      if (document.activeElement?.id === triggerId) props.onDone();
    });
  }
  // Closes the popover before the dialog opens; if the dialog has the focus a frame later, the
  // check in changeOpen leaves it there.
  const leaveFor = (open: () => void) => () => {
    changeOpen(false);
    open();
  };

  return (
    <Popover
      open={isOpen()}
      onOpenChange={changeOpen}
      placement="top-start"
      class="tolvo-canon-menu tolvo-model-popover"
      triggerAs={ComposerControlButton}
      triggerProps={{ id: triggerId }}
      trigger={props.children}
    >
      <h2 class="sr-only">{t("dialog.model.select.title")}</h2>
      <TolvoModelSelectorList
        onSelect={() => {
          // Not changeOpen, since a choice hands the focus on wherever it stands.
          setOpen(false);
          requestAnimationFrame(props.onDone);
        }}
        onConnectProvider={leaveFor(() => openProviderDialog(dialog))}
        onManage={leaveFor(() => dialog.show(() => <DialogManageModels />))}
      />
    </Popover>
  );
}

/** The same choice as a dialog, for the command of the keyboard and of the palette. */
export function DialogSelectModel() {
  const dialog = useDialog();
  const { t } = useLanguage();
  return (
    <TolvoDialog title={t("dialog.model.select.title")} variant="picker">
      <TolvoDialogMenu class="tolvo-model-popover tolvo-model-dialog-menu">
        <TolvoModelSelectorList
          onSelect={dialog.close}
          onConnectProvider={() => openProviderDialog(dialog)}
          onManage={() => dialog.show(() => <DialogManageModels />)}
        />
      </TolvoDialogMenu>
    </TolvoDialog>
  );
}
