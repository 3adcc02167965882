import { createSignal, onCleanup } from "solid-js";
import { usePlatform } from "../foundation/platform/context";
import { listen } from "../foundation/window-events";
import { getSirenFromWorktree } from "../state/layout/company-folder";
import { useSDK } from "../sync/bundles/contexts";

/**
 * SIREN of the company that the page works for: undefined until it is known, null without one. It is
 * told again when the company's books were opened anew.
 */
export function followCompany() {
  const platform = usePlatform();
  const own = getSirenFromWorktree(useSDK().directory);
  const [siren, setSiren] = createSignal<string | null | undefined>(own, { equals: false });

  onCleanup(
    listen("tolvo-company-scope-changed", (scope) => {
      if (scope?.mode !== "company") return;
      // The page of a company that was left is about to end, and keeps what it has until then.
      if (!own || own === scope.siren) setSiren(scope.siren ?? null);
    }),
  );
  if (own) return siren;
  platform.getLastSessionSiren().then(
    (last) => {
      // A company that was chosen meanwhile counts.
      if (siren() === undefined) setSiren(last ?? null);
    },
    () => {},
  );
  return siren;
}
