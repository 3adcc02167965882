/*
 * Shows a lasting toast with the invoice numbers that the platform reports, once there are some
 * and the database is ready. The numbers pass through inRuns, which uses nextOf to find the
 * consecutive ones.
 */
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
        ? "Ces factures manquaient dans la sauvegarde. Elles sont reprises de leurs PDF, avec leurs numéros"
        : "Cette facture manquait dans la sauvegarde. Elle est reprise de son PDF, avec son numéro";
    showToast({
      persistent: true,
      title: numbers.length > 1 ? "Factures retrouvées" : "Facture retrouvée",
      description: `${found}\u00a0: ${inRuns(numbers)}.`,
      actions: [{ label: "Fermer", onClick: "dismiss" }],
    });
  });
}

/** "FA-2026-0007 à FA-2026-0012, WEB-2026-0003": a month's worth would fill the page. */
export function inRuns(numbers: readonly string[]): string {
  // Nothing is sorted: a number joins a run only when it directly follows the run's last one in
  // the input.
  const runs: string[][] = [];
  for (const number of numbers) {
    const last = runs.at(-1);
    if (last && nextOf(last.at(-1) ?? "") === number) last.push(number);
    else runs.push([number]);
  }
  return runs.flatMap((run) => (run.length > 2 ? `${run[0]} à ${run.at(-1)}` : run)).join(", ");
}

/**
 * Padding to the former length keeps the zeros: "FA-2026-0009" gives "FA-2026-0010", while 9999
 * grows to 10000.
 */
const nextOf = (number: string) =>
  number.replace(/\d+$/, (digits) => String(Number(digits) + 1).padStart(digits.length, "0"));
