/*
 * Builds the object through which page code reaches the desktop: bridge calls are passed on as
 * they are, or wrapped where a failure needs a fallback, an entry needs reshaping or the active
 * company must be remembered. Storages, pickers and the company database are made once here and
 * merged into the result. The company last worked on is kept both in the window's `sessionStorage`
 * and in a settings store that windows share; starting a server writes both, deletion clears them
 * and `getLastSessionSiren` reads them in order.
 */
import { changelogUrl } from "../../../bridge/addresses";
import type { Api } from "../../../bridge/api";
import { ACTIVE_SIREN, type CompanyEntry } from "../../../bridge/companies";
import { createCompanyDatabase } from "../database/company-database";
import type { createPageZoom } from "../zoom/page-zoom";
import { fetchUntilTheEnd } from "./last-requests";
import { createNamedStorages } from "./named-storage";
import { notify } from "./notify";
import { createPickers } from "./pickers";
import type { Company, Platform } from "./platform";

const PACKAGE_VERSION = "0.1.0";
const SETTINGS_STORE = "ferrolin.settings.dat";
/** Where older releases remembered the active company. */
const OLD_SETTINGS_STORE = "ferrolin.settings";

function detectOs(userAgent: string): Platform["os"] {
  if (userAgent.includes("Mac")) return "macos";
  if (userAgent.includes("Windows")) return "windows";
  return userAgent.includes("Linux") ? "linux" : undefined;
}

/**
 * An empty `workdir` is left out just like a missing one, so callers need only test whether the
 * field is there.
 */
const toCompany = ({ workdir, ...entry }: CompanyEntry): Company => ({
  ...entry,
  ...(workdir && { workdir }),
});

type Zoom = ReturnType<typeof createPageZoom>;

/** Puts into the folder of a company that opens what ships with the application. */
type Furnish = (api: Api, directory: string) => Promise<void>;

/** The page's one road to the desktop; most members are the bridge's own. */
export function createPlatform(api: Api, zoom: Zoom, furnish: Furnish): Platform {
  const os = detectOs(navigator.userAgent);
  const storage = createNamedStorages(api);
  const pickers = createPickers(api, os);
  const settings = storage(SETTINGS_STORE);

  // The company database below is given this wrapper rather than the bridge's own call, so a start
  // from there is remembered too.
  async function startPostgresServer(siren: string) {
    // Loaded anew, a window stays with its company, whatever others have opened since.
    sessionStorage.setItem(ACTIVE_SIREN, siren);
    // Both run at once, so the company is stored as active even if its server fails to start; a
    // failure of either rejects the call.
    const [dsn] = await Promise.all([
      api.startPostgresServer(siren),
      settings.setItem(ACTIVE_SIREN, siren),
    ]);
    return dsn;
  }
  // `forget` is kept back for `deleteCompany`. The other members are spread last into the
  // platform, where they would replace any of the same name.
  const { forget, ...database } = createCompanyDatabase({
    getCompanyWorkingDir: api.getCompanyWorkingDir,
    startPiecesWatcher: api.startPiecesWatcher,
    checkAutoBackup: api.checkAutoBackup,
    onTolvoPostgresHealth: api.onTolvoPostgresHealth,
    startPostgresServer,
    furnish: (directory) => furnish(api, directory),
  });

  // An unreadable window configuration counts as a disabled updater: `update` then does nothing,
  // and `checkUpdate` reports no update without asking the bridge.
  const updaterEnabled = () =>
    api.getWindowConfig().then(
      (config) => config.updaterEnabled,
      () => false,
    );
  const update = async () => {
    if (await updaterEnabled()) await api.installUpdate();
  };

  return {
    platform: "desktop",
    os,
    version: PACKAGE_VERSION,
    releaseNotesUrl: changelogUrl,
    openLink: api.openLink,
    back: () => history.back(),
    forward: () => history.forward(),
    fetch: fetchUntilTheEnd(api),

    ...pickers,
    async saveTextFile(content, defaultFilename) {
      const title = "Exporter";
      const path = await pickers.saveFilePickerDialog({ title, defaultPath: defaultFilename });
      // Without a path nothing is written and the answer is false; a failed write rejects instead.
      if (!path) return false;
      await api.writeTextFile(path, content);
      return true;
    },
    readTextFile: api.readTextFile,
    writeTextFile: api.writeTextFile,
    deleteFile: api.deleteFile,
    deleteDir: api.deleteDir,
    listDir: api.listDir,
    saveChatDrop: api.saveChatDrop,
    saveChatDropFile: api.saveChatDropFile,
    saveChatDropPath: api.saveChatDropPath,
    async readClipboardImage() {
      const image = await api.readClipboardImage().catch(() => null);
      if (!image) return null;
      const type = "image/png";
      return new File([new Uint8Array(image.buffer)], `pasted-image-${Date.now()}.png`, { type });
    },
    storage,

    windowShown: api.windowShown,
    async checkUpdate() {
      return (await updaterEnabled()) ? api.checkUpdate() : { updateAvailable: false };
    },
    update,
    updateAndRestart: update,
    exportDebugLogs: api.exportDebugLogs,
    recordFatalRendererError: api.recordFatalRendererError,
    recordUsageScreen: api.recordUsageScreen,
    // Other windows may keep their user, and the books go on then.
    restart: async () => api.relaunch(),
    notify: (title, description, href) => notify(api, title, description, href),
    checkAppExists: api.checkAppExists,
    parseMarkdown: api.parseMarkdownCommand,
    getDisplayBackend: () => api.getDisplayBackend().catch(() => null),
    setDisplayBackend: api.setDisplayBackend,
    runDesktopMenuAction: api.runDesktopMenuAction,
    webviewZoom: zoom.webviewZoom,
    getPinchZoomEnabled: api.getPinchZoomEnabled,
    setPinchZoomEnabled: zoom.setPinchZoomEnabled,

    secrets: { get: api.secretGet, set: api.secretSet, delete: api.secretDelete },
    wslServers: os === "windows" ? api.wslServers : undefined,
    // An empty address becomes null, like a failed lookup, so callers have one value for none.
    getDefaultServer: async () => (await api.getDefaultServerUrl().catch(() => null)) || null,
    setDefaultServer: api.setDefaultServerUrl,

    createCompany: async (siren, name) => toCompany(await api.createCompany(siren, name)),
    listCompanies: async () => (await api.listCompanies()).map(toCompany),
    async deleteCompany(siren) {
      forget(siren);
      // The session and the settings are cleared only where they name this company: another window
      // may have stored a different one, which must stay.
      if (sessionStorage.getItem(ACTIVE_SIREN) === siren) sessionStorage.removeItem(ACTIVE_SIREN);
      if ((await settings.getItem(ACTIVE_SIREN)) === siren) {
        // Failing to clear the note must not stop the deletion; `getLastSessionSiren` passes over
        // a company that is no longer listed.
        await settings.removeItem(ACTIVE_SIREN).catch(() => {});
      }
      await api.deleteCompany(siren);
    },
    startPostgresServer,
    stopPostgresServer: api.stopPostgresServer,
    getPostgresStatus: api.getPostgresStatus,
    async getLastSessionSiren() {
      // The order is the precedence: this window's own company, the one stored last by any window,
      // that of the older store, then the bridge's answer.
      const [listed, ...last] = await Promise.all([
        api.listCompanies().catch(() => undefined),
        sessionStorage.getItem(ACTIVE_SIREN),
        settings.getItem(ACTIVE_SIREN),
        storage(OLD_SETTINGS_STORE).getItem(ACTIVE_SIREN),
        api.getLastSessionSiren(),
      ]);
      // Another window may have deleted it since.
      const isThere = (last: string) => listed?.some(({ siren }) => siren === last) !== false;
      // With "1", "2", "old" and "session" remembered and only "session" and "2" listed, this
      // gives "2". If the list could not be read, `listed` is undefined and the first company
      // remembered is taken unchecked.
      return last.find((siren) => siren && isThere(siren)) ?? null;
    },
    exportBackup: api.exportBackup,
    readBackup: api.readBackup,
    importBackup: api.importBackup,
    openBackup: async (path) => toCompany(await api.openBackup(path)),
    getBackupsFolder: api.getBackupsFolder,
    getAutoBackupSettings: api.getAutoBackupSettings,
    setAutoBackupSettings: api.setAutoBackupSettings,
    listChannelImportCandidates: api.listChannelImportCandidates,
    importCompanyFromChannel: async (channel, siren) =>
      toCompany(await api.importCompanyFromChannel(channel, siren)),
    getCompanyWorkingDir: api.getCompanyWorkingDir,
    setCompanyName: api.setCompanyName,
    setPiecesFolder: api.setPiecesFolder,
    clearPiecesFolder: api.clearPiecesFolder,
    startPiecesWatcher: api.startPiecesWatcher,
    stopPiecesWatcher: api.stopPiecesWatcher,
    rescanPiecesFolder: api.rescanPiecesFolder,

    ...database,
  };
}
