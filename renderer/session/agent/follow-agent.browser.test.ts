/*
 * Drives `actOnAgentCalls` with a made-up session and clock, and collects the paths that it
 * announces.
 */
import { createRoot, createSignal } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { listen } from "../../foundation/window-events";
import type { AgentCall } from "./calls";
import { actOnAgentCalls } from "./follow-agent";

test("a view written while another conversation was on screen opens with its own", () => {
  // Only `Date` is faked, as the times of leaving and showing a session are read from it.
  vi.useFakeTimers({ now: 1_000, toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const opened: string[] = [];
  onTestFinished(listen("tolvo-open-analytics", (asked) => asked && opened.push(asked.path)));
  const written = (path: string, at: number) =>
    ({ key: path, status: "completed", at, presentation: { component: "mdx", path } }) as AgentCall;

  const [id, setID] = createSignal("ses_1");
  const calls = () => (id() === "ses_1" ? [written("old", 500), written("new", 2_500)] : []);
  const follow = { shown: { id, sessionKey: id }, calls, whenFree: (act: () => void) => act() };
  const end = createRoot((dispose) => {
    actOnAgentCalls(follow as unknown as Parameters<typeof actOnAgentCalls>[0]);
    return dispose;
  });
  onTestFinished(end);
  // "new" has opened once at creation already, since 2500 lies after 1000.
  opened.length = 0;
  // On the first return "new" ended after the leaving at 2000 and opens; on the second, 2500 lies
  // before 4000.
  for (const [next, at] of [
    ["ses_2", 2_000],
    ["ses_1", 3_000],
    ["ses_2", 4_000],
    ["ses_1", 5_000],
  ] as const) {
    // The clock moves first, because `setID` runs the effect that notes the time of leaving.
    vi.setSystemTime(at);
    setID(next);
  }
  expect(opened).toEqual(["new"]);
});
