/*
 * Checks the thumb's geometry on plain numbers, without a page.
 */
import { expect, test } from "vitest";
import { thumbOf } from "./thumb";

const view = (scrollTop: number, scrollHeight: number, clientHeight: number) =>
  thumbOf({ scrollTop, scrollHeight, clientHeight });

test("the thumb shows size and place of the visible part, eight pixels off the ends", () => {
  expect(view(0, 500, 500)).toBeUndefined();
  expect(view(0, 501, 500)).toMatchObject({ top: 8 });
  // The track is 500 - 16 = 484, and half of the content is visible.
  expect(view(0, 1000, 500)).toEqual({ height: 242, top: 8 });
  expect(view(500, 1000, 500)).toEqual({ height: 242, top: 500 - 8 - 242 });
  expect(view(99_500, 100_000, 500)).toEqual({ height: 32, top: 500 - 8 - 32 });
  // A track of 24 is shorter than the least height, so the thumb has no way to go and stays at 8.
  expect(view(60, 100, 40)).toEqual({ height: 32, top: 8 });
});
