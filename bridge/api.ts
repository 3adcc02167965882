import type {
  AutoBackupChoice,
  AutoBackupSettings,
  BackupManifest,
  ChannelImportCandidate,
  ChatDrop,
  CompanyEntry,
  FolderEntry,
  PiecesDetectedEvent,
  PostgresConnectionTest,
  PostgresDsn,
  PostgresHealthEvent,
  RestoreOutcome,
  RunningDatabase,
} from "./companies";
import type {
  ClipboardImage,
  DesktopMenuAction,
  DirectoryPickerOptions,
  FilePickerOptions,
  InitStep,
  LastRequest,
  LocalServerCredentials,
  MigrationProgress,
  PickedPaths,
  ReleaseChannel,
  SavePickerOptions,
  TitlebarTheme,
  UpdateCheckResult,
  WindowConfig,
} from "./shell";
import type { StoredChange } from "./stored-changes";
import type { WslServer, WslServerEvent, WslServerState } from "./wsl";

type Unsubscribe = () => void;

type Subscription<Payload> = (listener: (payload: Payload) => void) => Unsubscribe;

/** The object `api`: a page's one way to the machine. */
export interface Api extends ShellApi, StoreApi, CompanyApi {
  readonly wslServers: WslServersApi;
}

declare global {
  interface Window {
    readonly api: Api;
  }
}

export interface ShellApi {
  /** The listener hears the current step at once and every later one until the promise settles. */
  awaitInitialization(listener: (step: InitStep) => void): Promise<LocalServerCredentials>;
  getWindowConfig(): Promise<WindowConfig>;
  consumeInitialDeepLinks(): Promise<string[]>;
  /** Sends what a page has to say as it ends; the application waits for it before it ends too. */
  sendLast(request: LastRequest): Promise<{ readonly status: number; readonly body: string }>;
  killSidecar(): Promise<void>;
  loadingWindowComplete(): void;
  getDefaultServerUrl(): Promise<string | null>;
  setDefaultServerUrl(url: string | null): Promise<void>;
  getWslConfig(): Promise<{ enabled: boolean }>;
  setWslConfig(config: { enabled: boolean }): Promise<void>;
  getDisplayBackend(): Promise<null>;
  setDisplayBackend(backend: "wayland" | "auto"): Promise<void>;
  parseMarkdownCommand(markdown: string): Promise<string>;
  checkAppExists(name: string): Promise<boolean>;
  wslPath(path: string, form: "windows" | "linux" | null): Promise<string>;
  resolveAppPath(name: string): Promise<string | null>;
  getWindowCount(): Promise<number>;
  openDirectoryPicker(options?: DirectoryPickerOptions): Promise<PickedPaths>;
  openFilePicker(options?: FilePickerOptions): Promise<PickedPaths>;
  saveFilePicker(options?: SavePickerOptions): Promise<string | null>;
  openLink(url: string): void;
  /** The system's error text without an application, nothing with one. */
  openPath(path: string, application?: string): Promise<string | undefined>;
  readClipboardImage(): Promise<ClipboardImage | null>;
  showNotification(title: string, body: string): void;
  /** Or another window of the application. */
  getWindowFocused(): Promise<boolean>;
  setWindowFocus(): Promise<void>;
  showWindow(): Promise<void>;
  relaunch(): void;
  getZoomFactor(): Promise<number>;
  setZoomFactor(factor: number): Promise<void>;
  getPinchZoomEnabled(): Promise<boolean>;
  setPinchZoomEnabled(enabled: boolean): Promise<void>;
  setTitlebar(theme?: TitlebarTheme): Promise<void>;
  runUpdater(alert: boolean): Promise<void>;
  /** Says that this version works; answers a newer one that didn't and gave way to it, once. */
  windowShown(): Promise<string | null>;
  checkUpdate(): Promise<UpdateCheckResult>;
  installUpdate(): Promise<void>;
  setBackgroundColor(color: string): Promise<void>;
  exportDebugLogs(): Promise<string>;
  recordFatalRendererError(error: Readonly<Record<string, unknown>>): Promise<void>;
  recordUsageScreen(screen: string): void;
  runDesktopMenuAction(action: DesktopMenuAction): Promise<void>;
  /** Secrets under the protection of the user's account. */
  secretGet(key: string): Promise<string | null>;
  secretSet(key: string, value: string): Promise<void>;
  secretDelete(key: string): Promise<void>;
  readonly onSqliteMigrationProgress: Subscription<MigrationProgress>;
  readonly onMenuCommand: Subscription<string>;
  readonly onDeepLink: Subscription<string[]>;
  readonly onPinchZoomEnabledChanged: Subscription<boolean>;
  readonly onZoomFactorChanged: Subscription<number>;
}

export interface StoreApi {
  /** A value that is no text comes back as its JSON text. */
  storeGet(store: string, key: string): Promise<string | null>;
  storeSet(store: string, key: string, value: unknown): Promise<void>;
  /** Changes parts of a stored JSON text; false where there is none. */
  storeChange(store: string, key: string, changes: readonly StoredChange[]): Promise<boolean>;
  storeDelete(store: string, key: string): Promise<void>;
  storeClear(store: string): Promise<void>;
  storeKeys(store: string): Promise<string[]>;
  storeLength(store: string): Promise<number>;
}

export interface CompanyApi {
  createCompany(siren: string, name: string | null): Promise<CompanyEntry>;
  listCompanies(): Promise<CompanyEntry[]>;
  deleteCompany(siren: string): Promise<void>;
  getCompanyWorkingDir(siren: string): Promise<string>;
  getLastSessionSiren(): Promise<string | null>;
  exportBackup(siren: string, destination: string): Promise<string>;
  readBackup(zip: string): Promise<BackupManifest>;
  /** Puts a backup in the place of the open company's books, of which a copy is kept if asked for. */
  importBackup(zip: string, withCopy: boolean): Promise<RestoreOutcome>;
  /** Makes the company of a backup, which this machine doesn't have. */
  openBackup(zip: string): Promise<CompanyEntry>;
  /** Where automatic backups lie. */
  getBackupsFolder(siren: string): Promise<string>;
  listChannelImportCandidates(channel: ReleaseChannel): Promise<ChannelImportCandidate[]>;
  importCompanyFromChannel(channel: ReleaseChannel, siren: string): Promise<CompanyEntry>;
  getAutoBackupSettings(siren: string): Promise<AutoBackupSettings>;
  setAutoBackupSettings(siren: string, settings: AutoBackupChoice): Promise<void>;
  /** True when a backup was written. */
  checkAutoBackup(siren: string): Promise<boolean>;
  /** How the company is listed from now on. */
  setCompanyName(siren: string, name: string): Promise<void>;
  setPiecesFolder(siren: string, folder: string): Promise<void>;
  clearPiecesFolder(siren: string): Promise<void>;
  startPostgresServer(siren: string): Promise<PostgresDsn>;
  stopPostgresServer(): Promise<void>;
  getPostgresStatus(): Promise<RunningDatabase | null>;
  testPostgresConnection(): Promise<PostgresConnectionTest>;
  startPiecesWatcher(siren: string): Promise<void>;
  stopPiecesWatcher(): Promise<void>;
  getPiecesWatcherStatus(): Promise<[siren: string, folder: string] | null>;
  rescanPiecesFolder(): Promise<void>;
  readTextFile(path: string): Promise<string | null>;
  writeTextFile(path: string, text: string): Promise<void>;
  deleteFile(path: string): Promise<void>;
  deleteDir(path: string): Promise<void>;
  listDir(path: string): Promise<FolderEntry[]>;
  saveChatDrop(workdir: string, filename: string, bytes: Uint8Array): Promise<string>;
  /** Copies the file from its place on disk; only a file made in the page sends its bytes. */
  saveChatDropFile(workdir: string, file: File): Promise<ChatDrop>;
  saveChatDropPath(workdir: string, source: string): Promise<ChatDrop>;
  readonly onTolvoPostgresHealth: Subscription<PostgresHealthEvent>;
  readonly onTolvoPiecesDetected: Subscription<PiecesDetectedEvent>;
}

/** What changes state is told through the subscription, not through the answers. */
export interface WslServersApi {
  getState(): Promise<WslServerState>;
  readonly subscribe: Subscription<WslServerEvent>;
  probeRuntime(): Promise<void>;
  refreshDistros(): Promise<void>;
  installWsl(): Promise<void>;
  installDistro(distro: string): Promise<void>;
  probeDistro(distro: string): Promise<void>;
  probeFerrolin(distro: string): Promise<void>;
  installFerrolin(distro: string): Promise<void>;
  openTerminal(distro: string): Promise<void>;
  addServer(distro: string): Promise<WslServer>;
  removeServer(id: string): Promise<void>;
  startServer(id: string): Promise<void>;
}
