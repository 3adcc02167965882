import { createSignal } from "solid-js";
import { plainReason } from "../data/plain-reason";
import { tellFailure } from "./failure";

/** Work that a button starts: once at a time, and a failure is told under the given title. */
export function createTask(failed = "Erreur") {
  const [running, setRunning] = createSignal(false);
  return {
    running,
    async start(work: () => Promise<unknown>): Promise<void> {
      if (running()) return;
      setRunning(true);
      try {
        await work();
      } catch (error) {
        tellFailure(plainReason(error), failed);
      } finally {
        setRunning(false);
      }
    },
  };
}
