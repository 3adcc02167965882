/*
 * Runs the layout with the real provider over an in-memory set of stored items and checks what
 * survives from one window to the next. The tests that reload pass the same items object to open
 * again, so the second window reads what the first one wrote. Writes come late, which is why the
 * stored record is awaited rather than read at once. The server's answers are canned, and its
 * calls are counted where projects are concerned.
 */
import { expect, test, vi } from "vitest";
import type { Project } from "../../../platform/agent-server/client";
import { base64Encode } from "../../foundation/base64";
import { Persist } from "../../foundation/storage/targets";
import { openState } from "../testing/open-state";
import { AVATAR_COLOR_KEYS } from "./avatar-colours";
import { LayoutProvider, useLayout } from "./context";
import { useSessionLayout } from "./current-session";

const folder = "/w/123456789";
const dir = base64Encode(folder);
const layoutItem = "ferrolin.global.dat:layout";

/**
 * The items object is both input and output: the window writes into it, and stored parses its
 * layout entry afresh at each call.
 */
async function open(items: Record<string, string> = {}, projects: Partial<Project>[] = []) {
  const recordUsageScreen = vi.fn();
  const window = await openState({
    providers: [LayoutProvider],
    use: () => ({ layout: useLayout(), session: useSessionLayout() }),
    items,
    platform: { recordUsageScreen },
    path: `/${dir}/session/ses_1`,
    answers: {
      "project.list": () => projects,
      "project.update": ({ projectID }) => projects.find(({ id }) => id === projectID),
    },
  });
  // Until the stored record has been read the layout holds its defaults, so a test that looked
  // sooner could miss what it was given.
  await window.state.layout.ready.promise;
  const stored = () => JSON.parse(items[layoutItem] ?? "{}");
  return { ...window, ...window.state, stored, recordUsageScreen };
}

test("a session is found as it was left", async () => {
  const items: Record<string, string> = {};
  const { layout, session, recordUsageScreen, stored, close } = await open(items);
  const { tabs, view } = session;
  void tabs().open(`file://${folder}/pieces/a.pdf`);
  void tabs().open("doc://12");
  tabs().close("doc://12");
  expect(recordUsageScreen.mock.lastCall).toEqual(["documents"]);
  view().review.togglePath("a.md");
  view().reviewPanel.close();
  layout.sidebar.resize(300);
  view().setScroll("review", { x: 0, y: 12 });
  dispatchEvent(new PageTransitionEvent("pagehide"));
  await vi.waitFor(() => {
    expect(stored().sessionView[session.sessionKey()]?.scroll).toEqual({ review: { x: 0, y: 12 } });
  });
  close();

  const next = await open(items);
  const again = next.session.view();
  expect(next.session.tabs().tabs()).toEqual({
    all: ["file://pieces/a.pdf"],
    active: "file://pieces/a.pdf",
  });
  expect([again.review.open(), again.reviewPanel.opened(), again.scroll("review")]).toEqual([
    ["a.md"],
    false,
    { x: 0, y: 12 },
  ]);
  expect(next.layout.sidebar.width()).toBe(300);
  next.close();
});

test("a window that is loaded anew shows its own tabs, not those of another one", async () => {
  const items: Record<string, string> = {};
  const [one, other] = [await open(items), await open(items)];
  void one.session.tabs().open("doc://1");
  dispatchEvent(new PageTransitionEvent("pagehide"));
  one.close();
  void other.session.tabs().open("doc://2");
  await vi.waitFor(() => expect(items[layoutItem]).toContain("doc://2"));

  const again = await open(items);
  expect(again.session.tabs().active()).toBe("doc://1");
  again.close();
  other.close();
});

test("tabs opened before the stored ones are read join them", async () => {
  // A session state key is the server's scope, a NUL character, and then the folder's segment and
  // the session id as they stand in the route.
  const key = `local\0${dir}/ses_1`;
  const items = { [layoutItem]: JSON.stringify({ sessionTabs: { [key]: { all: ["doc://1"] } } }) };
  const window = await openState({
    providers: [LayoutProvider],
    use() {
      const layout = useLayout();
      // This runs while the window is being set up, before ready resolves. The stored tab must
      // still come first and the early one after it.
      void layout.tabs(key).open("doc://2");
      return layout;
    },
    items,
  });
  await window.state.ready.promise;
  expect(window.state.tabs(key).all()).toEqual(["doc://1", "doc://2"]);
  window.close();
});

test("a message waits for its session once, and not for long", async () => {
  const { layout, session, close } = await open();
  const key = session.sessionKey();
  layout.pendingMessage.set(key, "msg_1");
  expect([layout.pendingMessage.consume(key), layout.pendingMessage.consume(key)]).toEqual([
    "msg_1",
    undefined,
  ]);
  layout.pendingMessage.set(key, "msg_2");
  // Only Date is faked, so real timers go on running. The message was left 120,001 ms ago by this
  // clock and has lapsed.
  vi.useFakeTimers({ now: Date.now() + 120_001, toFake: ["Date"] });
  expect(layout.pendingMessage.consume(key)).toBeUndefined();
  vi.useRealTimers();
  close();
});

test("the session stored longest ago is forgotten, but nothing that the user wrote in it", async () => {
  // One key more than the 50 that are kept. The window shows ses_1, so ses_0, the first in stored
  // order, has to go.
  const keys = Array.from({ length: 51 }, (_, index) => `local\0${dir}/ses_${index}`);
  const prompt = Persist.serverSession("local", dir, "ses_0", "prompt");
  // The file view is filed under the decoded folder, while prompt and comments use the encoded
  // segment; removing the records has to follow the same split.
  const view = Persist.serverSession("local", folder, "ses_0", "file-view");
  const comments = Persist.serverSession("local", dir, "ses_0", "comments");
  const itemOf = ({ storage, key }: typeof prompt) => `${storage}:${key}`;
  const items: Record<string, string> = {
    [layoutItem]: JSON.stringify({
      sessionTabs: Object.fromEntries(keys.map((key) => [key, { all: ["doc://1"] }])),
    }),
    [itemOf(prompt)]: "{}",
    [itemOf(view)]: "{}",
    [itemOf(comments)]: "{}",
  };
  const { session, stored, close } = await open(items);
  expect(session.tabs().all()).toEqual(["doc://1"]);
  await vi.waitFor(() => expect(Object.keys(stored().sessionTabs)).toEqual(keys.slice(1)));
  await vi.waitFor(() => expect(items[itemOf(view)]).toBeUndefined());
  expect([items[itemOf(prompt)], items[itemOf(comments)]]).toEqual(["{}", "{}"]);
  close();
});

test("a workspace opens its project, and each project has a colour of its own", async () => {
  // There are as many folders as avatar colours, so the last check holds only if no colour is
  // given twice.
  const worktrees = ["/a", "/b", "/c", "/d", "/e", "/f"];
  const projects = worktrees.map((worktree) => ({
    id: worktree,
    worktree,
    sandboxes: [`${worktree}2`],
  }));
  const { layout, callsOf, close } = await open({}, projects);
  await vi.waitFor(() => expect(callsOf("project.list")).not.toHaveLength(0));
  for (const worktree of worktrees) {
    // Before the project list has arrived, /a2 can't be traced to /a. Opening is therefore
    // repeated until it can; doing so with a project that is already open changes nothing.
    await vi.waitFor(() => {
      layout.projects.open(`${worktree}2`);
      expect(layout.projects.list()[0]?.worktree).toBe(worktree);
    });
  }
  await vi.waitFor(() => expect(callsOf("project.update")).toHaveLength(6));
  const colors = layout.projects.list().map(({ icon }) => icon?.color ?? "");
  expect(colors.toSorted()).toEqual(AVATAR_COLOR_KEYS.toSorted());
  close();
});
