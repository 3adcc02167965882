/*
 * Carries out bookkeeping actions, undoes them by correlation id, and checks that the books read
 * as they did before or that a refused undo says what to do instead. The ids come from the
 * recorder, from `correlationOf` on an answer, or from a query on `audit_action`. Three tests
 * share `books` and depend on the order in which they stand: the first takes back its own set-up,
 * so the second can set the company up again. The others open a desk of their own and close it as
 * their last step, so what they leave behind can't disturb a neighbour.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Answer } from "../core/tool";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime, openTestBooks, type TestBooks } from "../testing/books";
import { correlationOf, recorder, snapshot, undo } from "../testing/recorder";

let books: TestBooks;
beforeAll(async () => {
  books = await openTestBooks();
});
afterAll(() => books.close());

test("settings and periods, undone from the last step to the first, are as before", async () => {
  // `done` is read by position: index 0 is the company, index 1 the first fiscal configuration.
  // Another step put before these two would shift what the refusals below are about.
  const { done, step, takeBack } = await recorder(books);
  await step("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  await step("init_fiscal_config", monthlyRegime);
  // The same configuration is saved twice with one field changed, so taking back has to restore a
  // former value and not just remove what was created.
  await step("init_fiscal_config", { ...monthlyRegime, regime_tva: "TRIMESTRIEL" });
  const [ended] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  const period_id = ended?.id;
  const period = (action: string, params: object) =>
    step("period_action", { action, params: { period_id, ...params } });
  // The order matters: the blocker is skipped before the year is closed, and a year has to be
  // closed before it can be reopened.
  await period("SKIP_BLOCKING", { code: "revenu_dirigeant_required" });
  await period("CLOSE", {});
  await period("REOPEN", { reason: "Oubli" });

  // Later steps stand on the first configuration, so it can't be undone alone, and the refusal has
  // to carry some advice. This must run before `takeBack`, while those steps still hold.
  expect(await undo(books, done[1])).toMatchObject({
    status: "ERROR",
    suggested_alternative: expect.any(String),
  });
  await takeBack();

  // After `takeBack` the first action is already undone, so a second undo has to be told so
  // instead of changing the books again.
  const twice = await undo(books, done[0]);
  expect(twice).toMatchObject({ status: "ERROR", error: "Cette action est déjà annulée." });
  // An undo is an action with a correlation id of its own, marked by `undo_of`. Undoing that one
  // is refused too.
  const [last] = await books.rows<{ id: string }>(
    "SELECT correlation_id AS id FROM audit_action WHERE undo_of IS NOT NULL LIMIT 1",
  );
  expect(await undo(books, last?.id)).toMatchObject({ status: "ERROR" });
});

test("pieces with their files, entries and settlement, undone, leave no trace", async () => {
  // The company is set up through `books.done`, outside the recorder opened below, so taking back
  // ends at a company that has its periods, not at empty books.
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  const { exercises } = await books.done("init_fiscal_config", monthlyRegime);
  // The pieces are dated in the first exercise that the configuration opened, so their entries
  // fall in a period that exists whatever the current year.
  const year = (exercises as { start_date: string }[])[0]?.start_date.slice(0, 4);
  const { step, takeBack } = await recorder(books);
  // Importing and annotating are two steps, each with its own undo. The nature serves as both file
  // name and content, so the invoice and the statement are different files.
  const bring = async (nature: string, extract_json: object) => {
    const path = join(books.folder, "..", `${nature}.pdf`);
    await writeFile(path, nature);
    const { id } = await step("document_action", { action: "IMPORT", params: { path, nature } });
    const params = { document_id: id, nature, extract_json };
    await step("document_action", { action: "ANNOTATE", params });
    return String(id);
  };
  const account = { label: "Compte courant", iban: "FR7630006000011234567890189" };
  await step("entity_action", { entity: "bank_account", action: "CREATE", params: account });
  // The amounts agree with each other: 100 before tax at 20 % gives 20 of VAT, hence the 120 that
  // the bank pays below.
  const invoice = await bring("FACTURE_FOURNISSEUR", {
    numero_facture: "F-1",
    date_facture: `${year}-03-12`,
    accounting_category: "fournitures_consommables",
    montants: { ttc: 120, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
    sender: { nom: "Papeterie du Port" },
    receiver: { nom: "Atelier", registration_number: monthlyRegime.siren },
  });
  // The balances frame the movement: 500 less the debit of 120 leaves 380. Changing one of these
  // figures means changing the others.
  await bring("RELEVE_BANCAIRE", {
    iban: account.iban,
    operations: [
      {
        type: "SOLDE",
        date_operation: `${year}-03-01`,
        libelle: "Solde",
        sens: "CREDIT",
        montant: 500,
      },
      {
        type: "MOUVEMENT",
        date_operation: `${year}-03-20`,
        libelle: "PAPETERIE",
        sens: "DEBIT",
        montant: 120,
      },
      {
        type: "SOLDE",
        date_operation: `${year}-03-31`,
        libelle: "Solde",
        sens: "CREDIT",
        montant: 380,
      },
    ],
  });
  // Neither filter nor order is given, so this counts on the statement's one MOUVEMENT being the
  // row that comes back.
  const [movement] = await books.rows<{ id: string }>("SELECT id FROM bank_transaction");
  const lignes = [{ type: "TXN", txn_id: movement?.id, amount: 120 }];
  await step("reconciliation_action", {
    action: "RECONCILE_DOC",
    params: { doc_id: invoice, lignes },
  });
  // Without entries at this point, taking back would prove nothing about them.
  expect(await books.rows("SELECT 1 FROM journal_entry_header")).not.toEqual([]);
  // The invoice is deleted while it is settled, so the first undo has to bring back the piece
  // together with what hung on it, before the settlement itself is undone.
  await step("entity_action", { entity: "document", action: "DELETE", params: { id: invoice } });
  await takeBack();
});

test("payments of one statement and bills of one supplier are taken back in any order", async () => {
  const desk = await openBookkeeping();
  // The amounts differ so that each one finds its own movement later; the ids are filled in as the
  // bills arrive.
  const paid = [120, 60].map((ttc) => ({ ttc, id: "" }));
  for (const bill of paid) {
    const montants = { ttc: bill.ttc, has_taxes: false, montant_non_taxable: bill.ttc };
    bill.id = await desk.invoice({ montants });
  }
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: paid.map(({ ttc }) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-03-20`,
      libelle: `PRLV ${ttc}`,
      sens: "DEBIT",
      montant: ttc,
    })),
  });
  // The invoices that it answered weren't what was read: no undo of theirs takes it back.
  const [read] = await desk.books.rows(
    `SELECT jsonb_path_query_array(subjects, '$[*].entity_id') AS subjects
     FROM audit_action WHERE action = 'ANNOTATE' ORDER BY action_at DESC LIMIT 1`,
  );
  expect(read).toEqual({ subjects: [statement] });

  // Taken once the pieces are read and before anything is matched: this is the state that undoing
  // both payments has to reach.
  const before = await snapshot(desk.books);
  const matches: Answer[] = [];
  for (const { id: doc_id, ttc: amount } of paid) {
    // A DEBIT is stored as a negative amount, so the bill of 120 is looked up as -120, while the
    // settlement line carries the positive 120.
    const [movement] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE amount = $1",
      [-amount],
    );
    const lignes = [{ type: "TXN", txn_id: movement?.id, amount }];
    matches.push(await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes }));
  }
  // Undone in the order they were made, not backwards: the first payment goes while the second,
  // from the same statement, still stands.
  for (const match of matches) {
    expect(await undo(desk.books, correlationOf(match))).toMatchObject({ status: "OK" });
  }
  expect(await snapshot(desk.books)).toEqual(before);

  // Their supplier came with the first one and goes with the second.
  const [first, second, last] = await desk.books.rows<{ id: string }>(
    "SELECT correlation_id AS id FROM audit_action WHERE action = 'ANNOTATE' ORDER BY action_at",
  );
  // By age the readings are the bill of 120, the bill of 60 and the statement. The statement goes
  // first, then the older bill before the newer one, which still needs the supplier.
  for (const reading of [last, first, second]) {
    expect(await undo(desk.books, reading?.id)).toMatchObject({ status: "OK" });
  }
  expect(await desk.books.rows("SELECT name FROM third_party")).toEqual([]);
  await desk.books.close();
});

test("what explains a movement keeps its statement from being unread", async () => {
  const desk = await openBookkeeping();
  const operations = [12, 34].map((montant) => ({
    type: "MOUVEMENT",
    date_operation: `${desk.year}-05-20`,
    libelle: "URSSAF",
    sens: "DEBIT",
    montant,
  }));
  // Told twice: until that is settled, no entry follows from the movements of the second one.
  const statement = { iban: "FR7630006000011234567890189", operations };
  await desk.bring("RELEVE_BANCAIRE", statement);
  const document_id = await desk.bring("RELEVE_BANCAIRE", statement);
  // The newest action is the reading of the second statement only as long as nothing else has been
  // done, so its id is taken before the matches below.
  const [read] = await desk.books.rows<{ id: string }>(
    "SELECT correlation_id AS id FROM audit_action ORDER BY action_at DESC LIMIT 1",
  );
  const movements = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [document_id],
  );
  const matches: Answer[] = [];
  for (const { id: txn_id } of movements) {
    const params = { txn_id, category: "urssaf", justification: "Relevé" };
    matches.push(await desk.done("reconciliation_action", "MATCH_DIRECT", params));
  }
  const [first] = matches;
  // One of the two matches is undone and the other is left. If there were no movements, `first`
  // would be undefined and the expectation would fail rather than pass unnoticed.
  expect(first && (await undo(desk.books, correlationOf(first)))).toMatchObject({ status: "OK" });
  // The match that is left is enough to refuse: the error has to name it as what stands in the
  // way.
  expect(await undo(desk.books, read?.id)).toMatchObject({
    error: expect.stringContaining("Rapprochement effectué"),
  });
  await desk.books.close();
});

test("a file whose import was taken back can be imported again from where it was put", async () => {
  const path = join(books.folder, "..", "ticket.pdf");
  await writeFile(path, "ticket");
  // Goes through the shared books, and takes `unknown` because the second path comes from an
  // untyped answer.
  const bring = (from: unknown) =>
    books.done("document_action", { action: "IMPORT", params: { path: from } });
  const undone = await undo(books, correlationOf(await bring(path)));
  // The undo says where it put the file. That path, not the one first given, is what a new import
  // has to use.
  const [aside] = undone.files_set_aside as string[];
  const params = { correlation_id: correlationOf(undone) };
  const again = { action: "UNDO", params, context: { reason: "Remets-le" } };
  // Undoing the undo is no way to get the file back, but the refusal has to name the path, so the
  // caller can go on from the answer alone.
  expect(await books.call("undo_action", again, { actor: "LLM" })).toMatchObject({
    suggested_alternative: expect.stringContaining(String(aside)),
  });
  await bring(aside);
});

test("the voucher of an entry that was taken back is nothing to import", async () => {
  const desk = await openBookkeeping();
  // The two lines balance at 10, so the entry is accepted without a file being brought in.
  const written = await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${desk.year}-05-04`,
    libelle: "Don",
    justification: "Don",
    lignes: [
      { compte: "512", debit: 10 },
      { compte: "758", credit: 10 },
    ],
  });
  const undone = await undo(desk.books, correlationOf(written));
  expect(undone).toMatchObject({ status: "OK" });
  // No list at all is expected, not an empty one: nothing here was imported, so the caller must
  // not be offered a file to import again.
  expect(undone.files_set_aside).toBeUndefined();
  await desk.books.close();
});

test("what can't be taken back any more says what to do instead", async () => {
  const desk = await openBookkeeping();
  const invoice = await desk.invoice();
  // Three refusals follow, each needing the step before it: the skipped payment is fixed by
  // approval, the approved entry is then reversed, and the piece is booked again before the year
  // closes.
  const skipped = await desk.skipPayment(invoice);
  await desk.approve(invoice);
  expect(await undo(desk.books, correlationOf(skipped))).toMatchObject({
    suggested_alternative: "Contrepasser l’écriture",
  });
  const back = await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: invoice,
  });
  expect(await undo(desk.books, correlationOf(back))).toMatchObject({
    suggested_alternative: "Comptabiliser la pièce à nouveau",
  });
  await desk.correct(invoice, {});
  await desk.approve(invoice);
  const [exercise] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  const closed = await desk.done("period_action", "CLOSE", { period_id: exercise?.id });
  // The closing is tried only after the entries it wrote in journal AN are approved, since
  // approval is what this test puts in the way of an undo.
  for (const { id: header_id } of await desk.books.rows<{ id: string }>(
    "SELECT id FROM journal_entry_header WHERE journal_code = 'AN'",
  )) {
    await desk.done("accounting_action", "APPROVE_ENTRY", { header_id });
  }
  expect(await undo(desk.books, correlationOf(closed))).toMatchObject({
    suggested_alternative: "Rouvrir l’exercice",
  });
  await desk.books.close();
});

test("payments of one piece, and money that came back, are taken back in any order", async () => {
  const desk = await openBookkeeping();
  // Leaves out the ids of entries, as an undo may write them anew: what has to match is the piece,
  // the accounts and the amounts.
  const lines = () =>
    desk.books.rows(
      `SELECT source_doc_id, account_code, debit, credit FROM journal_entry_line
       JOIN journal_entry_header header ON header.id = header_id
       ORDER BY source_doc_id, header.id, line_no`,
    );
  const bill = await desk.invoice();
  // Two payments and one refund come to a single payment of 120. The refund is matched with a
  // positive 120 as well; its direction comes from the movement.
  const moves = [
    await desk.movement("04", -120),
    await desk.movement("05", -120),
    await desk.movement("06", 120),
  ];
  const before = await lines();
  // The orders pass through different remainders: the first ends with the payment of May alone,
  // the other two with the refund alone, when no payment is left for it to answer.
  for (const order of [
    [0, 2, 1],
    [1, 0, 2],
    [0, 1, 2],
  ]) {
    // Each round matches the three movements again under new correlation ids, so the list must
    // start empty.
    const done: string[] = [];
    for (const { txn_id } of moves) {
      const lignes = [{ type: "TXN", txn_id, amount: 120 }];
      const payment = { doc_id: bill, lignes };
      done.push(correlationOf(await desk.done("reconciliation_action", "RECONCILE_DOC", payment)));
    }
    for (const index of order) {
      expect(await undo(desk.books, done[index])).toMatchObject({ status: "OK" });
    }
    expect(await lines()).toEqual(before);
  }
  await desk.books.close();
});

test("a piece that was deleted comes back after the closing month was changed and put right", async () => {
  const desk = await openBookkeeping();
  const id = await desk.invoice();
  const removal = { entity: "document", action: "DELETE", params: { id } };
  const deleted = await desk.books.done("entity_action", removal);
  // The month is moved to March and then set to December, so the periods change twice while the
  // piece is away.
  for (const closing_month of [3, 12]) {
    await desk.books.done("init_fiscal_config", { siren: monthlyRegime.siren, closing_month });
  }
  expect(await undo(desk.books, correlationOf(deleted))).toMatchObject({ status: "OK" });
  // Exactly one entry: none would mean that the piece came back unbooked, two that it was booked
  // twice.
  expect(await desk.entriesOf(id)).toHaveLength(1);
  await desk.books.close();
});

test("a piece whose deletion is undone belongs to the party that bears its name since", async () => {
  const desk = await openBookkeeping();
  const id = await desk.invoice();
  const deleted = await desk.books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id },
  });
  // The second invoice names the same supplier while the first is deleted, so a party with that
  // name exists again before the undo.
  await desk.invoice({ montants: { ttc: 90, has_taxes: false } });
  expect(await undo(desk.books, correlationOf(deleted))).toMatchObject({ status: "OK" });
  expect(
    await desk.books.rows(
      `SELECT name, count(*)::int AS pieces FROM third_party party
       JOIN document ON third_party_id = party.id GROUP BY party.id`,
    ),
  ).toEqual([{ name: "SCI des Quais", pieces: 2 }]);
  // The join above leaves out a party without pieces, so this second count is what catches a
  // leftover duplicate.
  expect(await desk.books.rows("SELECT name FROM third_party")).toHaveLength(1);
  await desk.books.close();
});
