/*
 * Shows an error toast when the platform reports lost books for the active company and its
 * database is ready, with a button that opens the company's settings.
 */
import { createEffect } from "solid-js";
import { usePlatform } from "../../foundation/platform/context";
import { announce } from "../../foundation/window-events";
import { showToast } from "../../kit/toast/toast";
import type { CompanyScope } from "./company-scope";

/** Empty books look like those of a company without any work: their owner must hear why. */
export function tellLostBooks(scope: Pick<CompanyScope, "active">) {
  const platform = usePlatform();
  // The effect runs again when the active company or the database's state changes; this keeps the
  // same loss from being told twice in a row.
  let told: string | undefined;
  createEffect(() => {
    const siren = platform.lostBooks();
    // A report that comes too early isn't marked as told, so it still shows later.
    if (!siren || siren === told || siren !== scope.active() || !platform.dbReady()) return;
    told = siren;
    showToast({
      variant: "error",
      persistent: true,
      title: "Comptabilité introuvable",
      description:
        "Son dossier n’est plus sur le disque, et une comptabilité vide a pris sa place. Avant de continuer, importez une sauvegarde, au bas des informations.",
      actions: [
        {
          label: "Ouvrir les informations",
          onClick: () => announce("tolvo-open-settings", { tab: "company" }),
        },
        { label: "Fermer", onClick: "dismiss" },
      ],
    });
  });
}
