/*
 * Tests what window state outlives a run: place, background colour and the windows kept for a
 * restart. Each call of run builds new AppWindows over the same temporary folder, so the state
 * stored there links one run to the next. The windows are fakes, and the checks look at the
 * options given to open.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { ShellWindow, ShellWindows, WindowOptions } from "../../platform/shell/shell";
import { fakeWindow } from "../fixtures/shell";
import { settingsStores } from "../settings/stores";
import { createAppWindows } from "./windows";

test("the next run opens its window where the last one was left, on the same colour", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-windows-"));
  const left = { x: 40, y: 30, width: 900, height: 700, maximised: true };
  // Holds the listener that createMainWindow registers, so that the test can move the window by
  // hand.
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
  // The bounds are resolved already, so one turn lets the new place be stored before the next run.
  await Promise.resolve();

  await run().createMainWindow();
  expect(open.mock.lastCall?.[0]).toMatchObject({
    bounds: left,
    background: "#101010",
  });
});

test("a restart brings back the windows of the company that is looked at, until they are shown", async () => {
  const shown = (x: number, focused: boolean, session: Promise<Record<string, string>>) =>
    ({
      focused,
      // x tells the windows apart in the check below.
      bounds: async () => ({ x, y: 0, width: 900, height: 700 }),
      session: () => session,
    }) as unknown as ShellWindow;
  const company = { activeSiren: "123456789" };
  const shownWindows = [
    shown(1, true, Promise.resolve({ ...company, answer: "begun" })),
    shown(2, false, Promise.resolve(company)),
    shown(3, false, Promise.resolve({ activeSiren: "987654321" })),
    // A page that hangs keeps nobody waiting.
    shown(4, false, new Promise(() => {})),
  ];
  const open = vi.fn(async (_options: WindowOptions) => fakeWindow().window);
  const windows = { open, all: () => shownWindows } as unknown as ShellWindows;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-windows-"));
  const run = () => createAppWindows(windows, settingsStores(folder));

  await run().keepForRestart();
  await run().createFirstWindows();
  // Focus sorts window 1 to the end, so it opens on top. Window 3 has another company, and window
  // 4 gives an empty session after a second, so both are left out.
  expect(open.mock.calls.map(([{ bounds, session }]) => [bounds.x, session])).toEqual([
    [2, company],
    [1, { ...company, answer: "begun" }],
  ]);
  // They failed in a new version, and the one before it took over.
  await run().createFirstWindows();
  // The kept windows are still stored, so two more open; after forgetRestart just one does.
  expect(open).toHaveBeenCalledTimes(4);
  run().forgetRestart();
  await run().createFirstWindows();
  expect(open).toHaveBeenCalledTimes(5);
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
  // Gives the rejected bounds time to be caught; an unhandled rejection would fail the run.
  await new Promise(setImmediate);
});
