import { toaster } from "../kit/toast/toast";
import { tellFailure } from "./failure";

/** Notices of why something can't be done as it stands: they are over once it can. */
export function createRefusals() {
  const shown = new Map<string, number>();
  const add = (reason: string, title?: string) => {
    shown.set(reason, tellFailure(reason, title));
  };
  return {
    add,
    /** Those that hold now: all others end. */
    set(reasons: readonly string[]) {
      for (const [reason, id] of shown) {
        if (reasons.includes(reason)) continue;
        toaster.dismiss(id);
        shown.delete(reason);
      }
      for (const reason of reasons) add(reason);
    },
  };
}
