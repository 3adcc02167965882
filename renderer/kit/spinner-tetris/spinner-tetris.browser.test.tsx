import { expect, test } from "vitest";
import { show } from "../testing";
import { TolvoSpinnerTetris } from "./spinner-tetris";

test("beats once per tempo while the page is seen", async () => {
  const host = show(() => (
    <TolvoSpinnerTetris tempo={10} cell={5} gap={2} variant="pixel" style={{ width: "50px" }} />
  ));
  const spinner = host.firstElementChild as HTMLElement;
  expect(spinner.dataset.variant).toBe("pixel");
  expect([spinner.offsetWidth, spinner.offsetHeight]).toEqual([50, 26]);

  const places = () =>
    [...spinner.children].map((square) => (square as HTMLElement).style.transform);
  const before = places();
  expect(new Set(before).size).toBe(4);
  await new Promise((resolve) => setTimeout(resolve, 120));
  expect(places()).toEqual(before);
  await expect.poll(places).not.toEqual(before);
  expect(spinner.getAnimations({ subtree: true }).length).toBeGreaterThan(0);
});
