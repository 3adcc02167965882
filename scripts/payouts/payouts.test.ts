import { expect, test } from "vitest";
import { measure } from "./measure";

/** Of a hundred payouts, how many are at least proposed for the closings that they pay. */
const floors: Readonly<Record<string, number>> = {
  "bank's terminal, next working day": 90,
  "card service, daily, 2 to 3 days": 70,
  "card service, weekly": 85,
  "own account, sent when asked": 80,
  "web cards, each day after 7": 70,
  "platform, week, 3 days": 88,
  "marketplace, 2 to 4 weeks": 80,
  "cheques, in lots": 70,
  all: 72,
};

test("payouts of made-up businesses find their closings", { timeout: 120_000 }, () => {
  const { payers, all } = measure(1, 12);
  const found = Object.keys(floors).map((name) => {
    const { right, payouts } = payers.get(name) ?? all;
    return [name, Math.floor((100 * right) / payouts)] as const;
  });
  const tooLow = found.filter(([name, percent]) => percent < (floors[name] ?? 0));
  expect(tooLow).toEqual([]);
});
