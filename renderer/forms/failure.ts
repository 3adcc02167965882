import { isTransientFetchError } from "../data/calls/failures";
import { errorText } from "../foundation/values";
import { showToast } from "../kit/toast/toast";

export const failureText = (error: unknown): string =>
  isTransientFetchError(error)
    ? "La comptabilité ne répond pas pour l’instant. Réessayez dans un moment."
    : errorText(error);

export const tellFailure = (description: string, title = "Erreur") =>
  showToast({ variant: "error", title, description });
