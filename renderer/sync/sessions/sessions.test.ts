/*
 * Checks the rules by which sessions, messages and folders are kept, dropped or prefetched, mostly
 * as plain functions on small hand-made records. Times are passed in where age decides the
 * outcome, so most results don't hang on the clock. The prefetch test works on the module's shared
 * maps, so what it records there stays for later tests in the same run.
 */
import { expect, test } from "vitest";
import type { Message, Part, Session } from "../../../platform/agent-server/client";
import { pickDirectoriesToEvict } from "../root/eviction";
import { pickSessionCacheEvictions } from "./caches";
import { mergeOptimisticPage } from "./optimistic";
import {
  clearSessionPrefetchDirectory,
  getSessionPrefetch,
  isSessionPrefetchCurrent,
  runSessionPrefetch,
  setSessionPrefetch,
  shouldSkipSessionPrefetch,
} from "./prefetch";
import { estimateRootSessionTotal, loadRootSessionsWithFallback } from "./root-sessions";
import { isInUse, trimSessions } from "./trim";

const hour = 3_600_000;
const now = 1_000 * hour;

/**
 * The age is in milliseconds before now; partial records are cast, so a test states just the
 * fields it is about.
 */
const session = (id: string, age: number, more: Partial<Session> = {}) =>
  ({ id, time: { created: 0, updated: now - age }, ...more }) as Session;

test("a list keeps its latest sessions, fifty more of the last hours, and what waits", () => {
  const name = (index: number) => `r${String(index).padStart(3, "0")}`;
  // One root every 4 minutes, r000 being the newest. The limit keeps r000 to r004; of the older
  // ones, r005 to r059 fall inside the four-hour window, and the cap of fifty ends the list at
  // r054, which makes 55.
  const roots = Array.from({ length: 100 }, (_, index) => session(name(index), index * 240_000));
  // All three are too old to stay by themselves. The parent r099 is dropped, so x-idle goes with
  // it, x-asks stays for its open request, and x-kept stays because r000 does.
  const children = [
    session("x-idle", 9 * hour, { parentID: name(99) }),
    session("x-asks", 9 * hour, { parentID: name(99) }),
    session("x-kept", 9 * hour, { parentID: name(0) }),
  ];
  const permission = { "x-asks": [{ id: "q", sessionID: "x-asks", permission: "", patterns: [] }] };
  const inUse = isInUse({ permission, question: {} }, new Set());
  const kept = trimSessions([...roots, ...children], { limit: 5, inUse, now });
  expect(kept.map(({ id }) => id)).toEqual([
    ...Array.from({ length: 55 }, (_, index) => name(index)),
    "x-asks",
    "x-kept",
  ]);
});

test("the session opened least recently gives up its messages first", () => {
  const seen = new Set(["a", "b", "c"]);
  // Evicts nothing but still counts as a use: a moves behind b and c, which is why b is the one to
  // go when d arrives.
  expect(pickSessionCacheEvictions({ seen, keep: "a", limit: 3 })).toEqual([]);
  expect(pickSessionCacheEvictions({ seen, keep: "d", limit: 3 })).toEqual(["b"]);
  expect([...seen]).toEqual(["c", "a", "d"]);
});

test("idle folders go, and beyond the most allowed the least used", () => {
  const stores = ["old", "pinned", "used", "new"];
  const lastAccess = new Map([
    ["old", 0],
    ["pinned", 0],
    ["used", 90],
    ["new", 95],
  ]);
  const pick = (max: number) =>
    pickDirectoriesToEvict({
      stores,
      lastAccess,
      pinned: new Set(["pinned"]),
      max,
      ttl: 50,
      now: 100,
    });
  // At time 100, old has been idle for 100 against a ttl of 50. The pinned folder is just as idle
  // and stays.
  expect(pick(4)).toEqual(["old"]);
  // Three folders remain once old is gone, one too many, so used goes: its last access at 90 is
  // earlier than 95, and pinned is exempt.
  expect(pick(2)).toEqual(["old", "used"]);
});

test("a prefetch whose folder was given up stores nothing", async () => {
  const place = { scope: "local", directory: "/a", sessionID: "s" };
  let current: boolean | undefined;
  const running = runSessionPrefetch({
    ...place,
    task: async (version) => {
      // Gives way once, so that the clearing below happens between the start of the task and its
      // check. The task got version 0, and clearing raises it to 1.
      await Promise.resolve();
      current = isSessionPrefetchCurrent("local", "/a", "s", version);
    },
  });
  clearSessionPrefetchDirectory("local", "/a");
  await running;
  expect(current).toBe(false);

  setSessionPrefetch({ ...place, limit: 80, complete: false });
  const info = getSessionPrefetch("local", "/a", "s");
  // The record was made just now, so its age alone is enough to skip, though no messages are held
  // and 80 isn't more than the chunk.
  expect(shouldSkipSessionPrefetch({ message: false, info, chunk: 80 })).toBe(true);
  expect(shouldSkipSessionPrefetch({ message: false, chunk: 80 })).toBe(false);
});

test("where the server refuses a limit, all root sessions come", async () => {
  const answer = await loadRootSessionsWithFallback({
    directory: "/a",
    limit: 1,
    list: async ({ limit }) => {
      if (limit !== undefined) throw new Error("unknown argument");
      return [session("a", 0), session("b", 0)];
    },
  });
  // The fallback answer isn't marked as limited, so 2 stays 2 although the limit was 1. A limited
  // answer that fills its 50 is counted as 51.
  expect(estimateRootSessionTotal({ ...answer, count: 2 })).toBe(2);
  expect(estimateRootSessionTotal({ count: 50, limit: 50, limited: true })).toBe(51);
});

test("what was just sent stays in sight until a page holds all of it", () => {
  const message = { id: "m2" } as Message;
  const parts = [{ id: "p1" }, { id: "p2" }] as Part[];
  // Without an argument the server's page lacks m2 altogether; with one it holds m2 and just those
  // parts.
  const page = (held?: Part[]) => ({
    messages: [{ id: "m1" }, ...(held ? [message] : [])] as Message[],
    parts: new Map(held ? [["m2", held]] : []),
    complete: true,
  });
  const missing = mergeOptimisticPage(page(), [{ message, parts }]);
  expect(missing.page.messages.map(({ id }) => id)).toEqual(["m1", "m2"]);
  expect(missing.confirmed).toEqual([]);

  // The page knows m2 but only p1 of its parts, so p2 is filled in from what was sent and the
  // message stays unconfirmed.
  const half = mergeOptimisticPage(page(parts.slice(0, 1)), [{ message, parts }]);
  expect(half.page.parts.get("m2")).toEqual(parts);
  expect(half.confirmed).toEqual([]);

  expect(mergeOptimisticPage(page(parts), [{ message, parts }]).confirmed).toEqual(["m2"]);
});
