import { errorText } from "../foundation/values";
import { isTransientFetchError } from "./calls/failures";

/** Why something failed, as people read it: without what only programs need of it. */
export const plainReason = (error: unknown): string =>
  isTransientFetchError(error)
    ? "La comptabilité ne répond pas pour l’instant. Réessayez dans un moment."
    : errorText(error).replace(/^HTTP \d+: /, "");
