/*
 * Runs the treasury projection on real books and follows single amounts through them, from a paper
 * or entry to the bank. Each test opens its own books, enters something through the actions,
 * projects again and compares the totals, then closes the books in a finally block so that a
 * failed expectation doesn't leave them open. Steps within a test build on one another: an
 * expected figure holds only after the entries above it. What is mostly at stake is that an amount
 * which moves from one source of the projection to another is neither counted twice nor lost.
 */
import { expect, test } from "vitest";
import { FACTORY_VIEWS } from "../../../renderer/analytics/factory/documents";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

/**
 * Books a two-line entry of one amount, so it balances by construction. The first account is
 * debited, the second credited.
 */
const enter = (
  { done }: Bookkeeping,
  date_piece: string,
  debited: string,
  credited: string,
  amount: number,
) =>
  done("od_manual_action", "CREATE", {
    type_od: "autre",
    libelle: "Impôt",
    justification: "Essai",
    date_piece,
    lignes: [
      { compte: debited, debit: amount },
      { compte: credited, credit: amount },
    ],
  });

test("money on its way into the books is in the bank or expected, never neither", async () => {
  const keeper = await openBookkeeping();
  try {
    // The opening balance shows what the bank holds and the closing one what is left after a
    // single month, into which everything overdue falls as well.
    const ahead = async () => {
      const projection = await keeper.done("treasury_action", "PROJECT", { horizon_months: 1 });
      const { opening_balance, closing_balance } = Object(projection.annual_summary);
      return [opening_balance, closing_balance];
    };
    const { id: doc_id } = await keeper.done("invoice_action", "CREATE", {
      buyer_name: "Hôtel Bellevue",
      issue_date: `${keeper.year}-03-10`,
      accounting_category: "vente_marchandises",
      lines: [{ description: "Lampe", unit_price: 1000 }],
    });
    // What the client pays less its VAT, which no return tells yet.
    expect(await ahead()).toEqual([0, 1000]);
    const note = await keeper.bring("AVOIR_CLIENT", {
      numero_facture: "AV-1",
      date_facture: `${keeper.year}-03-12`,
      is_avoir: true,
      accounting_category: "vente_marchandises",
      montants: {
        ttc: 240,
        has_taxes: true,
        detail_ht: [{ montant_ht: 200, taux_tva: "20.00" }],
      },
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Hôtel Bellevue" },
    });
    // The note takes 240 off the 1200 to come in and 40 off the VAT of 200: 960 - 160 = 800.
    expect(await ahead()).toEqual([0, 800]);
    const { txn_id } = await keeper.movement("04", 960);
    await keeper.done("reconciliation_action", "CREATE_GROUP", {
      txn_id,
      justification: "Avoir déduit",
      items: [
        { role: "PAYMENT", amount_eur: 1200, document_id: doc_id },
        { role: "CREDIT_NOTE", amount_eur: 240, document_id: note },
      ],
    });
    // The payment has moved 960 from expected to the bank, and the VAT of 160 is still to pay. Had
    // the invoice or its note stayed open beside the payment, the closing balance would differ
    // from 800.
    expect(await ahead()).toEqual([960, 800]);
    await keeper.approveAll();
    // Approval changes nothing, because the projection counts pending entries already.
    expect(await ahead()).toEqual([960, 800]);

    // VAT that another program's books still owed, and what was paid of it since.
    await keeper.books.prepare(
      "INSERT INTO ref_account (code, label, is_added) VALUES ('445510', 'TVA à payer', true)",
    );
    // Both codes begin with 44551, so the projection nets them: 300 owed less 100 paid leaves 200,
    // and 800 becomes 600. The line on 455 only balances the entry and leaves the bank at 960.
    await keeper.done("od_manual_action", "CREATE", {
      type_od: "autre",
      libelle: "TVA",
      justification: "Essai",
      date_piece: `${keeper.year}-05-02`,
      lignes: [
        { compte: "455", debit: 200 },
        { compte: "44551", debit: 100 },
        { compte: "445510", credit: 300 },
      ],
    });
    expect(await ahead()).toEqual([960, 600]);

    await keeper.done("od_manual_action", "CREATE", {
      type_od: "autre",
      libelle: "Paie",
      justification: "Essai",
      date_piece: `${keeper.year}-05-31`,
      lignes: [
        { compte: "6451", debit: 408 },
        { compte: "431", credit: 408 },
      ],
    });
    // Contributions booked without a notice have no day on which they go out, so they are listed
    // beside the projection and don't lower its balance.
    expect(await keeper.done("treasury_action", "PROJECT", {})).toMatchObject({
      not_included: {
        owed: expect.arrayContaining([{ label: "Cotisations sociales dues", amount: 408 }]),
      },
    });
    await keeper.bring("AVIS_FISCAL", {
      type_impot: "Cotisations Urssaf",
      date_emission: `${keeper.year}-06-05`,
      date_limite: `${keeper.year}-06-15`,
      montant_a_payer: 408,
    });
    // The notice gives the 408 a due date, which brings it into the projection: 600 - 408 = 192.
    expect(await ahead()).toEqual([960, 192]);
  } finally {
    await keeper.books.close();
  }
});

test("VAT goes out when its return is due, less the credit of the return before", async () => {
  const keeper = await openBookkeeping();
  try {
    // Only year and month are kept, so that the entry below falls on the first of the running
    // month.
    const today = new Date().toISOString().slice(0, 7);
    await enter(keeper, `${keeper.year}-11-01`, "44566", "455", 40);
    await enter(keeper, `${today}-01`, "455", "44571", 100);
    const { buckets } = await keeper.done("treasury_action", "PROJECT", { horizon_months: 3 });
    // The older 40 of deductible VAT comes off the 100 collected this month, and 60 goes out with
    // the return due next month. The third month shows 0 because each return adds only what the
    // ones before it didn't hold.
    expect(buckets).toMatchObject([
      { total_outflows: 0 },
      { total_outflows: 60 },
      { total_outflows: 0 },
    ]);
  } finally {
    await keeper.books.close();
  }
});

test("an instalment of corporate tax goes out until it is paid, noted as filed or not", async () => {
  const keeper = await openBookkeeping();
  try {
    const view = FACTORY_VIEWS.find(({ name }) => name === "prevision-impots-charges");
    // The pattern can't cross a quotation mark, so it captures one whole sql attribute, the one
    // that mentions dette_fiscale. Running that query here holds the view to the same figure as
    // the projection.
    const [, debts = ""] = /sql="([^"]*dette_fiscale[^"]*)"/.exec(view?.content ?? "") ?? [];
    const owed = async () => {
      const { annual_summary } = await keeper.done("treasury_action", "PROJECT", {});
      const [told] = await keeper.books.rows<{ dette_fiscale: number }>(debts);
      return [Object(annual_summary).total_outflows, told?.dette_fiscale];
    };
    // Ordered by due date, so the first is the instalment that gets paid below and the second the
    // one that stays open.
    const [first, second] = await keeper.books.rows<{ period_id: string; day: string }>(
      `SELECT period_id, due_date AS day FROM fiscal_obligation
       WHERE form_code = '2571' ORDER BY due_date LIMIT 2`,
    );
    // Inputs have to be stored before PREPARE works out the return. With 6632 for both references
    // an instalment is a quarter of it, 1658.
    const prepare = async (period_id: string | undefined) => {
      const params = { period_id, form_code: "2571" };
      const inputs = ["impot_reference", "impot_precedent"].map((cell_ref) => ({
        cell_ref,
        amount: 6632,
      }));
      await keeper.done("fiscal_action", "UPSERT_INPUTS", { ...params, inputs });
      return (await keeper.done("fiscal_action", "PREPARE", params)).declaration_id;
    };
    const declaration_id = await prepare(first?.period_id);
    expect(await owed()).toEqual([1658, 1658]);
    await keeper.done("fiscal_action", "SUBMIT", { declaration_id });
    // Filing moves no money: the debt is the same before and after SUBMIT.
    expect(await owed()).toEqual([1658, 1658]);
    await enter(keeper, first?.day ?? "", "444", "512", 1658);
    await keeper.approveAll();
    expect(await owed()).toEqual([0, 0]);

    // The tax of the year holds what wasn't paid ahead of it.
    await prepare(second?.period_id);
    expect(await owed()).toEqual([1658, 1658]);
    await enter(keeper, `${keeper.year}-12-31`, "695", "444", 5000);
    await keeper.approveAll();
    // The year's tax of 5000 less the 1658 paid leaves 3342. The second instalment, prepared but
    // unpaid, is part of that and must not be added to it.
    expect(await owed()).toEqual([3342, 3342]);
  } finally {
    await keeper.books.close();
  }
});

test("rent that was invoiced is expected once", async () => {
  const keeper = await openBookkeeping();
  try {
    const invoice = await keeper.invoice();
    const [landlord] = await keeper.books.rows<{ id: string }>(
      "SELECT third_party_id AS id FROM document WHERE id = $1",
      [invoice],
    );
    await keeper.books.done("entity_action", {
      entity: "commitment",
      action: "CREATE",
      params: {
        type: "LEASE",
        label: "Bail",
        third_party_id: landlord?.id,
        period_amount: 120,
        start_date: `${keeper.year}-02-15`,
        end_date: `${keeper.year}-04-15`,
        frequency: "MONTHLY",
      },
      context: { reason: "Essai" },
    });
    // The instalments lie at fixed dates of the books' year and may be late; with this strategy
    // late ones count in the first month instead of being set apart.
    const { annual_summary } = await keeper.done("treasury_action", "PROJECT", {
      overdue_commitment_strategy: "first_month",
    });
    // Three monthly instalments of 120 make 360. The open invoice stands in for one of them;
    // counted on top, it would push the total higher.
    expect(annual_summary).toMatchObject({ total_outflows: 360 });
  } finally {
    await keeper.books.close();
  }
});
