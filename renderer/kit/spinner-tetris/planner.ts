/*
 * Finds collision-free ways for four squares from one placement to another. assignTargets first
 * settles which square goes where, and planMoves then looks up or computes the ways for exactly
 * that pairing. The search treats the positions of all squares as one state and expands the state
 * with the lowest estimated total cost; if it gives up, planGreedy takes over. Results are shared
 * through PLAN_CACHE, so callers receive the same plan object again and must not change it.
 */
import { planGreedy } from "./greedy";
import { columnOf, distance, NEI, type Placement, rowOf } from "./grid";
import { Heap } from "./heap";

/** The way of each square, cell by cell; all ways are equally long. */
export type Plan = readonly (readonly number[])[];

export const CACHE_MAX = 5000;
const MAX_EXPANSIONS = 30_000;
/** A move costs that much more than waiting: few moves first, then few steps. */
const MOVE_COST = 1000;

function permutations(items: number[]): number[][] {
  if (items.length < 2) return [items];
  return items.flatMap((_, place) => {
    // Swaps the chosen item to the front and leaves the others where they are: place 3 of 0123
    // gives 3120, not 3012. This order decides ties in assignTargets.
    const [first = 0, ...rest] = items.with(0, items[place] ?? 0).with(place, items[0] ?? 0);
    return permutations(rest).map((others) => [first, ...others]);
  });
}

export const PERMS = permutations([0, 1, 2, 3]);

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);

/** Gives each square the target that keeps all ways short. */
export function assignTargets(from: Placement, to: Placement): Placement {
  const ordered = PERMS.map((order) => order.map((place) => to[place] ?? 0));
  const cost = (targets: Placement) =>
    sum(
      targets.map((target, square) => {
        const cell = from[square] ?? 0;
        // Squared, so one way of two cells (4) costs more than two ways of one cell (2).
        return (columnOf(cell) - columnOf(target)) ** 2 + (rowOf(cell) - rowOf(target)) ** 2;
      }),
    );
  // Only a strictly lower cost replaces the best, so the earliest order wins a tie.
  return ordered.reduce((best, targets) => (cost(targets) < cost(best) ? targets : best));
}

/** All next states in which no two squares meet or trade places. */
function successors(state: Placement): number[][] {
  // Grows the states square by square, checking each choice against the squares already placed. A
  // square may enter a cell that another leaves in the same step.
  let partial: number[][] = [[]];
  for (const cell of state) {
    const choices = [cell, ...(NEI[cell] ?? [])];
    partial = partial.flatMap((chosen) =>
      choices
        .filter((next) =>
          chosen.every(
            (taken, other) => taken !== next && (next !== state[other] || taken !== cell),
          ),
        )
        .map((next) => [...chosen, next]),
    );
  }
  return partial;
}

interface Visit {
  cells: Placement;
  cost: number;
  before: Visit | undefined;
}

/**
 * Each cell, 0 to 15, is one base-16 digit with the first square lowest: [0, 1, 2, 3] becomes
 * 12816.
 */
const keyOf = (cells: Placement) => cells.reduceRight((key, cell) => key * 16 + cell, 0);

function search(from: Placement, to: Placement): Plan | undefined {
  // Never more than the real cost, since each cell of distance needs a move and the longest way
  // needs as many steps. Four squares one cell away give 4001, just what one joint step costs.
  const rest = (cells: Placement) => {
    const distances = cells.map((cell, square) => distance(cell, to[square] ?? 0));
    return MOVE_COST * sum(distances) + Math.max(...distances);
  };
  const goal = keyOf(to);
  const best = new Map<number, Visit>();
  const open = new Heap<number>();
  const visit = (key: number, found: Visit) => {
    best.set(key, found);
    open.push(found.cost + rest(found.cells), key);
  };

  visit(keyOf(from), { cells: from, cost: 0, before: undefined });
  let expansions = 0;
  for (let entry = open.pop(); entry; entry = open.pop()) {
    const at = best.get(entry.value);
    // A cheaper way to a state pushes a second entry and leaves the old one in the heap; the old
    // one is skipped here.
    if (!at || entry.rank > at.cost + rest(at.cells)) continue;
    if (entry.value === goal) {
      const states: Placement[] = [];
      for (let state: Visit | undefined = at; state; state = state.before)
        states.unshift(state.cells);
      return from.map((cell, square) => states.map((cells) => cells[square] ?? cell));
    }
    if (++expansions > MAX_EXPANSIONS) return undefined;
    for (const cells of successors(at.cells)) {
      const moved = cells.filter((cell, square) => cell !== at.cells[square]).length;
      const cost = at.cost + 1 + MOVE_COST * moved;
      const key = keyOf(cells);
      if (cost < (best.get(key)?.cost ?? Number.POSITIVE_INFINITY)) {
        visit(key, { cells, cost, before: at });
      }
    }
  }
  return undefined;
}

/** Plans, and failures to find one, for all spinners of the page. */
export const PLAN_CACHE = new Map<string, Plan | undefined>();

/** Ways on which no two squares collide, if there are any. */
export function planMoves(from: Placement, to: Placement): Plan | undefined {
  const key = `${keyOf(from)}:${keyOf(to)}`;
  // Asks with has, because a remembered failure is stored as undefined.
  if (!PLAN_CACHE.has(key)) {
    const plan = search(from, to) ?? planGreedy(from, to);
    // Emptied before the new plan goes in, so that plan survives.
    if (PLAN_CACHE.size >= CACHE_MAX) PLAN_CACHE.clear();
    PLAN_CACHE.set(key, plan);
  }
  return PLAN_CACHE.get(key);
}
