/*
 * Checks the cooldown and the dismissals of session alerts with numbers for toasts and times
 * passed in, so neither a clock nor a screen is needed.
 */
import { expect, test } from "vitest";
import { SessionAlerts } from "./cooldown";

const waits = async () => true;

test("a session tells once in five seconds, at once again after an answer", () => {
  const dismissed: number[] = [];
  const alerts = new SessionAlerts((toast) => dismissed.push(toast));
  const now = 1_000_000;
  expect(alerts.begin("a", now)).toBe(true);
  alerts.replace("a", () => 1, waits);
  // 4,999 ms is one short of the cooldown, so "a" stays silent, while "b" is timed on its own.
  expect([alerts.begin("a", now + 4_999), alerts.begin("b", now + 10)]).toEqual([false, true]);
  expect(alerts.begin("a", now + 6_000)).toBe(true);
  alerts.replace("a", () => 2, waits);
  alerts.end("a");
  // The end forgot the time kept at now + 6,000, so 1 ms later counts as news.
  expect(alerts.begin("a", now + 6_001)).toBe(true);
  expect(dismissed).toEqual([1, 2]);

  // Answered on screen, where it had no notice.
  alerts.end("b");
  expect(alerts.begin("b", now + 11)).toBe(true);
});

test("only notices of sessions that no longer wait end when the server comes back", async () => {
  const dismissed: number[] = [];
  const alerts = new SessionAlerts((toast) => dismissed.push(toast));
  const forgotten = async () => false;
  alerts.replace("waits", () => 1, waits);
  alerts.replace(
    "unknown",
    () => 2,
    () => Promise.reject(new Error("offline")),
  );
  alerts.replace("forgotten", () => 3, forgotten);
  alerts.replace("asks again", () => 4, forgotten);
  // The checks start before the replacement and finish after it. By then notice 4 is no longer the
  // one shown, so 5 must stay.
  const ending = alerts.endForgotten();
  alerts.replace("asks again", () => 5, waits);
  await ending;
  expect(dismissed).toEqual([4, 3]);
});
