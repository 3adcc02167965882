/*
 * Prepares the monthly VAT return on test books and checks when a till's cash must be explained
 * first, or gets a mention. The tests bring in papers, tell what bank movements were for, approve
 * the entries and read the outcome through `prepare`. They share one set of books, opened once
 * before them, so each takes its own month. A till's balance still carries over from one month to
 * the next.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const told = (txn_id: string, items: readonly object[]) =>
  desk.done("reconciliation_action", "CREATE_GROUP", { txn_id, justification: "Relevé", items });

/**
 * `month` needs two digits, as it is put into the start date that finds the VAT period. The return
 * is asked for before the plan, and its answer stays one JSON string, so that a phrase is found
 * wherever it stands. `movesIn` is empty when the plan doesn't ask to explain the till.
 */
async function prepare(month = "01") {
  const [period] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-${month}-01`],
  );
  const params = { period_id: period?.id, form_code: "CA3" };
  const answer = await desk.call("fiscal_action", "PREPARE", params);
  const scope = { read_only: true, period_id: period?.id };
  const { presentation } = await desk.books.done("workflow_status", scope);
  const plan = presentation as WorkflowPresentation;
  return {
    message: JSON.stringify(answer),
    now: plan.action_plan.quick_actions.map(({ title }) => title),
    /** Where the plan shows what moved the till. */
    movesIn: plan.action_plan.quick_actions
      .filter(({ title }) => title === "Expliquer la caisse")
      .flatMap(({ caused_by }) => caused_by.flatMap(({ examples = [] }) => examples))
      .flatMap(({ view_name }) => view_name ?? []),
  };
}

test("a month's VAT waits for the cash that its till took", async () => {
  const closing = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z janvier",
    date_facture: `${desk.year}-01-31`,
    accounting_category: "prestation_services",
    montants: { ttc: 1200, has_taxes: true, detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }] },
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
  });
  const cards = await desk.movement("01", 720);
  await told(cards.txn_id, [{ role: "PAYMENT", document_id: closing, amount_eur: 720 }]);
  // Cash paid into the bank leaves the till. None is booked as received yet, so it stands at -400.
  const cash = await desk.movement("01", 400, "FR7630006000011234567890189", `${desk.year}-01-25`);
  const metadata = { direct_category: "depot_especes" };
  await told(cash.txn_id, [{ role: "DIRECT", amount_eur: 400, metadata }]);
  // Entries that wait for approval are shown among the drafts; once approved, the same question
  // leads to the ledger.
  expect((await prepare()).movesIn).toEqual(["brouillard-comptable"]);
  await desk.approveAll();

  const open = await prepare();
  expect(open.movesIn).toEqual(["grand-livre"]);
  expect(open.now).toContain("Expliquer la caisse");
  expect(open.message).toContain("Clients de passage Z janvier");
  expect(open.message).toContain("La caisse est à");

  // What the cards left open: 1200 - 720 = 480. It lifts the till from -400 to 80, and the sale is
  // paid in full, so all of its 200 of VAT is owed.
  const lignes = [{ type: "CASH", amount: 480 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: closing, lignes });
  await desk.approveAll();
  const settled = await prepare();
  expect(settled.now).not.toContain("Expliquer la caisse");
  expect(settled.message).toContain('"status":"OK"');
  const [vat] = await desk.books.rows(
    "SELECT -sum(debit - credit) AS owed FROM journal_entry_line WHERE account_code = '44571'",
  );
  expect(vat).toEqual({ owed: 200 });
});

test("what a closing tells as paid by card or in vouchers is no cash to explain, also before it reaches the bank", async () => {
  // Inside this function `told` is what the paper says of its means of payment, and hides the
  // helper of that name.
  const close = (numero_facture: string, told: object) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture,
      date_facture: `${desk.year}-03-31`,
      accounting_category: "prestation_services",
      montants: {
        ttc: 1200,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }],
      },
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
      ...told,
    });
  // 1100 + 100 cover the whole 1200, so none of it can be cash. The next closing tells 1100 and
  // leaves 100 open.
  await close("Z cartes", { paid_by_card: 1100, paid_in_vouchers: 100 });
  await close("Z espèces", { paid_by_card: 1100 });
  await desk.approveAll();
  const waiting = await prepare("03");
  expect(waiting.message).toContain("Z espèces");
  expect(waiting.message).not.toContain("Z cartes");
});

test("the return names money that came in without VAT, and may have been a sale", async () => {
  const sold = ["vente_immobilisation", "virement_par_erreur"];
  for (const [index, direct_category] of sold.entries()) {
    // The index keeps the two apart: 4800 on the 10th for the equipment, 4801 on the 11th for the
    // mistaken transfer.
    const day = `${desk.year}-02-1${index}`;
    const { txn_id } = await desk.movement("02", 4800 + index, undefined, day);
    await told(txn_id, [
      { role: "DIRECT", amount_eur: 4800 + index, metadata: { direct_category } },
    ]);
  }
  await desk.approveAll();
  const { message } = await prepare("02");
  expect(message).toContain("Équipement vendu sans facture pour 4\u202f800\u00a0€");
  expect(message).toContain("reçus par erreur ne sont pas rendus");
});
