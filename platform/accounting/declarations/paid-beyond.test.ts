/*
 * Checks the remarks on a VAT return when customers paid more than their invoices ask for. Each
 * test opens its own books, tells sales, matches bank movements to them and approves the entries
 * before it prepares the return for March. The wording is then read from to_check, so these tests
 * depend on the French sentences of the remarks.
 */
import { expect, onTestFinished, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { openMovements, statement } from "../testing/tellings";
import { sale } from "../testing/usual-papers";

/**
 * Finds the VAT period by its last day, 31 March of the desk's year, and prepares its CA3. It can
 * be called again after a correction, to see whether a remark has gone.
 */
async function prepareMarch(desk: Bookkeeping) {
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date = $1",
    [`${desk.year}-03-31`],
  );
  return desk.done("fiscal_action", "PREPARE", { period_id: period?.id, form_code: "CA3" });
}

// The flag says whether the hint about former books is expected. A balance owed by the Musée
// doesn't explain the payment of another customer, so that row expects none.
test.each([
  ["Clients repris à l’ouverture", true],
  ["Librairie du Port", true],
  ["Musée", false],
  ["a card service", true],
  ["those of whom no balance tells", true],
])(
  "what a customer paid beyond his invoice may be for one of before, owed by %s: %s",
  async (tiers_name, isTold) => {
    const desk = await openBookkeeping();
    onTestFinished(() => desk.books.close());
    // Card money on its way is opened on account 511 without a party, whereas customers' balances
    // stand on 411 under a name.
    const isOnItsWay = tiers_name === "a card service";
    const lignes = [
      isOnItsWay ? { compte: "511", debit: 2400 } : { compte: "411", tiers_name, debit: 2400 },
      { compte: "4458", credit: 400 },
      { compte: "101", credit: 2000 },
    ];
    const date_piece = `${desk.year}-03-01`;
    // This case brings no opening balances at all and dates the invoice in February, to reach the
    // rule for books whose former debts nobody has told yet.
    const isUntold = tiers_name.startsWith("those");
    if (!isUntold) {
      await desk.approve(await desk.bring("OPENING_BALANCES", { date_piece, lignes }));
    }
    const document_id = await sale({
      accounting_category: "prestation_services",
      date_facture: isUntold ? "02-12" : "03-12",
    }).tell(desk);
    // The sale comes to 600, so 1,800 leaves a surplus of 1,200, which the opening balance of
    // 2,400 is large enough to cover.
    const { txn_id } = await desk.movement("03", 1800);
    const items = [{ role: "PAYMENT", document_id, amount_eur: 1800 }];
    await desk.done("reconciliation_action", "CREATE_GROUP", {
      txn_id,
      items,
      justification: "Relevé",
    });
    await desk.approveAll();
    const told = String((await prepareMarch(desk)).to_check);
    // The dots stand for whichever kind of space the amount is formatted with.
    expect(told).toMatch(/1.200.€ de plus que leurs factures/);
    expect(told.includes("plutôt de l’ancien solde")).toBe(isTold);
  },
);

test("what one customer seems to have paid twice may be another one's, who still owes it", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const bill = (nom: string, numero_facture: string) =>
    sale({ date_facture: "03-12", receiver: { nom }, numero_facture }).tell(desk);
  const paid = await bill("Dina Farès", "F-1");
  await bill("Fanny Ortega", "F-2");
  // Twice the price of F-1 arrives and is matched to it whole. The surplus of 600 is just what F-2
  // still waits for, so its customer is named.
  const { txn_id } = await desk.movement("03", 1200);
  const items = [{ role: "PAYMENT", document_id: paid, amount_eur: 1200 }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await desk.approveAll();
  const { to_check } = await prepareMarch(desk);
  expect(String(to_check)).toContain("la même somme reste due par d’autres (Fanny Ortega F-2)");
});

// When the same customer owes a next invoice of as much, the surplus counts as awaited, and the
// remark on invoices still due has to carry the warning instead.
test.each([
  ["Des clients ont payé 600", false],
  ["Factures encore dues", true],
])(
  "%s: cards that were given to a customer who paid himself are to be looked at first",
  async (told, owesNext) => {
    const desk = await openBookkeeping();
    onTestFinished(() => desk.books.close());
    const document_id = await sale({ date_facture: "03-02" }).tell(desk);
    if (owesNext) {
      const next = { date_facture: "03-03", date_echeance: "03-25", numero_facture: "F-2" };
      await sale({ ...next, accounting_category: "prestation_services" }).tell(desk);
    }
    // Three payments of 400 against 600 leave 600 too much. The first two labels name no customer;
    // the third does, and must stay out of the warning.
    const paid = await statement(
      ["03-10", "REMISE CB DU 09/03", 400],
      ["03-12", "VIR STRIPE PAYMENTS", 400],
      ["03-20", "VIR LIBRAIRIE DU PORT", 400],
    ).tell(desk);
    // Each movement gets a group of its own on the same invoice, so its payments are listed one by
    // one.
    for (const txn_id of await openMovements(desk, paid)) {
      const items = [{ role: "PAYMENT", document_id, amount_eur: 400 }];
      const group = { txn_id, items, justification: "Relevé" };
      await desk.done("reconciliation_action", "CREATE_GROUP", group);
    }
    await desk.approveAll();
    const { declaration_id, to_check } = await prepareMarch(desk);
    // Keeps the remarks with either opening; the empty rest proves that the surplus is told once,
    // not under both.
    const [remark, ...others] = (to_check as string[]).filter((one) =>
      /^(Des clients|Factures)/.test(one),
    );
    expect(others).toEqual([]);
    expect(remark?.startsWith(told)).toBe(true);
    // The first letter is left out because the sentence begins with a capital or a small one,
    // depending on where it stands in the remark.
    expect(remark).toContain(
      "a banque ne dit pas qui a payé REMISE CB DU 09/03 et VIR STRIPE PAYMENTS. Si",
    );
    const { named } = await desk.done("fiscal_action", "LIST_REMARKS", { declaration_id });
    expect(named).toContainEqual(expect.objectContaining({ name: "REMISE CB DU 09/03" }));
  },
);

test("a customer who was given up and pays after all owes his VAT again", async () => {
  const desk = await openBookkeeping();
  onTestFinished(() => desk.books.close());
  const document_id = await sale({ date_facture: "03-02" }).tell(desk);
  // Another one that he still owes isn't meant.
  await sale({ date_facture: "03-03", numero_facture: "F-2", montants: taxed(400) }).tell(desk);
  // The loss of 500 and its VAT of 100 clear the 600 on account 411, tied to the invoice by
  // document_id. It is approved before the payment comes, so the invoice is already settled and
  // the whole 600 is surplus.
  const loss = await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${desk.year}-03-10`,
    libelle: "Créance perdue",
    justification: "Liquidation",
    lignes: [
      { compte: "654", debit: 500 },
      { compte: "44571", debit: 100 },
      { compte: "411", credit: 600, document_id },
    ],
  });
  await desk.approveAll();
  const { txn_id } = await desk.movement("03", 600);
  const items = [{ role: "PAYMENT", document_id, amount_eur: 600 }];
  const group = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await desk.approveAll();
  const told = String((await prepareMarch(desk)).to_check);
  expect(told).toMatch(/payé 600.€ de factures qu’une écriture avait soldées/);
  // A surplus on a given-up invoice has its own remark and mustn't show in the general one as
  // well.
  expect(told).not.toContain("de plus que leurs factures");
  // Once the loss is reversed, the payment settles the invoice itself, and a newly prepared return
  // no longer has the remark.
  const reversed = { document_id: loss.id, date_piece: `${desk.year}-03-20` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversed);
  expect(String((await prepareMarch(desk)).to_check)).not.toContain("avait soldées");
});
