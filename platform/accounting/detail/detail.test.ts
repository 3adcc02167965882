/*
 * Checks the full detail of a piece against a small set of rows written straight into the
 * database. One setup serves both tests, which only read: the first asks for a supplier's invoice,
 * the second for the bank statement whose movement paid it. Both thus see the same settlement from
 * its two ends.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Answer } from "../core/tool";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";

let books: TestBooks;
beforeAll(async () => {
  books = await openTestBooks();
  // Company and fiscal settings come before the rows, because these take their date from the
  // latest EXERCICE period. Without such a period the day part would be empty, and the pieces,
  // entries and movement joined to it would silently not be inserted.
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  await books.done("init_fiscal_config", monthlyRegime);
  // One statement inserts everything. Its parts don't see each other's rows, so they refer to one
  // another by fixed ids. Entry jeh_2 and movement btx_1 name each other, which a single statement
  // allows, since ordinary foreign keys are checked at its end.
  await books.prepare(`
    WITH day AS (SELECT start_date + 40 AS day, id AS exercise FROM period
                 WHERE type = 'EXERCICE' ORDER BY start_date DESC LIMIT 1),
    supplier AS (INSERT INTO third_party (id, name, role) VALUES ('tp_1', 'Imprimerie', 'SUPPLIER')),
    bank AS (INSERT INTO bank_account (id, label, iban) VALUES ('ba_1', 'Compte courant', 'FR7612345678901234567890123')),
    file AS (INSERT INTO source_file (id, parent_id, storage_url, filename, type) VALUES
      ('sf_0', NULL, 'pieces/lot.pdf', 'lot.pdf', 'PDF'), ('sf_1', 'sf_0', 'pieces/f1.pdf', 'f1.pdf', 'PDF')),
    piece AS (INSERT INTO document (id, source_file_id, nature, stage, doc_date, third_party_id, amount, metadata)
      SELECT id, file, nature, stage, day, supplier, amount, metadata::jsonb FROM day, (VALUES
        ('doc_1', 'sf_1', 'FACTURE_FOURNISSEUR', 'posted', 'tp_1', 120, '{}'),
        ('doc_2', NULL, 'RELEVE_BANCAIRE', 'posted', NULL, NULL, '{"bank_account_id": "ba_1"}'),
        ('doc_3', NULL, 'OD', 'posted', NULL, 120, '{}')) piece (id, file, nature, stage, supplier, amount, metadata)),
    entry AS (INSERT INTO journal_entry_header (id, exercise_id, journal_code, entry_date, label, source_doc_id, source_txn_id, total_debit, total_credit)
      SELECT id, exercise, journal, day, 'Facture', piece, txn, 120, 120 FROM day, (VALUES
        ('jeh_1', 'AC', 'doc_1', NULL), ('jeh_2', 'BQ', NULL, 'btx_1')) entry (id, journal, piece, txn)),
    line AS (INSERT INTO journal_entry_line (header_id, line_no, account_code, third_party_id, debit, credit) VALUES
      ('jeh_1', 1, '6132', NULL, 120, 0), ('jeh_1', 2, '401', 'tp_1', 0, 120),
      ('jeh_2', 1, '401', 'tp_1', 120, 0), ('jeh_2', 2, '512', NULL, 0, 120)),
    movement AS (INSERT INTO bank_transaction (id, bank_account_id, document_id, extract_index, value_date, label, amount, header_id)
      SELECT 'btx_1', 'ba_1', 'doc_2', 0, day, 'VIR IMPRIMERIE', -120, 'jeh_2' FROM day),
    recon AS (INSERT INTO reconciliation_group (id, txn_id, clearing_doc_id) VALUES ('rg_1', 'btx_1', 'doc_3')),
    item AS (INSERT INTO reconciliation_item (group_id, item_no, role, amount, doc_id) VALUES ('rg_1', 1, 'PAYMENT', 120, 'doc_1')),
    engagement AS (INSERT INTO commitment (id, type, label, start_date, source_doc_id)
      SELECT 'com_1', 'LEASE', 'Bail', day, 'doc_1' FROM day),
    instalment AS (INSERT INTO commitment_schedule (commitment_id, due_date, amount) SELECT 'com_1', day, 120 FROM day)
    INSERT INTO document_link (parent_id, child_id, kind) VALUES ('doc_1', 'doc_3', 'CLEARING')`);
});
afterAll(() => books.close());

test("a piece comes with all that hangs on it, in the form that screens read", async () => {
  const detail = await books.done("database_document", { id: "doc_1" });
  // Extra fields are ignored here, but arrays must match in length, so each empty list asserts
  // that nothing is there. The payment entry jeh_2 is absent because it hangs on the movement, not
  // on the invoice. The entry was inserted without a decision and has to come out as null. The
  // clearing piece doc_3 is found through its document link and has no entries, hence no decision.
  expect(detail).toMatchObject({
    document: {
      id: "doc_1",
      amount: 120,
      amount_eur: 120,
      amount_currency: "EUR",
      blocking_reasons: expect.any(Array),
    },
    source_file: { id: "sf_1", filename: "f1.pdf" },
    source_attachments: [{ filename: "lot.pdf", kind: "ATTACHMENT" }],
    third_party: { name: "Imprimerie" },
    bank_account: null,
    journal_entries: [
      {
        header: { id: "jeh_1", decision: null, total_debit: 120 },
        lines: [
          { account_code: "6132", debit: 120 },
          { third_party_name: "Imprimerie", credit: 120 },
        ],
      },
    ],
    bank_transactions: [],
    commitments: [{ id: "com_1", schedule: [{ amount: 120, paid_at: null }] }],
    fixed_assets: [],
    sold_assets: [],
    reconciliation_groups: [
      {
        id: "rg_1",
        transaction: { label: "VIR IMPRIMERIE", amount: -120, statement_id: "doc_2" },
        bank_account: { iban: "FR7612345678901234567890123" },
        items: [
          {
            doc_id: "doc_1",
            doc_label: "Imprimerie",
            is_current_document: true,
            gives_back: false,
            untold: 0,
          },
        ],
        clearing_doc: { id: "doc_3", nature: "OD", lignes: [] },
      },
    ],
    linked_ods: { parents: [], children: [{ id: "doc_3", kind: "CLEARING", decision: null }] },
  });
  // The instalments are given under two names, and both must hold the same rows.
  const [commitment] = detail.commitments as Answer[];
  expect(commitment?.echeances).toEqual(commitment?.schedule);
});

test("a statement shows its movements, their entries and their settlements", async () => {
  // The statement has no source file and no entry of its own: jeh_2 is reached through btx_1,
  // which belongs to doc_2. The presentation comes from this tool alone, not from the shared
  // loader.
  const detail = await books.done("document_detail", { doc_id: "doc_2" }, { actor: "LLM" });
  expect(detail).toMatchObject({
    source_file: null,
    bank_account: { label: "Compte courant" },
    journal_entries: [{ header: { id: "jeh_2", source_txn_id: "btx_1" } }],
    bank_transactions: [
      {
        id: "btx_1",
        group_id: "rg_1",
        accounting_workflow_status: "direct_posted_pending_approval",
        clearing_doc: { id: "doc_3", nature: "OD" },
      },
    ],
    reconciliation_groups: [{ id: "rg_1" }],
    presentation: { component: "document-detail", params: { doc_id: "doc_2" } },
  });
});
