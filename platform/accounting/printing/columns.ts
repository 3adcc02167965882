/** Space between two columns. */
export const gap = 8;

const sumOf = (needed: readonly number[]) => needed.reduce((total, one) => total + one, 0);
const roomIn = (width: number, columns: number) => width - gap * (columns - 1);

export const fitIn = (needed: readonly number[], width: number) =>
  sumOf(needed) <= roomIn(width, needed.length);

/**
 * Shares a line's width among columns: each gets what its texts need while that fits, and the widest with
 * words the rest; else the widest ones give way first.
 */
export function columnWidths(
  needed: readonly number[],
  width: number,
  hasWords: (index: number) => boolean,
): number[] {
  const room = roomIn(width, needed.length);
  const sum = sumOf(needed);
  if (fitIn(needed, width)) {
    const words = needed.map((one, index) => (hasWords(index) ? one : 0));
    const widest = words.indexOf(Math.max(...words));
    return needed.map((one, index) => (index === widest ? one + room - sum : one));
  }
  // The width that no column may pass, so that all of them fill the line.
  let low = 0;
  let high = Math.max(...needed);
  for (let step = 0; step < 30; step += 1) {
    const middle = (low + high) / 2;
    const total = needed.reduce((so, one) => so + Math.min(one, middle), 0);
    if (total > room) high = middle;
    else low = middle;
  }
  return needed.map((one) => Math.min(one, low));
}
