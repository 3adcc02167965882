/*
 * Runs the window's tabs under real contexts and a router in memory, to check that the list and
 * the shown route stay in step. `open` mounts a window at the first session, waits until the
 * stored tabs are read and then adds the given ones. The tests close, delete, promote and restore
 * tabs, and compare the list with the location.
 */
import { useLocation } from "@solidjs/router";
import { expect, test, vi } from "vitest";
import { base64Encode } from "../../foundation/base64";
import { Persist } from "../../foundation/storage/targets";
import { openState } from "../testing/open-state";
import { TabsProvider, useTabs } from "./context";
import { tabHref } from "./window-tabs";

/**
 * The accent takes the folder's base64 through text outside ASCII.
 */
const folder = "/w/société/123456789";
const session = (sessionId: string, server = "sidecar") => ({
  server,
  dirBase64: base64Encode(folder),
  sessionId,
});
const hrefOf = (sessionId: string) => tabHref({ type: "session", ...session(sessionId) });

async function open(ids: string[], items: Record<string, string> = {}) {
  const window = await openState({
    providers: [TabsProvider],
    use: () => ({ tabs: useTabs(), location: useLocation() }),
    items,
    path: hrefOf(ids[0] ?? ""),
  });
  const { tabs, location } = window.state;
  // Tabs are added only once the stored ones have been read.
  await vi.waitFor(() => expect(tabs.ready()).toBe(true));
  for (const id of ids) tabs.addSessionTab(session(id));
  // Drafts have no session id, so they appear under one fixed word.
  const listed = () => tabs.store.map((tab) => (tab.type === "draft" ? "draft" : tab.sessionId));
  return { ...window, tabs, location, listed };
}

test("closing a tab opens the one beside it, the last one the start page", async () => {
  // The second b adds no tab, as its session has one already.
  const { tabs, location, listed, close } = await open(["a", "b", "c", "b"]);
  expect(listed()).toEqual(["a", "b", "c"]);
  const closing = tabs.removeTab(0);
  // The session is added again while its tab is still closing, and must not bring the tab back.
  tabs.addSessionTab(session("a"));
  await closing;
  expect([listed(), location.pathname]).toEqual([["b", "c"], hrefOf("b")]);
  // Closing c leaves b on screen; closing b then empties the list and leads to the start page.
  await tabs.removeTab(1);
  await tabs.removeTab(0);
  expect([listed(), location.pathname]).toEqual([[], "/"]);
  close();
});

test("deleted sessions take their tabs along", async () => {
  const { tabs, location, listed, close } = await open(["a", "b", "c"]);
  // An unknown id is passed over. The shown session a isn't among the deleted, so the route stays.
  await tabs.removeSessions({ directory: folder, sessionIDs: ["b", "unknown"] });
  expect([listed(), location.pathname]).toEqual([["a", "c"], hrefOf("a")]);
  // Now the shown session goes, and the route moves on to c.
  await tabs.removeSessions({ directory: folder, sessionIDs: ["a"] });
  expect([listed(), location.pathname]).toEqual([["c"], hrefOf("c")]);
  close();
});

test("a draft becomes the session of its first message, and leaves nothing behind", async () => {
  // The window works on this same object, so the test can put entries in and see them vanish.
  const items: Record<string, string> = {};
  const { tabs, location, listed, close } = await open(["a"], items);
  tabs.newDraft({ server: "sidecar" }, "Bonjour & merci");
  // The "&" would cut the prompt short if it weren't encoded in the address.
  await vi.waitFor(() => expect(location.query.prompt).toBe("Bonjour & merci"));
  const draftID = String(location.query.draftId);
  const { storage, key } = Persist.draft(draftID, "prompt");
  // A stored prompt is planted under the draft's own key, so that its removal can be seen after
  // the promotion.
  items[`${storage}:${key}`] = "{}";
  tabs.updateDraft(draftID, { server: "sidecar", directory: folder });
  expect(tabs.draft(draftID).directory).toBe(folder);

  await tabs.promoteDraft(draftID, session("new"));
  // The session stands where the draft stood, and is shown.
  expect([listed(), location.pathname]).toEqual([["a", "new"], hrefOf("new")]);
  await vi.waitFor(() => expect(items[`${storage}:${key}`]).toBeUndefined());
  expect(() => tabs.draft(draftID)).toThrow(`Draft not found: ${draftID}`);
  close();
});

test("tabs come back with the next start, but not those of servers that are gone", async () => {
  const gone = { type: "session", ...session("b", "http://gone") };
  // This record names no server, yet its tab comes back; the other names one that the window
  // doesn't have, and is dropped.
  const { server: _none, ...old } = session("a");
  const stored = JSON.stringify([{ type: "session", ...old }, gone]);
  const { listed, close } = await open([], { "ferrolin.global.dat:tabs": stored });
  await vi.waitFor(() => expect(listed()).toEqual(["a"]));
  close();
});
