import type { Accessor } from "solid-js";
import type { Api, CompanyApi } from "../../../bridge/api";
import type { CompanyEntry } from "../../../bridge/companies";
import type {
  DesktopMenuAction,
  FilePickerOptions,
  PickedPaths,
  UpdateCheckResult,
} from "../../../bridge/shell";
import type { StoredChange } from "../../../bridge/stored-changes";
import type { FiscalDeadline } from "../fiscal-deadline";

/** Texts by key in one of the main process's settings stores. */
export interface NamedStorage {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, value: string): Promise<void>;
  /** Stores the changes, or the whole text where there is nothing to change. */
  changeItem(key: string, changes: readonly StoredChange[], whole: () => string): Promise<void>;
  removeItem(key: string): Promise<void>;
  clear(): Promise<void>;
  key(index: number): Promise<string | undefined>;
  getLength(): Promise<number>;
  readonly length: Promise<number>;
}

/** A company as the pages know it; a missing working folder is left out. */
export type Company = Omit<CompanyEntry, "workdir"> & { readonly workdir?: string };

/** Where a call to the accounting tool server belongs: a folder, or a company's folder. */
export interface ToolServerScope {
  readonly directory?: string;
  readonly siren?: string;
}

type Forwarded = Pick<
  Api,
  | "openLink"
  | "exportDebugLogs"
  | "recordUsageScreen"
  | "checkAppExists"
  | "getDisplayBackend"
  | "setDisplayBackend"
  | "getPinchZoomEnabled"
> &
  Omit<
    CompanyApi,
    | "createCompany"
    | "listCompanies"
    | "importCompanyFromChannel"
    | "openBackup"
    | "checkAutoBackup"
    | "testPostgresConnection"
    | "getPiecesWatcherStatus"
    | "onTolvoPostgresHealth"
    | "onTolvoPiecesDetected"
  >;

export type UpdaterState =
  | {
      readonly status:
        | "checking"
        | "downloading"
        | "ready"
        | "installing"
        | "disabled"
        | "up-to-date";
    }
  | { readonly status: "error"; readonly message: string };

/** Updates at the user's wish; a desktop that looks for them by itself has none. */
interface Updater {
  state(): UpdaterState | undefined;
  /** Gives the state that was reached. */
  check(): Promise<UpdaterState>;
  install(): Promise<void>;
}

/** Everything that page code may ask of the desktop. */
export interface Platform extends Forwarded {
  readonly platform: "desktop";
  readonly os?: "macos" | "windows" | "linux";
  version: string;
  readonly releaseNotesUrl: string;
  openPath(path: string, application?: string): Promise<string | undefined>;
  back(): void;
  forward(): void;
  fetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;

  openDirectoryPickerDialog(options?: { multiple?: boolean; title?: string }): Promise<PickedPaths>;
  openFilePickerDialog(
    options?: FilePickerOptions & { nativePath?: boolean },
  ): Promise<PickedPaths>;
  saveFilePickerDialog(options?: { title?: string; defaultPath?: string }): Promise<string | null>;
  /** False when the user cancelled. */
  saveTextFile(content: string, defaultFilename: string): Promise<boolean>;
  readClipboardImage(): Promise<File | null>;
  storage(name?: string): NamedStorage;

  readonly updater?: Updater;
  /** Says that this version works; answers a newer one that didn't and gave way to it, once. */
  windowShown(): Promise<string | null>;
  checkUpdate(): Promise<UpdateCheckResult>;
  update(): Promise<void>;
  updateAndRestart(): Promise<void>;
  recordFatalRendererError(error: Readonly<Record<string, unknown>>): Promise<void>;
  restart(): Promise<void>;
  notify(title: string, description?: string, href?: string): Promise<void>;
  parseMarkdown(markdown: string): Promise<string>;
  runDesktopMenuAction(action: DesktopMenuAction): Promise<void>;
  readonly webviewZoom: Accessor<number>;
  setPinchZoomEnabled(enabled: boolean): Promise<void>;

  /** Kept under the protection of the user's account, never in clear. */
  readonly secrets: {
    get(key: string): Promise<string | null>;
    set(key: string, value: string): Promise<void>;
    delete(key: string): Promise<void>;
  };
  readonly wslServers?: Api["wslServers"];
  getDefaultServer(): Promise<string | null>;
  setDefaultServer(url: string | null): Promise<void>;

  createCompany(siren: string, name: string | null): Promise<Company>;
  listCompanies(): Promise<Company[]>;
  openBackup(path: string): Promise<Company>;
  importCompanyFromChannel(
    ...args: Parameters<CompanyApi["importCompanyFromChannel"]>
  ): Promise<Company>;

  reconnectMCP(name: string, scope?: ToolServerScope): Promise<void>;
  setMcpDatabase(dsn: string, scope?: ToolServerScope): Promise<void>;
  /** True once the last boot ended healthy, false when it failed, unset meanwhile. */
  readonly dbReady: Accessor<boolean | undefined>;
  readonly dbError: Accessor<string | undefined>;
  /** Whether the views and reports that ship lie in the folder of the company booted last, as far as they can. */
  readonly isFurnished: Accessor<boolean>;
  /** The company whose books were gone when it was opened, and are empty now. */
  readonly lostBooks: Accessor<string | undefined>;
  /** Numbers of invoices that a restored backup lacked, and that were found when its books opened. */
  readonly invoicesBack: Accessor<readonly string[]>;
  /** `onStarted` hears of the running server, shortly before its books can be used. */
  bootDatabase(siren: string, onStarted?: () => void): Promise<void>;
  /** Boots the company that a window shows, unless that was begun already. */
  ensureDatabase(siren: string): Promise<void>;
  syncFiscalDeadlines(): Promise<FiscalDeadline[]>;
}
