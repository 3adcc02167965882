/*
 * Checks the pure helpers around sessions: their order, the successor of a lost one, searches,
 * requests in a tree, remembered routes, titles and agent colours. Sessions are built by one
 * helper against a fixed clock, so ages are exact and the borders of the rules can be hit.
 */
import { expect, test, vi } from "vitest";
import type { Message, Session } from "../../../platform/agent-server/client";
import { agentColor, messageAgentColor, sessionTitle } from "./appearance";
import { filterArchivedSessions, filterFactoryRestoreItems } from "./filters";
import {
  compareSessionsByRecency,
  latestRootSession,
  sessionAfter,
  sortedRootSessions,
} from "./order";
import {
  migrateLastProjectRoutes,
  normalizeRememberedProjectRoutes,
  resolveTolvoSidebarSessionTarget,
} from "./remembered-routes";
import { sessionTreeRequest } from "./tree";

const now = 1_000_000_000;
const seconds = (count: number) => now - count * 1000;

/**
 * Created and updated are the same moment here. `fields` is spread last, so a `time` in it
 * replaces both, as the archived session needs.
 */
function session(id: string, updated: number, fields: Partial<Session> = {}): Session {
  const time = { created: updated, updated };
  return { id, projectID: "p", directory: "/books", title: id, time, ...fields };
}

test("sessions at work come first and keep their places; others follow, the latest first", () => {
  const child = { parentID: "b" };
  const archived = { time: { created: now, updated: now, archived: now } };
  // The trailing slash must not matter, while "/books-2" must not pass for "/books". The child and
  // the archived session are newest of all, so they would lead the list if they were not left out.
  const store = {
    path: { directory: "/books/" },
    session: [
      session("old", seconds(120)),
      session("edge", seconds(60)),
      session("b", seconds(10)),
      session("a", seconds(50)),
      session("child", now, child),
      session("archived", now, archived),
      session("elsewhere", now, { directory: "/books-2" }),
    ],
  };
  // "a" and "b" were active within the last minute and stand by id, though "b" is the later one.
  // "edge" is exactly 60 seconds old, which no longer counts as recent, so it is sorted by time
  // with "old".
  const ids = sortedRootSessions(store, now).map(({ id }) => id);
  expect(ids).toEqual(["a", "b", "edge", "old"]);
  expect(latestRootSession([{ ...store, session: [] }, store], now)?.id).toBe("a");
  expect(latestRootSession([], now)).toBeUndefined();

  // This comparison reads the clock by itself, so the clock is set to the same `now`. The first
  // four sessions are the visible ones, and `slice` keeps the sort off the store's own list.
  vi.useFakeTimers({ now });
  expect(
    store.session
      .slice(0, 4)
      .sort(compareSessionsByRecency)
      .map(({ id }) => id),
  ).toEqual(ids);
  vi.useRealTimers();
});

// Each row holds the lost session, the ids still listed and the expected successor. "c/child"
// stands for a session "b2" whose parent is "c": it goes to its parent. With the parent "b" gone,
// the next id after "b2" is taken, again "c". The last of a list falls back to the one before it.
test.each([
  ["b", ["a", "b", "c"], "c"],
  ["c", ["a", "b", "c"], "b"],
  ["b", ["a", "c"], "c"],
  ["c/child", ["a", "c"], "c"],
  ["b/child", ["a", "c"], "c"],
  ["a", [], undefined],
])("who loses %s beside %j goes to %s", (path, listed, next) => {
  const [parentID, child] = path.split("/");
  const lost = child ? { id: "b2", parentID } : { id: path };
  const sessions = listed.map((id) => session(id, now));
  expect(sessionAfter(sessions, lost)).toBe(next);
});

test("searches look at names and ids, and keep all for a blank text", () => {
  const sessions = [session("ses_1", now, { title: "Clôture TVA" }), session("ses_2", now)];
  expect(filterArchivedSessions(sessions, " tva ")).toEqual([sessions[0]]);
  expect(filterArchivedSessions(sessions, "SES_2")).toEqual([sessions[1]]);
  // `toBe` asks for the very same array, not an equal one.
  expect(filterArchivedSessions(sessions, "  ")).toBe(sessions);
  const items = [{ factory: { name: "bank", title: "Banque", folder: "Trésorerie" } }];
  // The search ignores accents and is content with the beginning of a word.
  expect(filterFactoryRestoreItems(items, "tres")).toEqual(items);
  expect(filterFactoryRestoreItems(items, "clients")).toEqual([]);
});

test("a request of a session's descendants is found, the nearest first", () => {
  const tree = [
    session("root", now),
    session("a", now, { parentID: "root" }),
    session("b", now, { parentID: "root" }),
    session("a1", now, { parentID: "a" }),
  ];
  // The walk goes root, a, b, a1. It meets "near" at b before "far" at a1, although a1 hangs below
  // the earlier child.
  const requests = { a1: ["far"], b: ["near"] };
  expect(sessionTreeRequest(tree, requests, "root")).toBe("near");
  // A refused request doesn't end the walk, which goes on to a1.
  expect(sessionTreeRequest(tree, requests, "root", (request) => request !== "near")).toBe("far");
  expect(sessionTreeRequest(tree, requests, "a")).toBe("far");
  expect(sessionTreeRequest(tree, requests, undefined)).toBeUndefined();
});

test("sessions that are each other's parents end the search", () => {
  // Each id enters the walk once, so it ends after "a" and "b".
  const circle = [session("a", now, { parentID: "b" }), session("b", now, { parentID: "a" })];
  expect(sessionTreeRequest(circle, {}, "a")).toBeUndefined();
});

test("remembered places keep what can be opened, also those of older releases", () => {
  // "/b" loses its empty id and gets the time 0; "/c" has no directory and is dropped.
  const stored = {
    "/a": { directory: "/a", id: "ses_1", at: 5 },
    "/b": { directory: "/b", id: "", at: "today" },
    "/c": { directory: "" },
  };
  const routes = { "/a": stored["/a"], "/b": { directory: "/b", at: 0 } };
  expect(normalizeRememberedProjectRoutes(stored)).toEqual(routes);
  expect(migrateLastProjectRoutes({ lastProjectSession: stored, other: 1 })).toEqual({
    lastProjectRoute: routes,
    other: 1,
  });
  // The newer record has a usable route, so "/b" from the older one is not added.
  const both = { lastProjectRoute: { "/a": stored["/a"] }, lastProjectSession: stored };
  expect(migrateLastProjectRoutes(both)).toEqual({ lastProjectRoute: { "/a": stored["/a"] } });
  expect([normalizeRememberedProjectRoutes([stored]), migrateLastProjectRoutes(null)]).toEqual([
    {},
    null,
  ]);
});

// The remembered session "kept" is used when the route belongs to no project or to another one.
test.each([
  ["", undefined, "/p/session/kept", false],
  ["p", undefined, "/p/session", true],
  ["p", "ses_1", "/p/session/ses_1", false],
  ["other", "ses_1", "/p/session/kept", false],
])(
  "from the route %s/%s a project's entry leads to %s",
  (routeSlug, routeSessionID, href, isDraft) => {
    const input = { projectSlug: "p", routeSlug, routeSessionID, rememberedSessionID: "kept" };
    expect(resolveTolvoSidebarSessionTarget(input)).toMatchObject({ href, isDraft });
  },
);

test("a session without a name is called new, in the page's language", () => {
  const t = () => "Nouvelle session";
  expect(sessionTitle("New session - 2025-01-02T03:04:05.678Z", t)).toBe("Nouvelle session");
  // The prefix alone is not enough: without the full timestamp it is a name that somebody chose.
  expect(sessionTitle("New session - bilan", t)).toBe("New session - bilan");
});

test("an agent keeps its colour", () => {
  // "Build" is known once lowercased. "abc" hashes to 96354, and 96354 % 12 is 6, the warning
  // colour. The empty name hashes to 0, the first of the palette.
  expect(["Build", "abc", "general", ""].map((name) => agentColor(name))).toEqual([
    "var(--icon-agent-build-base)",
    "var(--syntax-warning)",
    "var(--syntax-constant)",
    "var(--icon-agent-ask-base)",
  ]);
  // The assistant's message is passed over, so "general" is the latest agent, and its own colour
  // wins over the one from its name.
  const messages = [
    { role: "user", agent: "abc" },
    { role: "user", agent: "general" },
    { role: "assistant", agent: "abc" },
  ] as Message[];
  expect(messageAgentColor(messages, [{ name: "general", color: "red" }])).toBe("red");
  expect(messageAgentColor(undefined, [])).toBeUndefined();
});
