/*
 * Builds a tabbed popover from a list of parts, each with a title, a count and a body.
 * `StatusTabs` goes through the list twice, first for the tab buttons and then for their contents,
 * and the title ties the two together. One exported body passes the servers alone, the other adds
 * what the folder's synced data tells of. Counts and bodies are functions, so they are read while
 * the tabs render and not when the list is made.
 */
import { For, type JSX } from "solid-js";
import { useLanguage } from "../../foundation/language/context";
import type { TextKey } from "../../i18n/dictionary";
import { Tabs } from "../../kit/tabs/tabs";
import { useSync } from "../../sync/bundles/contexts";
import { useGlobal } from "../../sync/bundles/global";
import { McpStatusList } from "./mcp-status-list";
import { ServerStatusList } from "./server-status-list";
import "./status.css";

interface Part {
  /**
   * Serves as the text's key and as the tab's value, so two parts of one popover must not share
   * it.
   */
  readonly title: TextKey;
  /**
   * Zero shows no number: 3 puts "3 " before the title, 0 leaves the title alone.
   */
  readonly count: () => number;
  readonly body: () => JSX.Element;
}

function StatusTabs(props: { parts: readonly Part[] }) {
  const { t } = useLanguage();
  return (
    <Tabs class="status-popover" variant="alt" aria-label={t("status.popover.ariaLabel")}>
      <Tabs.List>
        <For each={props.parts}>
          {({ title, count }) => (
            <Tabs.Trigger value={title}>
              {count() > 0 ? `${count()} ` : ""}
              {t(title)}
            </Tabs.Trigger>
          )}
        </For>
      </Tabs.List>
      <For each={props.parts}>
        {({ title, body }) => <Tabs.Content value={title}>{body()}</Tabs.Content>}
      </For>
    </Tabs>
  );
}

/**
 * Calls a hook, so it must run while a component is being set up, as both bodies do.
 */
function useServerPart(): Part {
  const { servers } = useGlobal();
  return {
    title: "status.popover.tab.servers",
    count: () => servers.list().length,
    body: () => <ServerStatusList />,
  };
}

/** For a popover outside of any folder: the servers alone. */
export const StatusPopoverServerBody = () => <StatusTabs parts={[useServerPart()]} />;

/** For a popover of a folder's screen: all that its agent works with. */
export function StatusPopoverBody() {
  // Needs a folder's data, which is why the body for the servers alone doesn't call it.
  const { data } = useSync();
  const { t } = useLanguage();
  // A config without plugins counts as an empty list, which gives the count 0 and the fallback
  // text.
  const plugins = () => data.config.plugin ?? [];
  return (
    <StatusTabs
      parts={[
        useServerPart(),
        {
          title: "status.popover.tab.mcp",
          // Of three servers with one not connected, the tab shows 2.
          count: () =>
            Object.values(data.mcp).filter(({ status }) => status === "connected").length,
          body: () => <McpStatusList />,
        },
        {
          title: "status.popover.tab.lsp",
          count: () => data.lsp.length,
          // The agent server has none to tell of.
          body: () => <p>{t("dialog.lsp.empty")}</p>,
        },
        {
          title: "status.popover.tab.plugins",
          count: () => plugins().length,
          body: () => (
            <For each={plugins()} fallback={<p>{t("dialog.plugins.empty")}</p>}>
              {(plugin) => (
                <div class="status-row">
                  <span class="status-dot" data-tone="success" />
                  {plugin}
                </div>
              )}
            </For>
          ),
        },
      ]}
    />
  );
}
