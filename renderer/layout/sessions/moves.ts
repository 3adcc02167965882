/** The place one step on from `index`, around both ends; the near end when there is no place yet. */
export function stepAround(length: number, index: number, offset: -1 | 1): number {
  if (index < 0) return offset > 0 ? 0 : length - 1;
  return (index + offset + length) % length;
}

/** The nearest place in one direction that `matches`; the start itself comes last. */
export function nextMatching(
  length: number,
  index: number,
  offset: -1 | 1,
  matches: (index: number) => boolean,
): number | undefined {
  const start = index < 0 && offset < 0 ? 0 : index;
  for (let step = 1; step <= length; step++) {
    const candidate = (start + offset * step + 2 * length) % length;
    if (matches(candidate)) return candidate;
  }
  return undefined;
}
