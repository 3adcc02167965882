/*
 * Two payments of the same sum go out before any invoice, and the bill of only one of the
 * suppliers comes. All steps act on the same books, so their order counts: both payments are set
 * aside on 471, then the bill comes and its rest is paid, and last the deposit is matched with it.
 * The plan is read after each stage, and the November return names the deposit until it is
 * matched.
 */
import { expect, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";

const desk = await openFreshBookkeeping();

/** A payment to the supplier, left until its piece comes. */
async function pay(day: string, libelle: string, montant: number) {
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      { type: "MOUVEMENT", date_operation: `${desk.year}-${day}`, libelle, sens: "DEBIT", montant },
    ],
  });
  const [found] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [statement],
  );
  return found?.id ?? "";
}

async function leave(txn_id: string) {
  const aside = { txn_id, resolution_action: "POST_TO_471" };
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", aside);
  await desk.approveAll();
}

/**
 * It also takes a payment that was left on 471 before, whose amount then leaves that account.
 */
async function match(txn_id: string, document_id: string, amount_eur: number) {
  const items = [{ role: "PAYMENT", amount_eur, document_id }];
  await desk.done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification: "R" });
  await desk.approveAll();
}

/**
 * With VAT at 20 %, 4,000 comes to 4,800 and the deposit of 1,200 to 1,440, so 3,360 is left to
 * pay.
 */
async function bill(day: string, nom: string) {
  const id = await desk.bring("FACTURE_FOURNISSEUR", {
    numero_facture: "8902",
    date_facture: `${desk.year}-${day}`,
    montants: taxed(4000),
    accounting_category: "sous_traitance",
    sender: { nom },
    receiver: { nom: "Atelier Lumen" },
    lignes_economiques: [
      { montant_ht: 4000, taux_tva: "20.00" },
      {
        description: "Acompte de 30 % versé",
        montant_ht: -1200,
        taux_tva: "20.00",
        accounting_category: "acompte_fournisseur",
      },
    ],
  });
  await desk.skipPayment(id);
  await desk.approveAll();
  return id;
}

/** What the return of a month says of deposits whose invoice is there. */
async function namedIn(month: string) {
  const [period] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-${month}-01`],
  );
  const form = { ...period, form_code: "CA3" };
  const { to_check } = await desk.done("fiscal_action", "PREPARE", form);
  // Only the words in the first brackets of a remark on deposits are kept; other remarks drop out,
  // so an empty list means that no deposit is named.
  return (to_check as string[]).flatMap((one) => /^Acomptes .*\((.+?)\)/.exec(one)?.[1] ?? []);
}

/** What the plan says of payments without piece. */
async function planned() {
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  const { quick_actions, soon, later } = (presentation as WorkflowPresentation).action_plan;
  const causes = [quick_actions, soon, later].flat().flatMap(({ caused_by }) => caused_by);
  // The text is cut from the sum on, so this only suits payments of 1,440.
  return causes.flatMap(({ code, examples = [] }) =>
    code === "supporting_document_missing"
      ? examples.map(({ text }) => text.replace(/\s1\s440,00.*/, ""))
      : [],
  );
}

test("a deposit that waits is to be matched once the invoice that takes it off is there, and no other one of its sum", async () => {
  // With equal sums, the amount alone can't tell which payment the bill takes off.
  const deposit = await pay("09-12", "VIR HAYON NORMAND ACOMPTE", 1440);
  const other = await pay("09-20", "VIR MENUISERIE CAUCHOISE ACOMPTE", 1440);
  for (const txn_id of [deposit, other]) await leave(txn_id);
  const missing = "Justificatif manquant sur VIR MENUISERIE CAUCHOISE ACOMPTE";
  expect(await planned()).toEqual(["Justificatif manquant sur VIR HAYON NORMAND ACOMPTE", missing]);

  const invoice = await bill("11-20", "Hayon Normand");
  await match(await pay("11-28", "VIR HAYON NORMAND SOLDE", 3360), invoice, 3360);
  expect(await planned()).toEqual(["Pièce arrivée sur VIR HAYON NORMAND ACOMPTE", missing]);
  // The deposit was paid in September, but the return that names it is that of the invoice's
  // month.
  expect([await namedIn("09"), await namedIn("11")]).toEqual([[], ["VIR HAYON NORMAND ACOMPTE"]]);

  await match(deposit, invoice, 1440);
  expect([await planned(), await namedIn("11")]).toEqual([[missing], []]);
  // The other payment stays on 471, and the bank has paid 1,440 + 1,440 + 3,360 = 6,240.
  expect(await desk.balances()).toEqual({ 471: 1440, 512: -6240, 611: 4000, 44566: 800 });
});
