import { createEffect, createSignal, on, onCleanup } from "solid-js";
import { listen } from "../foundation/window-events";
import type { CompanyScope } from "./companies/company-scope";

const LONGEST_MS = 2_500;

/** From the company's database to the first screen of it: a moment in which the window is empty. */
export function createSpaceHint(scope: CompanyScope, isExpected: () => boolean) {
  const [visible, setVisible] = createSignal(false);
  let isReady = false;
  let left: string | null | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function hide() {
    clearTimeout(timer);
    setVisible(false);
  }

  createEffect(
    on(scope.isLoading, (isLoading, wasLoading) => {
      if (isLoading) {
        isReady = false;
        left = scope.active();
        hide();
        // Whoever stays with a company, since the other one can't be opened, has its screen already.
      } else if (wasLoading && isExpected() && !isReady && scope.active() !== left) {
        setVisible(true);
        timer = setTimeout(hide, LONGEST_MS);
      }
    }),
  );
  createEffect(() => {
    if (!isExpected()) hide();
  });
  onCleanup(
    listen("tolvo-route-content-ready", () => {
      isReady = true;
      hide();
    }),
  );
  onCleanup(hide);
  return visible;
}
