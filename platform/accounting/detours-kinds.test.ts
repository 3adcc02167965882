/*
 * Reads a paper as each of the other kinds and back again, and expects no trace of the detour. The
 * detours object is opened once for the file, and the restart at the top of each case gives every
 * kind its own beginning.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Detours, openDetours } from "./testing/detours";
import { papers } from "./testing/monthly-papers";

let detours: Detours;
beforeAll(async () => {
  detours = await openDetours();
});
afterAll(() => detours.close());

const kinds = [
  "goods",
  "sale",
  "credit note",
  "deposit",
  "ticket",
  "payslip",
  "tax notice",
  "loan",
  "statement",
] as const;

test.each(kinds)("nothing is left of a %s that was taken for another paper", async (name) => {
  await detours.restart();
  const id = await detours.bring(papers[name]);
  await detours.settle();
  const leftBy = await detours.fromHere();
  const left: Record<string, readonly string[]> = {};
  // Each wrong reading is followed by the right one on the same id, and lines are gathered by
  // kind, so one failure names all the kinds that left something.
  for (const other of kinds.filter((kind) => kind !== name)) {
    const lines = await leftBy(async () => {
      await detours.read(id, papers[other]);
      await detours.read(id, papers[name]);
    });
    if (lines.length > 0) left[`taken for a ${other}`] = lines;
  }
  expect(left).toEqual({});
});
