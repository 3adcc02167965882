/*
 * Checks how a change of VAT regime, or a first payslip, alters books that already hold entries:
 * unapproved ones follow, approved ones stay. The three tests run in order on one set of books,
 * opened once and closed at the end. The first two therefore go back to the franchise that the
 * setup chose, because the test after them starts from it. Statements bring in the debits, whose
 * ids then serve to explain a movement by a category or to pay an invoice with it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
  await setRegime("FRANCHISE");
});
afterAll(() => desk.books.close());

/**
 * Liability to VAT is derived from the regime, so that the two settings can't contradict each
 * other. Without a second argument no starting day is given.
 */
const setRegime = (regime_tva: string, tva_depuis?: string) =>
  desk.books.done("init_fiscal_config", {
    ...monthlyRegime,
    caisse_retraite: "SSI",
    regime_tva,
    tva_depuis,
    assujetti_tva: regime_tva !== "FRANCHISE",
  });

/**
 * Movements are keyed by their label, and so are the ids handed back: two equal labels in one
 * statement would leave only one of them.
 */
async function statement(day: string, movements: Readonly<Record<string, number>>) {
  const id = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: Object.entries(movements).map(([libelle, montant]) => ({
      type: "MOUVEMENT",
      date_operation: day,
      libelle,
      sens: "DEBIT",
      montant,
    })),
  });
  const found = await desk.books.rows<{ id: string; label: string }>(
    "SELECT id, label FROM bank_transaction WHERE document_id = $1",
    [id],
  );
  return { id, movements: Object.fromEntries(found.map(({ id, label }) => [label, id])) };
}

const explain = (txn_id: string | undefined, category: string) =>
  desk.done("reconciliation_action", "MATCH_DIRECT", { txn_id, category, justification: "Relevé" });
const pay = (doc_id: string, txn_id: string | undefined, amount: number) =>
  desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id,
    lignes: [{ type: "TXN", txn_id, amount }],
  });

/**
 * 1000 net and 20% of VAT make 1200. The VAT is on the bill even while the company is in the
 * franchise, where the whole 1200 is owed to 401 and none is deducted.
 */
const taxed = {
  accounting_category: "honoraires",
  montants: { ttc: 1200, has_taxes: true, detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }] },
};

test("a regime that was only tried leaves none of its returns behind", async () => {
  await desk.invoice();
  const vatPeriods = async (regime: string) => {
    await setRegime(regime);
    return (await desk.books.rows("SELECT 1 FROM period WHERE type = 'TVA'")).length;
  };
  // Returns have to exist first, or finding none after the switch back would prove nothing.
  expect(await vatPeriods("TRIMESTRIEL")).toBe(8);
  expect(await vatPeriods("FRANCHISE")).toBe(0);
});

test("a company that leaves the franchise charges VAT from that day on, and declares none before", async () => {
  const supplier = { accounting_category: "petit_materiel", sender: { nom: "Quincaillerie" } };
  const bought = async (day: string) => {
    const id = await desk.invoice({ ...supplier, date_facture: `${desk.year}-${day}` });
    await desk.skipPayment(id);
    return id;
  };
  // Both are bought under the franchise. The second is dated on the very day of the later change,
  // which shows that this day belongs to the new regime.
  const [before, after] = [await bought("05-14"), await bought("11-05")];
  await setRegime("TRIMESTRIEL", `${desk.year}-11-05`);
  expect(await desk.entriesOf(before)).toMatchObject([{ lines: ["6063 120", "401 -120"] }]);
  expect(await desk.entriesOf(after)).toMatchObject([
    { lines: ["6063 100", "44566 20", "401 -120"] },
  ]);
  for (const [id, tva_deductible] of [
    [before, false],
    [after, true],
  ] as const) {
    const { document } = await desk.books.done("database_document", { id });
    expect(document).toMatchObject({ metadata: { qualification: { tva_deductible } } });
  }
  // Periods are whole quarters: a change on 5 November makes the first one begin on 1 October, not
  // on the day itself.
  const periods = "SELECT start_date FROM period WHERE type = 'TVA' ORDER BY 1 LIMIT 1";
  expect(await desk.books.rows(periods)).toEqual([{ start_date: `${desk.year}-10-01` }]);
  const sold = { buyer_name: "Musée", lines: [{ description: "Tirage", unit_price: 50 }] };
  // The same price of 50 stays 50 on the eve of the change, and becomes 50 + 10 of VAT = 60 on the
  // day after it.
  for (const [issue_date, amount] of [
    [`${desk.year}-11-04`, 50],
    [`${desk.year}-11-06`, 60],
  ] as const) {
    const { id } = await desk.done("invoice_action", "CREATE", { ...sold, issue_date });
    const ofPiece = "SELECT amount::float FROM document WHERE id = $1";
    expect(await desk.books.rows(ofPiece, [id])).toEqual([{ amount }]);
  }
  // Back again with the new year, while the last month still waits.
  await setRegime("FRANCHISE", `${Number(desk.year) + 1}-01-01`);
  expect(await desk.entriesOf(after)).toMatchObject([
    { lines: ["6063 100", "44566 20", "401 -120"] },
  ]);
  expect(await desk.books.rows(periods)).toEqual([{ start_date: `${desk.year}-10-01` }]);
  // The next test expects payments of 1200 without VAT, so the shared books must be in the
  // franchise again.
  await setRegime("TRIMESTRIEL");
  await setRegime("FRANCHISE");
});

test("what was approved stays when the first payslip comes, and when the company leaves the franchise", async () => {
  const paid = await desk.invoice({ ...taxed, sender: { nom: "Cabinet Morel" } });
  const unpaid = await desk.invoice({ ...taxed, sender: { nom: "Cabinet Roy" } });
  const { id, movements } = await statement(`${desk.year}-11-15`, {
    "PRLV URSSAF": 900,
    "VIR MOREL": 1200,
    "CB 60": 60,
  });
  await explain(movements["PRLV URSSAF"], "urssaf");
  await pay(paid, movements["VIR MOREL"], 1200);
  await desk.approveAll();
  // Only two entries for three movements: "CB 60" is still unexplained. With no payslip yet, the
  // contributions are a cost on 646.
  expect((await desk.entriesOf(id)).map(({ lines }) => lines)).toEqual([
    ["512 -900", "646 900"],
    ["512 -1200", "401 1200"],
  ]);

  const next = Number(desk.year) + 1;
  await setRegime("MENSUEL");
  const notice = await desk.bring("AVIS_FISCAL", {
    type_impot: "Cotisations URSSAF",
    date_emission: `${next}-01-01`,
    montant_a_payer: 300,
  });
  expect((await desk.entriesOf(notice))[0]?.lines).toEqual(["646 300", "447 -300"]);
  await desk.bring("BULLETIN_PAIE", {
    periode: `${next}-01-31`,
    employe: "Léo Roux",
    salaire_brut: 2000,
    cotisations_salariales: 440,
    cotisations_patronales: 800,
    net_a_payer: 1560,
  });
  // It asks for what the payslip owes already.
  expect((await desk.entriesOf(notice))[0]?.lines).toEqual(["431 300", "447 -300"]);
  await explain(movements["CB 60"], "services_bancaires");
  // The approved 900 on 646 isn't moved to 431 by a correcting document, though a payslip has come
  // since.
  expect(
    await desk.books.rows("SELECT 1 FROM document WHERE metadata->>'type_od' = 'reclassement'"),
  ).toEqual([]);

  // Booked without VAT, so there is none to deduct when it is paid in the new regime.
  // Never in the future, not even on New Year's Day.
  const january = await statement(`${next}-01-01`, {
    "VIR ROY": 1200,
    "PRLV URSSAF TNS": 900,
    "PRLV URSSAF 2": 450,
  });
  await pay(unpaid, january.movements["VIR ROY"], 1200);
  // The word TNS marks these as the manager's own, so they stay a cost on 646 in spite of the
  // payslip.
  await explain(january.movements["PRLV URSSAF TNS"], "urssaf");
  expect((await desk.entriesOf(january.id)).map(({ lines }) => lines)).toEqual([
    ["512 -1200", "401 1200"],
    ["512 -900", "646 900"],
  ]);

  // Without a word that tells them, the manager's own contributions are known by their sum.
  const december = await statement(`${desk.year}-12-15`, { "PRLV URSSAF 1": 450 });
  await explain(january.movements["PRLV URSSAF 2"], "urssaf");
  await explain(december.movements["PRLV URSSAF 1"], "urssaf");
  // Third entry of the January statement, after the two checked above. It is read anew each time,
  // as approving another statement changes it.
  const waiting = async () => (await desk.entriesOf(january.id))[2]?.lines;
  expect(await waiting()).toEqual(["512 -450", "431 450"]);
  await desk.approve(december.id);
  // Once December's 450 is approved, January's equal sum, not approved itself, moves from the
  // payslips' debt on 431 to the cost on 646.
  expect(await waiting()).toEqual(["512 -450", "646 450"]);
});
