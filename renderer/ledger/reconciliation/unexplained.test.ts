/*
 * Checks the hints and prefilled forms offered for a movement that the books don't explain, or
 * explain only in part. Invoices, hints, discount entries and the rest of a till's closing are
 * tested in turn, mostly as tables of bank labels and amounts. The French sentences for a closing
 * are compared in full, so rewording them breaks these cases.
 */
import { expect, test } from "vitest";
import type { PayablePiece } from "../../../platform/accounting/proposals/known";
import { piece } from "../../../platform/accounting/proposals/testing/rent";
import { saysAdvance } from "../../../platform/accounting/records/bank-texts";
import type { VatPart } from "../../../platform/accounting/records/given-up";
import { discountOn, invoiceFor, tillRest, wayOn } from "./unexplained";

test("what a client paid is billed on its day, as a deposit where the bank says so, to the cent of what came in", () => {
  // "ACOMPTA" only begins like the word for a deposit, and must not count as one.
  expect(["VIR LE PHARE ACOMPTE 30%", "VIR MOREL ARRHES", "VIR ACOMPTA"].map(saysAdvance)).toEqual([
    true,
    true,
    false,
  ]);
  const operation_date = "2026-10-02";
  // Without an earlier invoice there is no series to follow, so the payment's own day becomes the
  // issue date.
  const none = { usual: null, of_month: null };
  const lesson = { amount: 120, label: "VIR LEA FOURNEL COURS", operation_date };
  // The 120 that came in includes 20 % VAT: 120 / 1.2 leaves a unit price of 100.
  expect(invoiceFor(lesson, 20, none)).toMatchObject({
    issue_date: operation_date,
    is_deposit: false,
    lines: [{ unit_price: 100 }],
  });
  expect(
    invoiceFor({ amount: 500, label: "VIR LE PHARE ACOMPTE 30%", operation_date }, 20, none),
  ).toMatchObject({
    is_deposit: true,
    is_paid: true,
    lines: [{ unit_price: 416.67, vat_rate: 20 }],
  });
  // What the customer of a card service paid is more than what came.
  const payout = invoiceFor({ amount: 354.9, label: "VIR STRIPE", operation_date }, 20, none);
  // The label names a card service, so neither the invoice nor its line may state a price or a sum
  // received.
  expect(payout).not.toHaveProperty("received");
  expect(payout.lines).toEqual([{ description: "", quantity: 1, vat_rate: 20, proposed_rate: 20 }]);
  // A dwelling is let without VAT, and a shop as the last time, whether the bank says so or not.
  const rent = { amount: 600, label: "VIR M DUPONT LOYER DECEMBRE", operation_date };
  // The first is rent by its label and, with no earlier rate, gets 0 %. The second is rent only
  // through `rent_rate`, and 600 / 1.2 gives 500.
  const rates = [
    invoiceFor(rent, 20, none).lines,
    invoiceFor({ ...rent, label: "VIR BOULANGERIE PETIT" }, 20, { ...none, rent_rate: 20 }).lines,
  ];
  expect(rates).toMatchObject([
    [{ unit_price: 600, vat_rate: 0 }],
    [{ unit_price: 500, vat_rate: 20 }],
  ]);
});

test.each([
  ["VIR VERS LIVRET", -500, "relevé"],
  ["VIR BUREAUTIQUE AVOIR", 120, "avoir"],
  ["CB STATION U", -60, "ticket"],
  ["REMB CB CLIENT", -60, "avoir"],
  ["VIR JULIE MORET RETOUR CDE 1190", -48, "avoir"],
  ["CHEQUE IMPAYE 7781299", -500, "pièce"],
  ["PRLV DGFIP SATD 0042", -900, "dette"],
  ["VIR LEO ROUX SALAIRE MARS", -1450, "bulletin"],
  ["VIR LE PHARE", 1200, undefined],
  // Who treats patients is paid by their insurers.
  ["VIR HARMONIE SANTE REMB TP", 604.25, undefined],
])("%s: what to add where nothing explains it", (label, amount, word) => {
  // Where no word is expected, `wayOn` must return undefined. Any hint at all would make
  // `includes("")` true and fail the case.
  expect(wayOn({ label, amount })?.includes(word ?? "")).toBe(word && true);
});

const taxed = (account: string) => [{ account, amount: 4 }];

// After the VAT parts, each row lists the expected entry lines as an account, with the invoice's
// id where there is one, and debit minus credit. A row's amounts add up to zero: 20 + 4 - 24.
// Without VAT the whole 24 goes to the discount account.
test.each<[number, string, readonly VatPart[], ...(readonly [string, number])[]]>([
  [1, "escompte_accorde", taxed("44571"), ["665", 20], ["44571", 4], ["411 F-1", -24]],
  [-1, "escompte_obtenu", taxed("44566"), ["401 F-1", 24], ["765", -20], ["44566", -4]],
  [-1, "escompte_obtenu", [], ["401 F-1", 24], ["765", -24]],
])(
  "a discount ends what is left of its invoice, with the VAT in it",
  (sign, type_od, vat, ...lines) => {
    const piece = { id: "F-1", party: "Les Oliviers", number: "12", sign } as PayablePiece;
    const entry = discountOn(piece, 24, vat, "2026-11-20");
    expect(entry).toMatchObject({ type_od, date_piece: "2026-11-20" });
    // Credits turn negative here, so one number tells both the side and the amount.
    expect(
      entry.lignes?.map(({ compte, document_id, debit, credit }) => [
        [compte, document_id].filter(Boolean).join(" "),
        (debit ?? 0) - (credit ?? 0),
      ]),
    ).toEqual(lines);
  },
);

/**
 * Card and vouchers make up the 4220 that the closing below has open.
 */
const printed = { card: 4100, vouchers: 120, cheque: null, payouts: [] };

// With 181.09 left of 4220, 4038.91 is settled. The card's 4100 less that is 61.09 kept as a fee,
// and the other 120 are the vouchers still to come. With 120 left, the card part is fully paid and
// no fee is mentioned. With 3400 left, 3280 of the card's part is missing, too much for a usual
// fee, so no sum is suggested.
test.each([
  [
    printed,
    181.09,
    "120,00 € payés autrement viendront plus tard. 61,09 € de frais gardés ? Ajoutez « Frais ».",
  ],
  [printed, 120, "120,00 € payés autrement viendront plus tard."],
  [
    printed,
    3400,
    "120,00 € payés autrement viendront plus tard. N’ajoutez en « Frais » que ce que le service a gardé.",
  ],
  [
    { ...printed, card: 4220, vouchers: null },
    3000,
    "Le reste viendra plus tard. N’ajoutez en « Frais » que ce que le service a gardé.",
  ],
  [null, 61.09, "Des frais gardés ? Ajoutez « Frais »."],
  [
    { ...printed, card: 4220, vouchers: null, payouts: [{ label: "VIR CARTEO", amount: 4000 }] },
    82,
    "Des frais gardés ? Ajoutez « Frais ».",
  ],
  [
    null,
    574.28,
    "Titres-restaurant et chèques viendront plus tard. N’ajoutez en « Frais » que ce que le service a gardé.",
  ],
])(
  "the rest of a till's closing that tells %j, %d €, is no fee as a whole",
  (means, left, expected) => {
    // Earlier payouts have already reduced what is open: 4220 - 4000 leaves 220. The 82 left still
    // passes as a fee because it is measured against the card sales of 4220, not against those
    // 220.
    const open = 4220 - (means?.payouts ?? []).reduce((sum, one) => sum + one.amount, 0);
    const closing = piece("Z", { open, means, sign: 1, party: "Clients de passage" });
    // Non-breaking spaces become plain ones, so that the expected sentences can be typed normally.
    expect(
      tillRest({ piece: closing, left }, { label: "VIR CARTEO" }).replaceAll("\u00a0", " "),
    ).toBe(expected);
  },
);
