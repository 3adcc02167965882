/*
 * Runs a transfer of 1200 from one customer against till closings and the invoices counted in
 * them, and compares the choices of the first suggestion. An invoice hangs on its closing through
 * `paper`, which has to equal the closing's id. What the closings hold decides whether the invoice
 * is paid as it stands or as counted apart.
 */
import { expect, test } from "vitest";
import type { CountedInvoice } from "./known";
import { suggestionsFor } from "./testing/as-shown";
import { movement, piece } from "./testing/rent";

/**
 * The id `Z ` plus the date is what an invoice's `paper` refers to, so a changed format would cut
 * the two loose from each other.
 */
const closing = (date: string, open: number, card: number | null = null, is_of_payments = false) =>
  piece(`Z ${date}`, {
    date,
    open,
    sign: 1,
    party: "Clients de passage",
    nature: "FACTURE_CLIENT",
    says: "Z",
    source: "till",
    is_of_payments,
    means: { card, vouchers: null, cheque: null, payouts: [] },
  });

/** Written on the 18th of a month, and counted by the closing of the 21st. */
const invoice = (month: string, more: Partial<CountedInvoice> = {}): CountedInvoice => ({
  id: `F-${month}`,
  nature: "FACTURE_CLIENT",
  date: `2026-${month}-18`,
  due: null,
  party: "Hôtel du Lac",
  number: `F-${month}`,
  amount: 1200,
  unpaid: 1200,
  is_paid_there: false,
  paper: `Z 2026-${month}-21`,
  source: "till",
  ...more,
});

const ofAutumn = [closing("2026-10-21", 1200), closing("2026-11-21", 1200)];

// The last column is compared in order. Two invoices with 600 unpaid make up 1200 together. "
// apart" is the ending that countedApart puts behind an id: there the invoice's own closing of
// 1500 was paid by card in full.
test.each([
  ["the oldest that is owed", ofAutumn, [invoice("10"), invoice("11")], ["F-10"]],
  ["the next one", ofAutumn, [invoice("10", { unpaid: 0 }), invoice("11")], ["F-11"]],
  [
    "none that was paid where he bought",
    ofAutumn,
    [invoice("10", { is_paid_there: true }), invoice("11")],
    ["F-11"],
  ],
  [
    "two at once",
    ofAutumn,
    ["10", "11"].map((one) => invoice(one, { unpaid: 600 })),
    ["F-10", "F-11"],
  ],
  [
    "one that the till has no room for, as it isn't in there",
    [closing("2026-11-21", 1500, 1500), closing("2026-12-05", 1200)],
    [invoice("11")],
    ["F-11 apart"],
  ],
  [
    "that one behind another of his",
    [closing("2026-11-21", 1200)],
    [
      invoice("12", { date: "2026-11-22", paper: "Z 2026-12-05" }),
      invoice("10", { paper: "gone" }),
    ],
    ["F-12"],
  ],
  [
    "one that a later list of receipts counts",
    [closing("2026-11-30", 900), closing("2026-12-31", 3000, null, true)],
    [invoice("11", { paper: "Z 2026-11-30" })],
    ["F-11"],
  ],
])("a customer's transfer pays of his invoices %s", (_, pieces, counted, paid) => {
  const transfer = { operation_date: "2026-12-18", amount: 1200, label: "VIR HOTEL DU LAC" };
  const [first] = suggestionsFor({ pieces, counted }, { ...movement, ...transfer });
  expect(first?.lines.map(({ choice }) => choice)).toEqual(paid);
});
