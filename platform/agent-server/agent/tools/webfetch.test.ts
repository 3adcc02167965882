/*
 * Checks in which order a page fetch asks the user, looks up names and connects. A real server on
 * the loopback address answers, while name lookup is mocked to lead there for every name. Both the
 * mock and the scope's `require` write into `steps`, so one list shows how questions and lookups
 * interleave.
 */
import { lookup } from "node:dns/promises";
import { createServer } from "node:http";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { Asked } from "../permissions";
import type { ToolScope } from "./tool";
import { webfetch } from "./webfetch";

vi.mock("node:dns/promises", () => ({ lookup: vi.fn() }));

const server = createServer((request, response) => {
  // The redirect leads to another host on the default port, not back to this server.
  if (request.url === "/ailleurs") response.writeHead(302, { location: "http://autre.test/" });
  response.end("Bonjour");
});
let port = 0;
const steps: string[] = [];
/**
 * Holds just the two members that the tool uses.
 */
const scope = {
  signal: new AbortController().signal,
  require: async ({ patterns, evenIfAllowed }: Asked) => {
    steps.push(`${evenIfAllowed ? "always " : ""}${patterns}`);
  },
} as ToolScope;

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = server.address();
  port = typeof address === "object" && address ? address.port : 0;
});
afterAll(() => server.close());
beforeEach(() => {
  // Emptied in place, because the scope and the mock hold on to this same array.
  steps.length = 0;
  vi.mocked(lookup).mockImplementation((async (name: string) => {
    steps.push(`look up ${name}`);
    return [{ address: "127.0.0.1", family: 4 }];
  }) as unknown as typeof lookup);
});

test("a name is looked up once the user allows it, and the page comes from where it led then", async () => {
  const url = `http://page.test:${port}/`;
  expect(await webfetch.run({ url }, scope)).toMatchObject({ output: "Bonjour" });
  // The second question comes from the lookup: the name looked public until it led to 127.0.0.1.
  expect(steps).toEqual([url, "look up page.test", `always ${url} (réseau local)`]);
});

test("an address that redirects into the local network asks again", async () => {
  // The first address is an IP and needs no lookup. The last step fails only as long as nothing
  // answers on port 80 of this machine.
  await expect(webfetch.run({ url: `http://127.0.0.1:${port}/ailleurs` }, scope)).rejects.toThrow(
    "injoignable",
  );
  expect(steps).toEqual([
    `always http://127.0.0.1:${port}/ailleurs`,
    "look up autre.test",
    "always http://autre.test/ (réseau local)",
  ]);
});
