import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { relayedUrls } from "../../bridge/addresses";
import { subscriptions } from "../../bridge/methods";
import type { Shell, ShellWindow } from "../../platform/shell/shell";
import { removeRuntimeConfig } from "../agent-server/runtime-config";
import type { SidecarHandle } from "../agent-server/spawn";
import type { Application } from "../application";
import { releaseChannel } from "../build-settings";
import { initLogger, log, logScoped } from "../logs/logger";
import { applyNetworkSettings } from "../network/outgoing";
import { sanitizeInheritedStore } from "../settings/sanitize";
import { settingsStores } from "../settings/stores";
import { registerShellIpc } from "../shell-requests";
import { createUpdater } from "../updates/updater";
import { isExternalUrl } from "../windows/addresses";
import { createAppWindows } from "../windows/windows";
import { createPinchZoom } from "../windows/zoom";
import { startAgentServer } from "./agent-server";
import { DeepLinks, linkScheme, linksAmong } from "./deep-links";
import { identityOf, prepareOnboardingTest } from "./identity";
import { completeLoading, showLongStart } from "./loading-window";
import { StartProgress } from "./progress";
import { shutdownServices } from "./shutdown";

/**
 * Starts the application; resolves when its first window is open. The browser and the agent server
 * start side by side, since the window waits for both.
 */
export async function runDesktopMain(shell: Shell, programFolder: string): Promise<void> {
  const { app } = shell;
  const onboardingTest = process.env.FERROLIN_TEST_ONBOARDING === "1";
  // The agent server serves no pages of its own.
  process.env.FERROLIN_DISABLE_EMBEDDED_WEB_UI = "true";

  const application = identify(shell, onboardingTest);
  const { userData, stores } = application;
  startLog(userData);
  log.info("app starting", { version: app.version, packaged: app.packaged, onboardingTest });

  let mainWindow: ShellWindow | undefined;
  let loadingWindow: ShellWindow | undefined;
  let sidecar: SidecarHandle | undefined;

  const links = new DeepLinks(() => mainWindow);
  if (process.env.TOLVO_DEBUGGING_PORT) {
    app.appendSwitch("remote-debugging-port", process.env.TOLVO_DEBUGGING_PORT);
  }
  const isFirst = await app.lock((args) => {
    const urls = linksAmong(args);
    if (urls.length > 0) log.info("deep link received via second-instance", { urls });
    links.queueDeepLinks(urls);
    void mainWindow?.show();
  });
  if (!isFirst) return app.exit(0);
  links.queueDeepLinks(linksAmong(process.argv));
  app.onOpenUrl((url) => {
    log.info("deep link received via open-url", { url });
    links.queueDeepLinks([url]);
  });

  const stopServices = () =>
    shutdownServices({
      stopDatabase: async () => {},
      sidecar: () => sidecar,
      removeConfig: () => removeRuntimeConfig(userData),
    });
  app.onQuit(stopServices);

  const server = startAgentServer(application, programFolder, {
    onSqliteProgress(report) {
      progress.setInitStep({ phase: "sqlite_waiting" });
      for (const window of [loadingWindow, mainWindow]) {
        window?.push(subscriptions.onSqliteMigrationProgress, report);
      }
    },
    onReady(handle) {
      sidecar = handle;
    },
  });
  // While the server starts, this process has time.
  server
    .then(() => applyNetworkSettings((text, error) => log.warn(text, { error })))
    .catch(() => {});
  const progress = new StartProgress(server.then(({ credentials }) => credentials));

  const windows = createAppWindows(shell.windows, stores);
  const pinchZoom = createPinchZoom(shell.windows, stores);
  const updater = createUpdater({
    feed: undefined,
    currentVersion: app.version,
    dialogs: shell.dialogs,
    stop: stopServices,
  });
  const loadingComplete = new Promise<void>((loadingWindowComplete) => {
    registerShellIpc({
      ...application,
      windowConfig: { updaterEnabled: updater.enabled, version: app.version },
      progress,
      links,
      windows,
      pinchZoom,
      updater,
      loadingWindowComplete,
      shutdownServices: stopServices,
    });
  });
  shell.windows.configure({
    folder: join(programFolder, "../renderer"),
    bridgeScript: readFileSync(join(programFolder, "../bridge/bridge.js"), "utf8"),
    isExternalUrl,
    interceptRequests: relayedUrls,
    onConsole: (level, text) => logScoped("renderer", text, undefined, level),
    onZoomGesture: pinchZoom.gesture,
  });

  await app.ready();
  if (!onboardingTest) sanitizeInheritedStore(stores, userData);
  app.registerScheme(linkScheme).catch((error: unknown) => {
    log.warn("failed to register link scheme", { error });
  });

  const { needsMigration, ended } = await server;
  if (needsMigration) loadingWindow = await showLongStart(ended, windows.createLoadingWindow);
  await ended;
  progress.setInitStep({ phase: "done" });
  if (loadingWindow) await completeLoading(loadingWindow, loadingComplete);
  mainWindow = await windows.createMainWindow();
  await loadingWindow?.close();
}

function identify(shell: Shell, onboardingTest: boolean): Application {
  const { app } = shell;
  const { name, id } = identityOf(releaseChannel, app.packaged);
  const folders = onboardingTest
    ? prepareOnboardingTest()
    : { userData: join(app.folders.appData, id) };
  app.identify({ name, id, ...folders });
  const { userData } = folders;
  try {
    mkdirSync(userData, { recursive: true });
    process.chdir(userData);
  } catch {}
  return { shell, name, channel: releaseChannel, userData, stores: settingsStores(userData) };
}

/** One failed service must not take the others, and the user's work, with it. */
function startLog(userData: string): void {
  initLogger(userData);
  process.on("uncaughtException", (error) => log.error("uncaught exception", { error }));
  process.on("unhandledRejection", (error) => log.error("unhandled rejection", { error }));
}
