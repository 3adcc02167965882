/*
 * Mounts the spinner under fake timers and checks its size, its resting places and the moment of
 * its first beat.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { show } from "../testing";
import { TolvoSpinnerTetris } from "./spinner-tetris";

test("beats once per tempo while the page is seen", () => {
  // Before mounting, as the first timeout is set then.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const host = show(() => (
    <TolvoSpinnerTetris tempo={10} cell={5} gap={2} variant="pixel" style={{ width: "50px" }} />
  ));
  const spinner = host.firstElementChild as HTMLElement;
  expect(spinner.dataset.variant).toBe("pixel");
  // The given style overrides the width; the height stays 4 × 5 + 3 × 2 = 26.
  expect([spinner.offsetWidth, spinner.offsetHeight]).toEqual([50, 26]);

  const places = () =>
    [...spinner.children].map((square) => (square as HTMLElement).style.transform);
  const before = places();
  expect(new Set(before).size).toBe(4);
  // No tempo is quicker than this.
  vi.advanceTimersByTime(199);
  expect(places()).toEqual(before);
  // The tempo of 10 is raised to 200, so the beat falls here.
  vi.advanceTimersByTime(1);
  expect(places()).not.toEqual(before);
  expect(spinner.getAnimations({ subtree: true }).length).toBeGreaterThan(0);
});
