import type { Translate } from "../i18n/template";
import { showToast } from "../kit/toast/toast";
import { formatServerError } from "../sync/requests/server-error";

export const showRequestError = (t: Translate, error: unknown) =>
  showToast({
    variant: "error",
    title: t("common.requestFailed"),
    description: formatServerError(error, t),
  });
