/*
 * Checks the title bar's history as plain data: `visit` folds paths into it from empty, and a step
 * back or forward is settled by applying the address at which the window arrives.
 */
import { expect, test } from "vitest";
import { applyPath, backPath, emptyHistory, forwardPath, type HistoryStep } from "./history";

const visit = (...paths: string[]) =>
  paths.reduce((history, path) => applyPath(history, path), emptyHistory);
const taken = (step: HistoryStep | undefined) => {
  if (!step) throw new Error("There is no such step.");
  return step;
};

test("back leads through what was shown down to the start page", () => {
  expect(backPath(visit("/"))).toBeUndefined();
  expect(taken(backPath(visit("/a/session"))).to).toBe("/");

  const back = taken(backPath(visit("/", "/a", "/b")));
  expect(back.to).toBe("/a");
  const arrived = applyPath(back.history, "/a");
  expect(taken(forwardPath(arrived)).to).toBe("/b");
  const elsewhere = applyPath(arrived, "/c");
  expect([elsewhere.stack, forwardPath(elsewhere)]).toEqual([["/", "/a", "/c"], undefined]);
});

test("a step that a redirect leads elsewhere isn't recorded", () => {
  const back = taken(backPath(visit("/", "/a", "/b")));
  // Settles the step at "/a", index 1, whatever the path, so "/c" then takes the place of "/b".
  const landed = applyPath(back.history, "/redirected");
  expect(applyPath(landed, "/c").stack).toEqual(["/", "/a", "/c"]);
});

test("a start page that leads on to the company forgets nothing ahead", () => {
  const back = taken(backPath(applyPath(taken(backPath(visit("/", "/a", "/b"))).history, "/a")));
  // "/" ends the step; "/a" is then the next entry, so the index only moves from 0 to 1.
  const ledOn = applyPath(applyPath(back.history, "/"), "/a");
  expect(taken(forwardPath(ledOn)).to).toBe("/b");
});

test("the oldest addresses go when there are too many", () => {
  // 101 addresses: the "/" at the front falls out.
  const full = visit("/", ...Array.from({ length: 100 }, (_, index) => `/${index}`));
  expect([full.stack.length, full.index, full.stack[0]]).toEqual([100, 99, "/0"]);
  expect(applyPath(full, "/99")).toBe(full);
});
