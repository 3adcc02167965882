/*
 * Ties the names of the bridge's methods to the channel strings they travel on, with one table for
 * each way of travelling. `createApi` turns the entries of the request tables, `oneWayMessages`
 * and `subscriptions` into functions that hand their channel and arguments to the port's
 * `request`, `send` or `subscribe`, while `composedChannels` supplies strings to the methods
 * written by hand. The table an entry stands in therefore decides how its method behaves; the
 * types check only that the name exists in the interface. A channel can't be derived from the
 * method's name, as `parseMarkdownCommand` and `parse-markdown` show.
 */
import type { CompanyApi, ShellApi, StoreApi, WslServersApi } from "./api";

/**
 * The channel behind each method of the bridge object, by kind. The object is built from these
 * tables, and the main process must handle every channel in them.
 */

/** A request is answered, or rejected with the handler's error. */
export const shellRequests = {
  getWindowConfig: "get-window-config",
  consumeInitialDeepLinks: "consume-initial-deep-links",
  sendLast: "send-last",
  killSidecar: "kill-sidecar",
  getDefaultServerUrl: "get-default-server-url",
  setDefaultServerUrl: "set-default-server-url",
  getWslConfig: "get-wsl-config",
  setWslConfig: "set-wsl-config",
  getDisplayBackend: "get-display-backend",
  setDisplayBackend: "set-display-backend",
  parseMarkdownCommand: "parse-markdown",
  checkAppExists: "check-app-exists",
  wslPath: "wsl-path",
  resolveAppPath: "resolve-app-path",
  getWindowCount: "get-window-count",
  openDirectoryPicker: "open-directory-picker",
  openFilePicker: "open-file-picker",
  saveFilePicker: "save-file-picker",
  openPath: "open-path",
  readClipboardImage: "read-clipboard-image",
  getWindowFocused: "get-window-focused",
  setWindowFocus: "set-window-focus",
  showWindow: "show-window",
  getZoomFactor: "get-zoom-factor",
  setZoomFactor: "set-zoom-factor",
  getPinchZoomEnabled: "get-pinch-zoom-enabled",
  setPinchZoomEnabled: "set-pinch-zoom-enabled",
  setTitlebar: "set-titlebar",
  runUpdater: "run-updater",
  windowShown: "window-shown",
  checkUpdate: "check-update",
  installUpdate: "install-update",
  setBackgroundColor: "set-background-color",
  exportDebugLogs: "export-debug-logs",
  recordFatalRendererError: "record-fatal-renderer-error",
  runDesktopMenuAction: "run-desktop-menu-action",
  secretGet: "secret-get",
  secretSet: "secret-set",
  secretDelete: "secret-delete",
} as const satisfies ChannelsOf<ShellApi>;

/**
 * Arguments go through in the order of the call: `storeSet("default.dat", "key", "value")`
 * requests `store-set` with those three values. The entries are spread into the same object as the
 * methods of the shell and the companies, so of a name used twice only the one spread last would
 * remain.
 */
export const storeRequests = {
  storeGet: "store-get",
  storeSet: "store-set",
  storeChange: "store-change",
  storeDelete: "store-delete",
  storeClear: "store-clear",
  storeKeys: "store-keys",
  storeLength: "store-length",
} as const satisfies ChannelsOf<StoreApi>;

/**
 * `saveChatDropFile` has no entry because `createApi` writes it by hand: it takes
 * `saveChatDropPath` from this table when the file has a path on disk, and `saveChatDropData` from
 * `composedChannels` when it has none. A change to the `saveChatDropPath` entry thus touches two
 * methods.
 */
export const companyRequests = {
  createCompany: "tolvo-create-company",
  listCompanies: "tolvo-list-companies",
  deleteCompany: "tolvo-delete-company",
  getCompanyWorkingDir: "tolvo-get-company-working-dir",
  getLastSessionSiren: "tolvo-get-last-session-siren",
  exportBackup: "tolvo-export-backup",
  readBackup: "tolvo-read-backup",
  importBackup: "tolvo-import-backup",
  openBackup: "tolvo-open-backup",
  getBackupsFolder: "tolvo-get-backups-folder",
  listChannelImportCandidates: "tolvo-list-channel-import-candidates",
  importCompanyFromChannel: "tolvo-import-company-from-channel",
  getAutoBackupSettings: "tolvo-get-auto-backup-settings",
  setAutoBackupSettings: "tolvo-set-auto-backup-settings",
  checkAutoBackup: "tolvo-check-auto-backup",
  setCompanyName: "tolvo-set-company-name",
  setPiecesFolder: "tolvo-set-pieces-folder",
  clearPiecesFolder: "tolvo-clear-pieces-folder",
  startPostgresServer: "tolvo-start-postgres",
  stopPostgresServer: "tolvo-stop-postgres",
  getPostgresStatus: "tolvo-get-postgres-status",
  testPostgresConnection: "tolvo-test-postgres-connection",
  startPiecesWatcher: "tolvo-start-pieces-watcher",
  stopPiecesWatcher: "tolvo-stop-pieces-watcher",
  getPiecesWatcherStatus: "tolvo-get-pieces-watcher-status",
  rescanPiecesFolder: "tolvo-rescan-pieces-folder",
  readTextFile: "tolvo-read-text-file",
  writeTextFile: "tolvo-write-text-file",
  deleteFile: "tolvo-delete-file",
  deleteDir: "tolvo-delete-dir",
  listDir: "tolvo-list-dir",
  saveChatDrop: "tolvo-save-chat-drop",
  saveChatDropPath: "tolvo-save-chat-drop-path",
} as const satisfies ChannelsOf<CompanyApi>;

/**
 * These methods sit under `api.wslServers`, apart from the other tables, so short names such as
 * `getState` can't collide with theirs. `subscribe` has no entry: it needs three channels of
 * `composedChannels`, one to receive events and two to tell the main process that listening starts
 * and ends.
 */
export const wslRequests = {
  getState: "wsl-servers-get-state",
  probeRuntime: "wsl-servers-probe-runtime",
  refreshDistros: "wsl-servers-refresh-distros",
  installWsl: "wsl-servers-install-wsl",
  installDistro: "wsl-servers-install-distro",
  probeDistro: "wsl-servers-probe-distro",
  probeFerrolin: "wsl-servers-probe-ferrolin",
  installFerrolin: "wsl-servers-install-ferrolin",
  openTerminal: "wsl-servers-open-terminal",
  addServer: "wsl-servers-add",
  removeServer: "wsl-servers-remove",
  startServer: "wsl-servers-start",
} as const satisfies ChannelsOf<WslServersApi>;

/** A one-way message has no answer, and its failure reaches no page. */
export const oneWayMessages = {
  loadingWindowComplete: "loading-window-complete",
  openLink: "open-link",
  showNotification: "show-notification",
  relaunch: "relaunch",
  recordUsageScreen: "tolvo-record-usage-screen",
} as const satisfies ChannelsOf<ShellApi>;

/** Events that the main process pushes; a listener hears the payload alone. */
export const subscriptions = {
  onSqliteMigrationProgress: "sqlite-migration-progress",
  onMenuCommand: "menu-command",
  onDeepLink: "deep-link",
  onPinchZoomEnabledChanged: "pinch-zoom-enabled-changed",
  onZoomFactorChanged: "zoom-factor-changed",
  onTolvoPostgresHealth: "tolvo-postgres-health",
  onTolvoPiecesDetected: "tolvo-pieces-detected",
} as const satisfies ChannelsOf<ShellApi & CompanyApi>;

/** Channels of the methods that do more than forward. */
export const composedChannels = {
  awaitInitialization: "await-initialization",
  initStep: "init-step",
  saveChatDropData: "tolvo-save-chat-drop-data",
  wslSubscribe: "wsl-servers-subscribe",
  wslUnsubscribe: "wsl-servers-unsubscribe",
  wslEvent: "wsl-servers-event",
} as const;

/**
 * The keys are optional, so a table may hold some of an interface's methods and leave the rest to
 * another: `openLink` stands in `oneWayMessages` and not in `shellRequests`. With `satisfies`, a
 * name that the interface lacks is a type error in the table. A method that no table holds goes
 * unnoticed here and shows up in `createApi`, whose result must be a full `Api`.
 */
type ChannelsOf<Methods> = { readonly [Name in keyof Methods]?: string };
