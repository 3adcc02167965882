/*
 * Registers the answers to what pages ask of the application: windows, pickers, settings, secrets,
 * updates, links and logs. Requests with an answer go through a table of handlers, whose failures
 * are explained before they reach the page; one-way messages are registered apart and answer
 * nothing. Most handlers only pass the call on to a part of the context. Pickers share a guard
 * that allows one open chooser for each window.
 */
import type { ShellApi } from "../bridge/api";
import { composedChannels, oneWayMessages, shellRequests } from "../bridge/methods";
import type { PickedPaths, WindowConfig } from "../bridge/shell";
import type { ShellWindow } from "../platform/shell/shell";
import type { Application } from "./application";
import { log, scopedLogger } from "./logs/logger";
import { answerRequests, explaining, type Handlers } from "./requests";
import { registerStoreIpc } from "./settings/requests";
import type { DeepLinks } from "./start/deep-links";
import type { StartProgress } from "./start/progress";
import { checkAppExists, openPath } from "./system/apps";
import type { Updater } from "./updates/updater";
import type { WindowSigns } from "./updates/versions";
import { queueUsageEvent } from "./usage/usage";
import { isExternalUrl } from "./windows/addresses";
import { sendLast } from "./windows/last-requests";
import { runDesktopMenuAction } from "./windows/menu-actions";
import type { AppWindows } from "./windows/windows";
import type { PinchZoom } from "./windows/zoom";

export interface ShellIpcContext extends Application {
  readonly windowConfig: WindowConfig;
  readonly progress: StartProgress;
  readonly signs: Pick<WindowSigns, "shown" | "failed">;
  readonly links: DeepLinks;
  readonly windows: AppWindows;
  readonly restart: () => Promise<void>;
  readonly pinchZoom: PinchZoom;
  readonly updater: Updater;
  readonly loadingWindowComplete: () => void;
  readonly shutdownServices: () => Promise<void>;
}

/** Answers what pages ask of the application and of the desktop. */
export function registerShellIpc(context: ShellIpcContext): void {
  const { shell, stores, windows, pinchZoom, updater, shutdownServices } = context;
  const { app, dialogs, system, secrets } = shell;
  // The handlers below and those of the stores are registered through this wrapper, so what they
  // throw passes explainFailure. One-way messages pass through it unchanged.
  const messages = explaining(shell.messages);
  // A function, not a value: the default store is opened when a request first needs it, and later
  // calls get the same store back.
  const settings = () => stores.open();

  const handlers: Handlers<ShellApi, typeof shellRequests> = {
    getWindowConfig: () => context.windowConfig,
    consumeInitialDeepLinks: () => context.links.consume(),
    sendLast: (_caller, request) => sendLast(request),
    killSidecar: () => shutdownServices(),

    getDefaultServerUrl: () => {
      const url = settings().get("defaultServerUrl");
      // The store accepts values of any type, so anything but a string counts as no server.
      return typeof url === "string" ? url : null;
    },
    setDefaultServerUrl: (_caller, url) => {
      // An empty address removes the setting, so that reading it gives null and not "".
      if (url) settings().set("defaultServerUrl", url);
      else settings().delete("defaultServerUrl");
    },
    // Only a stored true enables it; a missing key or another value reads as disabled.
    getWslConfig: () => ({ enabled: settings().get("wslEnabled") === true }),
    setWslConfig: (_caller, { enabled }) => settings().set("wslEnabled", enabled),
    secretGet: (_caller, key) => secrets.get(key),
    secretSet: (_caller, key, value) => secrets.set(key, value),
    secretDelete: (_caller, key) => secrets.delete(key),

    parseMarkdownCommand: async (_caller, markdown) => {
      // Loaded at the first request, so that the start does not pay for it. The other imports
      // inside handlers work the same way.
      const { parseMarkdown } = await import("./system/markdown");
      return parseMarkdown(markdown);
    },
    checkAppExists: (_caller, name) => checkAppExists(name, app.platform),
    resolveAppPath: async (_caller, name) => {
      // On other platforms the name is already the answer, and the Windows module is never loaded.
      if (app.platform !== "windows") return name;
      const { resolveWindowsAppPath } = await import("./system/windows-apps");
      return resolveWindowsAppPath(name);
    },
    openPath: (_caller, path, application) => openPath(path, application, app.platform, system),
    wslPath: async (_caller, path, form) => {
      const { convertWslPath } = await import("./wsl/terminal");
      return convertWslPath(path, form);
    },

    openDirectoryPicker: (caller, options = {}) =>
      pickOnce(caller, async () => {
        const title = options.title ?? "Choose a folder";
        // The title is put after the page's options, so a missing or undefined one ends up as the
        // default. The same "multiple" that the dialog receives decides whether the page gets a
        // list or one path.
        return picked(await dialogs.chooseFolders({ ...options, title }), options.multiple);
      }),
    openFilePicker: (caller, options = {}) =>
      pickOnce(caller, async () => {
        const title = options.title ?? "Choose a file";
        return picked(await dialogs.chooseFiles({ ...options, title }), options.multiple);
      }),
    // The dialog's own answer goes to the page without passing through picked, as there is no list
    // to reduce.
    saveFilePicker: (caller, options = {}) =>
      pickOnce(caller, () => dialogs.saveFile({ ...options, title: options.title ?? "Save file" })),

    readClipboardImage: async (caller) => {
      const image = await caller.readClipboardImage();
      // Without an image the empty result is passed on as it is, and its fields are not read.
      return image && { buffer: image.png, width: image.width, height: image.height };
    },
    getWindowCount: () => shell.windows.all().length,
    // True when any window of the application has the focus, not just the one that asks.
    getWindowFocused: () => shell.windows.all().some(({ focused }) => focused),
    setWindowFocus: (caller) => caller.focus(),
    showWindow: (caller) => caller.show(),
    getZoomFactor: (caller) => caller.zoomFactor(),
    setZoomFactor: (caller, factor) => caller.setZoomFactor(factor),
    getPinchZoomEnabled: () => pinchZoom.enabled,
    setPinchZoomEnabled: (_caller, enabled) => pinchZoom.setEnabled(enabled),
    setBackgroundColor: (_caller, color) => windows.setBackgroundColor(color),
    runDesktopMenuAction: (caller, action) =>
      runDesktopMenuAction(caller, action, {
        openWindow: windows.createMainWindow,
        relaunch: context.restart,
      }),
    // The browser draws the frame of each window, and the system chooses the display.
    setTitlebar: () => {},
    getDisplayBackend: () => null,
    setDisplayBackend: () => {},

    windowShown: () => context.signs.shown(),
    checkUpdate: () => updater.checkForUpdate(),
    installUpdate: () => updater.installDownloadedUpdate(),
    runUpdater: (_caller, alert) => updater.promptForUpdate(alert),
    exportDebugLogs: async () => {
      const { writeDebugLogArchive } = await import("./logs/archive");
      return writeDebugLogArchive(shell, context);
    },
    recordFatalRendererError: (_caller, error) => {
      // The error itself goes to the log; the usage event carries a fixed class name and nothing
      // of its text.
      scopedLogger("renderer").error("fatal renderer error", error);
      context.signs.failed();
      const errorClass = "RendererFatalError";
      queueUsageEvent({ event: "renderer_error", where: "renderer", status: "failed", errorClass });
    },
  };

  // The table decides which channels exist: answerRequests walks its names and takes the handler
  // of the same name.
  answerRequests(messages, shellRequests, handlers);
  registerStoreIpc(messages, stores);
  // Registered apart from the table. The caller is handed over because its page is sent the steps
  // of the start while it waits for the credentials.
  messages.handle(composedChannels.awaitInitialization, (caller) =>
    context.progress.awaitInitialization(caller),
  );
  messages.on(oneWayMessages.loadingWindowComplete, context.loadingWindowComplete);
  messages.on(oneWayMessages.relaunch, context.restart);
  // One-way arguments are not checked on arrival, so whatever the page sent is turned into text
  // first.
  messages.on(oneWayMessages.showNotification, (_caller, title, body) =>
    system.notify(String(title), String(body)),
  );
  messages.on(oneWayMessages.openLink, async (_caller, url) => {
    // Links come from the agent's texts too: a program or file address must not start anything.
    if (!isExternalUrl(String(url))) return;
    // No answer goes back for a one-way message, so a failure is caught and logged here; otherwise
    // it would be an unhandled rejection.
    await system.openExternal(String(url)).catch((error: unknown) => {
      log.warn("failed to open link", { error });
    });
  });
}

/**
 * Windows with an open chooser, shared by the folder, file and save pickers: an open one blocks
 * the other kinds too. The set is weak, so it does not keep a closed window in memory.
 */
const choosing = new WeakSet<ShellWindow>();

/** Choosers are programs of their own: until one shows, its window goes on taking clicks. */
async function pickOnce<Picked>(
  window: ShellWindow,
  pick: () => Promise<Picked>,
): Promise<Picked | null> {
  // No await stands between this check and the add, so two quick requests cannot both get through.
  // The second one gets null, the same as an empty choice.
  if (choosing.has(window)) return null;
  choosing.add(window);
  try {
    return await pick();
  } finally {
    // Also runs when the chooser fails; without it the window could never open another.
    choosing.delete(window);
  }
}

/**
 * For ["/a", "/b"] the answer is both paths when several were asked for, else "/a". An empty list
 * gives null in both cases.
 */
function picked(paths: string[], multiple = false): PickedPaths {
  return multiple && paths.length > 0 ? paths : (paths[0] ?? null);
}
