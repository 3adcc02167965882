import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { ShellWindow, ShellWindows, WindowOptions } from "../../platform/shell/shell";
import { settingsStores } from "../settings/stores";
import { createAppWindows } from "./windows";

test("the next run opens its window where the last one was left, on the same colour", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-windows-"));
  const left = { x: 40, y: 30, width: 900, height: 700, maximised: true };
  let moved = () => {};
  const window = {
    bounds: async () => left,
    on: (_event: string, listener: () => void) => {
      moved = listener;
    },
  } as unknown as ShellWindow;
  const open = vi.fn(async (_options: WindowOptions) => window);
  const run = () => createAppWindows({ open } as unknown as ShellWindows, settingsStores(folder));

  const first = run();
  await first.createMainWindow();
  expect(open.mock.lastCall?.[0]).toMatchObject({
    bounds: { width: 1280, height: 800 },
  });
  first.setBackgroundColor("#101010");
  moved();
  await Promise.resolve();

  await run().createMainWindow();
  expect(open.mock.lastCall?.[0]).toMatchObject({
    bounds: left,
    background: "#101010",
  });
});

test("a window that closes while it is moved is no failure", async () => {
  let moved = () => {};
  const window = {
    bounds: () => Promise.reject(new Error("The browser window is gone.")),
    on: (_event: string, listener: () => void) => {
      moved = listener;
    },
  } as unknown as ShellWindow;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-windows-"));
  const windows = { open: async () => window } as unknown as ShellWindows;
  await createAppWindows(windows, settingsStores(folder)).createMainWindow();
  moved();
  await new Promise(setImmediate);
});
