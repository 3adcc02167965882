/*
 * Checks when a closing asks about payouts that were booked as other income before it came. Each
 * case first tells a statement and matches its movements directly, then brings the closing and
 * looks for its payment_counted question. That order matters, as the question is about money that
 * counts already. One test answers it and compares the balances; the others are near misses where
 * nothing may be asked.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { statement } from "../testing/tellings";

const desk = await openFreshBookkeeping();

type Moved = readonly [day: string, label: string, amount: number];

/** Money that came in while the closing was lost. */
async function tellAsOtherIncome(...movements: readonly Moved[]) {
  const paper = await statement(...movements).tell(desk);
  const told = await desk.books.rows<{ txn_id: string }>(
    "SELECT id AS txn_id FROM bank_transaction WHERE document_id = $1",
    [paper],
  );
  // One of the two labels that findToldPayouts takes for a guess. Under another category the money
  // would not be offered to the closing.
  const category = "produit_exceptionnel";
  for (const { txn_id } of told) {
    await desk.done("reconciliation_action", "MATCH_DIRECT", {
      txn_id,
      category,
      justification: "Clôture perdue",
    });
  }
  await desk.approveAll();
}

/** Sales of 720 € with their VAT. */
const bringClosing = (more: object) =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z-11",
    date_facture: `${desk.year}-03-14`,
    settlement_channel: "bank",
    accounting_category: "vente_marchandises",
    montants: taxed(600),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
    ...more,
  });

const code = "payment_counted";
const askedOf = async (id: string) => (await desk.questionsOf(id)).find((one) => one.code === code);

/**
 * 500 € by card and 220 € in cash make up the 720 €, so this case leaves no fee.
 */
const withCash = { settlement_channel: "company_cash_530", paid_in_cash: 220 };

test.each<[string, readonly Moved[], object, object]>([
  ["less a fee", [["03-16", "VIR SUMUP PAYMENTS", 709.2]], {}, { 512: 709.2, 627: 10.8 }],
  ["beside cash", [["03-16", "REMISE CB 0412", 500]], withCash, { 512: 500, 530: 220 }],
  [
    "in several payouts",
    [
      ["03-11", "VIR SUMUP PAYMENTS", 295.5],
      ["03-13", "VIR SUMUP PAYMENTS", 197],
      ["03-16", "VIR SUMUP PAYMENTS", 216.7],
    ],
    {},
    { 512: 709.2, 627: 10.8 },
  ],
])(
  "sales that came %s, told as other income, count once their closing comes",
  async (_, movements, more, paid) => {
    await tellAsOtherIncome(...movements);
    const closing = await bringClosing(more);
    // The question names one entry more than there are movements: four for three payouts.
    expect((await askedOf(closing))?.about).toHaveLength(movements.length + 1);
    const resolution = { action: "paid" };
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: closing,
      code,
      resolution,
    });
    await desk.approveAll();
    // No other income may remain: 709.20 € received and a fee of 10.80 € balance 600 € of sales
    // and 120 € of VAT.
    expect(await desk.balances()).toEqual({ ...paid, 707: -600, 44571: -120 });
  },
);

// The last case has the label and sum of a payout that is accepted above, and differs by its date
// alone.
test.each<[string, Moved]>([
  ["an insurer's money", ["03-16", "VIR MAIF INDEMNITE SINISTRE", 709.2]],
  ["a cheque for old shelves", ["03-16", "REMISE CHEQUES 0088", 700]],
  ["what was sold the week before", ["03-09", "VIR SUMUP PAYMENTS", 709.2]],
])("%s stays other income beside a closing of about that sum", async (_, movement) => {
  await tellAsOtherIncome(movement);
  expect(await askedOf(await bringClosing({}))).toBeUndefined();
});

test("a closing whose own payouts nobody has told yet asks about no others", async () => {
  await tellAsOtherIncome(["03-17", "VIR SUMUP PAYMENTS", 197]);
  // These two stay unmatched. As long as such money can pay the closing, findToldPayouts returns
  // nothing.
  const own = ["03-11", "03-13"].map((day) => [day, "VIR SUMUP PAYMENTS", 295.5] as const);
  await statement(...own).tell(desk);
  expect(await askedOf(await bringClosing({}))).toBeUndefined();
});

test("the closing after a missing one doesn't ask about that one's payouts", async () => {
  await tellAsOtherIncome(
    ["03-11", "VIR SUMUP PAYMENTS", 295.5],
    ["03-13", "VIR SUMUP PAYMENTS", 197],
  );
  await bringClosing({ numero_facture: "Z-10", date_facture: `${desk.year}-03-07` });
  // It comes two weeks after Z-10, so the payouts of 11 and 13 March lie between the two closings.
  // They belong to the week that is missing, which payoutsAfter keeps out by the usual length of a
  // closing.
  const next = await bringClosing({ numero_facture: "Z-12", date_facture: `${desk.year}-03-21` });
  expect(await askedOf(next)).toBeUndefined();
});
