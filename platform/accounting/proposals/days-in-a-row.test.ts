/*
 * Builds a month of deliveries with known prices, adds up some of them as one debit, and expects
 * the suggestion to find just these again. Credit notes lower the debit, whatever their day. Two
 * more tests hold the limits: equal prices, where several runs of days fit, and many credit notes,
 * where a sum could be met by accident.
 */
import { expect, test } from "vitest";
import type { PayablePiece } from "./known";
import { suggestionsFor } from "./testing/as-shown";
import { movement, named, piece } from "./testing/rent";

/** Two deliveries on some days of January, and what went back. */
const delivered = Array.from({ length: 31 }, (_, index) => index + 1).flatMap((day) =>
  (day % 3 === 0 ? [1, 2] : [1]).map((count) =>
    piece(`${day}.${count}`, {
      ...named,
      date: `2026-01-${String(day).padStart(2, "0")}`,
      open: (40_000 + 1237 * day + 311 * count) / 100,
    }),
  ),
);
const back = (id: string, open: number, date: string) =>
  piece(id, { ...named, nature: "AVOIR_FOURNISSEUR", sign: 1, open, date });
const credits = [back("returned", 61.3, "2026-01-04"), back("discount", 212.47, "2026-01-31")];

/**
 * A piece without a date gives NaN here, which fails both comparisons, so it is left out.
 */
const within = (from: number, to: number, pieces: readonly PayablePiece[] = delivered) =>
  pieces.filter(({ date }) => {
    const day = Number(date?.slice(8));
    return day >= from && day <= to;
  });

test.each<[string, readonly PayablePiece[], readonly PayablePiece[]]>([
  ["the first ten days", delivered, within(1, 10)],
  ["the next ten, once the first are paid", within(11, 31), within(11, 20)],
  ["the next ten, while nobody explained the first", delivered, within(11, 20)],
  ["half a month, less what went back", delivered, [...within(1, 15), credits[0] as PayablePiece]],
  [
    "ten days, less the month's discount",
    delivered,
    [...within(1, 10), credits[1] as PayablePiece],
  ],
])("a wholesaler who bills each delivery debits %s", (_, open, taken) => {
  // Adding whole cents keeps the sum exact, as the search compares cents. A credit note has sign 1
  // and is subtracted: the month's discount takes 212.47 off the first ten days.
  const sum = taken.reduce((all, one) => all - one.sign * Math.round(100 * one.open), 0);
  const [found] = suggestionsFor(
    { pieces: [...open, ...credits] },
    { ...movement, operation_date: "2026-02-10", amount: -sum / 100 },
  );
  // Both sides are sorted, since the proposal puts credit notes behind the run of days, and ids
  // such as "10.1" sort as text.
  expect(found?.lines.map(({ choice }) => choice).toSorted()).toEqual(
    taken.map(({ id }) => id).toSorted(),
  );
  expect(found?.state).toBe("sure");
});

// 485 is ten times 48.50, and 21 runs of ten days in this month cost that. The search starts from
// the oldest day and returns the first run that fits.
test("where each day costs the same, the oldest days are debited first", () => {
  const bread = Array.from({ length: 30 }, (_, index) =>
    piece(`${index + 1}`, {
      ...named,
      date: `2026-01-${String(index + 1).padStart(2, "0")}`,
      open: 48.5,
    }),
  );
  const [found] = suggestionsFor(
    { pieces: bread },
    { ...movement, operation_date: "2026-02-10", amount: -485 },
  );
  expect(found?.lines.map(({ choice }) => choice).toSorted()).toEqual(
    within(1, 10, bread)
      .map(({ id }) => id)
      .toSorted(),
  );
});

test("many credit notes that nobody took off come to no debit by chance", () => {
  // These run from 7.02 to 27.49, and the powers of two make their combinations differ: 4096 ways
  // to take some off each run, if the search didn't keep to the last four.
  const forgotten = Array.from({ length: 12 }, (_, index) =>
    back(`${index}`, (701 + 2 ** index) / 100, "2026-01-02"),
  );
  const sums = Array.from({ length: 40 }, (_, index) => 3000 + 17.31 * index);
  // A single piece may still be suggested for a part of its sum, so just proposals of several
  // lines count as found by chance.
  const found = sums.flatMap((amount) =>
    suggestionsFor(
      { pieces: [...delivered, ...forgotten] },
      { ...movement, operation_date: "2026-02-10", amount: -amount },
    ).filter(({ lines }) => lines.length > 1),
  );
  expect(found).toEqual([]);
});
