import { showToast } from "../kit/toast/toast";
import { refusalWay } from "./refusal-way";

/** The button that the reason names may lie behind a dialog that is open. */
export function tellFailure(description: string, title = "Erreur") {
  const way = refusalWay(description);
  return showToast({
    variant: "error",
    title,
    description,
    ...(way && { actions: [way] }),
  });
}
