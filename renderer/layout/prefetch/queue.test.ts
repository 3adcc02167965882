/*
 * Checks the order in which `PrefetchQueue` starts its runs, holding each one open until the test
 * ends it.
 */
import { expect, test } from "vitest";
import { PrefetchQueue } from "./queue";

test("two run at once, urgent ones first, and the last of too many gives way", async () => {
  const started: string[] = [];
  const ends: (() => void)[] = [];
  const queue = new PrefetchQueue((id) => {
    started.push(id);
    return new Promise((resolve) => ends.push(resolve));
  });
  for (const id of ["a", "b", ..."cdefghijkl"]) queue.add(id, "low");
  queue.add("urgent", "high");
  queue.add("a", "high");
  expect(started).toEqual(["a", "b"]);
  while (ends.length > 0) {
    ends.shift()?.();
    await new Promise((resolve) => setTimeout(resolve));
  }
  // `c` to `l` filled the ten waiting places, so `urgent` went in front and pushed `l` out.
  expect(started).toEqual(["a", "b", "urgent", ..."cdefghijk"]);
});
