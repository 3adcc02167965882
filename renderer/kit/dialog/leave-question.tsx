/*
 * Asks whether to stay in a dialog or leave it and lose what was entered. It closes nothing and
 * keeps no state: each button only calls `onStay` or `onLeave`, and the caller has to act on the
 * answer.
 */
import { useI18n } from "../../i18n/ui";
import { TolvoButton } from "../button/tolvo-button";
import { TolvoDialog, TolvoDialogActions, TolvoDialogQuestion } from "./tolvo-dialog";

/** Asked before a dialog closes with what somebody entered in it. */
export function LeaveQuestion(props: { onStay: () => void; onLeave: () => void }) {
  const { t } = useI18n();
  return (
    <TolvoDialog title={t("ui.dialog.leave.title")} variant="form" fit>
      <TolvoDialogQuestion>
        <p>{t("ui.dialog.leave.description")}</p>
      </TolvoDialogQuestion>
      <TolvoDialogActions>
        <TolvoButton variant="ghost" onClick={props.onStay}>
          {t("ui.common.back")}
        </TolvoButton>
        <TolvoButton variant="destructive" onClick={props.onLeave}>
          {t("ui.common.close")}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
