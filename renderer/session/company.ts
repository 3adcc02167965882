import { createSignal, onCleanup } from "solid-js";
import { usePlatform } from "../foundation/platform/context";
import { listen } from "../foundation/window-events";

/** SIREN of the company that the window works for: undefined until it is known, null without one. */
export function followCompany() {
  const platform = usePlatform();
  const [siren, setSiren] = createSignal<string | null>();

  onCleanup(
    listen("tolvo-company-scope-changed", (scope) => {
      if (scope?.mode === "company") setSiren(scope.siren ?? null);
    }),
  );
  platform.getLastSessionSiren().then(
    // A company that was chosen meanwhile counts.
    (last) => setSiren((known) => (known === undefined ? (last ?? null) : known)),
    () => {},
  );
  return siren;
}
