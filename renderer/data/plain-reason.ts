import { noBooksOpen } from "../../platform/accounting/records/refusals";
import { errorText } from "../foundation/values";
import { isTransientFetchError } from "./calls/failures";

/** Why something failed, as people read it: without what only programs need of it. */
export function plainReason(error: unknown): string {
  const text = errorText(error);
  if (text.includes(noBooksOpen)) {
    return "Cette société n’est plus ouverte. « Reconnecter », en haut de la fenêtre, l’ouvre à nouveau.";
  }
  return isTransientFetchError(error)
    ? "La comptabilité ne répond pas pour l’instant. Réessayez dans un moment."
    : text.replace(/^HTTP \d+: /, "");
}
