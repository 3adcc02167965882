/*
 * Checks `createApi` against a port held in memory, without a main process. The fake port records
 * requests and lets a test push events between a call and its answer, which makes the order of
 * subscribing, answering and unsubscribing observable.
 */
import { expect, test, vi } from "vitest";
import type { PagePort } from "../platform/shell/page-port";
import { createApi } from "./object";

/** A port whose requests stay open until the test answers them. */
function fakePort(paths: (file: File) => string | null = () => null) {
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const calls: { channel: string; args: unknown[]; answer: (value: unknown) => void }[] = [];
  const port: PagePort = {
    // The executor runs at once, so the call stands in `calls` before `request` returns.
    request: (channel, ...args) =>
      new Promise((answer) => {
        calls.push({ channel, args, answer });
      }),
    send: vi.fn(),
    subscribe(channel, listener) {
      const entries = listeners.get(channel) ?? new Set();
      listeners.set(channel, entries.add(listener));
      return () => entries.delete(listener);
    },
    filePath: async (file) => paths(file),
  };
  const push = (channel: string, payload: unknown) => {
    for (const listener of listeners.get(channel) ?? []) listener(payload);
  };
  return { port, calls, push };
}

test("each kind of method reaches its channel", () => {
  const { port, calls, push } = fakePort();
  const api = createApi(port);
  const links = vi.fn();

  void api.storeSet("default.dat", "key", "value");
  api.openLink("https://example.fr");
  const stop = api.onDeepLink(links);
  push("deep-link", ["tolvo://a"]);
  stop();
  // Pushed after `stop`, so this link must not reach `links`.
  push("deep-link", ["tolvo://b"]);

  expect(calls).toMatchObject([{ channel: "store-set", args: ["default.dat", "key", "value"] }]);
  expect(port.send).toHaveBeenCalledWith("open-link", "https://example.fr");
  expect(links.mock.calls).toEqual([[["tolvo://a"]]]);
});

test("a waiting page follows the start's steps until its credentials come", async () => {
  const { port, calls, push } = fakePort();
  const step = vi.fn();
  const credentials = createApi(port).awaitInitialization(step);
  // `awaitInitialization` has subscribed and sent its request before it first yields, so this push
  // already finds a listener and `calls[0]` exists.
  push("init-step", { phase: "server_waiting" });
  calls[0]?.answer({ url: "http://127.0.0.1:1" });

  await expect(credentials).resolves.toEqual({ url: "http://127.0.0.1:1" });
  // The listener went when the request settled, so this step must go unheard.
  push("init-step", { phase: "done" });
  expect(step.mock.calls).toEqual([[{ phase: "server_waiting" }]]);
});

test("a dropped file travels by its path, one made in the page by its bytes", async () => {
  const { port, calls } = fakePort((file) => (file.name === "a.pdf" ? "/home/a.pdf" : null));
  const api = createApi(port);
  void api.saveChatDropFile("/work", new File([], "a.pdf"));
  void api.saveChatDropFile("/work", new File(["é"], "b.txt"));

  // Both calls first wait for `filePath`, and the second also for the file's bytes, so the
  // requests aren't there yet when the calls return. The "é" of the second file is the two bytes
  // 0xc3 0xa9 in UTF-8.
  await vi.waitFor(() => expect(calls).toHaveLength(2));
  expect(calls).toMatchObject([
    { channel: "tolvo-save-chat-drop-path", args: ["/work", "/home/a.pdf"] },
    { channel: "tolvo-save-chat-drop-data", args: ["/work", "b.txt", Uint8Array.of(0xc3, 0xa9)] },
  ]);
});
