/*
 * Takes one set of books through a year of invoices, bank movements, a lease, a fixed asset and a
 * reversal, and holds the answers against zod forms. It looks at the shape of an answer and at few
 * of its values. The steps build on each other: ids from earlier answers feed later calls, and
 * approvals must come before the reversal. The books are opened once for the whole run, so the
 * tests of the list tools at the end work on what the long test left behind.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { z } from "zod";
import type { Answer } from "./core/tool";
import * as forms from "./testing/answer-forms";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * `z.object` lets keys pass that the form does not name, so a new field in an answer breaks
 * nothing here, while a missing or mistyped one does. `safeParse` keeps the error as a value,
 * which lets the failure name the path of each bad field.
 */
function check(fields: z.ZodRawShape, answer: Answer): void {
  const result = z.object(fields).safeParse(answer);
  if (!result.success) expect.fail(z.prettifyError(result.error));
}

/** A change, whose answer must have the form of all changes beside its own fields. */
async function change(tool: string, action: string, params: object, own: z.ZodRawShape = {}) {
  const answer = await desk.done(tool, action, params);
  check({ ...forms.change, ...own }, answer);
  return answer;
}

const id = z.string().min(1);
/**
 * The total is not computed from the net amount. `taxed(1200, 1000)` adds up at 20%, but
 * `taxed(130, 100)` does not, as 100 would make 120.
 */
const taxed = (ttc: number, montant_ht: number) => ({
  montants: { ttc, has_taxes: true, detail_ht: [{ montant_ht, taux_tva: "20.00" }] },
});

test("a year of everything answers in the form that screens read", async () => {
  const inYear = (day: string) => `${desk.year}-${day}`;
  const create = async (entity: string, params: object) => {
    const answer = await desk.books.done("entity_action", { entity, action: "CREATE", params });
    check({ ...forms.change, id }, answer);
  };
  const late = await desk.invoice();
  const { txn_id, statement } = await desk.movement("04", -120);
  // The movement is put on 471 and its statement approved before the invoice is matched, so
  // RECONCILE_DOC meets a movement that already has an explanation.
  await change("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", {
    txn_id,
    resolution_action: "POST_TO_471",
  });
  await desk.approve(statement);
  const { candidates } = await desk.done("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", {
    doc_id: late,
  });
  check({ candidates: forms.candidates }, { candidates });
  await change(
    "reconciliation_action",
    "RECONCILE_DOC",
    { doc_id: late, lignes: [{ type: "TXN", txn_id, amount: 120 }] },
    { group_id: id },
  );
  await create("commitment", {
    type: "LEASE",
    label: "Bail",
    start_date: inYear("03-01"),
    end_date: inYear("06-01"),
    frequency: "MONTHLY",
    period_amount: 120,
    source_doc_id: late,
  });
  const asset = await desk.invoice({
    accounting_category: "immo_materiel_informatique",
    ...taxed(1200, 1000),
  });
  await create("fixed_asset", {
    label: "Serveur",
    acquisition_date: inYear("03-12"),
    acquisition_amount: 1000,
    account_code: "2183",
    useful_life_months: 36,
    source_doc_id: asset,
  });
  // Nothing pays this invoice here, so its `no_match` question is skipped before the approval. The
  // reversal below then has to find exactly one entry.
  await change("document_action", "SKIP_BLOCKING", { document_id: asset, code: "no_match" });
  await desk.approve(asset);
  await change(
    "accounting_action",
    "REVERSE_DOCUMENT_ENTRIES",
    { document_id: asset, date_piece: inYear("04-01") },
    { output: z.object({ data: z.object({ reversed_count: z.literal(1) }) }) },
  );
  await desk.movement("05", 77);
  await desk.bring("FACTURE_FOURNISSEUR", {});
  // The answers to these invoices are not checked. They put unlike documents into the books, such
  // as a total that does not add up, a date far ahead or a foreign currency, for the loop below to
  // read.
  for (const more of [
    taxed(130, 100),
    { rent_details: { local_type: "domicile" } },
    { sender: { nom: "X" }, receiver: { nom: "Y" } },
    { date_facture: "2099-01-01" },
    { type: "AUTRE" },
    {
      sender: { nom: "Bolt", country_code: "US" },
      devise: "USD",
      booking_rate: 0.9,
      montants: { ttc: 100, has_taxes: false },
    },
  ])
    await desk.invoice(more);
  // Without a WHERE, this also takes in the bank statements, so one form has to fit the detail of
  // every kind of document made above.
  const documents = await desk.books.rows<{ id: string }>("SELECT id FROM document");
  for (const { id: one } of documents) {
    check(forms.detail, await desk.books.done("database_document", { id: one }));
  }
});

test.each([
  ["work_contexts", { include_closed: true }, { contexts: forms.workContexts }],
  ["qualification_action", { action: "LIST_RULES" }, { rules: forms.deductibilityRules }],
  ["qualification_action", { action: "FIELD_SCHEMA" }, { fields: forms.conditionFields }],
  [
    "reconciliation_action",
    { action: "LIST_DIRECT_CATEGORIES" },
    { categories: forms.directCategories },
  ],
])("%s %o answers in the form that screens read", async (tool, args, form: z.ZodRawShape) => {
  check(form, await desk.books.done(tool, args));
});
