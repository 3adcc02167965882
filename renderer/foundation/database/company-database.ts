import { createEffect, createRoot, createSignal, untrack } from "solid-js";
import type { Api } from "../../../bridge/api";
import {
  callLocalServer,
  resolveTolvoSidecarDirectory,
  tolvoGlobal,
} from "../platform/local-server";
import type { Platform, ToolServerScope } from "../platform/platform";
import { errorText } from "../values";
import { announce } from "../window-events";
import { startAutoBackups } from "./auto-backups";
import { createTolvoBootCoordinator } from "./boot-coordinator";
import { changesMade } from "./changes-under-way";
import { readFiscalDeadlines } from "./fiscal-deadlines";

const WAKE_CHECK_PERIOD = 5_000;
const WAKE_GAP = 30_000;
const CHANGES_LIMIT = 10_000;
const READY_LIMIT = 30_000;

type DatabaseBridge = Pick<
  Api,
  "getCompanyWorkingDir" | "startPiecesWatcher" | "checkAutoBackup" | "onTolvoPostgresHealth"
> & {
  startPostgresServer: Platform["startPostgresServer"];
  /** Puts into a company's folder what ships with the application. */
  furnish(directory: string): Promise<void>;
};

type CompanyDatabase = Pick<
  Platform,
  | "dbReady"
  | "isFurnished"
  | "dbError"
  | "lostBooks"
  | "invoicesBack"
  | "bootDatabase"
  | "ensureDatabase"
  | "reconnectMCP"
  | "setMcpDatabase"
  | "syncFiscalDeadlines"
> & { forget(siren: string): void };

/** Gives up after a while: the next request then tells what is wrong. */
async function waitUntil(isOver: () => boolean): Promise<void> {
  if (untrack(isOver)) return;
  await new Promise<void>((resolve) =>
    createRoot((dispose) => {
      const end = () => {
        clearTimeout(limit);
        dispose();
        resolve();
      };
      const limit = setTimeout(end, READY_LIMIT);
      createEffect(() => isOver() && end());
    }),
  );
}

/** Waits for the company booted last. */
export const waitForDesktopDbReady = ({ dbReady }: Pick<Platform, "dbReady">) =>
  waitUntil(() => dbReady() === true);

/** Waits while a company opens. One that was closed stays so: whoever asks for its books is told at once. */
export const waitWhileOpening = ({ dbReady }: Pick<Platform, "dbReady">) =>
  waitUntil(() => dbReady() !== undefined);

/** Brings a company's database up behind the accounting tools, and keeps it there. */
export function createCompanyDatabase(api: DatabaseBridge): CompanyDatabase {
  const [dbReady, setDbReady] = createSignal<boolean>();
  const [isFurnished, setFurnished] = createSignal(false);
  const [dbError, setDbError] = createSignal<string>();
  const [lostBooks, setLostBooks] = createSignal<string>();
  const [invoicesBack, setInvoicesBack] = createSignal<readonly string[]>([]);
  let lastBootedSiren: string | undefined;

  const directoryOf = (scope: ToolServerScope = {}) =>
    resolveTolvoSidecarDirectory({
      ...scope,
      lastSiren: lastBootedSiren,
      getCompanyWorkingDir: api.getCompanyWorkingDir,
    });

  const connect = (name: string, directory?: string) =>
    callLocalServer(`/mcp/${name}/connect`, { method: "POST", directory });

  const setDatabase = (dsn: string, directory?: string) =>
    callLocalServer("/database/mcp-call", {
      method: "POST",
      directory,
      body: { tool: "set_database", args: { dsn } },
    });

  async function connectTools(siren: string): Promise<string> {
    const directory = await api.getCompanyWorkingDir(siren);
    await connect("vor-evovuz", directory);
    return directory;
  }

  /** Why the company's books can't be used, or nothing when they can. */
  async function openBooks(siren: string, onStarted?: () => void): Promise<string | undefined> {
    // The tools come up while their database does.
    const [dsn, directory] = await Promise.all([
      api.startPostgresServer(siren),
      connectTools(siren),
    ]);
    const told = setDatabase(dsn, directory);
    onStarted?.();
    const answer: { invoices_back?: string[] } = await (await told).json().catch(() => ({}));
    if (answer.invoices_back?.length) setInvoicesBack(answer.invoices_back);
    return troubleOf(directory);
  }

  /** A slow disk takes a minute for it, and figures need none of it. */
  async function furnish(siren: string) {
    try {
      await api.furnish(await api.getCompanyWorkingDir(siren));
    } catch (error) {
      console.warn("[bootDatabase] Failed to provision factory views:", error);
    }
    if (siren === lastBootedSiren) setFurnished(true);
  }

  async function troubleOf(directory: string): Promise<string | undefined> {
    const response = await callLocalServer("/database/health", { method: "GET", directory });
    const health = (await response.json()) as { healthy?: boolean; error?: string };
    return health.healthy === true ? undefined : (health.error ?? "DB unhealthy after boot");
  }

  async function run(siren: string, onStarted?: () => void) {
    const comesBack = siren === lastBootedSiren || untrack(dbReady) === false;
    const begun = Date.now();
    lastBootedSiren = siren;
    setDbReady(undefined);
    setDbError(undefined);
    setFurnished(false);
    try {
      const error = await openBooks(siren, onStarted);
      if (error !== undefined) {
        setDbError(error);
        setDbReady(false);
        return;
      }
    } catch (error) {
      setDbError(errorText(error));
      setDbReady(false);
      throw error;
    }
    api.startPiecesWatcher(siren).catch(() => {});
    if (lastBootedSiren !== siren) return;
    setDbReady(true);
    // What screens asked for meanwhile was refused, or they gave up waiting.
    if (comesBack || Date.now() - begun > READY_LIMIT) announce("tolvo-db-changed", {});
    backUpSoon();
    void furnish(siren);
  }

  const boot = createTolvoBootCoordinator(run);

  /** Only one company's books are open at a time: what was begun on others is finished first. */
  async function bootDatabase(siren: string, onStarted?: () => void): Promise<void> {
    const leaves = siren !== lastBootedSiren && untrack(dbReady) !== false;
    if (leaves) await changesMade(CHANGES_LIMIT);
    return boot(siren, onStarted);
  }

  /** Whoever lost the open company's books gets them back, with a new server where the old one died. */
  async function reopenBooks(directory: string | undefined) {
    const siren = lastBootedSiren;
    if (!siren || directory !== (await api.getCompanyWorkingDir(siren))) return;
    const trouble = await troubleOf(directory);
    // Left or closed meanwhile, they are no longer this page's to open.
    if (trouble && siren === lastBootedSiren) await boot(siren);
  }

  // The windows share one database server: it belongs to the company opened last in any of them.
  api.onTolvoPostgresHealth(({ status, siren }) => {
    if (status === "lost") setLostBooks(siren);
    if (siren !== lastBootedSiren) return;
    if (status === "restored") announce("tolvo-db-changed", {});
    if (status === "failed" && untrack(dbReady)) {
      api
        .getCompanyWorkingDir(siren)
        .then(reopenBooks)
        .catch(() => {});
    }
    if (status !== "closed") return;
    lastBootedSiren = undefined;
    setDbError("Cette société n’est plus ouverte.");
    setDbReady(false);
  });

  let lastTick = Date.now();
  setInterval(() => {
    const now = Date.now();
    // A long gap means that the machine slept: the database may be gone.
    if (now - lastTick > WAKE_GAP && lastBootedSiren) {
      bootDatabase(lastBootedSiren).catch(() => {});
    }
    lastTick = now;
  }, WAKE_CHECK_PERIOD);

  const backUpSoon = startAutoBackups({
    open: () => lastBootedSiren,
    isReady: () => untrack(dbReady) === true,
    backUp: api.checkAutoBackup,
  });

  return {
    dbReady,
    dbError,
    isFurnished,
    lostBooks,
    invoicesBack,
    bootDatabase,
    async ensureDatabase(siren) {
      if (siren !== lastBootedSiren) await bootDatabase(siren);
    },
    async reconnectMCP(name, scope) {
      if (!tolvoGlobal().serverUrl) return;
      const directory = await directoryOf(scope);
      await connect(name, directory);
      await reopenBooks(directory);
    },
    async setMcpDatabase(dsn, scope) {
      if (!tolvoGlobal().serverUrl) return;
      const directory = await directoryOf(scope);
      // The tool server of a company that was closed, or deleted and made anew, stays off until then.
      await connect("vor-evovuz", directory);
      await setDatabase(dsn, directory);
    },
    async syncFiscalDeadlines() {
      await waitForDesktopDbReady({ dbReady });
      const siren = lastBootedSiren;
      const deadlines = await readFiscalDeadlines(await directoryOf());
      // The screens of the next company would take them for its own.
      if (siren === lastBootedSiren) announce("tolvo-fiscal-deadlines", deadlines);
      return deadlines;
    },
    /** A deleted company must not come back with the next wake check. */
    forget(siren) {
      if (lastBootedSiren === siren) lastBootedSiren = undefined;
    },
  };
}
