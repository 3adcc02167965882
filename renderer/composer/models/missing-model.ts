import { useLanguage } from "../../foundation/language/context";
import { useDialog } from "../../kit/dialog/stack";
import { showToast } from "../../kit/toast/toast";
import { openProviderDialog } from "../../settings/providers/provider-dialog";
import { useLocal } from "../../state/models/local";

/** Says that nobody can answer yet, and leads to the providers where there is no model to choose. */
export function useMissingModelNotice() {
  const { t } = useLanguage();
  const { model } = useLocal();
  const dialog = useDialog();
  return () => {
    const connect = {
      label: t("command.provider.connect"),
      onClick: () => openProviderDialog(dialog),
    };
    const isConnected = model.list().length > 0;
    const missing = isConnected ? "modelAgentRequired" : "providerRequired";
    showToast({
      title: t(`prompt.toast.${missing}.title`),
      description: t(`prompt.toast.${missing}.description`),
      actions: isConnected ? [] : [connect],
    });
  };
}
