/*
 * Proves for the listed rules that their query stays silent on sound books and speaks up once
 * something is damaged. One set of books is built before all cases and shared by them. Each case
 * does its damage inside a transaction that is then given up, so the next one finds the books as
 * they were. A damage needs rows to hit, which is why the setup has a piece of business for each
 * kind.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Database } from "../core/database";
import { type Bookkeeping, openBookkeeping } from "./bookkeeper";
import { taxed } from "./monthly-papers";
import { rules } from "./rules";

let desk: Bookkeeping;
let database: Database;

/** Books in which each rule has something to look at; the last pieces wait for approval. */
beforeAll(async () => {
  desk = await openBookkeeping();
  // A second way into the same books, for transactions that the test itself can break off.
  database = new Database(desk.books.address);
  const { year } = desk;
  // The number is made of nature and month, so a nature can be sold only once a month without
  // repeating it.
  const sale = (nature: string, month: string, accounting_category: string, ht: number) =>
    desk.bring(nature, {
      numero_facture: `${nature}-${month}`,
      date_facture: `${year}-${month}-05`,
      accounting_category,
      montants: taxed(ht),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Mairie" },
    });
  const answer = (document_id: string, code: string, action: string) =>
    desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution: { action } });

  // Brings the invoice first, since the asset points to it as its source. The label is also the
  // supplier's name: the damage for deposit_once looks for the third party "Four".
  const buy = async (label: string, acquisition_amount: number) => {
    const source_doc_id = await desk.invoice({
      accounting_category: "immo_corporelle_materiel",
      montants: taxed(acquisition_amount),
      sender: { nom: label },
    });
    const params = {
      label,
      acquisition_date: `${year}-03-12`,
      acquisition_amount,
      account_code: "2154",
      useful_life_months: 60,
      source_doc_id,
    };
    const args = { entity: "fixed_asset", action: "CREATE", params };
    return (await desk.books.done("entity_action", args)).id;
  };
  await buy("Presse", 9000);
  const asset = await buy("Four", 6000);
  // The question which asset was sold is answered with the asset's id, as text.
  await answer(
    await sale("FACTURE_CLIENT", "09", "vente_immobilisation", 2000),
    "asset_sold_pending",
    String(asset),
  );
  // The deposit comes before the invoice that deducts it; the damages to deposits work on this
  // pair.
  await sale("ACOMPTE_CLIENT", "02", "prestation_services", 100);
  await answer(
    await sale("FACTURE_CLIENT", "04", "prestation_services", 3000),
    "advance_to_deduct",
    "deduct",
  );
  // An invoice and a payment of 120 in the same month, matched with each other.
  const payRent = async (month: string) => {
    const doc_id = await desk.invoice({ date_facture: `${year}-${month}-01` });
    const { txn_id } = await desk.movement(month, -120);
    const lignes = [{ type: "TXN", txn_id, amount: 120 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  };
  await payRent("03");
  // Dividing line of the setup: what was brought so far gets approved, and March can be declared
  // below. The rent of August and the pieces after it are left waiting.
  await desk.approveAll();
  const [month] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${year}-03-01`],
  );
  // Without a prepared and submitted declaration, the damages to fiscal_declaration would have no
  // row to change.
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", {
    ...month,
    form_code: "CA3",
  });
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  const [exercise] = await desk.books.rows<{ period_id: string }>(
    "SELECT id AS period_id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  await desk.done("accounting_action", "POST_DEPRECIATION", exercise ?? {});

  await payRent("08");
  // A payment without its paper, put on the waiting account 471.
  const { txn_id } = await desk.movement("05", -30);
  const wait = { txn_id, resolution_action: "POST_TO_471" };
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", wait);
  // The two sides of one transfer, 50 out of one account and into another.
  const there = await desk.movement("06", -50);
  const here = await desk.movement("06", 50, "FR7630006000011234567890286");
  const transfer = { txn_id_1: there.txn_id, txn_id_2: here.txn_id, justification: "Épargne" };
  await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", transfer);
  const balance = (day: string, montant: number) => ({
    type: "SOLDE",
    date_operation: `${year}-${day}`,
    libelle: "Solde",
    sens: "CREDIT",
    montant,
  });
  // The printed balances enclose the movement: 100 + 40 = 140. When the damage adds 1 to it, 141
  // no longer meets what the bank printed.
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890383",
    operations: [
      balance("07-01", 100),
      { ...balance("07-10", 40), type: "MOUVEMENT" },
      balance("07-31", 140),
    ],
  });
  const lines = [{ description: "Pose", unit_price: 100 }];
  // Two invoices, because the damage for own_numbers gives every one the number 1; with a single
  // one that might change nothing.
  for (const issue_date of [`${year}-10-01`, `${year}-10-02`]) {
    await desk.done("invoice_action", "CREATE", { buyer_name: "Villa Ker", issue_date, lines });
  }
});
afterAll(async () => {
  await database.close();
  await desk.books.close();
});

/**
 * Limits a damage to entries not yet approved. If nothing were left pending, it would change no
 * row and the case would fail.
 */
const pending = "header_id IN (SELECT id FROM journal_entry_header WHERE decision = 'PENDING')";

// Each name must be that of a rule in rules.sql. Two rules may share a damage, as each case runs
// only its own query.
test.each([
  [
    "entry_balances",
    `UPDATE journal_entry_line SET debit = debit + 1 WHERE debit > 0 AND ${pending}`,
  ],
  [
    "deposit_once",
    `UPDATE document SET third_party_id = (SELECT id FROM third_party WHERE name = 'Four')
     WHERE nature = 'ACOMPTE_CLIENT'`,
  ],
  [
    "deposit_named_once",
    `UPDATE document SET metadata = metadata || (SELECT jsonb_build_object('answers', metadata->'answers')
       FROM document WHERE metadata->'answers' ? 'advance_to_deduct')
     WHERE nature = 'FACTURE_CLIENT'`,
  ],
  [
    "deposits_open",
    `UPDATE document SET metadata = jsonb_set(metadata, '{answers,advance_to_deduct,answer}', '"keep"')
     WHERE metadata->'answers' ? 'advance_to_deduct'`,
  ],
  ["register_is_accounts", "UPDATE fixed_asset SET acquisition_amount = acquisition_amount + 1"],
  ["depreciation_is_plan", "UPDATE depreciation_schedule SET amount = amount / 2"],
  ["sale_takes_one_out", "UPDATE fixed_asset SET metadata = metadata - 'sold_by'"],
  ["movement_parts", "UPDATE reconciliation_item SET amount = amount + 1"],
  ["bank_line_is_movement", "UPDATE bank_transaction SET amount = amount + 1"],
  ["explained_is_booked", "UPDATE bank_transaction SET header_id = NULL"],
  ["bank_is_printed", "UPDATE bank_transaction SET amount = amount + 1"],
  ["party_owes", "UPDATE document SET amount = amount + 1"],
  ["waiting_is_471", "UPDATE reconciliation_group SET metadata = '{}'"],
  [
    "transfers_meet",
    `UPDATE journal_entry_line SET account_code = '471' WHERE account_code = '580' AND debit > 0`,
  ],
  [
    "waiting_vat",
    `UPDATE journal_entry_line SET account_code = '471' WHERE account_code = '4458' AND credit > 0 AND ${pending}`,
  ],
  [
    "declared_vat_gone",
    `UPDATE journal_entry_line SET account_code = '471' WHERE account_code LIKE '4456%' AND header_id IN (
       SELECT header.id FROM journal_entry_header header JOIN document ON document.id = source_doc_id
       WHERE metadata ? 'settles')`,
  ],
  [
    "filed_is_settled",
    `UPDATE fiscal_declaration SET payload_json = jsonb_set(payload_json, '{CA3,28_TAXE}', '{"amount": 7}')`,
  ],
  ["lettering_is_zero", "UPDATE lettering_item SET amount = amount + 1"],
  ["put_aside_has_none", "UPDATE document SET stage = 'rejected' WHERE nature = 'FACTURE_CLIENT'"],
  ["piece_is_booked_once", "UPDATE document SET amount = amount + 1"],
  ["period_fits", "DELETE FROM fiscal_declaration"],
  ["named_exists", `UPDATE fixed_asset SET metadata = '{"sold_by": "nobody"}'`],
  [
    "own_numbers",
    `UPDATE document SET metadata = jsonb_set(metadata, '{sequence,number}', '1') WHERE metadata ? 'sequence'`,
  ],
])("%s finds what breaks it", async (name, damage) => {
  const { sql = "" } = rules.find((rule) => rule.name === name) ?? {};
  // Were there rows already, those found later would prove nothing about the damage.
  expect(await desk.books.rows(sql)).toEqual([]);
  let found: object[] = [];
  // Compared by identity below, so an error from the damage or the query itself can't pass for the
  // intended one.
  const rollback = new Error("Nothing is kept");
  const broken = database.write(async (tx) => {
    await tx.run(damage);
    // Read through the same transaction, the only place where the damage can be seen.
    found = await tx.all(sql);
    throw rollback;
  });
  await expect(broken).rejects.toBe(rollback);
  expect(found.length).toBeGreaterThan(0);
});
