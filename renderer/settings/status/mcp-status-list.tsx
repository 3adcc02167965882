/*
 * Draws a switch for each entry of sync.data.mcp, sorted by name. A click only asks for a toggle;
 * the switch and its dot follow the synced status.
 */
import { useMutation } from "@tanstack/solid-query";
import { For } from "solid-js";
import type { McpStatus } from "../../../platform/agent-server/client";
import { useLanguage } from "../../foundation/language/context";
import { Switch } from "../../kit/switch/switch";
import { useSync } from "../../sync/bundles/contexts";
import { showRequestError } from "../notices";

const tones: Readonly<Record<McpStatus["status"], string>> = {
  connected: "success",
  failed: "critical",
  disabled: "none",
  needs_auth: "warning",
  needs_client_registration: "warning",
};

/** The tool servers of the route's folder, each with its switch. */
export function McpStatusList() {
  const sync = useSync();
  const { t } = useLanguage();
  // One mutation serves all rows, so its variables tell which row is waiting.
  const toggle = useMutation(() => ({
    mutationFn: (name: string) => sync.mcp.toggle(name),
    onError: (error: unknown) => void showRequestError(t, error),
  }));
  const names = () => Object.keys(sync.data.mcp).sort((a, b) => a.localeCompare(b));

  return (
    <For each={names()} fallback={<p>{t("dialog.mcp.empty")}</p>}>
      {(name) => {
        // An entry can go while its row is still drawn; it then counts as disabled.
        const status = () => sync.data.mcp[name]?.status ?? "disabled";
        return (
          <Switch
            class="status-row"
            checked={status() === "connected"}
            disabled={toggle.isPending && toggle.variables === name}
            description={status() === "needs_auth" && t("mcp.auth.clickToAuthenticate")}
            onChange={() => {
              // Only the waiting row is disabled, so clicks on others get here and are dropped. A
              // second mutate would replace the variables and free the first row too early.
              if (!toggle.isPending) toggle.mutate(name);
            }}
          >
            <span class="status-dot" data-tone={tones[status()]} />
            {name}
          </Switch>
        );
      }}
    </For>
  );
}
