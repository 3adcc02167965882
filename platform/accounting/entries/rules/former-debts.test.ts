/*
 * Tests which VAT falls due when a debt from before the books is paid. The first test hands a
 * ready-made bill to withoutDeclared. The table sends opening balances through openingDebts and
 * then pays one debt in full through vatOfFormerDebt, so both steps must agree on accounts,
 * parties and signs.
 */
import { expect, test } from "vitest";
import { type Cents, noCents } from "../../records/money";
import { credit, debit, type Line } from "./entry";
import { type FormerLine, openingDebts, vatOfFormerDebt, withoutDeclared } from "./former-debts";

/**
 * Takes cents, with the underscore where the euros end: 1200_00 is 1200 euros.
 */
const cents = (amount: number) => amount as Cents;

test("VAT that the other program has declared isn't declared again with the payment", () => {
  const due = [{ account: "44571", amount: cents(-200_00) }];
  const bill: FormerLine = {
    account: "411",
    party: "tp_nord",
    amount: cents(1200_00),
    due,
    waitsOn: "4458",
  };
  const held = { owed: cents(200_00), deductible: noCents };
  expect(withoutDeclared([bill], held)).toEqual([bill]);
  // The open bill would release 200 euros while nothing is held: a gap of one euro or more empties
  // its due.
  expect(withoutDeclared([bill], { ...held, owed: noCents })).toEqual([{ ...bill, due: [] }]);
});

const nord = debit("411", cents(1200_00), { thirdPartyId: "nord", label: "F-1 Nord" });
const hotel = debit("411", cents(7200_00), { thirdPartyId: "hotel", label: "F-2 Hôtel" });

// VAT is sought within the gross: 1400 is 20 percent VAT on 1200 + 7200 (8400 × 20 / 120), of
// which 200 is nord's. Where two equal debts could each hold the 200, neither gets it.
test.each<[name: string, balances: Line[], due: number]>([
  [
    "names its invoice",
    [nord, hotel, credit("4458", cents(200_00), { label: "F-1 Nord" })],
    -200_00,
  ],
  ["names another one", [nord, hotel, credit("4458", cents(1200_00), { label: "F-2 Hôtel" })], 0],
  ["is the usual one on all debts", [nord, hotel, credit("4458", cents(1400_00))], -200_00],
  ["is the usual one on this debt alone", [nord, hotel, credit("4458", cents(200_00))], -200_00],
  ["is the usual one on another debt", [nord, hotel, credit("4458", cents(1200_00))], 0],
  [
    "may be that of either debt",
    [nord, { ...nord, thirdPartyId: "port" }, credit("4458", cents(200_00))],
    0,
  ],
  [
    "bears the text of the whole entry, as all debts do",
    [nord, hotel, credit("4458", cents(1400_00))].map((line) => ({ ...line, label: "Soldes" })),
    -200_00,
  ],
  ["stands with that of bills to come", [nord, credit("44587", cents(200_00))], -200_00],
  [
    "is that of bills to come",
    [nord, debit("418", cents(1200_00)), credit("44587", cents(200_00))],
    0,
  ],
  ["can only be of this debt", [nord, credit("4458", cents(150_00))], -150_00],
])("VAT that waits in opening balances and %s", (_, balances, due) => {
  const books = { lines: openingDebts(balances), payments: [] };
  const paid = { item: "item", party: "nord", account: "411", moved: cents(1200_00) };
  const [line] = vatOfFormerDebt(books, paid);
  // An empty result means that no VAT falls due.
  expect(line?.amount ?? 0).toBe(due);
});
