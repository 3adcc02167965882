import { accessSync, chmodSync, constants, mkdirSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import packageInfo from "../../package.json" with { type: "json" };
import { type Browser, startBrowser } from "./browser";
import { createDialogs } from "./dialogs";
import { appDataFolder, downloadsFolder } from "./folders";
import { type InstanceLock, takeInstanceLock } from "./instance-lock";
import { createLifecycle } from "./lifecycle";
import { createMessageRouter } from "./page-messages";
import { askForPath } from "./path-form";
import { createSecretStore } from "./secrets";
import type { Platform, Shell, ShellApp } from "./shell";
import { StartError } from "./start-error";
import { createSystemServices } from "./system";
import { registerUrlScheme } from "./url-scheme";
import { noteUserFolders } from "./user-environment";
import { spawnUtilityProcess } from "./utility-process";
import { createWindows } from "./windows";

const platforms: Partial<Record<NodeJS.Platform, Platform>> = {
  win32: "windows",
  darwin: "macos",
};

/** Longer than windows take whose pages hang; after that only the browser itself can. */
const CLOSE_LIMIT = 10_000;

interface Identity {
  readonly name: string;
  readonly userData: string;
  readonly profile: string;
}

/** Everything that the application keeps lies there, so that nothing works without it. */
function requireFolder(userData: string): void {
  try {
    mkdirSync(userData, { recursive: true, mode: 0o700 });
    accessSync(userData, constants.W_OK);
  } catch {
    throw new StartError(`Tolvo ne peut pas écrire dans son dossier\u00a0: ${userData}`);
  }
  try {
    // Prompts, drafts and logs lie there, and many systems leave home folders open to every account.
    chmodSync(userData, 0o700);
  } catch {
    // Some disks know no such rights.
  }
}

export function createShell(): Shell {
  noteUserFolders();
  const headless = process.env.TOLVO_HEADLESS === "1";
  const lifecycle = createLifecycle({
    async leave() {
      for (const window of windows.all()) if (!(await window.leave())) return false;
      return true;
    },
    async close() {
      lock?.retire();
      // Pages send what was typed last only when their windows close one by one.
      const closed = Promise.allSettled(windows.all().map((window) => window.close()));
      await Promise.race([closed, pause(CLOSE_LIMIT)]);
    },
  });
  const messages = createMessageRouter();
  const switches: string[] = [];
  let identity: Identity | undefined;
  let lock: InstanceLock | null = null;
  let browser: Promise<Browser> | undefined;

  const identified = (): Identity => {
    if (!identity) throw new Error("The application has not said who it is.");
    return identity;
  };
  const launch = async (): Promise<Browser> => {
    const { name, profile } = identified();
    // Linux desktops group windows by this name.
    const own = [`--class=${name}`, ...switches];
    const started = await startBrowser({ profile, headless, switches: own });
    started.ready.then(
      () => started.ended.then(() => lifecycle.quit()),
      // Whoever waits for it is told.
      () => {},
    );
    return started;
  };

  const windows = createWindows({
    headless,
    messages,
    browser: () => browser ?? Promise.reject(new Error("The shell is not ready.")),
    openExternal: (url) => system.openExternal(url),
    onLastClosed: lifecycle.quit,
    isEnding: () => lifecycle.ending,
  });
  const system = createSystemServices((title, body) => {
    windows
      .all()[0]
      ?.notify(title, body)
      .catch(() => {});
  });
  lifecycle.onQuit(async () => (await browser)?.close());

  const app: ShellApp = {
    platform: platforms[process.platform] ?? "linux",
    packaged: process.env.TOLVO_BUILD_PACKAGED === "1",
    version: packageInfo.version,
    folders: {
      appData: appDataFolder(),
      resources: resolve(dirname(process.argv[1] ?? ""), "../resources"),
      downloads: downloadsFolder(),
      get crashDumps() {
        return join(identified().profile, "Crash Reports");
      },
    },
    identify({ name, userData, sessionData }) {
      requireFolder(userData);
      identity = { name, userData, profile: sessionData ?? join(userData, "browser") };
    },
    appendSwitch(name, value) {
      switches.push(value === undefined ? `--${name}` : `--${name}=${value}`);
    },
    async lock(onSecondStart) {
      const { userData } = identified();
      lock = await takeInstanceLock(userData, process.argv.slice(2), onSecondStart);
      if (!lock) return false;
      // The browser starts while the application prepares itself; `ready` tells how that went.
      browser = launch();
      browser.catch(() => {});
      return true;
    },
    onOpenUrl() {
      // Links come as arguments of a second start on every system that we register with.
    },
    registerScheme: (scheme) => registerUrlScheme(scheme, identified().name),
    async ready() {
      try {
        await (await browser)?.ready;
      } catch (error) {
        // Ended while it starts: whoever waits here has nothing to go on with.
        if (lifecycle.ending) return new Promise(() => {});
        throw error;
      }
    },
    onQuit: lifecycle.onQuit,
    quit: lifecycle.quit,
    exit: (code) => process.exit(code),
    relaunch: lifecycle.relaunch,
    spawnUtility: spawnUtilityProcess,
  };

  return {
    app,
    windows,
    messages,
    dialogs: createDialogs((request) => askForPath(windows, request)),
    system,
    secrets: createSecretStore(identified),
  };
}
