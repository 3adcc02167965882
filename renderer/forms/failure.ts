import { showToast } from "../kit/toast/toast";

export const tellFailure = (description: string, title = "Erreur") =>
  showToast({ variant: "error", title, description });
