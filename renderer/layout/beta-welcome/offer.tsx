import { createEffect, lazy } from "solid-js";
import { channel } from "../../chrome/titlebar/channel";
import { usePlatform } from "../../foundation/platform/context";
import { useDialog } from "../../kit/dialog/stack";
import type { CompanyScope } from "../companies/company-scope";
import { isFirstWindow } from "./first-window";

const DialogTolvoBetaWelcome = lazy(() => import("./dialog"));

const STORE = "ferrolin.settings.dat";
const DISMISSED = "tolvo.beta.welcome.dismissed";
/** In the window's own storage, which outlives its being loaded again. */
const GREETED = "tolvo.beta.welcome.greeted";

/** Outside of the component, which is built anew when the window changes its agent server. */
let isOffered = false;
let isFirst: Promise<boolean> | undefined;

/** Greets the users of a beta once a start, over the first company that it opens. */
export function offerBetaWelcome({ active, isLoading }: CompanyScope) {
  const dialog = useDialog();
  const settings = usePlatform().storage(STORE);
  isFirst ??= isFirstWindow();

  async function offer() {
    const dismissed = await settings.getItem(DISMISSED).catch(() => null);
    if (dismissed === "true" || sessionStorage.getItem(GREETED) || !(await isFirst)) return;
    sessionStorage.setItem(GREETED, "true");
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
