import type { Platform } from "../platform/platform";

/** A page's own means: its storage, and nothing of the desktop. */
export const pagePlatform = {
  fetch: (input: RequestInfo | URL, init?: RequestInit) => fetch(input, init),
  dbReady: () => true,
  reconnectMCP: async () => {},
  secrets: { get: async () => null, set: async () => {}, delete: async () => {} },
} as unknown as Platform;
