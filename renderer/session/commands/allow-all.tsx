import { useParams } from "@solidjs/router";
import { useLanguage } from "../../foundation/language/context";
import { TolvoConfirmation } from "../../kit/dialog/confirmation";

/** From now on nothing the agent does is seen beforehand: that wants more than a slip of the hand. */
export function AllowAllDialog(props: { onConfirm: () => void }) {
  const { t } = useLanguage();
  const params = useParams<{ id?: string }>();
  return (
    <TolvoConfirmation
      title={t(params.id ? "dialog.allowAll.title.session" : "dialog.allowAll.title.folder")}
      action={t("dialog.allowAll.button")}
      onConfirm={props.onConfirm}
    >
      <p>{t("dialog.allowAll.description")}</p>
    </TolvoConfirmation>
  );
}
