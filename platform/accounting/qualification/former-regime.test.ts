/*
 * Follows a company that leaves the VAT franchise in the middle of September after it has approved
 * invoices without VAT. The setup books and approves three sales and a purchase under the
 * franchise, then moves the start of VAT to 18 September and keeps that state. Before each test
 * the books go back to it, so the tests can answer, approve and change settings without touching
 * one another. They check the questions raised, the entries that answers lead to, and what the
 * plan and the VAT returns say.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
/**
 * Set at the end of `beforeAll`: brings the books back to the state they were in at that moment.
 */
let restore: () => Promise<void>;
/** While the company still counted as one in franchise. */
let plan: object;
/**
 * As the sender it makes a piece one of the company's own sales.
 */
const us = { nom: "Atelier Lumen" };
/**
 * Dates follow the year of the opened books, so it can't be called before `desk` is set.
 */
const day = (of: string) => `${desk.year}-${of}`;

/**
 * A sale billed without VAT. The customer's name doubles as the invoice number, so a second sale
 * to the same customer has to bring its own `numero_facture`. `more` is spread last and can
 * replace any field before it.
 */
const sale = (name: string, on: string, ttc: number, more: object = {}) =>
  desk.bring("FACTURE_CLIENT", {
    numero_facture: name,
    date_facture: day(on),
    accounting_category: "prestation_services",
    sender: us,
    receiver: { nom: name },
    montants: { ttc, has_taxes: false },
    ...more,
  });

/**
 * Identifiers filled in by `beforeAll`. They hold for all tests, since going back to the kept
 * state leaves these pieces in the books.
 */
const pieces: Record<"before" | "passes" | "later" | "rent", string> = {
  before: "",
  passes: "",
  later: "",
  rent: "",
};

// The order is what makes the case: pieces are approved while the franchise is set, and the
// settings change after that. Changed earlier, the sales would wait for an answer as untaxed ones
// and never be booked without VAT. 36 000 and then 6 000 make 42 000 by 18 September, the day that
// the plan names.
beforeAll(async () => {
  desk = await openBookkeeping();
  const franchise = { assujetti_tva: false, regime_tva: "FRANCHISE" };
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, ...franchise });
  pieces.before = await sale("Mairie", "09-17", 36_000);
  pieces.passes = await sale("Musée", "09-18", 6000);
  pieces.later = await sale("Librairie", "09-25", 2400);
  pieces.rent = await desk.invoice({ date_facture: day("09-20") });
  // The one that passes the limit is paid in the month after.
  const { txn_id } = await desk.movement("10", 6000);
  const lignes = [{ type: "TXN", txn_id, amount: 6000 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: pieces.passes, lignes });
  await desk.approveAll();
  plan = await desk.books.done("workflow_status", { scope: "global" });
  // The company now charges VAT from the 18th on, so the sale of the 17th stays in franchise,
  // while those of the 18th and 25th and the purchase of the 20th don't.
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, tva_depuis: day("09-18") });
  // Kept after the change, so each test starts with approved entries that no longer suit their
  // day.
  restore = await desk.books.keep();
});
beforeEach(() => restore());
afterAll(() => desk.books.close());

/**
 * Answers the question on a piece booked in franchise. Sales take `included_20`, `included_10`,
 * `exempt` or `replaced`, purchases `deduct` or `keep`.
 */
const answer = (document_id: string, action: string) =>
  desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id,
    code: "booked_in_franchise",
    resolution: { action },
  });

/** What a return counts: amounts by box. */
async function boxes(month: string, ...refs: readonly string[]) {
  // Reads the form's cells for the VAT period that starts on the first of that month, so the
  // figures follow the entries as they stand at the call.
  const found = await desk.books.rows<{ cell_ref: string; amount: number }>(
    `SELECT cell_ref, amount FROM period, form_cell_values(period.id, 'CA3')
     WHERE type = 'TVA' AND start_date = $1 AND cell_ref = ANY ($2)`,
    [day(`${month}-01`), refs],
  );
  return Object.fromEntries(found.map(({ cell_ref, amount }) => [cell_ref, amount]));
}

test("the plan names the day since when VAT is due", () => {
  expect(JSON.stringify(plan)).toContain(`La TVA est due depuis le 18/09/${desk.year}, jour où`);
});

test("what was booked without VAT since it is due is asked about, from that very day on", async () => {
  // Amounts are printed with special spaces, which are made plain here so that the patterns can
  // match them.
  const asked = async (id: string) =>
    (await desk.questionsOf(id))[0]?.description.replace(/\s/g, " ");
  // Sold the day before VAT was due, so an entry without VAT is right.
  expect(await asked(pieces.before)).toBeUndefined();
  expect(await asked(pieces.passes)).toMatch(/^Cette vente de 6 000,00 € .* depuis le 18\/09/);
  // 120 with VAT holds 20, which was booked as part of the expense.
  expect(await asked(pieces.rent)).toMatch(/déduire ses 20,00 € de TVA/);
  // What was approved stays so until somebody answers.
  expect(await desk.stageOf(pieces.passes)).toBe("done");
  // Another day changes what is asked.
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, tva_depuis: day("09-19") });
  // With VAT due from the 19th, the sale of the 18th lies in the franchise again and its question
  // goes, while that of the 25th keeps its own.
  expect(await asked(pieces.passes)).toBeUndefined();
  expect(await asked(pieces.later)).toMatch(/2 400/);
});

// The stored question is wiped by hand, and opening the same books again has to find it anew.
test("books from before anybody asked are looked through when they open", async () => {
  // As an update leaves them.
  await desk.books.prepare("UPDATE document SET blocking_reasons = NULL WHERE id = $1", [
    pieces.passes,
  ]);
  // Has to be in place before `set_database`, since the pieces are looked through on opening.
  await desk.books.prepare(
    `UPDATE fiscal_settings SET metadata = metadata || '{"franchise_left": true}'`,
  );
  await desk.books.done("set_database", { dsn: desk.books.address });
  expect(await desk.questionsOf(pieces.passes)).toMatchObject([{ code: "booked_in_franchise" }]);
});

// The statement below strips from the answer whatever lacks a ": ", which leaves pairs of name and
// value but not the entry's identifier. Such an answer has to count for the entry that stands, or
// the question would come back.
test("who left VAT in a purchase before an update isn't asked about it again", async () => {
  await answer(pieces.rent, "keep");
  expect(await desk.questionsOf(pieces.rent)).toEqual([]);
  // Answers didn't name the entry then.
  await desk.books.prepare(
    `UPDATE document SET metadata = jsonb_set(metadata, '{answers,booked_in_franchise,about}',
       jsonb_path_query_array(metadata, '$.answers.booked_in_franchise.about[*] ? (@ like_regex ": ")'))
     WHERE id = $1`,
    [pieces.rent],
  );
  await desk.books.prepare(
    `UPDATE fiscal_settings SET metadata = metadata || '{"franchise_left": true}'`,
  );
  await desk.books.done("set_database", { dsn: desk.books.address });
  expect(await desk.questionsOf(pieces.rent)).toEqual([]);
});

test("until then the plan and the return name them with their VAT", async () => {
  const [september] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [day("09-01")],
  );
  // September, as both sales and the purchase are dated in it.
  const params = { period_id: september?.id, form_code: "CA3" };
  const { to_check } = await desk.done("fiscal_action", "PREPARE", params);
  const remarks = (to_check as string[]).join("\n").replace(/\s/g, " ");
  // A sixth of 8 400.
  expect(remarks).toMatch(/8 400 € \(Musée et Librairie\), dont 1 400 € de TVA/);
  // The purchase is named apart from the sales, with the 20 that can still be deducted.
  expect(remarks).toMatch(/\(SCI des Quais\) : 20 € peuvent se déduire/);
  // The plan tells the same sums as the return: 6 000 and 2 400 make 8 400, of which 1 400 is VAT,
  // and 120 of purchases with 20.
  const plan = JSON.stringify(await desk.books.done("workflow_status")).replace(/\s/g, " ");
  expect(plan).toContain(
    "2 ventes sont comptabilisées sans TVA : 8 400,00 €, dont 1 400,00 € de TVA",
  );
  expect(plan).toContain("1 achat est comptabilisé sans déduire sa TVA : 120,00 €, dont 20,00 €");
});

// At 20 %, 6 000 parts into 5 000 and 1 000; at 10 %, 2 400 parts into 2 181.82 and 218.18. The
// customer owes the same total either way.
test("a price that holds VAT is parted, and that of services is due with their payment", async () => {
  const { presentation } = await answer(pieces.passes, "included_20");
  // An approved entry was reversed: the notice can't offer to take that back.
  expect(presentation).toMatchObject({ _is_final: true });
  await answer(pieces.later, "included_10");
  await desk.approveAll();
  // The first entry stays listed, and the one that parts the price follows it.
  expect((await desk.entriesOf(pieces.passes)).map(({ lines }) => lines)).toEqual([
    ["706 -6000", "411 6000"],
    ["706 -5000", "4458 -1000", "411 6000"],
  ]);
  expect((await desk.entriesOf(pieces.later)).at(-1)?.lines).toEqual([
    "706 -2181.82",
    "4458 -218.18",
    "411 2400",
  ]);
  // 6 000 came in October, and Librairie hasn't paid.
  expect(await boxes("09", "16_TAXE")).toEqual({ "16_TAXE": 0 });
  // The invoice is of September, but its VAT falls into October, when the money came.
  expect(await boxes("10", "A1_BASE_HT", "16_TAXE")).toEqual({ A1_BASE_HT: 5000, "16_TAXE": 1000 });
  expect(await desk.questionsOf(pieces.passes)).toEqual([]);
});

// The reverse case: VAT was taken out of the price, and then a later start puts the sale back into
// the franchise.
test("a sale that was said to hold VAT is named once the franchise lasted longer", async () => {
  await answer(pieces.passes, "included_20");
  await desk.approveAll();
  expect(await desk.questionsOf(pieces.passes)).toEqual([]);
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, tva_depuis: day("10-01") });
  // Changing the settings raises a question but leaves the approved entry in place.
  expect(await desk.stageOf(pieces.passes)).toBe("done");
  const plan = JSON.stringify(await desk.books.done("workflow_status")).replace(/\s/g, " ");
  expect(plan).toContain(
    "1 vente d’avant la fin de la franchise est comptabilisée avec TVA : 6 000,00 €, dont 1 000,00 € de TVA",
  );
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: pieces.passes,
    code: "taxed_in_franchise",
    resolution: { action: "untax" },
  });
  await desk.approveAll();
  // The whole 6 000 is revenue again, and nothing is left on the VAT account.
  expect((await desk.entriesOf(pieces.passes)).at(-1)?.lines).toEqual(["706 -6000", "411 6000"]);
  // What its payment had made due is gone, too.
  expect(
    await desk.books.rows(
      `SELECT account_code FROM journal_entry_line WHERE account_code LIKE '445%'
       GROUP BY account_code HAVING sum(debit) <> sum(credit)`,
    ),
  ).toEqual([]);
  expect(await desk.questionsOf(pieces.passes)).toEqual([]);
});

// `deduct` turns an expense of 120 into 100 and 20 of VAT. `exempt` leaves the sale's entry
// without VAT but puts its 6 000 into the box of exempt sales, with no tax.
test("VAT of purchases since that day is deducted, what is exempt is declared as such", async () => {
  await answer(pieces.rent, "deduct");
  await answer(pieces.passes, "exempt");
  await desk.approveAll();
  expect((await desk.entriesOf(pieces.rent)).at(-1)?.lines).toEqual([
    "6132 100",
    "4458 20",
    "401 -120",
  ]);
  expect(await boxes("09", "E2_BASE_HT", "16_TAXE")).toEqual({ E2_BASE_HT: 6000, "16_TAXE": 0 });
});

// The answer is given on the new, unapproved sale and has to settle the older, approved one to the
// same customer as well. The rent has another customer and isn't asked about at all.
test("who is told once to buy what is exempt isn't asked about again, approved or not, and no rent is", async () => {
  const next = await sale("Librairie", "11-10", 700, { numero_facture: "L-2" });
  const rent = await sale("Locataire", "11-10", 800, { accounting_category: "revenus_immeubles" });
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: next,
    code: "untaxed_sale",
    resolution: { action: "exempt" },
  });
  await desk.approveAll();
  for (const id of [pieces.later, next, rent]) expect(await desk.questionsOf(id)).toEqual([]);
});

// The repair is booked while the company leases a car alone, so its vehicle is plain. By the time
// of the payment there is a van too, and the same bill judged anew would leave open which of them
// was repaired.
test("a car's repair isn't taken for one of the franchise because a van has come since", async () => {
  // `rent_details` is cleared because the invoice that `desk.invoice` brings by default is one for
  // rent.
  const bill = (nom: string, accounting_category: string) =>
    desk.invoice({
      numero_facture: nom,
      date_facture: day("10-05"),
      sender: { nom },
      accounting_category,
      rent_details: undefined,
    });
  // Brings a leasing bill and settles its kind of vehicle by the rule's key, which is how the
  // books learn what the company drives.
  const lease = async (nom: string, rule_key: string) =>
    desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: await bill(nom, "credit_bail_vehicule"),
      code: "qualification_pending",
      resolution: { rule_key, rate: 100, memo: true },
    });
  await lease("Auto Bail", "credit_bail_tourisme");
  const repair = await bill("Garage Petit", "entretien_reparation");
  await desk.approveAll();
  // Comes after the repair was approved. Leased earlier, the van would have made the repair's
  // vehicle a question from the start.
  await lease("Van Bail", "credit_bail_utilitaire");
  const { txn_id } = await desk.movement("11", -120);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: repair, lignes });
  expect((await desk.questionsOf(repair)).map(({ code }) => code)).toEqual([]);
});

// `replaced` takes the old sale out of the books, and the customer gets a new invoice with VAT.
// Money already received for the old one would be missing from the return, so the return names it
// until the new invoice is matched with it.
test("a sale that is billed anew leaves the books, and returns miss its VAT until the new invoice is paid", async () => {
  for (const id of [pieces.later, pieces.passes]) {
    await answer(id, "replaced");
    expect([await desk.stageOf(id), await desk.questionsOf(id)]).toEqual(["reversed", []]);
  }
  const [october] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [day("10-01")],
  );
  // Approves first, so that the remarks rest on entries that count.
  const remarks = async () => {
    await desk.approveAll();
    const params = { period_id: october?.id, form_code: "CA3" };
    const { to_check } = await desk.done("fiscal_action", "PREPARE", params);
    return (to_check as string[]).join("\n").replace(/\s/g, " ");
  };
  // Librairie hasn't paid.
  expect(await remarks()).toMatch(/de nouveau avec la TVA : 6 000 € déjà reçus \(Musée\)/);
  // Written in the month after the money, which had paid the same work.
  const { id: doc_id } = await desk.books.done("invoice_action", {
    action: "CREATE",
    params: {
      buyer_name: "Musée",
      issue_date: day("11-02"),
      accounting_category: "prestation_services",
      lines: [{ description: "Exposition", quantity: 1, unit_price: 6000, vat_rate: 20 }],
      notes: "Annule et remplace la facture Musée",
    },
    context: { reason: "Essai" },
  });
  // The payment of 6 000 from the setup, which paid the replaced invoice.
  const [payment] = await desk.books.rows<{ id: string }>("SELECT id FROM bank_transaction");
  const lignes = [{ type: "TXN", txn_id: payment?.id, amount: 6000 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  expect(await remarks()).not.toContain("de nouveau");
  // The new invoice comes to 7 200 with VAT, of which 6 000 is paid: 5 000 and 1 000 of VAT. They
  // count in October, the month of the payment, although the invoice is of November.
  expect(await boxes("10", "A1_BASE_HT", "16_TAXE")).toEqual({ A1_BASE_HT: 5000, "16_TAXE": 1000 });
});

// The same answer as above, but given by the actor `LLM`.
test("the agent's answer counts once somebody has approved the reversal", async () => {
  await desk.books.done(
    "document_action",
    {
      action: "RESOLVE_BLOCKING",
      params: {
        document_id: pieces.passes,
        code: "booked_in_franchise",
        resolution: { action: "included_20" },
      },
      context: { reason: "Le client a payé TVA comprise" },
    },
    { actor: "LLM" },
  );
  // Nothing has changed yet: the entry without VAT stays the sole one until the approval below.
  expect(await desk.entriesOf(pieces.passes)).toHaveLength(1);
  await desk.approveAll();
  expect((await desk.entriesOf(pieces.passes)).at(-1)).toMatchObject({
    decision: "APPROVED",
    lines: ["706 -5000", "4458 -1000", "411 6000"],
  });
});

// Each row holds the answer, what the invoice has besides, and the lines expected. In the last, 1
// 500 of services less 300 of deposit leave 1 200, which part into 1 000 and 200. The other 300 of
// services stay whole against the deposit, so that revenue comes to 1 300.
test.each([
  ["included_20", {}, ["706 -1000", "4458 -200", "411 1200"]],
  ["exempt", {}, ["706 -1200", "411 1200"]],
  // Of 1 500 less a deposit of 300 from before, 1 200 hold VAT.
  [
    "included_20",
    {
      lignes_economiques: [
        { montant_ht: 1500, taux_tva: "0.00" },
        { montant_ht: -300, taux_tva: "0.00", accounting_category: "acompte_fournisseur" },
      ],
    },
    ["706 -1000", "706 -300", "4191 300", "4458 -200", "411 1200"],
  ],
])(
  "a sale without VAT that nobody approved waits for an answer: %s %j",
  async (action, more, lines) => {
    const id = await sale("Théâtre", "11-05", 1200, more);
    // Sold after the franchise ended, so the missing VAT holds the piece back before any entry is
    // written.
    expect(await desk.entriesOf(id)).toEqual([]);
    await desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id: id,
      code: "untaxed_sale",
      resolution: { action },
    });
    expect(await desk.entriesOf(id)).toMatchObject([{ lines }]);
    // Another one to the same customer is asked about unless such sales are exempt.
    const next = await sale("Théâtre", "12-05", 900, { numero_facture: "T-2" });
    const codes = (await desk.questionsOf(next)).map(({ code }) => code);
    // `exempt` is remembered for the customer. That one price held VAT says nothing about the
    // next, so `included_20` leaves the question open.
    expect(codes.includes("untaxed_sale")).toBe(action !== "exempt");
  },
);
