/*
 * Exercises choosePort on real loopback sockets, covering the port it returns and the French
 * sentence it rejects with when listening fails.
 */
import { type AddressInfo, createServer } from "node:net";
import { expect, test } from "vitest";
import { choosePort } from "./port";

test("the port asked for is taken, a text without number gives any free one", async () => {
  const free = await choosePort("abc");
  expect(free).toBeGreaterThan(0);
  // The first call has closed its probe, so the port can be taken again; parseInt ignores the
  // trailing space.
  expect(await choosePort(`${free} `)).toBe(free);
});

test("a port that is in use or doesn't exist ends the start with a sentence", async () => {
  const server = createServer();
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done));
  const { port } = server.address() as AddressInfo;
  await expect(choosePort(`${port}`)).rejects.toThrow(`le port ${port}`);
  await expect(choosePort("70000")).rejects.toThrow("le port 70000");
  server.close();
});
