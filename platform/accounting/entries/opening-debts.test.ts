/*
 * Checks what becomes of debts that opening balances brought in: paid too much, paid beside sums
 * that others had paid ahead, or paid by a transfer that bounces. A test books the opening
 * balances first, then sales and bank movements, and compares the open balances by name. The
 * expected lists are complete, so they hold only if a test starts without the debts of the one
 * before.
 */
import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

/** Opening balances: what these owe, below zero what they paid too much. */
async function beginWith(owed: Readonly<Record<string, number>>) {
  // The sign chooses the column: 1200 becomes a debit on 411, -120 a credit of 120.
  const lignes = Object.entries(owed).map(([tiers_name, amount]) => ({
    compte: "411",
    tiers_name,
    debit: Math.max(amount, 0),
    credit: Math.max(-amount, 0),
  }));
  // The bank balances what was paid ahead, the capital what is owed: with -120 and 300, debits of
  // 300 and 120 face credits of 120 and 300. The minimum finds one customer below zero, so give no
  // more than one.
  const debit = -Math.min(...Object.values(owed), 0);
  const credit = Object.values(owed).reduce((sum, amount) => sum + Math.max(amount, 0), 0);
  const opening = await desk.bring("OPENING_BALANCES", {
    date_piece: `${desk.year}-01-01`,
    lignes: [...lignes, { compte: "512", debit, credit: 0 }, { compte: "101", debit: 0, credit }],
  });
  await desk.approve(opening);
  return opening;
}

async function sell(month: string, receiver: string, ttc: number) {
  const id = await desk.bring("FACTURE_CLIENT", {
    numero_facture: `F-${month}`,
    date_facture: `${desk.year}-${month}-05`,
    accounting_category: "prestation_services",
    montants: taxed(ttc / 1.2),
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: receiver },
  });
  await desk.skipPayment(id);
  await desk.approve(id);
  return id;
}

/**
 * What the bank moved may exceed what is told to be for the old debt; the rest is left without a
 * piece.
 */
async function payOld(document_id: string, month: string, moved: number, amount_eur = moved) {
  const { txn_id, statement } = await desk.movement(month, moved);
  const items = [{ role: "PAYMENT", document_id, amount_eur }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await desk.approve(statement);
}

/**
 * Settled debts drop out, and the order is that of the text, so expected lists are sorted by name.
 */
const owed = async () =>
  (
    await desk.books.rows<{ owed: string }>(
      `SELECT third_party_name || ' ' || trim_scale(open_balance) AS owed FROM v_open_invoices
       WHERE open_balance <> 0 ORDER BY 1`,
    )
  ).map((row) => row.owed);

test("what a customer pays beyond his old debt is owed back to him", async () => {
  const opening = await beginWith({ Mairie: 1200, Garage: 360 });
  await sell("01", "Mairie", 600);
  // Of 1560 the old debt takes 1200. The other 360 is owed back to Mairie and is not set against
  // its invoice of 600, nor against Garage, which happens to owe the same sum.
  await payOld(opening, "02", 1560, 1200);
  expect(await owed()).toEqual(["Garage 360", "Mairie -360", "Mairie 600"]);
});

test("who pays his old debt leaves alone what others had paid ahead", async () => {
  const opening = await beginWith({ Mairie: -120, Garage: 300 });
  await sell("02", "Mairie", 120);
  await sell("03", "Mairie", 120);
  // The 120 paid ahead covers one of the two sales, so one stays open. The payment by Garage must
  // not change that.
  expect(await owed()).toEqual(["Garage 300", "Mairie 120"]);
  await payOld(opening, "04", 300);
  expect(await owed()).toEqual(["Mairie 120"]);
});

test.each([
  ["as the first proposals have it, once it was booked", undefined],
  ["by hand, without a name", "PAYMENT"],
  ["by hand, as money given back", "REFUND"],
])(
  "a transfer that bounces makes an old debt stand again, with its VAT: told %s",
  async (_, role) => {
    const opening = await desk.bring("OPENING_BALANCES", {
      date_piece: `${desk.year}-01-01`,
      lignes: [
        { compte: "411", tiers_name: "Garage", debit: 1200, credit: 0 },
        { compte: "4458", debit: 0, credit: 200 },
        // Whom the money that went back could have paid.
        { compte: "401", tiers_name: "SCI", debit: 0, credit: 1000 },
      ],
    });
    await desk.approve(opening);
    const tellOpen = async () => {
      const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
      for (const { txn_id, amount_eur, likely } of movements as readonly {
        readonly txn_id: string;
        readonly amount_eur: number;
        readonly likely: readonly { readonly items: readonly object[] }[];
      }[]) {
        // Money that came in is a payment in either case by hand; the case's role goes to the
        // transfer sent back. The sum stays positive, as the movement gives the direction.
        const byHand = {
          role: amount_eur < 0 ? role : "PAYMENT",
          document_id: opening,
          amount_eur: 1200,
        };
        const group = {
          txn_id,
          items: role ? [byHand] : likely[0]?.items,
          justification: "Relevé",
        };
        await desk.done("reconciliation_action", "CREATE_GROUP", group);
      }
    };
    await desk.movement("04", 1200, undefined, `${desk.year}-04-10`, "VIR GARAGE");
    // In this case the payment is booked before it bounces. By hand, both movements are still open
    // when they are told, in one pass.
    if (!role) {
      await tellOpen();
      await desk.approveAll();
    }
    await desk.movement("04", -1200, undefined, `${desk.year}-04-18`, "REJET VIR GARAGE");
    await tellOpen();
    await desk.approveAll();
    expect(await owed()).toEqual(["Garage 1200", "SCI 1000"]);
    expect(await desk.balances("^4")).toEqual({ 401: -1000, 411: 1200, 4458: -200 });
    // Paid anew, the debt goes and its VAT of 200 moves from 4458 to 44571. Accounts that come to
    // zero are not listed.
    await payOld(opening, "05", 1200);
    expect(await owed()).toEqual(["SCI 1000"]);
    expect(await desk.balances("^4")).toEqual({ 401: -1000, 44571: -200 });
  },
);
