/*
 * Covers address normalising, the merged server list, projects for one server, the migration of
 * stored state and the health check. The list and project tests work on plain values and a store
 * made for the test. The first health test talks to a real HTTP server on the loopback address,
 * which counts its requests and turns from 200 to 401 through two variables of the module, so the
 * steps of that test depend on their order.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { createRoot } from "solid-js";
import { createStore } from "solid-js/store";
import { afterAll, beforeAll, expect, test } from "vitest";
import { normalizeServerUrl, ServerConnection } from "./connection";
import { checkServerHealth } from "./health";
import { nextServerAfterRemoval, resolveServerList, storeServer } from "./server-list";
import {
  createServerProjects,
  migrateCanonicalLocalServerState,
  type ServerRecord,
} from "./server-projects";

/**
 * Its key in the list is "sidecar", not its address, and the expectations below count on that.
 */
const local: ServerConnection = {
  type: "sidecar",
  variant: "base",
  displayName: "Local Server",
  http: { url: "http://127.0.0.1:4000", password: "run" },
};

test.each([
  [" office:4096/ ", "http://office:4096"],
  ["https://a.fr//", "https://a.fr"],
  ["HTTP://a.fr", "http://HTTP://a.fr"],
  ["  ", undefined],
])("the address %j is kept as %s", (typed, url) => {
  expect(normalizeServerUrl(typed)).toBe(url);
});

test("every form of a stored server joins the list once, in its place", () => {
  const stored = ["http://a", { url: "http://b", username: "ana" }];
  const replaced = storeServer(stored, {
    type: "http",
    displayName: "Bureau",
    http: { url: "http://a" },
  });
  const list = resolveServerList({ stored: replaced, props: [local] });
  expect(list.map(ServerConnection.key)).toEqual(["sidecar", "http://a", "http://b"]);
  expect(list[1]?.displayName).toBe("Bureau");
  expect(nextServerAfterRemoval(list, "http://a", "sidecar")).toBe("sidecar");
  // With the fallback itself removed, the first server left takes over.
  expect(nextServerAfterRemoval(list, "sidecar", "sidecar")).toBe("http://a");
});

test("projects open first, move, and keep to their server", () => {
  createRoot((dispose) => {
    const [store, setStore] = createStore<ServerRecord>({
      list: [],
      projects: {},
      lastProject: {},
    });
    const projects = createServerProjects({ scope: () => "local", store, setStore });
    // The second "/a" changes nothing because it is open already. "/b" went in front of it, so the
    // order is "/b", "/a" until the move to index 0.
    for (const directory of ["/a", "/b", "/a"]) projects.open(directory);
    projects.collapse("/a");
    projects.move("/a", 0);
    expect(store.projects).toEqual({
      local: [
        { worktree: "/a", expanded: false },
        { worktree: "/b", expanded: true },
      ],
    });
    dispose();
  });
});

test("state filed under the local server's old address joins its own", () => {
  const migrated = migrateCanonicalLocalServerState(
    {
      projects: { local: [{ worktree: "/a" }], old: [{ worktree: "/a" }, { worktree: "/b" }] },
      lastProject: { old: "/b" },
    },
    "old",
  );
  expect(migrated).toEqual({
    projects: { local: [{ worktree: "/a" }, { worktree: "/b" }] },
    lastProject: { local: "/b" },
  });
});

let requests = 0;
let refuse = false;
const server = createServer((_request, response) => {
  requests++;
  response.statusCode = refuse ? 401 : 200;
  // The string "true" is deliberate input: the check compares with the boolean, so this answer is
  // unhealthy though its version comes through.
  response.end(JSON.stringify({ healthy: "true", version: "1" }));
});
// Port 0 lets the system choose a free port, which the test reads from the server's address.
beforeAll(() => new Promise<void>((done) => server.listen(0, "127.0.0.1", done)));
afterAll(() => server.close());

test("health is a boolean truth; a refusal is not asked again, a closed door three times", async () => {
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  expect(await checkServerHealth({ url })).toEqual({ healthy: false, version: "1" });
  refuse = true;
  expect(await checkServerHealth({ url })).toEqual({ healthy: false });
  expect(requests).toBe(2);

  let attempts = 0;
  // A TypeError counts as a server that was not reached, so the first try is followed by two more,
  // after 100 and 200 ms.
  const closed: typeof fetch = () => {
    attempts++;
    return Promise.reject(new TypeError("Failed to fetch"));
  };
  expect(await checkServerHealth({ url }, closed)).toEqual({ healthy: false });
  expect(attempts).toBe(3);
});

test("a server whose password no request can carry is not healthy", async () => {
  const server = { url: "http://127.0.0.1:9", password: "€" };
  expect(await checkServerHealth(server)).toEqual({ healthy: false });
});
