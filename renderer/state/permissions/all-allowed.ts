import { useParams } from "@solidjs/router";
import { useSDK } from "../../sync/bundles/contexts";
import { usePermission } from "./context";

/** Whether the agent does everything without asking, in the session on screen or in those to come. */
export function useAllAllowed() {
  const permission = usePermission();
  const { directory } = useSDK();
  const params = useParams<{ id?: string }>();
  const isFolderOn = () => permission.isAutoAcceptingDirectory(directory);
  const isOn = () => (params.id ? permission.isAutoAccepting(params.id, directory) : isFolderOn());

  return {
    isOn,
    toggle() {
      const wasOn = isOn();
      if (params.id) permission.toggleAutoAccept(params.id, directory);
      else permission.toggleAutoAcceptDirectory(directory);
      // Who ends it in one session doesn't want it in the next ones.
      if (wasOn && isFolderOn()) permission.toggleAutoAcceptDirectory(directory);
    },
  };
}
