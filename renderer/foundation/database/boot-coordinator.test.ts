/*
 * Starts four overlapping boots and checks their outcomes and the order in which the work ran.
 */
import { expect, test } from "vitest";
import { createTolvoBootCoordinator } from "./boot-coordinator";

test("boots run one at a time, a failed one included, and equal requests share theirs", async () => {
  const steps: string[] = [];
  const boot = createTolvoBootCoordinator(async (siren) => {
    steps.push(`start ${siren}`);
    await new Promise((done) => setTimeout(done, 5));
    steps.push(`end ${siren}`);
    if (siren === "A") throw new Error("A does not start");
  });

  const outcomes = await Promise.allSettled([boot("A"), boot("B"), boot("A"), boot("B")]);

  expect(outcomes.map(({ status }) => status)).toEqual([
    "rejected",
    "fulfilled",
    "rejected",
    "fulfilled",
  ]);
  // Two starts serve four calls: the second A joins the first, and both Bs wait for it to fail,
  // after which one boots and the other joins.
  expect(steps).toEqual(["start A", "end A", "start B", "end B"]);
});
