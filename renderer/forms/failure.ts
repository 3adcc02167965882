import { showToast } from "../kit/toast/toast";
import { wayOn } from "./way-on";

/** The button that the reason names may lie behind a dialog that is open. */
export function tellFailure(description: string, title = "Erreur") {
  const way = wayOn(description);
  return showToast({
    ...{ variant: "error", title, description },
    ...(way && { actions: [way] }),
  });
}
