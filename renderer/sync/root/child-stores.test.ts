/*
 * Checks how long folder stores live, when they begin to ask the server, and what survives them.
 * `open` builds the stores over a client that never answers and records which folders were booted
 * and disposed. `show` plays a screen: a reactive root that holds a folder until the returned
 * function closes it. The tests move only the clock forward, past the idle limit, and then touch
 * another folder, because eviction runs on use and not on a timer.
 */
import { QueryClient } from "@tanstack/solid-query";
import { createRoot, getOwner, type Owner } from "solid-js";
import { afterEach, expect, test, vi } from "vitest";
import type { FerrolinClient } from "../../../platform/agent-server/client";
import { desktopWith, underPlatform } from "../../foundation/testing/under-platform";
import { noProviders } from "../requests/provider-list";
import { createChildStores } from "./child-stores";
import { makeQueryOptionsApi } from "./queries";

afterEach(() => void vi.useRealTimers());

function open() {
  // The promise never settles, so the queries stay pending and the number of calls tells how many
  // were started.
  const ask = vi.fn(() => new Promise<never>(() => {}));
  const answer = { get: ask, list: ask, status: ask };
  const client = { path: answer, provider: answer, mcp: answer } as unknown as FerrolinClient<true>;
  const disposed: string[] = [];
  const booted: string[] = [];
  const stores = underPlatform(desktopWith({}), () =>
    createChildStores({
      owner: getOwner() as Owner,
      scope: "local",
      isBusy: () => false,
      onBootstrap: (directory) => booted.push(directory),
      onMcp: () => {},
      onDispose: (key) => disposed.push(key),
      queryOptions: makeQueryOptionsApi("local", client, () => client),
      queryClient: new QueryClient(),
      provider: () => noProviders,
    }),
  );
  /** A screen of a folder; the answer closes it. */
  const show = (directory: string) =>
    createRoot((close) => {
      stores.child(directory);
      // The second spelling leads to the same store and must not pin it twice for the same root.
      stores.child(`${directory}/`);
      return close;
    });
  return { stores, disposed, booted, show, ask };
}

test("a folder's store lives as long as a screen shows it, then as long as it is in use", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const { stores, disposed, booted, show } = open();
  const [first, second] = [show("/a"), show("/a")];
  first();
  // Thirty minutes exceed the limit of twenty, yet the second screen still holds the folder when
  // the peek below runs an eviction.
  vi.setSystemTime(Date.now() + 30 * 60_000);
  stores.peek("/b", { bootstrap: false });
  expect(disposed).toEqual([]);
  second();
  expect(disposed).toEqual(["/a"]);
  // Both spellings are booted because nothing here moves the status on from loading.
  expect(new Set(booted)).toEqual(new Set(["/a", "/a/"]));

  // Together with /b these make 31 stores, one above the limit of 30. Each step of a millisecond
  // makes /b the one used longest ago, so it alone goes.
  for (let index = 0; index < 30; index++) {
    vi.setSystemTime(Date.now() + 1);
    stores.peek(`/c${index}`, { bootstrap: false });
  }
  expect(disposed).toEqual(["/a", "/b"]);
});

test("a folder that is only listed asks for nothing", async () => {
  const { stores, show, ask } = open();
  stores.peek("/a", { bootstrap: false });
  await new Promise((done) => setTimeout(done));
  expect(ask).not.toHaveBeenCalled();
  show("/a");
  // The two calls are for the path and the providers. MCP is off, and the query for language
  // servers does not use the client.
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
});

test("what the user set of a project outlives its store", async () => {
  const { stores, disposed, show } = open();
  stores.projectMeta("/a", { name: "Ana", icon: { override: "data:a" } });
  // The second patch adds a color and must keep both the name and the icon's other field.
  stores.projectMeta("/a", { icon: { color: "red" } });
  const kept = { name: "Ana", icon: { override: "data:a", color: "red" } };
  expect(stores.peek("/a")[0].projectMeta).toEqual(kept);
  await new Promise((done) => setTimeout(done));

  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 30 * 60_000 });
  // Opening /b evicts /a, idle for half an hour; closing it leaves /b, which is fresh.
  show("/b")();
  expect(disposed).toEqual(["/a"]);
  const [store] = stores.peek("/a");
  // The new store may get the saved value only after storage is ready, hence the wait.
  await vi.waitFor(() => expect(store.projectMeta).toEqual(kept));
});
