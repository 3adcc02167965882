import { render } from "solid-js/web";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { commands } from "vitest/browser";
import { pause } from "../foundation/pause";
import type { ServerAddress } from "../sync/connections/connection";
import { Providers } from "../sync/testing/open-window";
import { DatabaseProvider, useDatabase } from "./context";
import type { Database } from "./database";

let place: ServerAddress & { directory: string };
beforeAll(async () => {
  place = await commands.startAgentServer(location.origin);
});
afterAll(() => commands.stopAgentServer());

async function openScreen() {
  let close = () => {};
  const database = await new Promise<Database>((resolve) => {
    const Screen = () => {
      resolve(useDatabase());
      return null;
    };
    const { directory, ...server } = place;
    close = render(
      () => (
        <Providers server={server} directory={directory}>
          <DatabaseProvider>
            <Screen />
          </DatabaseProvider>
        </Providers>
      ),
      document.createElement("div"),
    );
  });
  return { database, close };
}

/** Not carried out by the page's runner, as the changes of others. */
const change = {
  action: "DELETE",
  entity: "third_party",
  params: { id: "tp_1" },
  context: {},
} as const;

test("a screen reads again once after a change of its own, and after those of others, heard or missed", async () => {
  const { database, close } = await openScreen();
  const reads = () => database.viewData("tiers")?.rows;
  await database.mcpCall("set_database", { dsn: "postgresql://a:b@c/d" });
  await database.loadView("tiers");
  expect(reads()).toEqual([[1]]);

  await database.patchEntity("third_party", "tp_1", { name: "X" });
  await vi.waitFor(() => expect(reads()).toEqual([[2]]));
  // The server tells of it at once, or a moment later.
  await pause(700);
  expect(reads()).toEqual([[2]]);

  await database.mcpCall("entity_action", change);
  await vi.waitFor(() => expect(reads()).toEqual([[3]]));

  // What happens while nothing is heard is no news to anybody.
  dispatchEvent(new PageTransitionEvent("pagehide"));
  await database.mcpCall("entity_action", change);
  await pause(700);
  expect(reads()).toEqual([[3]]);
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await vi.waitFor(() => expect(reads()).toEqual([[4]]));
  close();
});
