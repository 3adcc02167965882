import { createEffect, lazy } from "solid-js";
import { channel } from "../../chrome/titlebar/channel";
import { usePlatform } from "../../foundation/platform/context";
import { useDialog } from "../../kit/dialog/stack";
import type { CompanyScope } from "../companies/company-scope";

const DialogTolvoBetaWelcome = lazy(() => import("./dialog"));

const STORE = "ferrolin.settings.dat";
const DISMISSED = "tolvo.beta.welcome.dismissed";

/** Outside of the component, which is built anew when the window changes its agent server. */
let isOffered = false;

/** Greets the users of a beta once a window, over the first company that it opens. */
export function offerBetaWelcome({ active, isLoading }: CompanyScope) {
  const dialog = useDialog();
  const settings = usePlatform().storage(STORE);

  async function offer() {
    const dismissed = await settings.getItem(DISMISSED).catch(() => null);
    if (dismissed === "true") return;
    dialog.show(() => (
      <DialogTolvoBetaWelcome onDismiss={() => settings.setItem(DISMISSED, "true")} />
    ));
  }

  createEffect(() => {
    if (isOffered || channel === "prod" || isLoading() || !active()) return;
    isOffered = true;
    void offer();
  });
}
