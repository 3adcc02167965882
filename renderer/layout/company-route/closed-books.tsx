import { createSignal, onCleanup, Show } from "solid-js";
import { folderMissing } from "../../../platform/accounting/records/refusals";
import { usePlatform } from "../../foundation/platform/context";
import { listen } from "../../foundation/window-events";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { leadKeysTo } from "../../kit/focusable";
import { showToast } from "../../kit/toast/toast";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { useSDK } from "../../sync/bundles/contexts";
import "./closed-books.css";

/** Stands over a company's screens while its books can't be used: another window may have closed them. */
export function ClosedBooks() {
  const platform = usePlatform();
  const { isReconnecting, reconnect } = createReconnection();
  onCleanup(listen("tolvo-reconnect", () => void reconnect()));
  /** What only the user can put right stays there to read. */
  const missing = () => {
    const reason = platform.dbError();
    return reason?.startsWith(folderMissing) ? reason : undefined;
  };
  return (
    <Show when={platform.dbReady() === false || isReconnecting()}>
      <div class="tolvo-canon-alert closed-books" role="status" lang="fr">
        {missing() ?? "Cette société n’est plus ouverte."}
        <TolvoButton size="small" disabled={isReconnecting()} onClick={reconnect}>
          {isReconnecting() ? "Reconnexion..." : "Reconnecter"}
        </TolvoButton>
      </div>
    </Show>
  );
}

/** Opens the company that the window shows, whichever is open now. */
export function createReconnection() {
  const platform = usePlatform();
  const { directory } = useSDK();
  const [isReconnecting, setReconnecting] = createSignal(false);

  async function reconnect() {
    const siren = getSirenFromWorktree(directory);
    if (!siren || isReconnecting()) return;
    setReconnecting(true);
    await platform.bootDatabase(siren).catch(() => {});
    setReconnecting(false);
    // The button that was pressed has gone.
    if (document.activeElement === document.body) {
      leadKeysTo(document.querySelector<HTMLElement>("[data-main-field]"));
    }
    showToast(
      platform.dbReady()
        ? { variant: "success", title: "Services reconnectés" }
        : {
            variant: "error",
            title: "Impossible de charger la société",
            description: platform.dbError(),
          },
    );
  }

  return { isReconnecting, reconnect };
}
