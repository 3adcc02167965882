/*
 * Checks where a window lands on two side-by-side screens. The second screen is passed first, so
 * that the order of the list cannot stand in for the primary flag.
 */
import { expect, test } from "vitest";
import { placeOnScreen } from "./placement";

const screen = (availLeft: number, availWidth: number, isPrimary: boolean) => ({
  availLeft,
  availTop: 24,
  availWidth,
  availHeight: 744,
  isPrimary,
});
const laptop = screen(0, 1366, true);
const second = screen(1366, 1920, false);

// The window at x 3400 lies past the right end, 1366 + 1920 = 3286, so it is centred on the
// laptop: (1366 - 900) / 2 = 233.
test.each([
  ["stays where it was left", { x: 1400, y: 100, width: 900, height: 600 }, [1400, 100, 900, 600]],
  [
    "comes back from a screen that is gone",
    { x: 3400, y: 100, width: 900, height: 600 },
    [233, 96, 900, 600],
  ],
  ["shrinks to a small screen", { width: 1280, height: 800 }, [43, 24, 1280, 744]],
  ["is pulled in from an edge", { x: -50, y: 700, width: 900, height: 600 }, [0, 168, 900, 600]],
])("a window %s", (_, wanted, [left, top, width, height]) => {
  expect(placeOnScreen(wanted, [second, laptop])).toEqual({ left, top, width, height });
});
