import { expect, test } from "vitest";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

/** Opening balances: what these owe, below zero what they paid too much. */
async function beginWith(owed: Readonly<Record<string, number>>) {
  const lignes = Object.entries(owed).map(([tiers_name, amount]) => ({
    compte: "411",
    tiers_name,
    debit: Math.max(amount, 0),
    credit: Math.max(-amount, 0),
  }));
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

async function payOld(document_id: string, month: string, moved: number, amount_eur = moved) {
  const { txn_id, statement } = await desk.movement(month, moved);
  const items = [{ role: "PAYMENT", document_id, amount_eur }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await desk.approve(statement);
}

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
  await payOld(opening, "02", 1560, 1200);
  expect(await owed()).toEqual(["Garage 360", "Mairie -360", "Mairie 600"]);
});

test("who pays his old debt leaves alone what others had paid ahead", async () => {
  const opening = await beginWith({ Mairie: -120, Garage: 300 });
  await sell("02", "Mairie", 120);
  await sell("03", "Mairie", 120);
  expect(await owed()).toEqual(["Garage 300", "Mairie 120"]);
  await payOld(opening, "04", 300);
  expect(await owed()).toEqual(["Mairie 120"]);
});

test("money that bounces isn't proposed as a refund of an old debt, to which no entry could bring it back", async () => {
  await beginWith({ Garage: 1200 });
  for (const [day, amount, label] of [
    ["04-10", 1200, "VIR GARAGE"],
    ["04-18", -1200, "REJET VIR GARAGE"],
  ] as const) {
    await desk.movement("04", amount, undefined, `${desk.year}-${day}`, label);
  }
  const { movements } = await desk.done("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const found = movements as readonly { readonly label: string; readonly likely: object[] }[];
  expect(found.map(({ label, likely }) => [label, likely.length > 0])).toEqual([
    ["VIR GARAGE", true],
    ["REJET VIR GARAGE", false],
  ]);
});
