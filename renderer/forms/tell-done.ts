import { listen } from "../foundation/window-events";
import { showToast, toaster } from "../kit/toast/toast";

/** The notice of what was done last: what one offers to take back, the next one may have built on. */
let told: number | undefined;
function endTold() {
  if (told !== undefined) toaster.dismiss(told);
  told = undefined;
}
// In another company it would mislead, and nothing could be taken back.
listen("tolvo-company-scope-changed", endTold);

/** Long enough to read what goes with it, or to take back what was clicked too soon. */
export function tellDone(title: string, description?: string, takeBack?: () => void) {
  endTold();
  told = showToast({
    variant: "success",
    title,
    description,
    duration: 12_000,
    ...(takeBack && { actions: [{ label: "Annuler", onClick: takeBack }] }),
  });
}
