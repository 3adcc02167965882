/*
 * Checks the database's views against small books whose figures are known beforehand. The setup
 * writes companies, pieces, movements and two entries straight into the tables, and each test then
 * selects from a view and compares whole rows or chosen columns. All tests share one ledger and
 * nothing is rolled back: the later ones add rows and change settings that stay for those after
 * them, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { OUTSIDE_BALANCES_SQL } from "../../../renderer/ledger/reconciliation/reconciliation-sql";
import { book, type Ledger, openLedger } from "./testing/ledger";

let ledger: Ledger;

// Days are told from today, as the views see them.
beforeAll(async () => {
  // Rows come before the ones that name them: third parties and files before documents, documents
  // before movements and their reconciliation.
  ledger = await openLedger();
  await ledger.run(
    "INSERT INTO company (siren, name) VALUES ('123456789', 'Atelier')",
    `INSERT INTO period (id, type, start_date, end_date)
     VALUES ('per_2025', 'EXERCICE', current_date - 400, current_date + 100)`,
    `INSERT INTO third_party (id, name, role, registration_number) VALUES
       ('tp_client', 'Galerie', 'CLIENT', NULL), ('tp_till', 'Clients de passage', 'CLIENT', NULL),
       ('tp_shop', 'Magasin', 'SUPPLIER', NULL),
       ('tp_self', 'Atelier', 'BOTH', '123 456 789 00012')`,
    `INSERT INTO source_file (id, filename, type, storage_url) VALUES
       ('sf_pdf', 'a.pdf', 'PDF', 'pieces/a.pdf'), ('sf_fec', 'f', 'FEC', 'internal://fec/1')`,
    `INSERT INTO document (id, nature, stage, doc_date, due_date, third_party_id, amount,
       source_file_id, blocking_reasons, metadata) VALUES
       ('late', 'FACTURE_CLIENT', 'posted', current_date - 100, current_date - 70, 'tp_client', 1000,
         'sf_pdf', NULL, '{"invoice_number": "F1", "accounting_category": "prestation_services"}'),
       ('paid', 'FACTURE_CLIENT', 'done', current_date - 90, NULL, 'tp_client', 50, 'sf_pdf', NULL, '{}'),
       ('till', 'FACTURE_CLIENT', 'posted', current_date - 100, NULL, 'tp_till', 90, 'sf_pdf', NULL, '{}'),
       ('refund', 'AVOIR_CLIENT', 'posted', current_date - 80, NULL, 'tp_client', 30, 'sf_pdf', NULL, '{}'),
       ('open', 'FACTURE_FOURNISSEUR', 'extracted', current_date - 10, NULL, 'tp_shop', 200, 'sf_pdf',
         '[{"section": "tiers", "description": "Tiers absent."}, {"section": "accounting", "description": "Écriture"}]', '{}'),
       ('old', 'FACTURE_FOURNISSEUR', 'done', current_date - 40, NULL, 'tp_self', 70, 'sf_fec', NULL, '{}'),
       ('void', 'FACTURE_FOURNISSEUR', 'cancelled', current_date, NULL, 'tp_shop', 999, 'sf_pdf', NULL, '{}'),
       ('twin', 'FACTURE_CLIENT', 'rejected', current_date, NULL, NULL, 50, 'sf_pdf', NULL,
         '{"answers": {"payment_counted": {"answer": "reject"}}}'),
       ('stray', 'FACTURE_CLIENT', 'rejected', current_date, NULL, NULL, 50, 'sf_pdf', NULL,
         '{"answers": {"orientation_undetermined": {"answer": "reject"}}}'),
       ('opening', 'OPENING_BALANCES', 'done', current_date - 400, NULL, NULL, NULL, NULL, NULL, '{}'),
       ('statement', 'RELEVE_BANCAIRE', 'done', current_date - 60, NULL, NULL, NULL, 'sf_pdf', NULL, '{}')`,
    "INSERT INTO bank_account (id, label, fec_account) VALUES ('ba_1', 'Compte courant', '5121')",
    `INSERT INTO bank_transaction (id, bank_account_id, document_id, value_date, label, amount) VALUES
       ('btx_two', 'ba_1', 'statement', current_date - 60, 'Virement', 450),
       ('btx_none', 'ba_1', 'statement', current_date - 61, 'Carte', -12)`,
    "INSERT INTO reconciliation_group (id, txn_id) VALUES ('rg_1', 'btx_two')",
    `INSERT INTO reconciliation_item (group_id, item_no, role, amount, doc_id) VALUES
       ('rg_1', 1, 'PAYMENT', 400, 'late'), ('rg_1', 2, 'PAYMENT', 50, 'paid')`,
  );
  // The database tells the day itself, so the entries fall on the very first day of the exercise,
  // whatever the clock or time zone of the test process.
  const [dates] = await ledger.rows<{ first: string }>("SELECT current_date - 400 AS first");
  const day = dates?.first ?? "";
  await ledger.write(async (tx) => {
    // What an earlier set of books left: 300 from customers, 120 to suppliers, 50 on 408 and 30 on
    // 4191. The bank and account 101 balance it, with 1120 on each side.
    const opening = await book(tx, {
      day,
      journal: "AN",
      document: "opening",
      lines: "411 300, 401 -120, 408 -50, 4191 -30, 512 820, 101 -920",
    });
    // Has no document, so its 600 on 411 count in the lettering but not among the open invoices.
    await book(tx, {
      day,
      lines: "411 600, 706 -500, 44571 -100",
    });
    // Letters 100 of the opening 300 on account 411, so 200 of that line stay open. The first
    // insert hands its id to the second within one statement.
    await tx.run(
      `WITH lettering AS (
         INSERT INTO lettering_group (account_code, code, is_balanced, lettered_at)
         VALUES ('411', 'AA', false, current_date) RETURNING id)
       INSERT INTO lettering_item (group_id, entry_line_id, amount)
       SELECT lettering.id, line.id, 100 FROM lettering, journal_entry_line line
       WHERE header_id = $1 AND account_code = '411'`,
      [opening],
    );
  });
});
afterAll(() => ledger.close());

test("open invoices, with what older books left open but deposits and accruals", async () => {
  // The order of the columns matters, because the rows below are compared as their values joined
  // by spaces.
  const rows = await ledger.rows(
    `SELECT id, direction, total_paid, open_balance, payment_status, days_overdue, due_bucket,
       relance_priority, source_origin FROM v_open_invoices ORDER BY id, direction`,
  );
  // Of the 1000 of late, 400 were paid, and its due date lies 70 days back. Without a due date 30
  // days are granted: old is 40 days old and so 10 late, the opening is 400 days old and so 370
  // late. The opening tells 120 to suppliers and not 170, since 408 stays out, and 4191 doesn't
  // lower the 200 of the customers. Cancelled and rejected pieces don't appear.
  expect(rows.map((row) => Object.values(row).join(" "))).toEqual([
    "late CLIENT 400 600 partial 70 61-90j high PIECE",
    "old FOURNISSEUR 0 70 unpaid 10 1-30j low FEC_INTERNE",
    "open FOURNISSEUR 0 200 unpaid 0 not_due none PIECE_A_DECIDER",
    "opening CLIENT 100 200 partial 370 90j+ high A_NOUVEAU",
    "opening FOURNISSEUR 0 120 unpaid 370 90j+ high A_NOUVEAU",
    "paid CLIENT 50 0 paid 0 not_due none PIECE",
    "refund CLIENT 0 -30 unpaid 0 not_due none PIECE",
    // Whoever paid there is late with nothing.
    "till CLIENT 0 90 unpaid 0 not_due none PIECE",
  ]);
});

test("third parties by what their pieces say", async () => {
  const rows = await ledger.rows(
    `SELECT name, observed_role, doc_count, ca_client, achats_fournisseur, to_receive, to_pay,
       avg_payment_delay_days, activity_status FROM v_tiers_summary ORDER BY id`,
  );
  // Galerie has 1000 and 50 less a refund of 30, so 1020, and owes 600 less 30. Its delay of 30
  // days is that of paid, dated 90 days ago and settled 60 days ago. Counting late too, with its
  // 40 days, would make 35. A missing delay is null and leaves two spaces. The cancelled 999 of
  // Magasin count nowhere.
  expect(rows.map((row) => Object.values(row).join(" "))).toEqual([
    "Galerie CLIENT 3 1020 0 570 0 30 at_risk",
    "Atelier SUPPLIER 1 0 70 0 70  active",
    "Magasin SUPPLIER 1 0 200 0 200  active",
    "Clients de passage CLIENT 1 90 0 90 0  active",
  ]);
});

test("a piece stands in the first step that something blocks", async () => {
  const rows = await ledger.rows(
    `SELECT id, effective_stage, blocking_reasons_label AS reasons, accounting_category_label AS category
     FROM v_document_list WHERE id IN ('late', 'open', 'void', 'twin', 'stray') ORDER BY id`,
  );
  // The piece open has reasons in two sections and stands at extraction, the earlier step, with
  // both descriptions joined. Of the two rejected pieces, twin was turned down because its payment
  // was already counted and is shown as counted, while stray stays rejected.
  expect(rows).toEqual([
    { id: "late", effective_stage: "posted", reasons: null, category: "Prestation de services" },
    {
      id: "open",
      effective_stage: "extraction",
      reasons: "Tiers absent. Écriture",
      category: null,
    },
    { id: "stray", effective_stage: "rejected", reasons: null, category: null },
    { id: "twin", effective_stage: "counted", reasons: null, category: null },
    { id: "void", effective_stage: "cancelled", reasons: null, category: null },
  ]);
});

test("a movement has a row for each piece that it settles", async () => {
  // The 450 of btx_two settle 400 of one piece and 50 of another, so that movement comes twice,
  // and adding up amounts over this view would count it twice. One that settles nothing still has
  // its row, with null for the piece.
  expect(
    await ledger.rows(
      "SELECT id, reconciliation_status AS status, doc_id FROM v_transaction_list ORDER BY id, doc_id",
    ),
  ).toEqual([
    { id: "btx_none", status: "unreconciled", doc_id: null },
    { id: "btx_two", status: "reconciled", doc_id: "late" },
    { id: "btx_two", status: "reconciled", doc_id: "paid" },
  ]);
});

test("lettering by account tells what is still open", async () => {
  // On 411 the opening line still has 200 open after its partial lettering and the other line all
  // of its 600, which makes 800. The comparison also fixes the number of rows, so accounts such as
  // 512 or 706 must not appear.
  expect(await ledger.rows("SELECT * FROM v_lettering_summary ORDER BY 1")).toMatchObject([
    { account_code: "401", unlettered_lines: 1, unlettered_credit: 120 },
    { account_code: "408", unlettered_credit: 50 },
    {
      account_code: "411",
      total_lines: 2,
      lettered_lines: 0,
      partial_lines: 1,
      unlettered_lines: 1,
      unlettered_debit: 800,
    },
    { account_code: "4191", unlettered_credit: 30 },
  ]);
});

test("the cash box and the owner's account hold once what a new year repeats", async () => {
  const [today] = await ledger.rows<{ day: string }>("SELECT current_date AS day");
  const lines = "530 40, 108 -30, 512 -10";
  await ledger.write(async (tx) => {
    await book(tx, { day: today?.day ?? "", lines });
    // The same lines again, as an opening entry. Cash has to stay at 40 and not become 80.
    await book(tx, { day: today?.day ?? "", journal: "AN", lines });
  });
  const balances = () => ledger.rows(OUTSIDE_BALANCES_SQL);
  // The legal form isn't set yet, so the view looks at account 455, which has no entries: the 30
  // on 108 don't show.
  expect(await balances()).toEqual([{ account: "455", cash: 40, manager: 0 }]);
  // For a sole trader the account is 108, and its credit of 30 is told as a positive amount. The
  // form stays set for the tests below.
  await ledger.run("UPDATE company SET legal_form = 'Entrepreneur individuel'");
  expect(await balances()).toEqual([{ account: "108", cash: 40, manager: 30 }]);
});

test("commitments: what is paid, late and due soon", async () => {
  // Four instalments of 100, one for each case: paid, 45 days late, due in 5 days, and due in 60
  // days, which is beyond the 30 days that due_30d_amount covers.
  await ledger.run(
    `INSERT INTO commitment (id, type, label, start_date, total_amount)
     VALUES ('com_1', 'LEASE', 'Bail', current_date - 90, 400)`,
    `INSERT INTO commitment_schedule (commitment_id, due_date, amount, paid_at) VALUES
       ('com_1', current_date - 90, 100, now()), ('com_1', current_date - 45, 100, NULL),
       ('com_1', current_date + 5, 100, NULL), ('com_1', current_date + 60, 100, NULL)`,
  );
  const amounts = `SELECT total_paid, total_remaining, overdue_amount, due_30d_amount,
    next_due_date - current_date AS next, jsonb_array_length(echeances) AS count
    FROM v_commitment_summary`;
  const active = {
    total_paid: 100,
    total_remaining: 300,
    overdue_amount: 100,
    due_30d_amount: 100,
  };
  // Three of the four are unpaid, hence 300 remaining. The next one due is the one in 5 days: the
  // late one is passed over.
  expect(await ledger.rows(amounts)).toEqual([{ ...active, next: 5, count: 4 }]);
  // Cancelling keeps what was paid but leaves nothing late, and the three unpaid instalments are
  // no longer pending.
  await ledger.run("UPDATE commitment SET status = 'CANCELLED'");
  expect(await ledger.rows(amounts)).toMatchObject([{ total_paid: 100, overdue_amount: 0 }]);
  expect(await ledger.rows("SELECT * FROM v_pending_schedules")).toEqual([]);
});

test("fixed assets: written off by today, and not yet in the books", async () => {
  // The first period ended 36 days ago and the second is still running.
  await ledger.run(
    `INSERT INTO fixed_asset (id, label, acquisition_date, acquisition_amount, account_code,
       useful_life_months) VALUES ('fa_1', 'Tour', current_date - 400, 900, '2154', 36)`,
    `INSERT INTO depreciation_schedule (fixed_asset_id, period_start, period_end, amount) VALUES
       ('fa_1', current_date - 400, current_date - 36, 300),
       ('fa_1', current_date - 35, current_date + 329, 300)`,
  );
  // Only the period that has ended counts, so 900 less 300 leaves 600. None of it was posted, so
  // the same 300 are also told as missing from the books.
  expect(await ledger.rows("SELECT * FROM v_fixed_asset_summary")).toMatchObject([
    {
      total_depreciation: 300,
      depreciation_unposted: 300,
      net_book_value: 600,
      annual_depreciation_current_year: 300,
      annual_depreciation_posted: 0,
      missing_source_doc: true,
      is_fully_depreciated: false,
    },
  ]);
  // Once disposed of, the asset is worth 0, though 600 were not written off.
  await ledger.run("UPDATE fixed_asset SET status = 'DISPOSED', disposal_date = current_date");
  expect(await ledger.rows("SELECT net_book_value FROM v_fixed_asset_summary")).toEqual([
    { net_book_value: 0 },
  ]);
});

test("the dashboard shows the newest declaration, and nothing that others file", async () => {
  // The times are set apart so that newest and state disagree: the archived declaration is the
  // newest of all, the prepared one comes an hour after the submitted one.
  await ledger.run(
    `INSERT INTO period (id, type, start_date, end_date)
     VALUES ('per_tva', 'TVA', current_date - 40, current_date - 10)`,
    `INSERT INTO fiscal_obligation (period_id, form_code, due_date)
     VALUES ('per_tva', 'CA3', current_date + 10)`,
    `INSERT INTO fiscal_declaration (period_id, form_code, state, payable, created_at) VALUES
       ('per_tva', 'CA3', 'ARCHIVED', 1, now() + interval '1 day'), ('per_tva', 'CA3', 'SUBMITTED', 2, now()),
       ('per_tva', 'CA3', 'PREPARED', 3, now() + interval '1 hour')`,
  );
  const dashboard = "SELECT form_code, declaration_state, payable FROM v_declaration_dashboard";
  // The archived one is passed over, and of the two that remain the later wins, even though the
  // other was already submitted.
  expect(await ledger.rows(dashboard)).toEqual([
    { form_code: "CA3", declaration_state: "PREPARED", payable: 3 },
  ]);
  // The mark is set on the exercise, not on the VAT period itself. That period lies within the
  // exercise's dates, and its declaration has to vanish with it.
  await ledger.run("UPDATE period SET managed_externally = true WHERE id = 'per_2025'");
  expect(await ledger.rows(dashboard)).toEqual([]);
});
