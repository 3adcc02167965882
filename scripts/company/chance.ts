/** Numbers that look random and are the same at every run. */
export interface Chance {
  /** A whole number from `least` to `most`. */
  between(least: number, most: number): number;
  oneOf<Value>(values: readonly [Value, ...Value[]]): Value;
  /** True in so many of a hundred cases. */
  happens(percent: number): boolean;
}

export function chanceFrom(seed: number): Chance {
  let state = (seed % 2_147_483_646) + 1;
  const below = (count: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % count;
  };
  return {
    between: (least, most) => least + below(most - least + 1),
    oneOf: (values) => values[below(values.length)] ?? values[0],
    happens: (percent) => below(100) < percent,
  };
}
