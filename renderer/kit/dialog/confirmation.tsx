import type { ParentProps } from "solid-js";
import { useI18n } from "../../i18n/ui";
import { TolvoButton } from "../button/tolvo-button";
import { useDialog } from "./stack";
import { TolvoDialog, TolvoDialogActions, TolvoDialogQuestion } from "./tolvo-dialog";

interface ConfirmationProps extends ParentProps {
  title: string;
  /** On the button that does it. */
  action: string;
  disabled?: boolean;
  /** What only can't be undone destroys nothing. */
  variant?: "primary";
  onConfirm: () => void;
}

/** Asks before something that nobody can take back. */
export function TolvoConfirmation(props: ConfirmationProps) {
  const { t } = useI18n();
  const dialog = useDialog();
  // At once: the work may take a while, and a second press would ask for it again.
  const confirm = () => {
    dialog.close();
    props.onConfirm();
  };
  return (
    <TolvoDialog title={props.title} variant="form" fit>
      <TolvoDialogQuestion>{props.children}</TolvoDialogQuestion>
      <TolvoDialogActions>
        <TolvoButton variant="ghost" onClick={() => dialog.close()}>
          {t("ui.common.cancel")}
        </TolvoButton>
        <TolvoButton
          variant={props.variant ?? "destructive"}
          disabled={props.disabled}
          onClick={confirm}
        >
          {props.action}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
