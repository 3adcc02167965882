/*
 * Feeds toldSales a statement and the pieces around it, and checks which pieces it picks and
 * whether only their sum speaks for them. Each row is run three times: without an earlier answer,
 * after "keep" and after "same". The rows cover matches by name, by days in a row and by a till
 * that can't tell, along with two that must find nothing.
 */
import { expect, test } from "vitest";
import { toCents } from "../records/money";
import type { CountingPiece } from "./sale-part";
import { toldSales } from "./told-sales";

type Sold = readonly [name: string, days: number, amount: number, more?: Partial<CountingPiece>];

/**
 * By default a piece is no till and was paid wholly by card. The row's own fields come last, so
 * they win.
 */
const piece = ([name, days, amount, more]: Sold): CountingPiece => ({
  id: name,
  name,
  says: "",
  is_till: false,
  is_of_month: true,
  days,
  amount,
  by_card: amount,
  tells_cards: false,
  by_others: 0,
  may_be_one: true,
  ...more,
});

const closing = (says: string) => ({ says });
/** By card, and through a platform that the till is tied to. */
const till = (card: number, by_others: number) => ({
  ...closing("clôture de caisse"),
  is_till: true,
  tells_cards: true,
  by_card: card,
  by_others,
});

// In the second row the market's 67.70 € would complete the sum exactly: 157.20 + 182.10 + 67.70 =
// 407. The name goes first, as the 67.70 € that the two payouts lack is less than the larger of
// them. In the fifth, 124.10 + 95.10 + 70.70 = 289.90 comes from three closings in a row, without
// the latest one.
test.each<
  [string, string, number, readonly Sold[], readonly string[] | undefined, isOnlySum?: boolean]
>([
  [
    "statements of its name, beside a market",
    "kiosquo, rapport mensuel",
    877.8,
    [
      ["K-2", 0, 512.3, closing("kiosquo, relevé de versement")],
      ["M", 13, 455, closing("recette du marché")],
      ["K-1", 16, 365.5, closing("kiosquo, relevé de versement")],
    ],
    ["K-2", "K-1"],
    false,
  ],
  [
    "statements of payouts whose days cut the month",
    "kiosquo, rapport du mois",
    407,
    [
      ["K-2", 6, 157.2, closing("kiosquo, versement du 28 octobre")],
      ["K-1", 20, 182.1, closing("kiosquo, versement du 14 octobre")],
      ["M", 14, 67.7, closing("recette du marché")],
    ],
    ["K-2", "K-1"],
    false,
  ],
  [
    "a week before it, which has other sales",
    "kiosquo, relevé du 25 octobre",
    190,
    [["K-1", 7, 182.1, closing("kiosquo, relevé du 18 octobre")]],
    undefined,
  ],
  [
    "the next fortnight, where it is the month's part of one that began before",
    "kiosquo, relevé du 30 novembre au 13 décembre, part de décembre",
    1440,
    [["K-2", -14, 1680, closing("kiosquo, relevé du 14 au 27 décembre")]],
    undefined,
  ],
  [
    "what a till's closings leave untold, also written two days later",
    "relevé kiosquo",
    289.9,
    [
      ["Z 12", 1, 659.6, till(598.2, 61.4)],
      ["Z 09", 4, 825.6, till(701.5, 124.1)],
      ["Z 08", 5, 725.2, till(630.1, 95.1)],
      ["Z 07", 6, 659.6, till(588.9, 70.7)],
      ["Z 06", 7, 540.2, till(540.2, 0)],
    ],
    ["Z 09", "Z 08", "Z 07"],
    true,
  ],
  [
    "a till that doesn't tell how its customers paid",
    "relevé miamgo",
    187,
    [["Z 02", 0, 640, { is_till: true }]],
    ["Z 02"],
    true,
  ],
])("a statement's sales may be counted by %s", (_, says, sold, around, names, isOnlySum) => {
  // With both flags off, the rules for card readers and for debits stay out of these rows.
  const statement = {
    sold: toCents(sold),
    says,
    is_of_reader: false,
    is_of_debits: false,
    answer: undefined,
  };
  const found = toldSales(statement, around.map(piece));
  expect(found?.parts.map((one) => one.piece.name)).toEqual(names);
  expect(found?.isOnlySum).toBe(isOnlySum);
  // After a no, only what a name says too is asked about; after a yes, the next one is likely so.
  const after = (answer: "keep" | "same") =>
    toldSales({ ...statement, answer }, around.map(piece))?.isOnlySum;
  // A "keep" silences what was found by sum only; a match by name stays, with false.
  expect(after("keep")).toBe(isOnlySum ? undefined : isOnlySum);
  // A "same" turns true into false, while a row that found nothing still gives undefined.
  expect(after("same")).toBe(isOnlySum && false);
});
