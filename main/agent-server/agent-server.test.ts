import { expect, test, vi } from "vitest";
import { AgentServer } from "./agent-server";
import type { SidecarHandle } from "./spawn";

/** A server whose processes end when the test says; `refused` starts fail first. */
function start(refused: readonly number[] = []) {
  const ends: (() => void)[] = [];
  let starts = 0;
  const spawn = async () => {
    starts += 1;
    if (refused.includes(starts)) throw new Error("port taken");
    const exit = new Promise<number>((resolve) => ends.push(() => resolve(1)));
    const stop = async () => ends.at(-1)?.();
    return { exit, listener: { stop }, tell: () => {} } as unknown as SidecarHandle;
  };
  const returned = vi.fn();
  const server = new AgentServer(spawn, returned, [1, 1, 1]);
  return { server, returned, end: () => ends.at(-1)?.(), starts: () => starts };
}

test("a server that ends by itself comes back, however often", async () => {
  const { server, returned, end, starts } = start([2]);
  await server.start();
  for (const count of [3, 4, 5, 6]) {
    end();
    await vi.waitFor(() => expect(starts()).toBe(count));
  }
  expect(returned).toHaveBeenCalledTimes(4);
  await server.stop();
});

test("a server that was stopped stays so", async () => {
  const { server, starts } = start();
  const other = start();
  for (const each of [server, other.server]) await each.start();
  await server.stop();
  // It would have come back before one that ends later.
  other.end();
  await vi.waitFor(() => expect(other.starts()).toBe(2));
  expect(starts()).toBe(1);
  await other.server.stop();
});
