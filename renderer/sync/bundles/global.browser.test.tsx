/*
 * Runs the server bundles inside an opened test state. One test reads the login that arrives with
 * a request, the other watches which events get through as announcements to the window.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { listen } from "../../foundation/window-events";
import { openState } from "../../state/testing/open-state";
import { useServer } from "../connections/context";
import { useGlobal } from "./global";

test("a server whose password was changed is called with the new one", async () => {
  const passwords: string[] = [];
  const { state, close } = await openState({
    providers: [],
    use: () => ({ server: useServer(), global: useGlobal() }),
    answers: {
      "path.get": (_, headers) => {
        // The header has the form "Basic" and a token, so the part behind the space decodes to
        // name and password with a colon between them.
        const [, login = ""] = headers.get("authorization")?.split(" ") ?? [];
        passwords.push(atob(login).split(":")[1] ?? "");
        return {};
      },
    },
  });
  const ask = async (password: string) => {
    // Both rounds use the same URL and so the same key; only the password tells the bundle that it
    // is out of date.
    state.server.add({ type: "http", http: { url: "http://bureau:4096", password } });
    const { current } = state.server;
    if (current) await state.global.createServerCtx(current).sdk.client.path.get();
    return passwords.at(-1);
  };
  expect([await ask("old"), await ask("new")]).toEqual(["old", "new"]);
  close();
});

test("a window whose company another one closed passes over what happens in that one's", async () => {
  let isOpen = false;
  const dbReady = vi.fn(() => isOpen);
  const { emit, connected } = await openState({
    providers: [],
    platform: { dbReady },
    use: () => undefined,
  });
  await expect.poll(connected).toBe(true);
  const news = vi.fn();
  // A new day is news without a tool.
  onTestFinished(listen("tolvo-db-changed", ({ tool }) => tool && news()));
  const change = { payload: { type: "db.changed", properties: { tool: "bank_action" } } } as const;
  // Calls from before the event are forgotten, so the wait below can only end with a later one.
  dbReady.mockClear();
  emit(change);
  // Once the check has been called, an event has been looked at; without this wait, the missing
  // news could just mean that it was still on its way.
  await vi.waitFor(() => expect(dbReady).toHaveBeenCalled());
  expect(news).not.toHaveBeenCalled();
  isOpen = true;
  emit(change);
  await vi.waitFor(() => expect(news).toHaveBeenCalledOnce());
});
