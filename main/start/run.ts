import { readFileSync } from "node:fs";
import { join } from "node:path";
import { relayedUrls } from "../../bridge/addresses";
import { subscriptions } from "../../bridge/methods";
import type { Shell, ShellWindow } from "../../platform/shell/shell";
import type { AgentServer } from "../agent-server/agent-server";
import { prepareAgentEnv } from "../agent-server/environment";
import { removeRuntimeConfig } from "../agent-server/runtime-config";
import type { Application } from "../application";
import { releaseChannel } from "../build-settings";
import type { CompanyServices } from "../companies/services";
import { initLogger, log, logScoped } from "../logs/logger";
import { sanitizeInheritedStore } from "../settings/sanitize";
import { settingsStores } from "../settings/stores";
import { registerShellIpc } from "../shell-requests";
import { createUpdater } from "../updates/updater";
import { keepTry, openFeed, settleVersion, WindowSigns } from "../updates/versions";
import { recordErrorEvent, recordStart, startUsage, stopUsage } from "../usage/usage";
import { isExternalUrl } from "../windows/addresses";
import { lastRequestsSent } from "../windows/last-requests";
import { createAppWindows } from "../windows/windows";
import { createPinchZoom } from "../windows/zoom";
import { startWslServers } from "../wsl/start";
import { startAgentServer } from "./agent-server";
import { openCompanies } from "./companies";
import { DeepLinks, linkScheme, linksAmong } from "./deep-links";
import { identityOf, keepGivenPaths, prepareOnboardingTest } from "./identity";
import { completeLoading, showLongStart } from "./loading-window";
import { StartProgress } from "./progress";
import { shutdownServices } from "./shutdown";
import { completeSurroundings } from "./surroundings";

/** What ends with the application, as far as its start has come. */
interface Running {
  agentServer?: AgentServer;
  companies?: CompanyServices;
  stopWslServers?: () => void;
}

/**
 * Starts the application; resolves when its first window is open. The browser, its page and the
 * agent server start side by side: the page waits for the server by itself.
 */
export async function runDesktopMain(shell: Shell, programFolder: string): Promise<void> {
  const { app } = shell;
  const onboardingTest = process.env.FERROLIN_TEST_ONBOARDING === "1";
  // The agent server serves no pages of its own.
  process.env.FERROLIN_DISABLE_EMBEDDED_WEB_UI = "true";

  const application = identify(shell, onboardingTest);
  const { userData, stores } = application;
  startLog(userData);
  startUsage(application);
  log.info("app starting", { version: app.version, packaged: app.packaged, onboardingTest });

  const links = new DeepLinks(() => shell.windows.all()[0]);
  if (!(await isOnlyInstance(shell, links))) {
    await keepTry(app.version);
    return app.exit(0);
  }

  const running: Running = {};
  const stopServices = () =>
    shutdownServices({
      stopDatabase: async () => running.companies?.databases.stop(),
      stopServer: async () => running.agentServer?.stop(),
      removeConfig: () => removeRuntimeConfig(userData),
    });
  app.onQuit(async () => {
    running.stopWslServers?.();
    await lastRequestsSent();
    await Promise.all([stopUsage(), running.companies?.databases.close(), stopServices()]);
  });

  const surroundings = { packaged: app.packaged, channel: application.channel };
  prepareAgentEnv(userData, surroundings);
  const server = startAgentServer(application, programFolder, {
    onSqliteProgress(report) {
      progress.setInitStep({ phase: "sqlite_waiting" });
      for (const window of shell.windows.all()) {
        window.push(subscriptions.onSqliteMigrationProgress, report);
      }
    },
    onReturn: () => void running.companies?.reopenBooks(),
  });
  const progress = new StartProgress(server.then(({ credentials }) => credentials));
  // While the server starts, this process has time.
  const prepared = server.then(async ({ server, requests }) => {
    running.agentServer = server;
    running.companies = await openCompanies(application, programFolder, requests);
    running.stopWslServers = await startWslServers(application);
  });
  prepared.catch(() => {});
  void completeSurroundings(surroundings, server);
  const signs = new WindowSigns();
  void settleVersion(shell, server, signs);

  const windows = createAppWindows(shell.windows, stores);
  const restart = async () => {
    await windows.keepForRestart().catch((error: unknown) => {
      log.warn("windows not kept for the restart", { error });
    });
    await app.relaunch();
    // Its user stayed.
    windows.forgetRestart();
  };
  // A version whose window fails leaves them to the one that takes its place.
  void signs.works.then((works) => works && windows.forgetRestart());
  const pinchZoom = createPinchZoom(shell.windows, stores);
  const updater = createUpdater({
    feed: await openFeed(application, restart),
    currentVersion: app.version,
    dialogs: shell.dialogs,
  });
  const loadingComplete = new Promise<void>((loadingWindowComplete) => {
    registerShellIpc({
      ...application,
      windowConfig: { updaterEnabled: updater.enabled, version: app.version },
      progress,
      signs,
      links,
      windows,
      restart,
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
    onConsole(level, text) {
      logScoped("renderer", text, undefined, level);
      if (level === "error") signs.erred();
    },
    onZoomGesture: pinchZoom.gesture,
  });

  await app.ready();
  if (!onboardingTest) sanitizeInheritedStore(stores, userData);
  app.registerScheme(linkScheme).catch((error: unknown) => {
    log.warn("failed to register link scheme", { error });
  });

  const { needsMigration, ended } = await server;
  const done = ended.then(() => progress.setInitStep({ phase: "done" }));
  await prepared;
  let loadingWindow: ShellWindow | undefined;
  if (needsMigration) {
    loadingWindow = await showLongStart(done, windows.createLoadingWindow);
    await done;
    if (loadingWindow) await completeLoading(loadingWindow, loadingComplete);
  }
  recordStart(await windows.createFirstWindows());
  await loadingWindow?.close();
}

/** A later start hands its links over to the running application, which then shows itself. */
function isOnlyInstance({ app, windows }: Shell, links: DeepLinks): Promise<boolean> {
  links.queueDeepLinks(linksAmong(process.argv));
  app.onOpenUrl((url) => {
    log.info("deep link received via open-url", { url });
    links.queueDeepLinks([url]);
  });
  // Whoever reaches it may do all that the pages may.
  if (process.env.TOLVO_DEBUGGING_PORT && !app.packaged) {
    app.appendSwitch("remote-debugging-port", process.env.TOLVO_DEBUGGING_PORT);
  }
  return app.lock((args) => {
    const urls = linksAmong(args);
    if (urls.length > 0) log.info("deep link received via second-instance", { urls });
    links.queueDeepLinks(urls);
    void windows.all()[0]?.show();
  });
}

function identify(shell: Shell, onboardingTest: boolean): Application {
  const { app } = shell;
  const { name, id } = identityOf(releaseChannel, app.packaged);
  const folders = onboardingTest
    ? prepareOnboardingTest()
    : { userData: join(app.folders.appData, id) };
  app.identify({ name, id, ...folders });
  const { userData } = folders;
  keepGivenPaths();
  process.chdir(userData);
  return { shell, name, channel: releaseChannel, userData, stores: settingsStores(userData) };
}

/** One failed service must not take the others, and the user's work, with it. */
function startLog(userData: string): void {
  initLogger(userData);
  const report = (text: string) => (error: unknown) => {
    log.error(text, { error });
    recordErrorEvent("main_error", error, "main");
  };
  process.on("uncaughtException", report("uncaught exception"));
  process.on("unhandledRejection", report("unhandled rejection"));
}
