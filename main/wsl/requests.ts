/*
 * Connects pages to the WSL manager. Requests become manager calls after their arguments are
 * checked, and state events flow back through one subscription for each page. On systems without
 * WSL the stubs register the same channels, so a page gets a fixed state or a clear error there.
 */
import type { WslServersApi } from "../../bridge/api";
import { composedChannels, wslRequests } from "../../bridge/methods";
import type { WslServerState } from "../../bridge/wsl";
import type { PageMessages, ShellWindow } from "../../platform/shell/shell";
import { answerRequests, type Handlers } from "../requests";
import { checkDistro } from "./commands";
import { emptyState, type WslServerManager } from "./manager";
import { openWslTerminal } from "./terminal";

const unavailable = "WSL is only available on Windows";
const absentState: WslServerState = {
  ...emptyState,
  runtime: { available: false, version: null, error: unavailable },
};

/** Answers what pages ask of WSL. */
export function registerWslServerIpc(messages: PageMessages, manager: WslServerManager): void {
  // Arguments arrive from pages as unchecked values, so names and ids are validated before the
  // manager uses them. The terminal handler passes its name on directly because openWslTerminal
  // runs the same check.
  const handlers: Handlers<WslServersApi, typeof wslRequests> = {
    getState: () => manager.getState(),
    probeRuntime: () => manager.probeRuntime(),
    refreshDistros: () => manager.refreshDistros(),
    installWsl: () => manager.installWsl(),
    installDistro: (_caller, distro) => manager.installDistro(checkDistro(distro)),
    probeDistro: (_caller, distro) => manager.probeDistro(checkDistro(distro)),
    probeFerrolin: (_caller, distro) => manager.probeFerrolin(checkDistro(distro)),
    installFerrolin: (_caller, distro) => manager.installFerrolin(checkDistro(distro)),
    openTerminal: (_caller, distro) => openWslTerminal(distro),
    addServer: (_caller, distro) => manager.addServer(checkDistro(distro)),
    removeServer: (_caller, id) => manager.removeServer(checkServerId(id)),
    startServer: (_caller, id) => manager.startServer(checkServerId(id)),
  };
  answerRequests(messages, wslRequests, handlers);

  // Keyed by window, so that each page has at most one subscription and can end its own.
  const subscriptions = new Map<ShellWindow, () => void>();
  const unsubscribe = (page: ShellWindow) => {
    subscriptions.get(page)?.();
    subscriptions.delete(page);
  };
  messages.handle(composedChannels.wslSubscribe, (page) => {
    // A second subscription would send each event twice to the same page.
    if (subscriptions.has(page)) return;
    const stop = manager.subscribe((event) => page.push(composedChannels.wslEvent, event));
    subscriptions.set(page, stop);
    // Without this the manager would keep pushing to a window that is gone, and the map would keep
    // it in memory.
    page.on("closed", () => unsubscribe(page));
  });
  messages.handle(composedChannels.wslUnsubscribe, unsubscribe);
}

/** Answers on other systems than Windows. */
export function registerWslServerStubs(messages: PageMessages): void {
  for (const channel of Object.values(wslRequests)) {
    messages.handle(channel, () => {
      // Reading the state has to work, since it tells the page why WSL is missing; the other
      // requests fail with that reason.
      if (channel === wslRequests.getState) return absentState;
      throw new Error(unavailable);
    });
  }
  // This state never changes, so it is pushed once on subscribing and no subscription is kept.
  messages.handle(composedChannels.wslSubscribe, (page) =>
    page.push(composedChannels.wslEvent, { type: "state", state: absentState }),
  );
  messages.handle(composedChannels.wslUnsubscribe, () => undefined);
}

function checkServerId(id: unknown): string {
  // Looser than the check for names, because stored ids may be any text that is not empty. The id
  // is returned untrimmed, as it must equal the stored one.
  if (typeof id === "string" && id.trim()) return id;
  throw new Error("Invalid server id");
}
