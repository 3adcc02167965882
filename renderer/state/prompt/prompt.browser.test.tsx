/*
 * Checks that a prompt belongs to the place it was written in, outlives a restart and, when its
 * conversation is deleted, moves on to the project's new-session view. Both tests walk one opened
 * state through routes with `go` and wait after a move, since the prompt follows the route with a
 * delay.
 */
import { expect, test, vi } from "vitest";
import type { Session } from "../../../platform/agent-server/client";
import { openState } from "../testing/open-state";
import { PromptProvider, usePrompt } from "./context";
import type { PromptPart } from "./parts";

/**
 * One part that spans the whole content: "Bonjour" gives start 0 and end 7.
 */
const text = (content: string): PromptPart[] => [
  { type: "text", content, start: 0, end: content.length },
];

const open = (items: Record<string, string>, path: string) =>
  openState({ providers: [PromptProvider], use: usePrompt, items, path });

test("each place keeps its prompt, also over a restart", async () => {
  // Both openings share this record, which is how the second one finds what the first one stored.
  const items = {};
  const { state: prompt, go, close } = await open(items, "/YQ/session/ses_1");
  await prompt.ready().promise;
  prompt.set(text("Bonjour"), 7);
  // Written to a named place while ses_1 is shown: the shown prompt must stay as it was.
  prompt.set(text("Ailleurs"), undefined, { dir: "YQ", id: "ses_2" });
  expect(prompt.current()).toEqual(text("Bonjour"));

  go("/YQ/session");
  // Waits until the old text is out of view, or "Nouveau" could land in the place just left.
  await vi.waitFor(() => expect(prompt.dirty()).toBe(false));
  await prompt.ready().promise;
  prompt.set(text("Nouveau"));
  go("/new-session?draftId=d1");
  await vi.waitFor(() => expect(prompt.dirty()).toBe(false));
  close();

  const next = await open(items, "/YQ/session/ses_1");
  for (const [path, content] of [
    ["/YQ/session/ses_1", "Bonjour"],
    ["/YQ/session/ses_2", "Ailleurs"],
    ["/YQ/session", "Nouveau"],
  ] as const) {
    next.go(path);
    await vi.waitFor(() => expect(next.state.current()).toEqual(text(content)));
  }
  next.go("/YQ/session/ses_1");
  // The cursor was stored with the text: 7 is the end of "Bonjour".
  await vi.waitFor(() => expect(next.state.cursor()).toBe(7));
  next.close();
});

test("what is half written in a conversation that is deleted begins the next one", async () => {
  const { state: prompt, go, emit, connected } = await open({}, "/YQ/session/ses_1");
  await prompt.ready().promise;
  prompt.set(text("Et le loyer ?"));
  await vi.waitFor(() => expect(connected()).toBe(true));
  emit({
    directory: "a",
    payload: { type: "session.deleted", properties: { info: { id: "ses_1" } as Session } },
  });
  go("/YQ/session");
  await vi.waitFor(() => expect(prompt.current()).toEqual(text("Et le loyer ?")));
});
