import { closedBooks } from "../data/plain-reason";
import { announce } from "../foundation/window-events";
import { showToast } from "../kit/toast/toast";

/** The button that the reason names lies behind any dialog that is open. */
const reconnect = { label: "Reconnecter", onClick: () => announce("tolvo-reconnect") };

export const tellFailure = (description: string, title = "Erreur") =>
  showToast({
    ...{ variant: "error", title, description },
    ...(description === closedBooks && { actions: [reconnect] }),
  });
