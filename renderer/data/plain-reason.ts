import { noBooksOpen, unknownOutcome } from "../../platform/accounting/records/refusals";
import { errorText } from "../foundation/values";
import { isTransientFetchError } from "./calls/failures";

/** Where it stands in a form, the form has the button itself. */
export const closedBooks =
  "Cette société n’est plus ouverte. «\u00a0Reconnecter\u00a0», en haut de la fenêtre, l’ouvre à nouveau.";

/** Why something failed, as people read it: without what only programs need of it. */
export function plainReason(error: unknown): string {
  const text = errorText(error);
  if (text.includes(noBooksOpen)) return closedBooks;
  return isTransientFetchError(error)
    ? "La comptabilité ne répond pas pour l’instant. Réessayez dans un moment."
    : text.replace(/^HTTP \d+: /, "");
}

/** Why a change failed: one that got no answer may have been made, and would be made twice. */
export const changeError = (error: unknown): unknown =>
  isTransientFetchError(error) ? new Error(unknownOutcome, { cause: error }) : error;
