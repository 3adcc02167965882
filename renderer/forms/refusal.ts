import { toaster } from "../kit/toast/toast";
import { tellFailure } from "./failure";

/** Tells why something can't be done as it stands; called without a reason, once it can, it ends the notice. */
export function createRefusal() {
  let told: { readonly id: number; readonly reason: string } | undefined;
  return (reason: string | undefined) => {
    if (told && told.reason !== reason) toaster.dismiss(told.id);
    told = reason ? { id: tellFailure(reason), reason } : undefined;
  };
}
