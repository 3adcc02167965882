/*
 * Turns a failed request's error into readable text and passes it on with general wording.
 */
import { tellFailure } from "../forms/failure";
import type { Translate } from "../i18n/template";
import { formatServerError } from "../sync/requests/server-error";

export const showRequestError = (t: Translate, error: unknown) =>
  tellFailure(formatServerError(error, t), t("common.requestFailed"));
