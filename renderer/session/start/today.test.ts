/*
 * Checks that the followed day moves on at both of its signals, a window focus and a change of the
 * books.
 */
import { createRoot } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { announce } from "../../foundation/window-events";
import { followToday } from "./today";

test("a page that stays open counts from the new day when one returns, or when the books change", () => {
  // Just Date is faked, so real timers keep running.
  vi.useFakeTimers({ now: new Date("2026-12-24T12:00:00"), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  // The root owns the listeners, and close removes them after the test.
  const { today, close } = createRoot((close) => ({ today: followToday(), close }));
  onTestFinished(close);
  expect(today()).toBe("2026-12-24");
  vi.setSystemTime(new Date("2026-12-25T12:00:00"));
  window.dispatchEvent(new Event("focus"));
  expect(today()).toBe("2026-12-25");
  vi.setSystemTime(new Date("2026-12-26T12:00:00"));
  announce("tolvo-db-changed", {});
  expect(today()).toBe("2026-12-26");
});
