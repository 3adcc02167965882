/*
 * Holds a short list of named cases to right first answers, on one owner that is opened before the
 * tests and closed after them. Pairs run in two of their four ways and groups in two of their 18,
 * with opposite orders and the statement once before the papers and once after them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { groups } from "./groups";
import { pairs, playPair } from "./measure";
import { playGroup } from "./measure-groups";
import { type Owner, openOwner } from "./owner";

/** What did most harm once, and doubles that look like it. */
const played = [
  "number read: the customer's, phone by month",
  "photographed twice",
  "helper: 400, 400, then 800",
  "statement of account with two bills",
  "invoice to pay at 30 days, and a card purchase of the same sum",
  "invoice and its card slip",
  "a shop's ticket, and its invoice for another purchase, a week later",
  "subscription: invoice and receipt of payment",
  "till: 300, 200, then 500 at a month's start",
  "closings, and the month's",
  "two tickets of one shop, one day, one price, numbers",
  "rent of May told, then June's bill",
  "rent told from the bank, and its receipt of the month's end",
  "restaurant: bill and card slip, both with numbers, the owner's card",
];

/**
 * Good outcomes of both tables: the first two belong to "no doubles", the last to "doubles".
 */
const right = ["quiet and right", "asked, keeps all", "counts once"];

let owner: Owner;
beforeAll(async () => {
  owner = await openOwner();
});
afterAll(() => owner.close());

test.each(played)("the first answers are right: %s", async (name) => {
  const pair = pairs.find((one) => one.name === name);
  const results =
    pair && (await playPair(owner, pair, ["as written", "turned round, after the statement"]));
  // A name that matches no pair leaves results undefined, which does not equal an empty list, so a
  // renamed case fails instead of passing unplayed. The filter keeps the whole result of a wrong
  // way for the failure's message.
  expect(results?.filter(({ outcome }) => !right.includes(outcome))).toEqual([]);
});

/** Of each, one paper too many could take the payment of another one. */
const atOnePrice = [
  "fuel: the later ticket twice",
  "two fills, each twice",
  "two phone lines, one bill twice",
  "a bill, its reminder, next month's bill",
];

test.each(atOnePrice)("a movement proves one paper: %s", async (name) => {
  const group = groups.find((one) => one.name === name);
  const results =
    group &&
    (await playGroup(owner, group, [
      { order: "turned round", paid: "statement first", approved: "approved one by one" },
      { order: "as written", paid: "statement last", approved: "approved at the end" },
    ]));
  // One row for each of the two ways, in the order given above.
  expect(results?.map(({ outcome, again }) => [outcome, again])).toEqual([
    ["right", 0],
    ["right", 0],
  ]);
});
