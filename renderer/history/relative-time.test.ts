import { expect, test } from "vitest";
import { relativeTime } from "./relative-time";

const t = (key: string, values?: object) =>
  [key.split(".")[2], ...Object.values(values ?? {})].join(" ");

test.each([
  [-5, "justNow"],
  [59, "justNow"],
  [60, "minutesAgo 1"],
  [60 * 60, "hoursAgo 1"],
  [47 * 60 * 60, "daysAgo 1"],
])("%i seconds ago: %s", (seconds, told) => {
  expect(relativeTime(1_000_000_000 - seconds * 1000, 1_000_000_000, t)).toBe(told);
});
