import { expect, test } from "vitest";
import { hangsAfter } from "../lib/running.mjs";
import { measure } from "./measure";

/** Of a hundred payouts, how many are at least proposed for the closings that they pay: one less than today. */
const floors: Readonly<Record<string, number>> = {
  "bank's terminal, next working day": 97,
  "card service, daily, 2 to 3 days": 83,
  "card service, weekly": 99,
  "own account, sent when asked": 90,
  "web cards, each day after 7": 90,
  "platform, week, 3 days": 99,
  "marketplace, 2 to 4 weeks": 99,
  "cheques, in lots": 85,
  all: 81,
};

test("payouts of made-up businesses find their closings", { timeout: hangsAfter(120_000) }, () => {
  const { payers, all } = measure(1, 12);
  const found = Object.keys(floors).map((name) => {
    const { right, payouts } = payers.get(name) ?? all;
    return [name, Math.floor((100 * right) / payouts)] as const;
  });
  const tooLow = found.filter(([name, percent]) => percent < (floors[name] ?? 0));
  expect(tooLow).toEqual([]);
});
