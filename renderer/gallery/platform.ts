import type { Platform } from "../foundation/platform/platform";

/** As much of a desktop as the pieces on show ask for. */
export const platform = {
  platform: "desktop",
  version: "1.4.2",
  secrets: { get: async () => null, set: async () => {}, delete: async () => {} },
  recordFatalRendererError: async () => {},
  exportDebugLogs: () => Promise.reject(new Error("Le dossier d’export est en lecture seule.")),
  restart: async () => {},
  openLink: (url: string) => window.open(url),
} as unknown as Platform;
