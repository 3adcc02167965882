import { errorText } from "../values";
import { announce } from "../window-events";

const PERIOD = 3_600_000;

/** Has the open company backed up when it is due, which the main process knows. */
export function startAutoBackups(company: {
  open: () => string | undefined;
  isReady: () => boolean;
  /** False when none was due. */
  backUp: (siren: string) => Promise<boolean>;
}): void {
  let isRunning = false;

  async function backUp(siren: string) {
    try {
      if (!(await company.backUp(siren))) return;
      announce("tolvo-toast", { title: "Sauvegarde automatique effectuee", variant: "success" });
    } catch (error) {
      // A closed company has no backup due. An open one would go without, and nobody would know.
      if (!company.isReady()) return;
      const title = "La sauvegarde automatique a échoué";
      announce("tolvo-toast", { title, description: errorText(error), variant: "error" });
    }
  }

  setInterval(async () => {
    const siren = company.open();
    if (!siren || isRunning) return;
    isRunning = true;
    await backUp(siren);
    isRunning = false;
  }, PERIOD);
}
