import { cellAt, GRID, type Placement, shuffled } from "./grid";

type Point = readonly [x: number, y: number];

const RAW = {
  I: [
    [0, 0],
    [1, 0],
    [2, 0],
    [3, 0],
  ],
  O: [
    [0, 0],
    [1, 0],
    [0, 1],
    [1, 1],
  ],
  T: [
    [0, 0],
    [1, 0],
    [2, 0],
    [1, 1],
  ],
  S: [
    [1, 0],
    [2, 0],
    [0, 1],
    [1, 1],
  ],
  Z: [
    [0, 0],
    [1, 0],
    [1, 1],
    [2, 1],
  ],
  L: [
    [0, 0],
    [1, 0],
    [2, 0],
    [0, 1],
  ],
  J: [
    [0, 0],
    [1, 0],
    [2, 0],
    [2, 1],
  ],
} as const satisfies Record<string, readonly Point[]>;

type ShapeName = keyof typeof RAW;
export const NAMES = Object.keys(RAW) as ShapeName[];

const largest = (points: readonly Point[], axis: 0 | 1) => Math.max(...points.map((p) => p[axis]));

/** A quarter turn clockwise; the shape stays at the top left. */
const rot90 = (points: readonly Point[]): Point[] => {
  const bottom = largest(points, 1);
  return points.map(([x, y]) => [bottom - y, x]);
};

function orientationsOf(base: readonly Point[]): (readonly Point[])[] {
  // Shapes that cover the same cells after a turn count once.
  const distinct = new Map<string, readonly Point[]>();
  let points = base;
  for (let turn = 0; turn < 4; turn++) {
    distinct.set(
      points
        .map(([x, y]) => cellAt(x, y))
        .sort((a, b) => a - b)
        .join(),
      points,
    );
    points = rot90(points);
  }
  return [...distinct.values()];
}

export const ORIENTATIONS = Object.fromEntries(
  Object.entries(RAW).map(([name, points]) => [name, orientationsOf(points)]),
) as Record<ShapeName, (readonly Point[])[]>;

/** Half the free space; one of the two middles when it is odd. */
function centerJitter(slack: number) {
  const [low, high] = [Math.floor(slack / 2), Math.ceil(slack / 2)];
  return Math.random() < 0.5 ? low : high;
}

function place(points: readonly Point[]): Placement {
  const left = centerJitter(GRID - 1 - largest(points, 0));
  const top = centerJitter(GRID - 1 - largest(points, 1));
  return points.map(([x, y]) => cellAt(x + left, y + top));
}

/** Gives each shape once before any comes again, and never one twice in a row. */
export function createShapeFeeder(): () => Placement {
  let bag: ShapeName[] = [];
  let last: ShapeName | undefined;
  return () => {
    if (bag.length === 0) {
      bag = shuffled(NAMES);
      if (bag.at(-1) === last) bag = [...bag.slice(-1), ...bag.slice(1, -1), ...bag.slice(0, 1)];
    }
    last = bag.pop() ?? "O";
    const [orientation] = shuffled(ORIENTATIONS[last]);
    return place(orientation ?? RAW[last]);
  };
}
