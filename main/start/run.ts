/*
 * Runs the whole start: it sets off the agent server, loads the services that need it, registers
 * what pages may ask for, and opens the first window. Much of this overlaps, tied together by
 * promises: `server` gives the connection, `prepared` the services, `ended` the server's answer or
 * failure, and `firstPicture` releases work that would slow the window down. What has started is
 * noted in `running`, from which quitting stops it.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { relayedUrls } from "../../bridge/addresses";
import { subscriptions } from "../../bridge/methods";
import type { ShellWindow } from "../../platform/shell/shell";
import type { AgentServer } from "../agent-server/agent-server";
import { prepareAgentEnv } from "../agent-server/environment";
import { removeRuntimeConfig } from "../agent-server/runtime-config";
import type { CompanyServices } from "../companies/services";
import { log, logScoped } from "../logs/logger";
import { sanitizeInheritedStore } from "../settings/inherited-store";
import { registerShellIpc } from "../shell-requests";
import { createUpdater } from "../updates/updater";
import { openFeed, settleVersion, WindowSigns } from "../updates/versions";
import { recordStart, stopUsage } from "../usage/usage";
import { isExternalUrl } from "../windows/addresses";
import { lastRequestsSent } from "../windows/last-requests";
import { createAppWindows } from "../windows/windows";
import { createPinchZoom } from "../windows/zoom";
import { startWslServers } from "../wsl/start";
import { startAgentServer } from "./agent-server";
import type { Start } from "./begin";
import { openCompanies } from "./companies";
import { linkScheme } from "./deep-links";
import { completeLoading, showLongStart } from "./loading-window";
import { StartProgress } from "./progress";
import { shutdownServices } from "./shutdown";
import { completeSurroundings } from "./surroundings";

/** What waits for the first picture goes on without it where nobody sees the window. */
const PICTURE_LIMIT = 1_000;

/** What ends with the application, as far as its start has come. */
interface Running {
  agentServer?: AgentServer;
  companies?: CompanyServices;
  stopWslServers?: () => void;
}

/**
 * Starts the application; resolves when its first window is open. The agent server starts once that shows a picture:
 * before, it would hold it up, and the page waits for the server by itself.
 */
export async function runDesktopMain(
  { application, links, onboardingTest }: Start,
  programFolder: string,
): Promise<void> {
  const { shell, userData, stores } = application;
  const { app } = shell;
  // The agent server serves no pages of its own.
  process.env.FERROLIN_DISABLE_EMBEDDED_WEB_UI = "true";

  const running: Running = {};
  const stopServices = () =>
    shutdownServices({
      // The async wrappers give a promise even where nothing has started yet; shutdownServices
      // calls catch on this one.
      stopDatabase: async () => running.companies?.databases.stop(),
      stopServer: async () => running.agentServer?.stop(),
      removeConfig: () => removeRuntimeConfig(userData),
    });
  // The last requests have to be sent before stopServices ends the server.
  app.onQuit(async () => {
    running.stopWslServers?.();
    await lastRequestsSent();
    await Promise.all([stopUsage(), running.companies?.databases.close(), stopServices()]);
  });

  const surroundings = { packaged: app.packaged, channel: application.channel };
  prepareAgentEnv(userData, surroundings);
  let notePicture = () => {};
  const firstPicture = new Promise<void>((resolve) => {
    notePicture = resolve;
  });
  // Not awaited, so the browser's start goes on meanwhile. The callbacks may use `progress`,
  // declared below, because startAgentServer first waits for a port and nothing can call them
  // before that.
  const server = startAgentServer(application, programFolder, firstPicture, {
    onSqliteProgress(report) {
      progress.setInitStep({ phase: "sqlite_waiting" });
      for (const window of shell.windows.all()) {
        window.push(subscriptions.onSqliteMigrationProgress, report);
      }
    },
    onReturn: () => void running.companies?.reopenBooks(),
  });
  const progress = new StartProgress(server.then(({ credentials }) => credentials));
  // While the browser starts, this process has time.
  const prepared = server.then(async (agentServer) => {
    // Filled in step by step, so that quitting in the middle still finds what has started so far.
    running.agentServer = agentServer.server;
    running.companies = await openCompanies(application, programFolder, agentServer);
    running.stopWslServers = await startWslServers(application);
  });
  // The result is awaited only much later; without this handler a failure before then would be
  // reported as an unhandled rejection. The later await still throws it.
  prepared.catch(() => {});
  void firstPicture.then(() => {
    void completeSurroundings(surroundings, server);
    app.registerScheme(linkScheme).catch((error: unknown) => {
      log.warn("failed to register link scheme", { error });
    });
  });
  const signs = new WindowSigns();
  void settleVersion(shell, server, signs);

  const windows = createAppWindows(shell.windows, stores);
  const restart = async () => {
    // Failing to keep the windows is only logged; the application relaunches all the same.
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
  // The executor runs at once, so the requests are registered before a window below can open. Its
  // resolver goes along with them, and completeLoading waits for the promise.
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
      // An error on a page's console is also passed to `signs`, whose `works` decides above
      // whether the kept windows are forgotten.
      if (level === "error") signs.erred();
    },
    onZoomGesture: pinchZoom.gesture,
  });

  await app.ready();
  // An onboarding test has a new, empty folder, so there is no earlier store to go through.
  if (!onboardingTest) sanitizeInheritedStore(stores, userData);

  // Rejects when no port was found, which ends this function before a window opens.
  const { needsMigration, ended } = await server;
  // Also reaches "done" after a failed start, since `ended` never rejects.
  const done = ended.then(() => progress.setInitStep({ phase: "done" }));
  // The company requests must be registered before the first page can ask for them.
  await prepared;
  let loadingWindow: ShellWindow | undefined;
  if (needsMigration) {
    // A migration that ends within 1,000 ms opens no loading window; one of five seconds opens it
    // after the first.
    loadingWindow = await showLongStart(done, windows.createLoadingWindow);
    // This can settle only because a migrating server does not wait for `firstPicture`, which is
    // resolved further down, after this line.
    await done;
    if (loadingWindow) await completeLoading(loadingWindow, loadingComplete);
  }
  const window = await windows.createFirstWindows();
  recordStart(window);
  // Whichever comes first, the painted window or the limit, releases the waiting server start and
  // the surroundings.
  void Promise.race([window.painted, pause(PICTURE_LIMIT)]).then(notePicture);
  // Closed last, so that the first window is there before the loading window goes.
  await loadingWindow?.close();
}
