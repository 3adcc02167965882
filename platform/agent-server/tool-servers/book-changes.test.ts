/*
 * Checks, on fake timers, that changes made in quick succession are told together and none is
 * lost.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ServerEvent } from "../client/records";
import { BookChanges } from "./book-changes";

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test("pages hear of many changes in few words, and of all in the end", () => {
  const told: ServerEvent["payload"][] = [];
  const changes = new BookChanges(({ payload }) => told.push(payload));
  const change = (name: string) =>
    changes.follow("/books", "entity_action", { _db_mutations: [{}] }, name);
  // "a" goes out at once, as no timer runs; "b" and "c" wait for 300 ms. Telling them starts the
  // timer again, so "d" waits until 600.
  for (const name of ["a", "b", "c"]) change(name);
  vi.advanceTimersByTime(300);
  change("d");
  vi.advanceTimersByTime(1_000);
  expect(told.map(({ properties }) => properties)).toEqual(
    [["a"], ["b", "c"], ["d"]].map((changes) => ({ tool: "entity_action", changes })),
  );
});
