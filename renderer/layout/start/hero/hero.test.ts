/*
 * Checks the hero's figure, the joints of its motion and the size of the backdrop's text.
 */
import { expect, test } from "vitest";
import { burstEnvelope, heroPhi } from "./motion";
import { createHeroScene } from "./scene";
import { topoFrame } from "./topo";

const inked = (text: string) => text.replace(/\s/g, "").length;

test("the figure stands in its grid, bursts out of shape and comes back the same", () => {
  const scene = createHeroScene();
  const still = scene.frame(2);
  const lines = still.figure.split("\n");
  expect([lines.length, new Set(lines.map((line) => line.length))]).toEqual([44, new Set([110])]);
  expect(inked(still.figure)).toBeGreaterThan(500);
  // The second argument is when the burst began: 1.5 puts second 2 half a second into it, at full
  // spread. From 0.1 it would be 1.9 seconds, past the end at 1.8.
  const burst = scene.frame(2, 1.5);
  expect(burst.figure).not.toBe(still.figure);
  expect(scene.frame(2, 0.1).figure).toBe(still.figure);
  // The two layers lie over each other, so no character may be inked in both.
  const overlap = [...still.ambient].filter((dot, at) => dot.trim() && still.figure[at]?.trim());
  expect(overlap).toEqual([]);
});

test("the turn has no jump, neither before the spin nor after it", () => {
  expect(heroPhi(4.8 - 1e-9)).toBeCloseTo(-0.62, 6);
  expect(heroPhi(4.8)).toBeCloseTo(-0.62, 6);
  // The spin ends a whole turn beyond the angle at 0.
  expect(heroPhi(6.2 - 1e-9) - 2 * Math.PI).toBeCloseTo(heroPhi(0), 6);
  expect([burstEnvelope(0), burstEnvelope(0.5), burstEnvelope(1.8)]).toEqual([0, 1, 0]);
});

test("contour lines fill exactly the room there is", () => {
  expect(topoFrame(100, 0, 1)).toBe("");
  const lines = topoFrame(100, 20, 1).split("\n");
  expect([lines.length, lines[0]?.length]).toEqual([20, 100]);
  expect(inked(lines.join(""))).toBeGreaterThan(20);
});
