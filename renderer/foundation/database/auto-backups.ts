import { errorText } from "../values";
import { announce } from "../window-events";

const PERIOD = 3_600_000;
/** The screens of a company that has just opened come first. */
const AFTER_OPENING = 10_000;
/** Nobody asked for this notice, which lies over what one has just opened. */
const AT_A_GLANCE = 2_000;

/**
 * Has the open company backed up when it is due, which the main process knows. Answers what to call
 * when books have opened: hardly anybody keeps the application open for an hour.
 */
export function startAutoBackups(company: {
  open: () => string | undefined;
  isReady: () => boolean;
  /** False when none was due. */
  backUp: (siren: string) => Promise<boolean>;
}): () => void {
  let isRunning = false;

  async function backUp(siren: string) {
    try {
      if (!(await company.backUp(siren))) return;
      const title = "Sauvegarde automatique effectuée";
      announce("tolvo-toast", { title, variant: "success", duration: AT_A_GLANCE });
    } catch (error) {
      // A closed company has no backup due. An open one would go without, and nobody would know.
      if (!company.isReady()) return;
      const title = "La sauvegarde automatique a échoué";
      announce("tolvo-toast", { title, description: errorText(error), variant: "error" });
    }
  }

  async function look() {
    const siren = company.open();
    if (!siren || isRunning) return;
    isRunning = true;
    await backUp(siren);
    isRunning = false;
  }

  setInterval(look, PERIOD);
  return () => setTimeout(look, AFTER_OPENING);
}
