/*
 * Lets the idle time run out between two reads of one invoice, so the second needs a new process.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { heavyWork } from "./heavy-work";

afterEach(() => vi.useRealTimers());

test("a file is read although the idle thread ends at that moment", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const invoice = readFileSync(join(import.meta.dirname, "../testing/invoice.pdf"));
  const read = () => heavyWork("pdf", invoice, { first: 1, last: 1 });
  const { total } = await read();
  // Beyond the 30 seconds of `idleFor`, so the idle process is killed.
  vi.advanceTimersByTime(60_000);
  expect((await read()).total).toBe(total);
});
