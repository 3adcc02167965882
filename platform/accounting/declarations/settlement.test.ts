/*
 * Runs settleVat over a table of cases. The helper turns balances and declared amounts from euros
 * into cents, with zero for what a case leaves out, and turns the resulting lines back into
 * "account euros" strings, so that their order is checked too.
 */
import { expect, test } from "vitest";
import { toCents, toEuros } from "../records/money";
import { settleVat } from "./settlement";

type Amounts = Partial<
  Record<"toPay" | "vehicleTax" | "broughtForward" | "carriedOn" | "askedBack", number>
>;

function settled(vat: Readonly<Record<string, number>>, declared: Amounts, isShared = false) {
  const { toPay = 0, vehicleTax = 0, broughtForward = 0, carriedOn = 0, askedBack = 0 } = declared;
  const entry = settleVat(
    {
      accounts: Object.entries(vat).map(([account, sum]) => ({ account, amount: toCents(sum) })),
      toPay: toCents(toPay),
      vehicleTax: toCents(vehicleTax),
      broughtForward: toCents(broughtForward),
      carriedOn: toCents(carriedOn),
      askedBack: toCents(askedBack),
      instalments: toCents(0),
      paid: [],
      isShared,
    },
    { date: "2025-03-31", label: "Liquidation" },
  );
  // Stays undefined where settleVat makes no entry, as the last case expects: 300 euros would be
  // unexplained.
  return entry?.lines.map(({ account, amount }) => `${account} ${toEuros(amount)}`);
}

// Object.entries gives whole-number keys in rising order, so 44566 precedes 44571. In the first
// case 100.40 less 30.10 and 70 leaves 0.30, credited to 758.
test.each([
  [
    "cents that no box holds are an income",
    { 44571: -100.4, 44566: 30.1 },
    { toPay: 70 },
    ["44566 -30.1", "44571 100.4", "44551 -70", "758 -0.3"],
  ],
  [
    "a credit is carried on, or asked back",
    { 44566: 900 },
    { broughtForward: 100, carriedOn: 200, askedBack: 800 },
    ["44566 -900", "44567 -100", "44567 200", "44583 800"],
  ],
  [
    "the tax on company cars is paid with it",
    { 44571: -100 },
    { toPay: 100, vehicleTax: 115 },
    ["44571 100", "44551 -215", "63514 115"],
  ],
  [
    "an amount that the accounts don't know is nobody's guess",
    { 44571: -100 },
    { toPay: 400 },
    undefined,
  ],
])("%s", (_, vat, declared, expected) => {
  expect(settled(vat, declared)).toEqual(expected);
});
