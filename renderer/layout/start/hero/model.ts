/*
 * Turns the runs of the mark into points on the surface of a solid, each with its normal, centred
 * on the middle of the figure. The runs are first broken into distinct grid cells. Each cell then
 * gives its front, its back and those sides that no neighbour covers. Every point keeps the index
 * of its cell, whose flight data can so move all its points as one piece.
 */
import { PIXEL_COL_W, PIXEL_ROW_H } from "../../../kit/marks/pixels";
import { hash2, normalize, type Vector } from "./numbers";

export const HERO_COLS = 110;
export const HERO_ROWS = 44;
/** The width of a character beside its height. */
export const CHAR_ASPECT = 0.49;
const DEPTH = 7;

type Run = readonly [x: number, y: number, width: number];

/** A square of the mark, with the way it flies when the figure bursts. */
interface Cell {
  readonly cx: number;
  readonly cy: number;
  readonly direction: Vector;
  readonly axis: Vector;
  readonly spin: number;
}

export interface HeroModel {
  /** Place and normal of each point of the surface, six numbers a point. */
  readonly pts: Float32Array;
  /**
   * Points, not numbers: pts is six times as long and cellOf just as long.
   */
  readonly count: number;
  /** Lines of text for a unit of the mark. */
  readonly scale: number;
  /**
   * The index in cells for each point; sixteen bits reach up to 65,535.
   */
  readonly cellOf: Uint16Array;
  readonly cells: readonly Cell[];
}

/**
 * Gives the middles of the steps: from 0 to 1 by 0.25 come 0.125, 0.375, 0.625 and 0.875. No place
 * falls on a bound, so cells side by side don't double the points on their border. The step must
 * be above zero for the loop to end.
 */
function range(from: number, to: number, step: number): number[] {
  const places: number[] = [];
  for (let place = from + step / 2; place < to; place += step) places.push(place);
  return places;
}

/** The mark as a solid figure: points on its faces and on its outer sides. */
export function buildModel(runs: readonly Run[]): HeroModel {
  // Keyed by text such as "3,2", since a Map compares arrays by identity. Overlapping runs so give
  // a cell only once, and the search for neighbours below relies on join() writing the same form.
  const places = new Map<string, readonly [column: number, row: number]>();
  for (const [x, y, width] of runs) {
    const row = y / PIXEL_ROW_H;
    for (let column = x / PIXEL_COL_W; column < (x + width) / PIXEL_COL_W; column++) {
      if (!places.has(`${column},${row}`)) places.set(`${column},${row}`, [column, row]);
    }
  }
  const columns = [...places.values()].map(([column]) => column);
  const rows = [...places.values()].map(([, row]) => row);
  // Needs at least one cell, since the bounds of an empty list are infinite.
  const [left, right] = [Math.min(...columns), Math.max(...columns) + 1];
  const [top, bottom] = [Math.min(...rows), Math.max(...rows) + 1];
  const width = (right - left) * PIXEL_COL_W;
  const height = (bottom - top) * PIXEL_ROW_H;
  const centreX = ((left + right) * PIXEL_COL_W) / 2;
  const centreY = ((top + bottom) * PIXEL_ROW_H) / 2;
  // The tighter fit wins: 80% of 44 lines is 35.2, and 86% of 110 columns, worth 53.9 lines at
  // this aspect, is about 46.4.
  const scale = Math.min((HERO_ROWS * 0.8) / height, (HERO_COLS * CHAR_ASPECT * 0.86) / width);
  // Points lie 0.8 of a character's width apart once scaled, close enough for a face seen straight
  // on to have no holes.
  const step = (0.8 * CHAR_ASPECT) / scale;
  const [front, back] = [-DEPTH / 2, DEPTH / 2];

  const pts: number[] = [];
  const cellOf: number[] = [];
  const cells: Cell[] = [];

  for (const [c, r] of places.values()) {
    const [x0, y0] = [c * PIXEL_COL_W, r * PIXEL_ROW_H];
    const [x1, y1] = [x0 + PIXEL_COL_W, y0 + PIXEL_ROW_H];
    const cx = x0 + PIXEL_COL_W / 2 - centreX;
    const cy = y0 + PIXEL_ROW_H / 2 - centreY;
    const distance = 7 + 8 * hash2(c, r);
    // Mostly outward from the centre, with a scatter from the cell's place. Normalizing leaves it
    // to the distance alone how far the cell flies.
    const [dx, dy, dz] = normalize([
      (2 * cx) / width + (hash2(c + 7, r + 3) - 0.5) * 1.6,
      (2 * cy) / height + (hash2(c + 13, r + 11) - 0.5) * 1.6,
      (hash2(c + 29, r + 17) - 0.5) * 2.4,
    ]);
    const add = (x: number, y: number, z: number, normal: Vector) => {
      pts.push(x - centreX, y - centreY, z, ...normal);
      // The cell is pushed only after its points, so the present length is the index it will get.
      cellOf.push(cells.length);
    };

    for (const x of range(x0, x1, step)) {
      for (const y of range(y0, y1, step)) {
        add(x, y, front, [0, 0, -1]);
        add(x, y, back, [0, 0, 1]);
      }
    }
    // Sides between two squares lie inside the figure.
    const sides = [
      { neighbour: [c - 1, r], along: range(y0, y1, step), at: x0, normal: [-1, 0] },
      { neighbour: [c + 1, r], along: range(y0, y1, step), at: x1, normal: [1, 0] },
      { neighbour: [c, r - 1], along: range(x0, x1, step), at: y0, normal: [0, -1] },
      { neighbour: [c, r + 1], along: range(x0, x1, step), at: y1, normal: [0, 1] },
    ] as const;
    for (const { neighbour, along, at, normal } of sides) {
      if (places.has(neighbour.join())) continue;
      const [nx, ny] = normal;
      for (const place of along) {
        for (const z of range(front, back, step)) {
          // Bent near the faces, so that edges look worn.
          const nz = z < front + step ? -1 : z > back - step ? 1 : 0;
          // One coordinate runs along the side and the other stays fixed; a normal without x
          // belongs to a top or bottom side.
          const [x, y] = nx === 0 ? [place, at] : [at, place];
          add(x, y, z, nz === 0 ? [nx, ny, 0] : normalize([nx, ny, nz]));
        }
      }
    }
    // The last part of the axis becomes 0.3 if it comes out as exactly zero, so the axis always
    // has a direction.
    cells.push({
      cx,
      cy,
      direction: [dx * distance, dy * distance, dz * distance],
      axis: normalize([
        hash2(c + 41, r + 23) - 0.5,
        hash2(c + 53, r + 31) - 0.5,
        hash2(c + 61, r + 43) - 0.5 || 0.3,
      ]),
      spin: (hash2(c + 71, r + 59) - 0.5) * 5,
    });
  }
  return {
    pts: Float32Array.from(pts),
    count: cellOf.length,
    scale,
    cellOf: Uint16Array.from(cellOf),
    cells,
  };
}
