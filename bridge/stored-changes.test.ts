/*
 * Checks that `applyChange` replays what `changesBetween` found, even onto a value that another
 * window has changed meanwhile. Each case of the table gives the common start, the result in
 * either window and the value that must be stored in the end.
 */
import { expect, test } from "vitest";
import { applyChange, changesBetween } from "./stored-changes";

/** Two windows start from one value; the second one stores what it changed after the first. */
function storedByBoth(start: unknown, first: unknown, second: unknown): unknown {
  const stored = changesBetween(start, first).reduce(applyChange, start);
  expect(stored).toEqual(first);
  // The second window never saw the first one's changes, so its own are computed from `start`, yet
  // applied to `stored`.
  return changesBetween(start, second).reduce(applyChange, stored);
}

const [a, b, c] = [{ id: "a" }, { id: "b" }, { id: "c" }];

// In "added items" the second window sends known [a], order [c, a] and items [c]; the stored b is
// in neither list, so it is kept and put last: [c, a, b].
test.each([
  [
    "fields",
    { x: 1, y: { z: 1 } },
    { x: 2, y: { z: 1 } },
    { x: 1, y: { z: 2, new: 3 } },
    { x: 2, y: { z: 2, new: 3 } },
  ],
  ["a field that went", { x: 1, y: 1 }, { x: 2, y: 1 }, { x: 1 }, { x: 2 }],
  ["a field that the other removed", { x: 1, y: 1 }, { x: 1 }, { x: 2, y: 1 }, { x: 2 }],
  ["added items", [a], [a, b], [c, a], [c, a, b]],
  ["removed items", [a, b, c], [b, c], [a, b], [b]],
  [
    "changed items",
    [a, b],
    [{ ...a, seen: true }, b],
    [a, { ...b, seen: true }],
    [
      { ...a, seen: true },
      { ...b, seen: true },
    ],
  ],
  ["the order of items", ["a", "b"], ["a", "b", "c"], ["b", "a"], ["b", "a", "c"]],
  ["equal items", ["a"], ["a", "a"], ["a"], ["a", "a"]],
  [
    "a text that is being written",
    [{ type: "text", content: "" }],
    [{ type: "text", content: "Préparez la TVA." }],
    [{ type: "text", content: "Expliquez le loyer." }],
    [{ type: "text", content: "Expliquez le loyer." }],
  ],
  ["a value of another kind", { x: null }, { x: null }, { x: [1] }, { x: [1] }],
])("two windows that change %s keep what both did", (_what, start, first, second, both) => {
  expect(storedByBoth(start, first, second)).toEqual(both);
});

test("a large item that stays is not sent again", () => {
  const image = { id: "img", dataUrl: "x".repeat(1000) };
  // The image appears in `known` and `order` by its id alone, and `items` holds just "ab", so the
  // 1000 characters stay out.
  const changes = changesBetween([image, "a"], [image, "ab"]);
  expect(JSON.stringify(changes).length).toBeLessThan(200);
  expect(changes.reduce(applyChange, [image, "a"])).toEqual([image, "ab"]);
});
