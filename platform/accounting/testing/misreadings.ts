import { afterAll, beforeAll, expect, test } from "vitest";
import {
  type Detours,
  inWords,
  type Misreading,
  type Moment,
  moments,
  openDetours,
} from "./detours";

/** Nothing may be left of papers that were read wrong, whenever they are put right. */
export function testMisreadings(ways: Readonly<Partial<Record<Moment, readonly Misreading[]>>>) {
  let detours: Detours;
  beforeAll(async () => {
    detours = await openDetours();
  });
  afterAll(() => detours.close());

  const each = moments.flatMap((when) =>
    (ways[when] ?? []).map((way) => [when, inWords(way), way] as const),
  );
  test.each(each)("nothing is left of what is put right %s: %s", async (when, _, way) => {
    expect(await detours.leftBy(way, when)).toEqual([]);
  });
}
