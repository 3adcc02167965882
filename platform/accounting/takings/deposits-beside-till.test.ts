/*
 * Brings a stay, its deposit and the till's closing into fresh books, in more than one order, and
 * checks that the sales accounts hold the deposit once. The constants describe papers, and nothing
 * is booked until `tell` hands one to the shared `desk`. `answerAll` then settles the questions
 * raised, `explain` matches the bank transfer, and approval comes before the balances are read.
 * Both tests restart the desk first, since they share it.
 */
import { expect, test } from "vitest";
import type { Data } from "../pieces/facts";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { openMovements, statement, type Telling } from "../testing/tellings";
import { deposit, sale, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();

const service = { accounting_category: "prestation_services", settlement_channel: "bank" };
const line = (accounting_category: string, montant_ttc: number) => ({
  accounting_category,
  montant_ttc,
  taux_tva: "20.00",
});
/**
 * The whole stay is 350 net, 420 with VAT at 20 %. The negative line takes off the 120 that were
 * paid ahead.
 */
const stay = sale({
  ...service,
  numero_facture: "F-1",
  date_facture: "03-12",
  montants: taxed(350),
  description: "Séjour, solde payé par carte",
  lignes_economiques: [line("prestation_services", 420), line("acompte_fournisseur", -120)],
});
const billed = deposit({
  ...service,
  numero_facture: "A-1",
  date_facture: "03-02",
  montants: taxed(100),
});
const transfer = statement(["03-03", "VIR SEPA LIBRAIRIE DU PORT", 120]);
/**
 * Takes the gross sum and passes on the net: 1200 becomes 1000, 1080 becomes 900.
 */
const closing = (gross: number, more: Data = {}) =>
  takings("Z 03-31", "03-31", gross / 1.2, { ...service, ...more });
const lessDeposit = {
  lignes_economiques: [line("prestation_services", 1200), line("acompte_fournisseur", -120)],
};

/**
 * The keys are also the filter in `answerAll`: a question with another code stays open.
 */
const told = {
  invoices_counted: "all",
  deposits_counted: "apart",
  advance_to_deduct: "deduct",
  deposit_changed: "again",
};

async function answerAll(deposits_counted: string): Promise<void> {
  // Questions are read again after each answer, since an answer can settle or raise others. The
  // loop ends once none of these codes is open.
  for (;;) {
    const [asked] = await desk.books.rows<{ document_id: string; code: keyof typeof told }>(
      `SELECT id AS document_id, question->>'code' AS code FROM document, jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' = ANY ($1) ORDER BY created_at LIMIT 1`,
      [Object.keys(told)],
    );
    if (!asked) return;
    const resolution = { action: { ...told, deposits_counted }[asked.code] };
    await desk.done("document_action", "RESOLVE_BLOCKING", { ...asked, resolution });
  }
}

/** First proposals are taken. */
async function explain(txn_id: string): Promise<void> {
  const { movements } = await desk.call("reconciliation_action", "LIST_OPEN_MOVEMENTS", {});
  const open = movements as unknown as readonly {
    readonly txn_id: string;
    readonly likely: readonly { readonly items: readonly object[] }[];
  }[];
  const items = open.find((one) => one.txn_id === txn_id)?.likely[0]?.items;
  const params = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", params);
}

// Every case comes to 1200 gross: either 1200 less 120 in the closing plus the billed 120, or 1080
// in the closing plus the transfer of 120.
test.each<[string, string, readonly Telling[]]>([
  [
    "the till has a whole stay, less its deposit",
    "apart",
    [billed, transfer, stay, closing(1200, lessDeposit)],
  ],
  [
    "the till has the rest, and nobody billed the deposit",
    "apart",
    [transfer, stay, closing(1080)],
  ],
  [
    "the same, though the till has those that are paid at the desk",
    "counted",
    [transfer, stay, closing(1080)],
  ],
])(
  "a deposit by transfer is sold once, in the month of its stay: %s",
  async (_, deposits, papers) => {
    for (const isApproved of [false, true]) {
      for (const order of [papers, papers.toReversed()]) {
        await desk.restart();
        let paid = "";
        for (const paper of order) {
          const id = await paper.tell(desk);
          // Reversing copies the list but not the papers, so this comparison by identity holds in
          // both orders.
          if (paper === transfer) paid = id;
          await answerAll(deposits);
          if (isApproved) await desk.approveAll();
        }
        for (const txn_id of await openMovements(desk, paid)) await explain(txn_id);
        // Matching the transfer may raise questions of its own, so they are answered before the
        // last approval.
        await answerAll(deposits);
        await desk.approveAll();
        // Credits are negative. The pattern also covers 4191, so an advance left standing there
        // would fail the comparison.
        expect(await desk.balances("^(4191|445|70)")).toEqual({ "44571": -200, "706": -1000 });
      }
    }
  },
);

test("a deposit that the till turns out to count comes off no invoice, though that one was brought before it", async () => {
  await desk.restart();
  const work = { accounting_category: "prestation_services" };
  const invoice = sale({ ...work, numero_facture: "F-2", date_facture: "04-12" });
  for (const paper of [invoice, billed]) await paper.tell(desk);
  await answerAll("counted");
  await closing(1200).tell(desk);
  await answerAll("counted");
  await desk.approveAll();
  // The closing brings 1000 net and the invoice 500. Taking the deposit's 100 off the invoice
  // would leave 1400.
  expect(await desk.balances("^(4191|70)")).toEqual({ "706": -1500 });
});
