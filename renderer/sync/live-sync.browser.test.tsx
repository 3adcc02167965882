/*
 * Runs two windows in one browser page against an agent server with scripted answers, and checks
 * that their stores come to agree with the server. The windows and the first conversation are made
 * once and shared, so later tests run on what earlier ones left, a killed and revived server
 * included. News takes time to arrive, which is why expectations about the stores are mostly
 * polled with vi.waitFor.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { commands } from "vitest/browser";
import { held, shown } from "./testing/at-rest";
import { openWindow, type TestWindow } from "./testing/open-window";
import { workAtRandom } from "./testing/random-steps";

let windows: TestWindow[] = [];
let sessionID: string;

/** The conversation as a window would show it. */
function conversation({ sync }: TestWindow): string[] {
  // A conversation that isn't loaded yet reads as empty, so a comparison simply fails and is tried
  // again.
  return (sync.data.message[sessionID] ?? []).map((message) => {
    const texts = (sync.data.part[message.id] ?? []).map((part) =>
      part.type === "text" ? part.text : part.type,
    );
    return `${message.role}: ${texts.join("")}`;
  });
}

/**
 * Sends through the first window alone, so the second one can learn of the exchange only from the
 * server.
 */
async function ask(text: string, session = sessionID) {
  const [first] = windows;
  await first?.client.session.prompt({
    sessionID: session,
    agent: "comptable",
    model: { providerID: "test", modelID: "scripted" },
    parts: [{ type: "text", text }],
  });
}

async function bothShow(expected: string[]) {
  // Both windows have to match within one attempt; a mismatch in either starts the loop again
  // until the wait runs out.
  await vi.waitFor(() => {
    for (const window of windows) expect(conversation(window)).toEqual(expected);
  });
}

beforeAll(async () => {
  const { url, password, directory } = await commands.startAgentServer(location.origin);
  windows = await Promise.all([1, 2].map(() => openWindow({ url, password }, directory)));
  const [first] = windows;
  if (!first) throw new Error("no window");
  const { data } = await first.client.session.create();
  sessionID = data.id;
  await Promise.all(windows.map(({ sync }) => sync.session.sync(sessionID)));
});

afterAll(async () => {
  for (const window of windows) window.close();
  await commands.stopAgentServer();
});

test("two windows follow one conversation, also over a restart of the server", async () => {
  await commands.answerPrompts([[{ text: "Bonjour " }, { wait: 50 }, { text: "Ana." }]]);
  await ask("Bonjour");
  await bothShow(["user: Bonjour", "assistant: Bonjour Ana."]);

  await commands.answerPrompts([[{ wait: 60_000 }]]);
  const interrupted = (await windows[0]?.client.session.create())?.data.id ?? "";
  await ask("Prends ton temps", interrupted);
  // Both windows must have seen the session at work before the server dies, or the check for false
  // at the end could pass without proving anything.
  for (const { sync } of windows) {
    await vi.waitFor(() => expect(sync.data.session_working(interrupted)).toBe(true));
  }

  // The streams tell on the console that they broke.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  await commands.killAgentServer();
  await commands.reviveAgentServer();
  await commands.answerPrompts(["Tout est là."]);
  // The server may still be starting, so a rejected prompt is sent again. The list below holds the
  // question once: a failed attempt must leave no message behind.
  await vi.waitFor(() => ask("Et maintenant ?"));
  await bothShow([
    "user: Bonjour",
    "assistant: Bonjour Ana.",
    "user: Et maintenant ?",
    "assistant: Tout est là.",
  ]);
  log.mockRestore();
  for (const { sync } of windows) {
    for (const id of [sessionID, interrupted]) {
      await vi.waitFor(() => expect(sync.data.session_working(id)).toBe(false));
    }
  }
});

test("screens learn when what the server holds for all folders is there", async () => {
  await vi.waitFor(() => expect(windows.map(({ root }) => root.ready)).toEqual([true, true]));
});

test("an answer whose end nobody heard isn't awaited for ever in the sidebar", async () => {
  const { client, sync } = windows[0] as TestWindow;
  const { id } = (await client.session.create()).data;
  // Also false while no message is loaded, hence the wait for true before the server is killed.
  const isAwaited = () =>
    sync.data.message[id]?.some(
      ({ role, time }) => role === "assistant" && !("completed" in time),
    ) ?? false;
  // The answer would take a minute, so the kill cuts it off before its end can be told.
  await commands.answerPrompts([[{ wait: 60_000 }]]);
  await ask("Prends ton temps", id);
  await vi.waitFor(() => expect(isAwaited()).toBe(true));

  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  await commands.killAgentServer();
  await commands.reviveAgentServer();
  await vi.waitFor(() => expect(isAwaited()).toBe(false));
  log.mockRestore();
});

test("a session begun while the page was away is listed when it comes back", async () => {
  const [window] = windows;
  // Browsers fire this pair of events when a page leaves and returns. Here they are dispatched by
  // hand, so the test itself keeps running in between.
  dispatchEvent(new PageTransitionEvent("pagehide"));
  const begun = await window?.client.session.create();
  expect(window?.sync.session.get(begun?.data.id ?? "")).toBeUndefined();
  // Persisted means that the page came back from the browser's cache with its old state, not by a
  // new load.
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await vi.waitFor(() => expect(window?.sync.session.get(begun?.data.id ?? "")).toBeDefined());
});

test.each([1, 2])("windows show what the server holds, whatever happened (%i)", async (seed) => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const [window] = windows;
  if (!window) throw new Error("no window");
  const { client } = window;
  const visit = (sessionID: string) =>
    Promise.all(
      windows.flatMap(({ sync }) => [sync.session.sync(sessionID), sync.session.todo(sessionID)]),
    );
  // Runs once for each letter: two sessions, opened in both windows, before the random work
  // begins.
  for (const _ of "ab") await visit((await client.session.create()).data.id);
  await workAtRandom(windows, seed, 30);

  const { data: sessions } = await client.session.list({ roots: true });
  const opened = sessions.map(({ id }) => id);
  // Ends answers that are still running, so that the server can come to rest before the windows
  // are compared with it.
  for (const sessionID of opened) await client.session.abort({ sessionID });
  await Promise.all(opened.map(visit));
  await vi.waitFor(
    async () => {
      // Asked anew on every attempt, since the server's own state may still change between two of
      // them.
      const real = await held(client, opened);
      for (const { sync } of windows) expect(shown(sync, opened)).toEqual(real);
    },
    { timeout: 60_000, interval: 100 },
  );
  log.mockRestore();
});
