/*
 * Keeps the platform's default server key in a signal, read on mount and again on refresh.
 */
import { createSignal, onMount } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { showRequestError } from "../notices";

/** The server with which new windows begin. */
export function useDefaultServer() {
  const platform = usePlatform();
  const { t } = useLanguage();
  // Null until the first read has ended, and also when no default is set.
  const [defaultKey, setDefaultKey] = createSignal<string | null>(null);

  const refresh = async () => void setDefaultKey(await platform.getDefaultServer());
  onMount(() => void refresh());

  return {
    defaultKey,
    refresh,
    async setDefault(key: string | null) {
      try {
        // Stored first, shown second: if storing fails, the signal keeps the former key.
        await platform.setDefaultServer(key);
        setDefaultKey(key);
      } catch (error) {
        showRequestError(t, error);
      }
    },
  };
}
