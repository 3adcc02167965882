import { useMutation } from "@tanstack/solid-query";
import { useLanguage } from "../../foundation/language/context";
import { useSync } from "../../sync/bundles/contexts";
import { showRequestError } from "../notices";

/** Switches a tool server of the route's folder on or off, or begins its sign-in. */
export function useMcpToggle() {
  const sync = useSync();
  const { t } = useLanguage();
  return useMutation(() => ({
    mutationFn: (name: string) => sync.mcp.toggle(name),
    onError: (error: unknown) => void showRequestError(t, error),
  }));
}
