/*
 * Sends requests through the handlers of registerShellIpc over fake messages, and checks the
 * answers, the calls to the desktop and what is pushed to the page. Each test builds its own
 * application with stores in a new temporary folder, so no stored value passes from one test to
 * the next. Stores, links and start progress are the real ones; the desktop's parts are mocks.
 */
import { mkdtempSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { LocalServerCredentials } from "../bridge/shell";
import type { Shell } from "../platform/shell/shell";
import { fakeMessages } from "./fixtures/shell";
import { settingsStores } from "./settings/stores";
import { registerShellIpc, type ShellIpcContext } from "./shell-requests";
import { DeepLinks } from "./start/deep-links";
import { StartProgress } from "./start/progress";

/**
 * Without credentials given, the promise never settles: the start stays unfinished, which matters
 * only to the test that awaits it.
 */
function application(credentials: Promise<LocalServerCredentials> = new Promise(() => {})) {
  const { messages, send, page } = fakeMessages();
  const openExternal = vi.fn(async () => {});
  const chooseFiles = vi.fn(async (): Promise<string[]> => []);
  const links = new DeepLinks(() => page.window);
  const progress = new StartProgress(credentials);
  // The casts let this context hold just the parts these tests reach. A handler that needs another
  // part fails here until that part is added.
  registerShellIpc({
    shell: {
      app: { platform: "linux" },
      messages,
      system: { openExternal },
      dialogs: { chooseFiles },
    } as unknown as Shell,
    stores: settingsStores(mkdtempSync(join(tmpdir(), "tolvo-requests-"))),
    links,
    progress,
    updater: { installDownloadedUpdate: () => writeFile("/dev/full", "0.2.0") },
  } as unknown as ShellIpcContext);
  return { send, page, links, progress, openExternal, chooseFiles };
}

// The scheme alone does not decide: the renderer.fe address is https and is still kept from the
// system.
test.each([
  ["https://ex.fr/a", 1],
  ["mailto:a@ex.fr", 1],
  ["file:///etc/passwd", 0],
  ["tolvo://x", 0],
  ["https://renderer.fe/index.html", 0],
  ["no address", 0],
])("the link %s is opened %d times by the system", async (url, times) => {
  const { send, openExternal } = application();
  await send("open-link", url);
  expect(openExternal).toHaveBeenCalledTimes(times);
});

test("a window's change leaves what others stored; where nothing is stored it has to send all", async () => {
  const { send } = application();
  // Changes only the width inside the stored layout text, as a page does when it does not send the
  // whole value.
  const change = (value: number) =>
    send("store-change", "default.dat", "layout", [{ path: ["width"], value }]);
  expect(await change(5)).toBe(false);
  await send("store-set", "default.dat", "layout", '{"width":1,"open":true}');
  expect(await change(5)).toBe(true);
  // The width went from 1 to 5, and "open", which the change did not name, is still there.
  expect(await send("store-get", "default.dat", "layout")).toBe('{"width":5,"open":true}');
  // Text that is not JSON cannot take a change, so the answer is false, as with nothing stored.
  await send("store-set", "default.dat", "layout", "damaged");
  expect(await change(6)).toBe(false);
});

test("stored values reach pages as text, and an empty default server as none", async () => {
  const { send } = application();
  await send("store-set", "default.dat", "flag", true);
  expect(await send("store-get", "default.dat", "flag")).toBe("true");
  expect(await send("store-get", "default.dat", "missing")).toBeNull();
  // The name is invalid and the store refuses to open; the page sees null instead of an error.
  expect(await send("store-get", "../default.dat", "flag")).toBeNull();
  expect(await send("store-length", "default.dat")).toBe(1);

  await send("set-default-server-url", "http://ex.fr");
  expect(await send("get-default-server-url")).toBe("http://ex.fr");
  // An empty address deletes the key, so the next read finds nothing and answers null.
  await send("set-default-server-url", "");
  expect(await send("get-default-server-url")).toBeNull();
  expect(await send("get-wsl-config")).toEqual({ enabled: false });
});

test("a new version that finds no room on the disk says what to do", async () => {
  const { send } = application();
  // The updater stub writes to /dev/full, a Linux device that fails each write with "no space
  // left". The rejection has to arrive as the French sentence, not as the system's error.
  await expect(send("install-update")).rejects.toThrow("Le disque est plein");
});

test("a picker answers one path, all of them when several were asked for, or nothing", async () => {
  const { send, chooseFiles } = application();
  // The mock chooses no files at first, and an empty choice is null even when several were asked
  // for.
  expect(await send("open-file-picker", { multiple: true })).toBeNull();
  chooseFiles.mockResolvedValue(["/a", "/b"]);
  expect(await send("open-file-picker", { multiple: true })).toEqual(["/a", "/b"]);
  expect(await send("open-file-picker")).toBe("/a");
  // No options were sent, so the default title is all that the dialog receives.
  expect(chooseFiles).toHaveBeenLastCalledWith({ title: "Choose a file" });
});

test("a window whose picker is open gets no second one", async () => {
  const { send, chooseFiles } = application();
  // The promise's executor runs at once and replaces this placeholder, so the test decides when
  // the picker closes.
  let choose = (_paths: string[]) => {};
  chooseFiles.mockReturnValue(
    new Promise((resolve) => {
      choose = resolve;
    }),
  );
  const first = send("open-file-picker");
  // The first picker is still open, so this request is answered null without reaching the dialog.
  expect(await send("open-file-picker")).toBeNull();
  choose(["/a"]);
  expect(await first).toBe("/a");
  // The window is free again. The mock returns the same promise, already settled, so "/a" comes
  // without another choice.
  expect(await send("open-file-picker")).toBe("/a");
  // The first and third requests reached the dialog, the second did not.
  expect(chooseFiles).toHaveBeenCalledTimes(2);
});

test("links wait for a page to take them, and are taken once", async () => {
  const { send, page, links } = application();
  links.queueDeepLinks(["tolvo://a"]);
  links.queueDeepLinks([]);
  // The empty list queued second pushed nothing. The push does not use up the link either: it
  // still waits to be consumed below.
  expect(page.pushed).toEqual([["deep-link", ["tolvo://a"]]]);
  expect(await send("consume-initial-deep-links")).toEqual(["tolvo://a"]);
  expect(await send("consume-initial-deep-links")).toEqual([]);
});

test("a page follows the start until it has the server's credentials", async () => {
  const credentials = { url: "http://127.0.0.1:1", username: "ferrolin", password: "secret" };
  // Replaced by the promise's own resolve, so that a step can be reported before the credentials
  // arrive.
  let ready: (credentials: LocalServerCredentials) => void = () => {};
  const { send, page, progress } = application(
    new Promise((resolve) => {
      ready = resolve;
    }),
  );
  // Not awaited here: the answer comes only once the credentials are there, and the steps are
  // pushed meanwhile.
  const answer = send("await-initialization");
  progress.setInitStep({ phase: "sqlite_waiting" });
  ready(credentials);
  expect(await answer).toEqual(credentials);
  progress.setInitStep({ phase: "done" });
  await send("await-initialization");

  // The page hears "server_waiting" though the test never set it, and "done" once, although it is
  // set and then followed by a second request.
  const phases = ["server_waiting", "sqlite_waiting", "done"];
  expect(page.pushed).toEqual(phases.map((phase) => ["init-step", { phase }]));
});
