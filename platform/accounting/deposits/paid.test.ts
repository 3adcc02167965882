/*
 * Plays deposits through the whole bookkeeping and checks the resulting balances. Movements and
 * invoices are brought in, the first proposals are booked, what is still unpaid is skipped, and
 * everything is approved before balances are read. Proposals must be accepted before approval, and
 * a question of a missing payment answered first. The tests share one desk, yet each expects
 * balances made of its own papers alone.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

/**
 * Movements fall on the 12th and invoices on the 10th, so a payment of the same month comes two
 * days after its invoice, and only one of an earlier month can be its deposit.
 */
const pay = (month: string, amount: number, label: string) =>
  desk.movement(month, amount, undefined, `${desk.year}-${month}-12`, label);

interface Paper {
  readonly side?: "CLIENT" | "FOURNISSEUR";
  readonly party: string;
  readonly month: string;
  /**
   * Before VAT and before the deposit comes off: 1200 means 1440 with VAT at 20 %, of which 1080
   * is left to pay after a deposit of 360.
   */
  readonly ht: number;
  /** A deposit of 300 € and its VAT comes off. */
  readonly isLess?: boolean;
}

/**
 * The totals are built from the full ht, and the deposit stands only among the lines, as -300 with
 * its own rate. The side decides who is sender and who is receiver, as well as the category.
 */
function bring({ side = "CLIENT", party: nom, month, ht, isLess = true }: Paper) {
  const us = { nom: "Atelier Lumen" };
  const rate = { taux_tva: "20.00" };
  const accounting_category = "acompte_fournisseur";
  return desk.bring(`FACTURE_${side}`, {
    numero_facture: `${nom} ${month}`,
    date_facture: `${desk.year}-${month}-10`,
    montants: taxed(ht),
    accounting_category: side === "CLIENT" ? "prestation_services" : "sous_traitance",
    ...(side === "CLIENT" ? { sender: us, receiver: { nom } } : { sender: { nom }, receiver: us }),
    ...(isLess && {
      lignes_economiques: [
        { montant_ht: ht, ...rate },
        { description: "Acompte versé", montant_ht: -300, ...rate, accounting_category },
      ],
    }),
  });
}

/** Books each open movement as its first proposal says, and tells how many there were. */
async function acceptAll() {
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  let accepted = 0;
  // A movement without a proposal stays open and isn't counted, so the number returned is that of
  // the groups created.
  for (const { txn_id, likely } of movements as {
    txn_id: string;
    likely: { items: object[] }[];
  }[]) {
    const [first] = likely;
    if (!first) continue;
    const group = { txn_id, items: first.items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
    accepted += 1;
  }
  return accepted;
}

const leaveUnpaid = async (...ids: readonly string[]) => {
  for (const id of ids) {
    // Only the first question is looked at: an invoice that asks something else first is left as
    // it is.
    const [asked] = await desk.questionsOf(id);
    if (asked?.code === "no_match") await desk.skipPayment(id);
  }
};

const claire = { party: "Claire Fontaine", month: "09", ht: 1200 };
const paul = { party: "Paul Renard", month: "10", ht: 2000 };

test.each([
  ["VIR STRIPE", 354.9, false],
  ["VIR STRIPE", 354.9, true],
  ["REMISE CB", 357.5, false],
])(
  "a deposit by card counts in its month, less what %s kept of it (%d €, approved before: %s)",
  async (label, amount, isApproved) => {
    // The payout comes either before the invoice, or after it was approved without one. In the
    // second case the approved invoice has to be worked out again, by the answer to
    // deposit_changed, before the payout can be proposed.
    const payout = isApproved ? undefined : await pay("07", amount, label);
    const document_id = await bring(claire);
    if (isApproved) {
      await leaveUnpaid(document_id);
      await desk.approveAll();
    }
    const { statement } = payout ?? (await pay("07", amount, label));
    if (isApproved) {
      const answer = { document_id, code: "deposit_changed", resolution: { action: "again" } };
      await desk.done("document_action", "RESOLVE_BLOCKING", answer);
    }
    expect(await acceptAll()).toBe(1);
    await pay("10", 1080, "VIR CLAIRE FONTAINE");
    await acceptAll();
    await desk.approveAll();
    // Rounded to cents, because 360 - 354.9 isn't exactly 5.1 in floating point and toEqual
    // compares exactly.
    const fee = Math.round((360 - amount) * 100) / 100;
    expect(await desk.balances()).toEqual({ 512: 1440 - fee, 627: fee, 706: -1200, 44571: -240 });
    // The VAT on the deposit, 20 % of 300, must be due through the statement of July, not only
    // with the invoice of September.
    const due = (await desk.entriesOf(statement)).flatMap(({ lines }) => lines);
    expect(due).toContain("44571 -60");
  },
);

test.each([
  ["two cheques", "REMISE CHEQUE", [360, 360], 0],
  ["two payouts", "VIR STRIPE", [354.9, 354.9], 10.2],
  ["one payout", "VIR STRIPE", [709.8], 10.2],
])("two customers paid the same deposit, by %s", async (_, label, sums, fee) => {
  // The sums fall in June and July, before both invoices. The single payout of 709.80 has to serve
  // two deposits of 360 at once, with 10.20 kept in all.
  for (const [index, sum] of sums.entries()) await pay(`0${6 + index}`, sum, label);
  const invoices = [await bring(claire), await bring(paul)];
  expect(await acceptAll()).toBe(sums.length);
  await leaveUnpaid(...invoices);
  await desk.approveAll();
  // The invoices come to 1440 and 2400, so 3120 stays due after two deposits of 360. Of the 640 of
  // VAT, 120 is due with the deposits and 520 waits for the rest.
  expect(await desk.balances()).toEqual({
    411: 3120,
    512: 720 - fee,
    ...(fee > 0 && { 627: fee }),
    706: -3200,
    4458: -520,
    44571: -120,
  });
});

// The first sale of 240 was paid out as 236.40, so the service kept 1.5 %. A deposit of 360 then
// points to 354.60, though 349 is the later payout. The fees come to 3.60 + 5.40 = 9; with 349
// they would be 14.60.
test("of two payouts the deposit is the one that lacks what this service kept before", async () => {
  await bring({ ...paul, month: "05", ht: 200, isLess: false });
  await pay("05", 236.4, "VIR STRIPE");
  await acceptAll();
  await pay("06", 354.6, "VIR STRIPE");
  await pay("07", 349, "VIR STRIPE");
  const invoice = await bring(claire);
  expect(await acceptAll()).toBe(1);
  await leaveUnpaid(invoice);
  await desk.approveAll();
  expect(await desk.balances("^(4191|627)")).toEqual({ 627: 9 });
});

// The invoice of 600 and the deposit of 360 make 960, of which 946 arrived, hence the fee of 14.
// VAT due is 100 + 60, while 180 waits with the 1080 still open.
test("a payout held a deposit and an invoice of these days", async () => {
  await bring({ ...paul, month: "07", ht: 500, isLess: false });
  await pay("07", 946, "VIR STRIPE");
  const invoice = await bring(claire);
  expect(await acceptAll()).toBe(1);
  await leaveUnpaid(invoice);
  await desk.approveAll();
  expect(await desk.balances("^(4|627)")).toEqual({ 411: 1080, 627: 14, 4458: -180, 44571: -160 });
});

test("a month's bill that seemed to be paid twice was paid once: the other payment is a deposit", async () => {
  const port = { side: "FOURNISSEUR", party: "Ateliers du Port" } as const;
  await pay("06", -360, "VIR ATELIERS DU PORT");
  await bring({ ...port, month: "06", ht: 300, isLess: false });
  await acceptAll();
  await pay("07", -360, "VIR ATELIERS DU PORT");
  // The July payment equals the June bill again, so it gets booked as if that bill had been paid
  // twice; the later invoice has to claim it back.
  await acceptAll();
  const invoice = await bring({ ...port, month: "09", ht: 1200 });
  await pay("10", -1080, "VIR ATELIERS DU PORT");
  await acceptAll();
  expect((await desk.questionsOf(invoice)).map(({ code }) => code)).not.toContain(
    "deposit_invoiced",
  );
  await desk.approveAll();
  // The VAT on what is open waits for its payment, which the return of that month names.
  expect(await desk.balances()).toEqual({ 512: -1800, 611: 1500, 44566: 240, 4458: 60 });
  // The id is selected under the name that the tool expects, so that the row can be spread into
  // its parameters.
  const [period] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-10-01`],
  );
  const { to_check } = await desk.done("fiscal_action", "PREPARE", { ...period, form_code: "CA3" });
  expect(String(to_check)).toMatch(/payée en trop.* 360.€ \(Ateliers du Port/);
  const asked = { doc_id: invoice };
  const { candidates } = await desk.done(
    "reconciliation_action",
    "FIND_TRANSACTIONS_FOR_DOC",
    asked,
  );
  // The first candidate is taken to be the payment to move. Its credit items are passed on with
  // the invoice's own items, so that known_items names both what is released and what already
  // stands.
  const [{ txn_id, credit_items }] = candidates as [{ txn_id: string; credit_items: string[] }];
  const sql = "SELECT id FROM reconciliation_item WHERE doc_id = $1";
  const own = await desk.books.rows<{ id: string }>(sql, [invoice]);
  await desk.done("reconciliation_action", "RECONCILE_DOC", {
    ...asked,
    lignes: [{ type: "TXN", txn_id, amount: 360 }],
    known_items: [...credit_items, ...own.map(({ id }) => id)],
  });
  // Once the July payment counts for the invoice, nothing is open: the 60 that waited in 4458
  // joins the 240 in 44566.
  await desk.approveAll();
  expect(await desk.balances()).toEqual({ 512: -1800, 611: 1500, 44566: 300 });
});
