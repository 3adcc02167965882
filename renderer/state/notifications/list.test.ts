/*
 * Checks the two clean-ups of the stored list: the limits on age and number, and the merging of
 * doubles.
 */
import { expect, test, vi } from "vitest";
import { pruneNotifications, type SessionNotification, withoutTwins } from "./list";

const day = 86_400_000;
const note = (time: number, fields: Partial<SessionNotification> = {}): SessionNotification => ({
  directory: "/w",
  session: "ses_1",
  time,
  viewed: false,
  type: "turn-complete",
  ...fields,
});

test("a month of notifications is kept, at most 500", () => {
  // At day 40 the limit of 30 days lies at day 10: the note of day 9 goes, and the first of the
  // 501 goes by number.
  vi.useFakeTimers({ now: 40 * day });
  const [old, recent] = [
    note(9 * day),
    Array.from({ length: 501 }, (_, index) => note(11 * day + index)),
  ];
  expect(pruneNotifications([old, ...recent])).toEqual(recent.slice(1));
  vi.useRealTimers();
});

test("what two windows stored of one event counts once, and is seen when one of them showed it", () => {
  // Only the second note is a twin, 40 ms after the first; the others differ in type, in session,
  // or by 59 seconds.
  const list = [
    note(1000),
    note(1040, { viewed: true }),
    note(1050, { type: "error" }),
    note(1060, { session: "ses_2" }),
    note(60_000),
  ];
  const [first, , error, other, next] = list;
  expect(withoutTwins(list)).toEqual([{ ...first, viewed: true }, error, other, next]);
});
