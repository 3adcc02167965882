import { afterAll, beforeAll, expect, test } from "vitest";
import { openPlayer, pairs } from "./measure";

/** The harm that a rule did once, beside what looks like it. */
const played = [
  "hotel: two stays, invoices",
  "toll: there and back",
  "software: two subscriptions, one day",
  "two tickets of one shop, one day, one price, numbers",
  "sold: 400, 400, then 800",
  "two customers of one family",
  "photographed twice",
  "reminder",
  "invoice and its card slip",
  "subscription: invoice and receipt of payment",
  "statement of account with two bills",
  "closings, and the month's",
];

const right = ["quiet and right", "asked, keeps all", "counts once"];

let player: Awaited<ReturnType<typeof openPlayer>>;
beforeAll(async () => {
  player = await openPlayer();
});
afterAll(() => player.close());

test.each(played)("the first answers are right: %s", async (name) => {
  const pair = pairs.find((one) => one.name === name);
  const results =
    pair && (await player.play(pair, ["as written", "turned round, after the statement"]));
  expect(results?.filter(({ outcome }) => !right.includes(outcome))).toEqual([]);
});
