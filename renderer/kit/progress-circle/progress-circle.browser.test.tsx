/*
 * Renders rings for percentages inside, outside and without a value, and works the filled share
 * back out of their dash attributes.
 */
import { For } from "solid-js";
import { expect, test } from "vitest";
import { show } from "../testing";
import { ProgressCircle } from "./progress-circle";

test("fills by percentage, from nothing to the whole ring", () => {
  const percentages = [-5, undefined, 0, 50, 100, 140];
  const host = show(() => (
    <For each={percentages}>
      {(percentage) => <ProgressCircle percentage={percentage} size={0} strokeWidth={2} />}
    </For>
  ));
  const filled = [...host.querySelectorAll('[data-slot="progress-circle-progress"]')].map(
    (ring) => {
      const [length, offset] = ["stroke-dasharray", "stroke-dashoffset"].map((name) =>
        Number(ring.getAttribute(name)),
      );
      // Stroke 2 gives the radius 8 - 2/2 = 7 and the length 2 × 7 × π.
      expect([ring.getAttribute("r"), length]).toEqual(["7", 14 * Math.PI]);
      // At 50 percent the offset is 7π of 14π, which reads as 0.5.
      return 1 - (offset ?? 0) / (length ?? 1);
    },
  );
  expect(filled).toEqual([0, 0, 0, 0.5, 1, 1]);
  expect(host.querySelector("svg")?.getAttribute("width")).toBe("16");
});
