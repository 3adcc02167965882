/*
 * Checks how a payout that is smaller than its sales gets explained: by the sale, what was
 * refunded, and the fee that was kept. Each test builds open pieces and a payout on top of the
 * shared movement, has suggestionsFor match them, and compares the lines it proposes. In
 * proposeLessFee the fee is what is open of the sale, less refunds, less the payout, so the
 * amounts here are chosen to meet to the cent.
 */
import { expect, test } from "vitest";
import { counterpartKinds } from "../../../renderer/ledger/reconciliation/counterparts";
import { restOf } from "../../../renderer/ledger/reconciliation/settlement-lines";
import { type Payer, unknownPayer } from "../records/takings";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

// 3932.50 − 3853.85 leaves 78.65, which is 2 % of the sale; a refund of 20 lowers that to 58.65.
// The refund counts because it has the same party as the sale. An unbilled fee is a negative line,
// whereas a billed one is a positive part of its bill.
test.each([
  ["its fee", [], ["last month's", ""], "-78,65"],
  [
    "what went back and its fee",
    [piece("refund", { nature: "AVOIR_CLIENT", party: "Boutique", open: 20, date: "2026-02-20" })],
    ["last month's", "refund", ""],
    "-58,65",
  ],
  [
    "the fee that it has billed",
    [piece("bill", { party: "Paylane", open: 78.65, category: "services_bancaires" })],
    ["last month's", "bill"],
    "78,65",
  ],
])("what a card service pays out is a sale less %s", (_, refunds, choices, fee) => {
  const payout = { ...movement, amount: 3853.85, label: "VERSEMENT PAIEMENTS CARTE" };
  const sale = (id: string, open: number, date: string) =>
    piece(id, { open, date, sign: 1, party: "Boutique" });
  // The other two sales are decoys: 3900 would leave a fee of 46.15, and 4200 one of 346.15, over
  // 8 %.
  const pieces = [
    ...refunds,
    sale("this month's", 3900, "2026-03-28"),
    sale("last month's", 3932.5, "2026-02-28"),
    sale("too large", 4200, "2026-02-28"),
  ];
  const [found, ...others] = suggestionsFor({ pieces }, payout);
  expect(others).toEqual([]);
  expect(found?.lines.map(({ choice }) => choice)).toEqual(choices);
  expect(found?.lines.at(-1)?.amount).toBe(fee);
  // The lines have to use up the payout entirely, with the fee's sign taken into account.
  expect(restOf(counterpartKinds({ pieces }, payout), found?.lines ?? [], 3853.85)).toBe(0);
});

test("a platform keeps what it bills, however much that is, also of a stay that has only begun", () => {
  // Reassigned below: kept reads it anew at each call. The 83 kept of 500 is 16.6 %, and a bill
  // whose party the label names is accepted without asking whether such a fee is usual.
  let stays = piece("stays", { open: 500, sign: 1, party: "Voyageurs", date: "2026-02-28" });
  const payout = { ...movement, amount: 417, label: "VIR RESA VACANCES NET" };
  const kept = (party: string) =>
    suggestionsFor({ pieces: [stays, piece("bill", { open: 83, party })] }, payout)
      .filter(({ state }) => state === "sure")
      .flatMap(({ lines }) => lines.map(({ choice, amount }) => `${choice} ${amount}`));
  expect(kept("Resa Vacances")).toEqual(["stays 500,00", "bill 83,00"]);
  stays = { ...stays, party: "Léa Fournel", date: "2026-03-16" };
  expect(kept("Resa Vacances")).toEqual(["stays 500,00", "bill 83,00"]);
  expect(kept("Imprimerie Colbert")).toEqual([]);
});

test.each([
  ["VERSEMENT CARTES 7890", [], ["web 375,00", "bill 24,00"]],
  ["VERSEMENT CARTES 7890", ["paylune"], ["web 351,00"]],
  // Its own bill asks whether this was kept for it, the first time.
  ["VIR SEPA LUNE FINANCIAL SVCS REF 78904", [], ["web 351,00"]],
])(
  "what %s leaves of its closing is no bill of who else sends money: %s",
  (label, others, lines) => {
    // The fee is measured against 375 + 585 = 960, so 24 is 2.5 %; of the open 375 alone it would
    // be 6.4 %.
    const sales = {
      open: 375,
      paid: 585,
      sign: 1,
      party: "Clients de passage",
      date: "2026-11-30",
    };
    const bill = { open: 24, party: "Paylune", category: "services_bancaires", date: "2026-11-30" };
    const pieces = [piece("web", sales), piece("bill", bill)];
    // The closing is dated four days after this payout but within its month, so it can count only
    // together with a bill of exactly the missing 24.
    const payout = { ...movement, operation_date: "2026-11-26", amount: 351, label };
    // A label in others that names the bill's party keeps the bill from being taken for this fee;
    // the 351 then just pays a part of the closing.
    const payer: Payer = { ...unknownPayer, told: "takings", others };
    const found = suggestionsFor({ pieces, payer }, payout);
    expect(
      found.map((one) => one.lines.map(({ choice, amount }) => `${choice} ${amount}`)),
    ).toEqual([lines]);
  },
);

test.each([
  [
    "takes the refund off that the platform told",
    747.6,
    ["statement 936,00", "refund 48,00", "bill 140,40"],
  ],
  [
    "leaves it to the next one, which it came too late for",
    795.6,
    ["statement 936,00", "bill 140,40"],
  ],
])("a platform's payout %s", (_, amount, expected) => {
  // The refund has another party than the statement, so it is found by the platform's name in its
  // text. The bill of 315 covers several payouts, and only 140.40 of it is used here.
  const pieces = [
    piece("statement", {
      date: "2026-11-15",
      open: 936,
      sign: 1,
      party: "Clients de passage",
      says: "relevé artisania 01-15/11/2026",
    }),
    piece("refund", {
      nature: "AVOIR_CLIENT",
      date: "2026-11-14",
      open: 48,
      party: "Chloé Arnaud",
      says: "remboursement artisania 4412",
    }),
    piece("bill", {
      date: "2026-11-30",
      open: 315,
      party: "Artisania",
      category: "services_bancaires",
    }),
  ];
  // A share of 0.15 makes 140.40 of 936. For 747.60 that fits once the refund is off: 936 − 48 −
  // 747.60. For 795.60 taking it off would leave 92.40, under 10 %, so the refund has to wait.
  const payer = { ...unknownPayer, told: "takings" as const, billers: ["Artisania"], kept: 0.15 };
  const payout = { ...movement, operation_date: "2026-11-19", amount, label: "VIR ARTISANIA" };
  const [first] = suggestionsFor({ pieces, payer }, payout);
  expect(first?.lines.map(({ choice, amount }) => `${choice} ${amount}`)).toEqual(expected);
});

test("a platform's week that comes to its payout less its bill is before an older one that is still open", () => {
  const says = "Livrami, commandes de la semaine";
  const sales = { nature: "FACTURE_CLIENT", party: "Clients Livrami", sign: 1, says } as const;
  const bill = { party: "Livrami", category: "services_bancaires" };
  // Only the second week fits: 415.20 − 103.80 = 311.40. The older one, at 290.50, is less than
  // the payout even before its bill.
  const pieces = [
    piece("older", { ...sales, open: 290.5, date: "2026-03-08" }),
    piece("older bill", { ...bill, open: 72.62, date: "2026-03-08" }),
    piece("own", { ...sales, open: 415.2, date: "2026-03-15" }),
    piece("own bill", { ...bill, open: 103.8, date: "2026-03-15" }),
  ];
  const payout = {
    ...movement,
    amount: 311.4,
    label: "VIR LIVRAMI SAS",
    operation_date: "2026-03-20",
  };
  const payer: Payer = { ...unknownPayer, told: "takings" };
  // Only the first suggestion is compared, since the order is what matters here.
  const [first] = suggestionsFor({ pieces, payer }, payout);
  expect(first?.lines.map(({ choice }) => choice)).toEqual(["own", "own bill"]);
});
