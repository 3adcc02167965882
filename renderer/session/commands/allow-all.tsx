import { useParams } from "@solidjs/router";
import { useLanguage } from "../../foundation/language/context";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import {
  TolvoDialog,
  TolvoDialogActions,
  TolvoDialogQuestion,
} from "../../kit/dialog/tolvo-dialog";

/** From now on nothing the agent does is seen beforehand: that wants more than a slip of the hand. */
export function AllowAllDialog(props: { onConfirm: () => void }) {
  const { t } = useLanguage();
  const dialog = useDialog();
  const params = useParams<{ id?: string }>();
  const confirm = () => {
    props.onConfirm();
    dialog.close();
  };
  return (
    <TolvoDialog
      title={t(params.id ? "dialog.allowAll.title.session" : "dialog.allowAll.title.folder")}
      variant="form"
      fit
    >
      <TolvoDialogQuestion>
        <p>{t("dialog.allowAll.description")}</p>
      </TolvoDialogQuestion>
      <TolvoDialogActions>
        <TolvoButton variant="ghost" onClick={() => dialog.close()}>
          {t("common.cancel")}
        </TolvoButton>
        <TolvoButton variant="destructive" onClick={confirm}>
          {t("dialog.allowAll.button")}
        </TolvoButton>
      </TolvoDialogActions>
    </TolvoDialog>
  );
}
