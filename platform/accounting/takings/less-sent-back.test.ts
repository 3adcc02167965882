/*
 * Checks how debits that were sent back are taken off closings, and which gaps don't count as
 * such.
 */
import { expect, test } from "vitest";
import { toCents } from "../records/money";
import { lessSentBack } from "./less-sent-back";

const debit = (euros: number) => ({
  id: `${euros}`,
  name: "Z",
  is_approved: false,
  part: toCents(euros),
});

// The result is sorted by size: 1365 - 1170 = 195 comes off the 507 alone. Of 5850, at most 1170
// may be missing, so 4600 is refused.
test.each<[collected: number, debited: readonly number[], counted: readonly number[] | undefined]>([
  [5655, [5850], [5655]],
  // One closing is corrected, and not each day's.
  [1170, [390, 507, 468], [312, 468, 390]],
  [5850, [5850], undefined],
  [4600, [5850], undefined],
  [6000, [5850], undefined],
])("of %d € that were collected, closings count %j", (collected, debited, counted) => {
  const found = lessSentBack(
    toCents(collected),
    debited.map((euros) => debit(euros)),
  );
  expect(found?.map(({ part }) => part)).toEqual(counted?.map(toCents));
});
