/*
 * Runs `createPlatform` over stubbed browser globals and a bridge reduced to a few answers. One
 * test follows the remembered company through a failed start, a second window and deletions; the
 * other follows picked paths through their WSL conversion. `open` builds a new platform for each
 * case, while the settings object passed in stays shared with the test, which edits it to play
 * another window.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { Api } from "../../../bridge/api";
import type { createPageZoom } from "../zoom/page-zoom";
import { createPlatform } from "./create-platform";

afterEach(() => vi.unstubAllGlobals());

/** A page's platform over a desktop that keeps settings and answers what the test says. */
function open(userAgent: string, answers: Partial<Api>, settings: Record<string, string> = {}) {
  // The platform reads the user agent once, while it is created, so the stub must be there first.
  vi.stubGlobal("navigator", { userAgent });
  const own = new Map<string, string>();
  vi.stubGlobal("sessionStorage", {
    getItem: (key: string) => own.get(key) ?? null,
    setItem: (key: string, value: string) => own.set(key, value),
    removeItem: (key: string) => own.delete(key),
  });
  const api: Partial<Api> = {
    storeGet: async (store, key) => settings[`${store}:${key}`] ?? null,
    storeSet: async (store, key, value) => {
      settings[`${store}:${key}`] = String(value);
    },
    storeDelete: async (store, key) => {
      delete settings[`${store}:${key}`];
    },
    onTolvoPostgresHealth: () => () => {},
    ...answers,
  };
  return createPlatform(api as Api, {} as ReturnType<typeof createPageZoom>, async () => {});
}

test("the company worked on last is known, also from older releases, until any window deletes it", async () => {
  const settings: Record<string, string> = { "ferrolin.settings:activeSiren": "old" };
  const entry = { name: null, created_at: "", workdir: "", pieces_folder: null };
  let listed = ["old", "session", "1", "2"];
  const platform = open(
    "X11; Linux",
    {
      getLastSessionSiren: async () => "session",
      startPostgresServer: () => Promise.reject(new Error("no port")),
      listCompanies: async () => listed.map((siren) => ({ ...entry, siren })),
      async deleteCompany(siren) {
        listed = listed.filter((one) => one !== siren);
      },
    },
    settings,
  );
  expect(await platform.getLastSessionSiren()).toBe("old");
  // The start fails, yet "1" is by then noted in the session and in the settings.
  await expect(platform.startPostgresServer("1")).rejects.toThrow("no port");
  // Another window has opened the next one.
  settings["ferrolin.settings.dat:activeSiren"] = "2";
  // The session's "1" comes before the "2" in the settings.
  expect(await platform.getLastSessionSiren()).toBe("1");
  // It deletes that of this window too.
  listed = ["session", "2"];
  // "1" is no longer listed, so the "2" in the settings is next.
  expect(await platform.getLastSessionSiren()).toBe("2");
  await platform.deleteCompany("2");
  // Deletion cleared "2" from the settings, and neither "1" nor "old" is listed, so the bridge's
  // own answer is left.
  expect(await platform.getLastSessionSiren()).toBe("session");
  listed = [];
  expect(await platform.getLastSessionSiren()).toBeNull();
});

test("where agents run inside WSL, picked paths take its form, and keep theirs where none is known", async () => {
  const wsl = vi.fn(async (path: string) => {
    if (path.startsWith("D:")) throw new Error("no such drive");
    return path === "~" ? "//wsl/home" : "/mnt/c";
  });
  const answers: Partial<Api> = {
    getWslConfig: async () => ({ enabled: true }),
    wslPath: wsl,
    openDirectoryPicker: async (options) => ["C:\\", options?.defaultPath ?? "", "D:\\"],
    openFilePicker: async () => "C:\\",
  };
  const windows = open("Windows NT", answers);
  // The middle path is the default folder, `//wsl/home`, handed back by the picker and then
  // converted. The conversion of the last one fails, which leaves it as it was.
  expect(await windows.openDirectoryPickerDialog()).toEqual(["/mnt/c", "/mnt/c", "D:\\"]);
  expect(wsl).toHaveBeenCalledWith("//wsl/home", "linux");
  expect(await windows.openFilePickerDialog({ nativePath: true })).toBe("C:\\");
  expect(await open("Linux", answers).openFilePickerDialog()).toBe("C:\\");
});
