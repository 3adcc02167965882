/*
 * Checks the planner, the greedy fallback and the shape feeder without a page. Most of it rests on
 * faults, which replays a plan step by step and names what is broken, so an empty list means a
 * valid plan. The feeder is random, so its tests run over many shapes and assert what must hold
 * for each of them.
 */
import { beforeEach, expect, test } from "vitest";
import { planGreedy } from "./greedy";
import { columnOf, distance, type Placement, rowOf } from "./grid";
import { assignTargets, CACHE_MAX, PERMS, PLAN_CACHE, type Plan, planMoves } from "./planner";
import { createShapeFeeder, NAMES, ORIENTATIONS } from "./shapes";

// The cache belongs to the module and would carry plans from one test into the next.
beforeEach(() => PLAN_CACHE.clear());

/**
 * Sorted column and row pairs, so placements compare equal whichever square is on which cell.
 */
const covered = (placement: Placement) =>
  placement.map((cell) => `${columnOf(cell)}${rowOf(cell)}`).sort();

/** The faults of a plan: jumps, squares that share a cell, squares that trade places. */
function faults(plan: Plan | undefined, from: Placement, to: Placement) {
  if (!plan) return ["no plan"];
  const steps = plan[0]?.length ?? 0;
  // A path that is too short gives -1, which is no cell and shows up as a fault.
  const at = (step: number) => plan.map((path) => path[step] ?? -1);
  const found: string[] = [];
  if (at(0).join() !== from.join() || at(steps - 1).join() !== to.join()) found.push("ends");
  for (let step = 0; step < steps; step++) {
    // The last step is compared with itself, which adds neither a jump nor a trade.
    const [cells, next] = [at(step), at(Math.min(step + 1, steps - 1))];
    if (new Set(cells).size < 4) found.push("shared cell");
    for (const [square, cell] of cells.entries()) {
      if (distance(cell, next[square] ?? -1) > 1) found.push("jump");
      const trades = cells.some(
        (other, index) => index !== square && next[square] === other && next[index] === cell,
      );
      if (trades) found.push("trade");
    }
  }
  return found;
}

test("the shapes have 19 orientations, the permutations their fixed order", () => {
  expect(NAMES.map((name) => ORIENTATIONS[name].length)).toEqual([2, 1, 4, 2, 2, 4, 4]);
  // The half turn covers the same cells as the start and overwrites its points while keeping its
  // place in the list; hence the points run from right to left.
  expect(ORIENTATIONS.I).toEqual([
    [
      [3, 0],
      [2, 0],
      [1, 0],
      [0, 0],
    ],
    [
      [0, 3],
      [0, 2],
      [0, 1],
      [0, 0],
    ],
  ]);
  expect(ORIENTATIONS.O).toEqual([
    [
      [0, 1],
      [0, 0],
      [1, 1],
      [1, 0],
    ],
  ]);
  expect(ORIENTATIONS.J[3]).toEqual([
    [0, 2],
    [0, 1],
    [0, 0],
    [1, 0],
  ]);
  expect(PERMS.map((order) => order.join("")).join(" ")).toBe(
    "0123 0132 0213 0231 0321 0312 1023 1032 1203 1230 1320 1302 " +
      "2103 2130 2013 2031 2301 2310 3120 3102 3210 3201 3021 3012",
  );
});

test("every seven shapes are all seven, and none comes twice in a row", () => {
  const next = createShapeFeeder();
  const kinds = new Map(
    NAMES.flatMap((name) =>
      ORIENTATIONS[name].map((points) => [
        points
          .map(([x, y]) => `${x}${y}`)
          .sort()
          .join(),
        name,
      ]),
    ),
  );
  const kindOf = (placement: Placement) => {
    const [left, top] = [Math.min(...placement.map(columnOf)), Math.min(...placement.map(rowOf))];
    // Moves the shape back to the top left, where the orientations in kinds are noted: cells 5, 6,
    // 9, 10 become 0, 1, 4, 5.
    return kinds.get(covered(placement.map((cell) => cell - left - 4 * top)).join());
  };
  const shapes = Array.from({ length: 700 }, next);
  const names = shapes.map(kindOf);
  // Steps by whole bags, as the feeder starts a new one after seven shapes.
  for (let start = 0; start < names.length; start += 7) {
    expect(new Set(names.slice(start, start + 7)).size).toBe(7);
  }
  expect(names.some((name, index) => name === names[index + 1])).toBe(false);
  const square = shapes[names.indexOf("O")] ?? [];
  // O leaves two free columns and two free rows, so it has just one centred place.
  expect(covered(square)).toEqual(["11", "12", "21", "22"]);
});

test("squares regroup in at most four steps and never collide", () => {
  const next = createShapeFeeder();
  let from = next();
  for (let beat = 0; beat < 300; beat++) {
    const to = assignTargets(from, next());
    const plan = planMoves(from, to);
    expect(faults(plan, from, to)).toEqual([]);
    expect((plan?.[0]?.length ?? 0) - 1).toBeLessThanOrEqual(4);
    // Neighbouring shapes differ, so at least one square has to move.
    expect((plan?.[0]?.length ?? 0) - 1).toBeGreaterThanOrEqual(1);
    // planMoves reaches the greedy planner only when the search fails, so it is also called
    // directly here.
    if (beat % 10 === 0) expect(faults(planGreedy(from, to), from, to)).toEqual([]);
    from = to;
  }
});

test("plans are remembered, and the cache is emptied when it is full", () => {
  const plan = planMoves([0, 1, 2, 3], [4, 5, 6, 7]);
  // The very same object, not merely an equal one.
  expect(planMoves([0, 1, 2, 3], [4, 5, 6, 7])).toBe(plan);
  // These keys have no colon and so cannot match that of a real plan.
  for (let count = PLAN_CACHE.size; count < CACHE_MAX; count++)
    PLAN_CACHE.set(`${count}`, undefined);
  planMoves([0, 1, 2, 3], [8, 9, 10, 11]);
  expect(PLAN_CACHE.size).toBe(1);
});

test("equal costs keep the first order", () => {
  // Each target is one cell away from 5, so all orders cost 4.
  expect(assignTargets([5, 5, 5, 5], [4, 6, 1, 9])).toEqual([4, 6, 1, 9]);
});
