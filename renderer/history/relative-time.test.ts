/*
 * Checks the borders between units, and that a time still ahead counts as this instant.
 */
import { expect, test } from "vitest";
import { frenchTimeAgo } from "./relative-time";

test.each([
  [-5, "à l'instant"],
  [59, "à l'instant"],
  [60, "il y a 1 min"],
  [60 * 60, "il y a 1h"],
  [47 * 60 * 60, "il y a 1j"],
])("%i seconds ago: %s", (seconds, told) => {
  expect(frenchTimeAgo(1_000_000_000 - seconds * 1000, 1_000_000_000)).toBe(told);
});
