/*
 * Checks the ids that the page makes: their exact time field, the refusal of a wrong prefix, and
 * their order when the clock misleads.
 */
import { afterEach, expect, test, vi } from "vitest";
import { Identifier } from "./identifier";

afterEach(() => vi.useRealTimers());

test("ids carry their time in the agent server's form", () => {
  // This time × 4096 + 1 is 18bcfe56800001 in hex, of which the last 12 digits are kept. The
  // counter runs on across kinds within a millisecond, so the session id holds the complement of
  // the third value.
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  const first = Identifier.ascending("message");
  expect(first).toMatch(/^msg_bcfe56800001[0-9A-Za-z]{14}$/);
  expect(Identifier.ascending("part")).toMatch(/^prt_bcfe56800002/);
  expect(Identifier.descending("session")).toMatch(/^ses_4301a97ffffc/);
  vi.setSystemTime(1_700_000_000_001);
  expect(Identifier.ascending("message")).toMatch(/^msg_bcfe56801001/);
});

test("a given id is taken as it is, or refused for another kind", () => {
  expect(Identifier.ascending("message", "msg_1")).toBe("msg_1");
  expect(() => Identifier.ascending("message", "prt_1")).toThrow(
    "ID prt_1 does not start with msg",
  );
});

test("what is new stands last, also when the clock was put back or the times in ids begin anew", () => {
  // Months count from 0: this is 17 October 2028, some four and a half minutes before the time
  // field runs over. An hour earlier and the next midnight both give smaller ids, so after() has
  // to append a 0 to the newest.
  vi.useFakeTimers({ now: Date.UTC(2028, 9, 17, 20) });
  const newest = Identifier.ascending("message");
  for (const now of [Date.UTC(2028, 9, 17, 19), Date.UTC(2028, 9, 18)]) {
    vi.setSystemTime(now);
    expect(Identifier.ascending("message") < newest).toBe(true);
    const next = Identifier.after("message", newest);
    expect(next > newest).toBe(true);
    expect(Identifier.after("message", next) > next).toBe(true);
  }
});
