export type Vector = readonly [x: number, y: number, z: number];

export function normalize([x, y, z]: Vector): Vector {
  const length = Math.hypot(x, y, z);
  return [x / length, y / length, z / length];
}

/** A generator of numbers from 0 to 1 that gives the same ones for the same seed. */
export function mulberry32(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 1831565813) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
}

/** A number from 0 to 1 that belongs to a place, always the same. */
export function hash2(i: number, j: number): number {
  let hash = Math.imul(i + 1, 374761393) ^ Math.imul(j + 1, 668265263);
  hash = Math.imul(hash, 1274126177);
  hash ^= hash >>> 13;
  return (hash >>> 0) / 4294967296;
}

export const easeInOutCubic = (p: number) => (p < 0.5 ? 4 * p ** 3 : 1 - (2 - 2 * p) ** 3 / 2);
export const easeOutCubic = (p: number) => 1 - (1 - p) ** 3;

export function smooth01(x: number): number {
  const p = Math.min(1, Math.max(0, x));
  return p * p * (3 - 2 * p);
}
