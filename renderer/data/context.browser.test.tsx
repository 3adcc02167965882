/*
 * Runs the database provider in a real browser against an agent server, to count how often a
 * screen reads its view. The view answers with its own number of reads, so each expected row also
 * tells how many requests came before it. The single test goes through a change by the screen, one
 * that it hears of and one that it misses, and its counts depend on that order.
 */
import { render } from "solid-js/web";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { commands } from "vitest/browser";
import type { ServerEvent } from "../../platform/agent-server/client";
import { useServerSDK } from "../sync/bundles/contexts";
import { createSdkForServer, type ServerAddress } from "../sync/connections/connection";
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
  let news = 0;
  // Resolves once Screen runs inside the providers, because useDatabase needs their contexts.
  const database = await new Promise<Database>((resolve) => {
    const Screen = () => {
      useServerSDK().event.on("global", ({ type }) => {
        if (type === "db.changed") news++;
      });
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
  return { database, close, news: () => news };
}

/** Hears the server while the screen doesn't. */
async function listenBeside() {
  const connection = new AbortController();
  const client = createSdkForServer({ server: place });
  const { stream } = await client.global.event({ signal: connection.signal });
  // One iterator serves all calls of heard, so each continues after the event where the former
  // stopped. Stepping by hand keeps the stream open on return, whereas leaving a for await loop
  // would close it.
  const events = stream[Symbol.asyncIterator]();
  const heard = async (type: ServerEvent["payload"]["type"]) => {
    for (let next = await events.next(); !next.done; next = await events.next()) {
      if (next.value.payload.type === type) return;
    }
    throw new Error(`The server told nothing of ${type}`);
  };
  // Waiting for the greeting ensures that the stream is connected before the test makes a change
  // that it must hear.
  await heard("server.connected");
  return { heard, stop: () => connection.abort() };
}

/** Not carried out by the page's runner, as the changes of others. */
const change = {
  action: "DELETE",
  entity: "third_party",
  params: { id: "tp_1" },
  context: {},
} as const;

test("a screen reads again once after a change of its own, and after those of others, heard or missed", async () => {
  const { database, close, news } = await openScreen();
  const reads = () => database.viewData("tiers")?.rows;
  await database.mcpCall("set_database", { dsn: "postgresql://a:b@c/d" });
  await database.loadView("tiers");
  expect(reads()).toEqual([[1]]);

  await database.patchEntity("third_party", "tp_1", { name: "X" });
  await vi.waitFor(() => expect(reads()).toEqual([[2]]));
  // The news of the screen's own change has to arrive before the next count; otherwise a second
  // read that it caused could come later and go unnoticed.
  await vi.waitFor(() => expect(news()).toBe(1));
  // This one counts too: whatever the news had the screen read came before it.
  expect(await database.mcpCall("view", { name: "tiers" })).toMatchObject({ rows: [{ reads: 3 }] });

  await database.mcpCall("entity_action", change);
  // Four, because the direct call above was the third read and the news of this change causes one
  // more.
  await vi.waitFor(() => expect(reads()).toEqual([[4]]));

  // What happens while nothing is heard is no news to anybody.
  dispatchEvent(new PageTransitionEvent("pagehide"));
  // Listens before the change is made, so that its event proves the server has sent the news while
  // the screen still shows the fourth read.
  const server = await listenBeside();
  await database.mcpCall("entity_action", change);
  await server.heard("db.changed");
  server.stop();
  expect(reads()).toEqual([[4]]);
  // A page restored from the back-forward cache can't know what it missed, so it reads again
  // without any event for the change.
  dispatchEvent(new PageTransitionEvent("pageshow", { persisted: true }));
  await vi.waitFor(() => expect(reads()).toEqual([[5]]));
  close();
});
