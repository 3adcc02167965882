import { afterEach, expect, test, vi } from "vitest";
import { Identifier } from "./identifier";

afterEach(() => vi.useRealTimers());

test("ids carry their time in the agent server's form", () => {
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
