import { createEffect } from "solid-js";
import { usePlatform } from "../../foundation/platform/context";
import { showToast } from "../../kit/toast/toast";

/** Customers have them: their owner must know that the backup he restored did not. */
export function tellInvoicesBack() {
  const platform = usePlatform();
  createEffect(() => {
    const numbers = platform.invoicesBack();
    if (numbers.length === 0 || !platform.dbReady()) return;
    const found =
      numbers.length > 1
        ? "Ces factures manquaient à la sauvegarde. Elles sont reprises de leurs PDF, sous leurs numéros"
        : "Cette facture manquait à la sauvegarde. Elle est reprise de son PDF, sous son numéro";
    showToast({
      persistent: true,
      title: numbers.length > 1 ? "Factures retrouvées" : "Facture retrouvée",
      description: `${found}\u00a0: ${numbers.join(", ")}.`,
      actions: [{ label: "Fermer", onClick: "dismiss" }],
    });
  });
}
