/*
 * Runs the notification provider against a simulated server and checks what reaches the user
 * through sound, notice and unseen marks. Each test opens a window on ses_2, emits session events,
 * and waits for the state to follow, since the provider looks up each session before it stores
 * anything.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { FolderPayload, Session } from "../../../platform/agent-server/client";
import { base64Encode } from "../../foundation/base64";
import { SettingsProvider } from "../../foundation/settings/context";
import { openState } from "../testing/open-state";
import { NotificationProvider, useNotification } from "./context";

/**
 * Replaced, so that nothing is heard and no browser refusal interferes; the calls are cleared
 * after each test because the counts are exact.
 */
const play = vi.spyOn(Audio.prototype, "play").mockResolvedValue(undefined);
afterEach(() => play.mockClear());

const folder = "/w/société/123456789";
const dir = base64Encode(folder);

const sessions: Partial<Session>[] = [
  { id: "ses_1", title: "Clôture" },
  { id: "ses_2", title: "New session - 2026-01-02T03:04:05.678Z" },
  { id: "ses_child", parentID: "ses_1" },
];

async function open(items: Record<string, string> = {}) {
  const notify = vi.fn(async () => {});
  const window = await openState({
    providers: [SettingsProvider, NotificationProvider],
    use: useNotification,
    items,
    platform: { notify },
    path: `/${dir}/session/ses_2`,
    answers: {
      "session.get": ({ sessionID }) => {
        const session = sessions.find(({ id }) => id === sessionID);
        // Makes the lookup fail, which the provider takes for an unknown session.
        if (!session) throw new Error("unknown session");
        return session;
      },
    },
  });
  // Events sent before the connection stands could be missed, and the stored list must be loaded
  // before it is counted.
  await vi.waitFor(() => expect(window.connected() && window.state.ready()).toBe(true));
  const tell = (payload: FolderPayload) => window.emit({ directory: folder, payload });
  const idle = (sessionID: string) => tell({ type: "session.idle", properties: { sessionID } });
  const fail = (properties: { sessionID?: string; error?: string }) =>
    tell({ type: "session.error", properties });
  return { ...window, notify, idle, fail };
}

test("a finished turn is told by sound, notice and mark; a sub-agent's is not", async () => {
  const { state, notify, idle, close } = await open();
  // The first two must leave no trace, one having a parent and the other being unknown; they go
  // first so that the counts of two below would show them.
  idle("ses_child");
  idle("ses_unknown");
  idle("ses_2");
  idle("ses_1");
  await vi.waitFor(() => expect(state.project.all(folder)).toHaveLength(2));
  await vi.waitFor(() => expect(play).toHaveBeenCalledTimes(2));
  // Each lookup runs by itself, so the order of the notices isn't fixed and they are sorted before
  // comparing.
  expect(notify.mock.calls.toSorted()).toEqual([
    ["Réponse prête", "Clôture", `/${dir}/session/ses_1`],
    ["Réponse prête", "Nouvelle session", `/${dir}/session/ses_2`],
  ]);
  // The session on screen has been seen.
  expect([state.session.unseenCount("ses_2"), state.project.unseenCount(folder)]).toEqual([0, 1]);
  close();
});

test("failures are marked until they are seen, those without a session too", async () => {
  // Both windows get this same object as their storage, which is how the second one knows what the
  // first had left unseen.
  const items: Record<string, string> = {};
  const { state, idle, fail, close } = await open(items);
  idle("ses_1");
  fail({ sessionID: "ses_1", error: "Pas de réseau" });
  fail({ error: "Pas de modèle" });
  fail({ sessionID: "ses_child" });
  // Three are the finished turn, the failure of ses_1 and the one without a session; the child's
  // failure isn't counted.
  await vi.waitFor(() => expect(state.project.unseenCount(folder)).toBe(3));
  expect([state.session.unseenHasError("ses_1"), state.session.unseenCount("global")]).toEqual([
    true,
    1,
  ]);

  state.session.markViewed("ses_1");
  expect([state.session.unseenHasError("ses_1"), state.project.unseenCount(folder)]).toEqual([
    false,
    1,
  ]);
  // Viewed entries stay in the list and merely stop counting as unseen.
  expect(state.session.all("ses_1")).toHaveLength(2);
  close();

  const next = await open(items);
  await vi.waitFor(() => expect(next.state.project.unseenCount(folder)).toBe(1));
  // Marking by folder also reaches the entry under "global", since that carries the folder too.
  next.state.project.markViewed(folder);
  expect([next.state.session.unseenCount("global"), next.state.project.unseen(folder)]).toEqual([
    0,
    [],
  ]);
  next.close();
});
