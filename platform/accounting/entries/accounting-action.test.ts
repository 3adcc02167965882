/*
 * Plays whole bookkeeping stories through the tools: booking, approving, reversing, paying and
 * depreciating. One set of books is opened for all the tests and nothing resets it in between, so
 * each test finds what earlier ones left, including the tax settings that some of them change.
 * Movements are therefore spread over different months, and a few expectations depend on the order
 * of the tests. A refused `call` comes back as an answer with a status or message to look at,
 * whereas a refused `correct` throws.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { BankTransactionRecord } from "../records/bank";
import { todayIso } from "../records/days";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { correlationOf, undo } from "../testing/recorder";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

test("a pending entry follows its piece, an approved one is numbered and stays", async () => {
  const id = await desk.invoice();
  await desk.skipPayment(id);
  const [pending] = await desk.entriesOf(id);
  // Each line reads as an account and its debit less its credit, so an entry adds up to zero: 100
  // + 20 - 120. The VAT of a rent waits on 4458 until the rent is paid.
  expect(pending).toMatchObject({
    decision: "PENDING",
    lines: ["6132 100", "4458 20", "401 -120"],
  });
  await desk.correct(id, { accounting_category: "petit_materiel" });
  // Spreading `pending` demands that the entry keep its id: it is booked again in place. Equipment
  // is goods, whose VAT needn't wait for the payment, so the 20 moves from 4458 to 44566.
  expect(await desk.entriesOf(id)).toEqual([
    { ...pending, lines: ["6063 100", "44566 20", "401 -120"] },
  ]);

  await desk.done("accounting_action", "APPROVE_ENTRY", { header_id: pending?.id });
  // Approving twice isn't an error, but the second answer must carry no _correlation_id, the
  // handle by which a change is undone.
  const again = await desk.call("accounting_action", "APPROVE_ENTRY", { header_id: pending?.id });
  expect(again.presentation).not.toHaveProperty("_correlation_id");
  const next = await desk.invoice();
  await desk.skipPayment(next);
  await desk.approve(next);
  // The numbers 1 and 2 follow the order of approval. They count on no purchase having been
  // approved before, so this test has to stay ahead of the others.
  const numbers = [...(await desk.entriesOf(id)), ...(await desk.entriesOf(next))];
  expect(numbers.map(({ ecriture_num }) => ecriture_num)).toEqual(["1", "2"]);
  expect(await desk.stageOf(id)).toBe("done");
  // Once approved, the entry can't follow its piece any more, so even a change of description is
  // refused until it is reversed.
  await expect(desk.correct(id, { description: "Autre" })).rejects.toThrow(
    "Contrepassez-les d’abord",
  );
});

test("what waits in a period is approved in one go, for a month only what its VAT return counts", async () => {
  const id = await desk.invoice();
  await desk.skipPayment(id);
  // Interest carries no VAT, so this entry belongs to the year but not to what a VAT return
  // counts. That is what sets it apart from the rent above.
  const { txn_id } = await desk.movement("03", -25);
  const direct = { txn_id, category: "interets", justification: "Intérêts" };
  await desk.done("reconciliation_action", "MATCH_DIRECT", direct);
  // Approves the period of the given type that holds 15 March, and gives back how the interest
  // entry stands afterwards. Both the month and the year contain that day, so the type alone
  // decides which is taken.
  const approve = async (type: string, listed?: { readonly entry_ids: readonly string[] }) => {
    const [period] = await desk.books.rows<{ id: string }>(
      `SELECT id FROM period WHERE type = $1 AND '${desk.year}-03-15' BETWEEN start_date AND end_date`,
      [type],
    );
    // Without `listed` there is no entry_ids at all, which means everything; an empty list means
    // that nothing was shown and nothing may be approved.
    const asked = { period_id: period?.id, ...listed };
    const { still_waiting } = await desk.done("accounting_action", "APPROVE_PERIOD_ENTRIES", asked);
    // Whoever said "all" hears how many are left.
    const left = await desk.books.rows(
      "SELECT count(*)::int AS entries FROM journal_entry_header WHERE decision = 'PENDING' HAVING count(*) > 0",
    );
    // HAVING drops the row when the count is 0, so `left` is then an empty list and still_waiting
    // has to be empty as well.
    expect(still_waiting).toMatchObject(left);
    return desk.books.rows("SELECT decision FROM journal_entry_header WHERE source_txn_id = $1", [
      txn_id,
    ]);
  };
  // The month's approval takes the rent, which has VAT, and leaves the interest entry waiting.
  expect(await approve("TVA")).toEqual([{ decision: "PENDING" }]);
  expect(await desk.entriesOf(id)).toMatchObject([{ decision: "APPROVED" }]);
  // What the user wasn't shown stays a proposal.
  expect(await approve("EXERCICE", { entry_ids: [] })).toEqual([{ decision: "PENDING" }]);
  // Asked without a list, the year takes all that waits in it, and so the interest entry too.
  expect(await approve("EXERCICE")).toEqual([{ decision: "APPROVED" }]);
});

test("the user's reversal counts at once, the agent's once it is approved", async () => {
  const chosen = `${desk.year}-04-02`;
  // The four cases cross who asks with which day is given: today, none, or one picked on purpose.
  // Each works on an invoice of its own.
  for (const [actor, date_piece] of [
    ["USER", todayIso()],
    ["LLM", undefined],
    ["LLM", todayIso()],
    ["LLM", chosen],
  ] as const) {
    const id = await desk.invoice();
    await desk.skipPayment(id);
    const [pending] = await desk.entriesOf(id);
    const reversal = { header_id: pending?.id, date_piece };
    // An entry that still waits can't be reversed; the same request is accepted once the entry has
    // been approved.
    expect(await desk.call("accounting_action", "REVERSE_ENTRY", reversal)).toMatchObject({
      status: "ERROR",
    });
    await desk.approve(id);
    const answer = await desk.done("accounting_action", "REVERSE_ENTRY", reversal, actor);
    expect(answer.output).toEqual({ data: { reversed_count: 1 } });
    // The reversal is a piece of its own, linked to the invoice as a child, and its entry is found
    // by that child's id.
    const { linked_ods } = await desk.books.done("database_document", { id });
    const [link] = (linked_ods as { children: { id: string }[] }).children;
    expect(link).toMatchObject({ kind: "REVERSAL", reversal_of_header_id: pending?.id });
    const [mirrored] = await desk.entriesOf(link?.id ?? "");
    // The mirror has the same accounts with opposite signs, so both entries together leave 0 on
    // each: 100 - 100 on 6132, 20 - 20 on 4458, -120 + 120 on 401.
    expect(mirrored).toMatchObject({
      decision: actor === "USER" ? "APPROVED" : "PENDING",
      lines: ["6132 -100", "4458 -20", "401 120"],
    });
    // Today was chosen by nobody: what is neither declared nor closed goes where it stood.
    const dated = "SELECT entry_date AS day FROM journal_entry_header WHERE id = $1";
    // Only 2 April is taken as given. With today's date or none at all, the reversal falls on 12
    // March, the day of the entry it takes back.
    const day = date_piece === chosen ? chosen : `${desk.year}-03-12`;
    expect(await desk.books.rows(dated, [mirrored?.id])).toEqual([{ day }]);
    if (actor === "LLM") {
      // While the agent's reversal waits, the invoice still counts as done, and the answer names
      // the entry that has to be approved.
      expect(await desk.stageOf(id)).toBe("done");
      expect(answer.awaiting_approval).toEqual([mirrored?.id]);
      const whole = { document_id: id, date_piece };
      // In the meantime neither a second reversal, this time of the whole piece, nor a new reading
      // of it is let through. Both answers must give the waiting reversal as the reason.
      const early = [
        await desk.call("accounting_action", "REVERSE_DOCUMENT_ENTRIES", whole, actor),
        await desk.call("document_action", "ANNOTATE", {
          document_id: id,
          nature: "FACTURE_FOURNISSEUR",
          extract_json: {},
        }),
      ];
      const message = expect.stringContaining("attend d’être validée");
      expect(early).toMatchObject([{ message }, { message }]);
      await desk.approve(link?.id ?? "");
    }
    expect(await desk.stageOf(id)).toBe("reversed");
    // The refusal holds for an approved reversal too: one entry is taken back once at most.
    expect(await desk.call("accounting_action", "REVERSE_ENTRY", reversal)).toMatchObject({
      status: "ERROR",
      message: "Cette écriture a déjà une contrepassation.",
    });
    // Whoever reversed by a slip has nothing to correct.
    await desk.correct(id, actor === "USER" ? {} : { description: "Loyer de mars" });
    // The reversed entry keeps its place and a new one waits beside it. An empty correction is
    // enough for that, as the user's case shows.
    expect(await desk.entriesOf(id)).toMatchObject([{ id: pending?.id }, { decision: "PENDING" }]);
  }
});

test("what stands in a coming year is taken back there", async () => {
  // The day is counted from today and not from desk.year, so that it lies in the future whenever
  // the test runs. The year it falls in has to be opened first.
  const date = `${Number(todayIso().slice(0, 4)) + 1}-01-02`;
  const exercise = { type: "EXERCICE", period_month: date.slice(0, 7) };
  await desk.done("period_action", "INITIALIZE_PERIOD", exercise);
  const { id } = await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: date,
    libelle: "Prime",
    justification: "Essai",
    lignes: [
      { compte: "616", debit: 50 },
      { compte: "455", credit: 50 },
    ],
  });
  // A future date blocks the piece under the code date_future. It has to be confirmed before there
  // is anything to approve.
  const confirmed = { document_id: id, code: "date_future" };
  await desk.done("document_action", "RESOLVE_BLOCKING", confirmed);
  await desk.approveAll();
  const reversal = { document_id: id };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  // No day was given for the reversal, and today would lie in the wrong year: it has to fall on
  // the same 2 January as its entry.
  const days = await desk.books.rows(
    `SELECT back.entry_date AS day FROM journal_entry_header back
     JOIN journal_entry_header header ON header.id = back.reversal_of_header_id
     WHERE header.source_doc_id = $1`,
    [id],
  );
  expect(days).toEqual([{ day: date }]);
});

test("what still waits of a piece goes with its reversal, whatever is approved first", async () => {
  // An invoice paid from the manager's own pocket gives two entries at once, the purchase and its
  // payment. Only the purchase is approved below, so that one is fixed while the other still
  // waits.
  const id = await desk.invoice({ settlement_channel: "manager_personal_455" });
  const [purchase, payment] = await desk.entriesOf(id);
  expect(payment).toMatchObject({ decision: "PENDING" });
  await desk.done("accounting_action", "APPROVE_ENTRY", { header_id: purchase?.id });
  const reversal = { document_id: id };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal, "LLM");
  // The waiting payment goes as soon as the reversal is asked for, although the agent's reversal
  // isn't approved yet. Otherwise approveAll would book a payment for a purchase that is taken
  // back.
  expect(await desk.entriesOf(id)).toMatchObject([{ id: purchase?.id }]);
  await desk.approveAll();
  expect(await desk.stageOf(id)).toBe("reversed");
  expect(await desk.entriesOf(id)).toMatchObject([{ id: purchase?.id }]);
});

test("a movement approved on 471 leaves it when its piece comes", async () => {
  const { statement, txn_id } = await desk.movement("05", -120);
  // With no piece at hand, the movement is booked on the suspense account: 512 -120 against 471
  // 120. It is approved before the invoice exists.
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", {
    txn_id,
    resolution_action: "POST_TO_471",
  });
  await desk.approve(statement);
  const id = await desk.invoice();
  const found = await desk.call("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", {
    doc_id: id,
  });
  // An approved movement is still offered for the invoice. Its amount fits to the cent, and
  // WAITING_471 tells that it has to be cleared from there.
  expect(found.candidates).toMatchObject([
    { txn_id, exact: true, diff: 0, regularizable_mode: "WAITING_471" },
  ]);
  const payment = { doc_id: id, lignes: [{ type: "TXN", txn_id, amount: 120 }] };
  const first = await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  // The payment is undone and made again with the same arguments, which shows that undoing leaves
  // both the movement and the invoice free.
  expect(await undo(desk.books, correlationOf(first))).toMatchObject({ status: "OK" });
  const { group_id } = await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  // The wrong piece is taken back, and the movement waits again.
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
  // Cancelling removes the clearing but not the approved entry on 471, and the invoice goes back
  // to waiting for its payment.
  expect(await desk.entriesOf(statement)).toMatchObject([{ lines: ["512 -120", "471 120"] }]);
  expect(await desk.stageOf(id)).toBe("qualified");
  await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  const detail = await desk.books.done("database_document", { id });
  const [draft] = (detail.linked_ods as { children: { id: string }[] }).children;
  // The stage is written straight into the database, to put the clearing where REJECT_DRAFT can
  // take it. Rejecting it must free the invoice just as cancelling the group did.
  await desk.books.prepare("UPDATE document SET stage = 'draft' WHERE id = $1", [draft?.id]);
  await desk.done("document_action", "REJECT_DRAFT", {
    document_id: draft?.id,
    rejection_reason: "Erreur",
  });
  expect(await desk.stageOf(id)).toBe("qualified");
  await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  const { reconciliation_groups, linked_ods } = await desk.books.done("database_document", { id });
  expect(reconciliation_groups).toMatchObject([
    {
      metadata: {},
      clearing_doc: { nature: "OD", stage: "posted", lignes: [{ debit: 120 }, {}, {}, {}] },
    },
  ]);
  const [clearing] = (linked_ods as { children: { id: string }[] }).children;
  expect(clearing).toMatchObject({ kind: "CLEARING" });
  // The clearing debits 401 by 120 and takes the 120 off 471. As the rent is now paid, its VAT of
  // 20 moves from 4458 to 44566 in the same entry: 120 + 20 - 20 - 120 = 0.
  expect(await desk.entriesOf(clearing?.id ?? "")).toMatchObject([
    { decision: "PENDING", lines: ["401 120", "44566 20", "4458 -20", "471 -120"] },
  ]);
  const statusOf = async () => {
    const { bank_transactions } = await desk.books.done("database_document", { id: statement });
    return (bank_transactions as BankTransactionRecord[])[0]?.accounting_workflow_status;
  };
  // The clearing exists but isn't approved, so the movement still shows as clearable. It only
  // counts as settled after both approvals below.
  expect(await statusOf()).toBe("waiting_471_approved_clearable");
  await desk.approve(id);
  await desk.approve(clearing?.id ?? "");
  expect(await statusOf()).toBe("approved");
  expect(await desk.stageOf(statement)).toBe("done");
  // HAVING picks the groups with at least one line of the invoice, while the count takes in their
  // other lines too. Here these are 401 -120 from the purchase and 401 120 from the clearing,
  // which balance.
  const [lettered] = await desk.books.rows(
    `SELECT lettered.account_code, is_balanced, count(*)::int AS lines FROM lettering_group lettered
     JOIN lettering_item item ON group_id = lettered.id
     JOIN journal_entry_line line ON line.id = entry_line_id
     JOIN journal_entry_header header ON header.id = header_id
     GROUP BY lettered.id HAVING bool_or(source_doc_id = $1)`,
    [id],
  );
  expect(lettered).toEqual({ account_code: "401", is_balanced: true, lines: 2 });

  // A clearing that was taken back alone comes again; with its movement it is gone.
  const date_piece = `${desk.year}-06-30`;
  const [cleared] = await desk.entriesOf(clearing?.id ?? "");
  // Only the clearing is taken back here. The movement's own entry on 471 stands, so the movement
  // is clearable again.
  await desk.done("accounting_action", "REVERSE_ENTRY", { header_id: cleared?.id, date_piece });
  expect(await statusOf()).toBe("waiting_471_approved_clearable");
  await desk.approveAll();
  const [booked] = await desk.entriesOf(statement);
  // Now the movement's first entry is taken back as well. Nothing is left on 471 to clear, so the
  // new booking goes straight to 401 with the VAT, without a detour.
  await desk.done("accounting_action", "REVERSE_ENTRY", { header_id: booked?.id, date_piece });
  expect(await desk.entriesOf(statement)).toMatchObject([
    { lines: ["512 -120", "471 120"] },
    { decision: "PENDING", lines: ["512 -120", "401 120", "44566 20", "4458 -20"] },
  ]);
  // The sum covers the whole account, waiting lines included, and not just this movement. An
  // earlier test that left a balance on 471 would break it.
  const [suspense] = await desk.books.rows(
    `SELECT sum(debit - credit)::int AS left FROM journal_entry_line WHERE account_code = '471'`,
  );
  expect(suspense).toEqual({ left: 0 });
});

test("VAT of an approved payment follows its piece, by one more entry", async () => {
  const { statement, txn_id } = await desk.movement("07", -120);
  const id = await desk.invoice();
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  // Only the payment is approved. The purchase still waits, so the correction that follows can
  // change one of the two but not the other.
  await desk.approve(statement);
  await desk.correct(id, { accounting_category: "petit_materiel" });
  expect(await desk.entriesOf(id)).toMatchObject([{ lines: ["6063 100", "44566 20", "401 -120"] }]);
  expect(await desk.entriesOf(statement)).toMatchObject([
    { decision: "APPROVED", lines: ["512 -120", "401 120", "44566 20", "4458 -20"] },
  ]);
  const adjustments = () =>
    desk.books.rows<{ id: string }>(
      `SELECT child_id AS id FROM document_link WHERE parent_id = $1 AND kind = 'ADJUSTMENT'`,
      [id],
    );
  const [adjustment] = await adjustments();
  // The approved payment has moved 20 from 4458 to 44566, and the corrected purchase now books its
  // 20 on 44566 directly. That makes 40 on 44566 and -20 on 4458; the adjustment brings them back
  // to 20 and 0.
  expect(await desk.entriesOf(adjustment?.id ?? "")).toMatchObject([
    { decision: "PENDING", lines: ["44566 -20", "4458 20"] },
  ]);
  await desk.correct(id, { accounting_category: "loyer" });
  // As a rent again, the purchase has its VAT on 4458 and the payment is right as it stands, so
  // the waiting adjustment disappears.
  expect(await adjustments()).toEqual([]);

  // Taken back, the payment is open again: nothing is left to adjust.
  await desk.correct(id, { accounting_category: "petit_materiel" });
  const [payment] = await desk.entriesOf(statement);
  const reversal = { header_id: payment?.id, date_piece: `${desk.year}-07-31` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  expect(await adjustments()).toEqual([]);
  // The statement still lists its approved entry and nothing new: the movement is unexplained
  // again, so there is nothing to book yet.
  expect(await desk.entriesOf(statement)).toMatchObject([{ decision: "APPROVED" }]);
  const open = "SELECT reconciliation_status AS status FROM v_transaction_list WHERE id = $1";
  expect(await desk.books.rows(open, [txn_id])).toEqual([{ status: "unreconciled" }]);
  // Even with its entry reversed, the statement can't be deleted: what was approved stays in the
  // books.
  const remove = { entity: "document", action: "DELETE", params: { id: statement } };
  expect(await desk.books.call("entity_action", remove)).toMatchObject({
    error: expect.stringContaining("reste dans la comptabilité"),
  });
});

test("a payment that is taken back is open again everywhere, and booked anew once it is explained", async () => {
  const { statement, txn_id } = await desk.movement("06", -120);
  const doc_id = await desk.invoice({ numero_facture: "S-06" });
  const payment = { doc_id, lignes: [{ type: "TXN", txn_id, amount: 120 }] };
  // Reads the state from three sides: the movement's status, the bank balance at the end of the
  // year, and what is still open on the invoice.
  const open = async () => {
    const [told] = await desk.books.rows(
      `SELECT reconciliation_status AS movement, bank_balance($3)::int AS bank,
         (SELECT open_balance_eur FROM v_open_doc_balance WHERE id = $2) AS piece
       FROM v_transaction_list WHERE id = $1`,
      [txn_id, doc_id, `${desk.year}-12-31`],
    );
    return told;
  };
  // This is taken once the movement and the invoice exist but before the payment joins them, so
  // that it can be compared whole after the reversal.
  const before = await open();
  expect(before).toMatchObject({ movement: "unreconciled", piece: 120 });
  const { group_id } = await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  await desk.approveAll();
  const cancel = { group_id, reason: "Erreur" };
  // An approved payment can't simply be cancelled; it has to be reversed, and the reversal opens
  // it again.
  expect(await desk.call("reconciliation_action", "CANCEL_GROUP", cancel)).toMatchObject({
    status: "ERROR",
  });
  const [entry] = await desk.entriesOf(statement);
  const reversal = { header_id: entry?.id, date_piece: `${desk.year}-06-30` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  expect(await open()).toEqual(before);
  await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  const lines = ["512 -120", "401 120", "44566 20", "4458 -20"];
  // The second payment gets a new entry with the same lines. The approved one remains beside it,
  // as its reversal is kept apart from the statement.
  expect(await desk.entriesOf(statement)).toMatchObject([
    { decision: "APPROVED", lines },
    { decision: "PENDING", lines },
  ]);
});

test("a correction that is taken back waits again, beside its reversal", async () => {
  const { statement, txn_id } = await desk.movement("08", -15);
  const wait = { txn_id, resolution_action: "POST_TO_471" };
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", wait);
  await desk.approve(statement);
  const direct = { txn_id, category: "services_bancaires", justification: "Frais" };
  // The entry on 471 is already approved, so explaining the movement can't change it. The
  // explanation becomes a separate correction in the journal OD.
  await desk.done("reconciliation_action", "MATCH_DIRECT", direct);
  const corrections = () =>
    desk.books.rows<{ id: string }>(
      `SELECT id, decision, to_char(entry_date, 'MM-DD') AS day FROM journal_entry_header
       WHERE source_txn_id = $1 AND journal_code = 'OD' ORDER BY created_at`,
      [txn_id],
    );
  const header_id = (await corrections())[0]?.id;
  await desk.done("accounting_action", "APPROVE_ENTRY", { header_id });
  const reversal = { header_id, date_piece: `${desk.year}-10-05` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  // The first correction keeps its day, 20 August, while the one that waits again takes the day of
  // the reversal, 5 October. Exactly two rows are expected, so the reversal itself must not turn
  // up among them.
  expect(await corrections()).toMatchObject([
    { decision: "APPROVED", day: "08-20" },
    { decision: "PENDING", day: "10-05" },
  ]);
});

test("a statement that is taken back as a whole is asked for again, and so is what it paid", async () => {
  // Gives the count that the user is shown together with the unreconciled movements themselves, so
  // that the two can't drift apart unnoticed.
  const waiting = async () => {
    const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
    const listed = await desk.books.rows(
      "SELECT id FROM v_transaction_list WHERE reconciliation_status = 'unreconciled' ORDER BY id",
    );
    return [Object(presentation).inventory.transactions, listed];
  };
  // Taken before the statement is brought in: after its reversal, its movement must be gone from
  // both the count and the list.
  const before = await waiting();
  const { statement, txn_id } = await desk.movement("09", -120);
  const doc_id = await desk.invoice({ numero_facture: "S-09" });
  const payment = { doc_id, lignes: [{ type: "TXN", txn_id, amount: 120 }] };
  await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  await desk.approveAll();
  // This reverses by document_id, the whole statement and not one entry, so the statement itself
  // no longer counts. September is asked for again and the invoice is open for its full 120.
  const reversal = { document_id: statement, date_piece: `${desk.year}-09-30` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  const open = "SELECT open_balance_eur AS open FROM v_open_doc_balance WHERE id = $1";
  expect(await desk.books.rows(open, [doc_id])).toEqual([{ open: 120 }]);
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  expect(JSON.stringify(presentation)).toContain(` : septembre ${desk.year}`);
  // Nobody can explain its movement any more.
  expect(await waiting()).toEqual(before);

  const [file] = await desk.books.rows<{ extract_json: object }>(
    `SELECT extract_json FROM source_file JOIN document ON source_file_id = source_file.id
     WHERE document.id = $1`,
    [statement],
  );
  // The stored data is handed in again unchanged, as if the same statement had been read anew.
  const reading = { document_id: statement, nature: "RELEVE_BANCAIRE", ...file };
  await desk.done("document_action", "ANNOTATE", reading, "LLM");
  // The same payment works again with the old txn_id, so the movement has to come back under the
  // id it had.
  await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  expect(await desk.entriesOf(statement)).toMatchObject([
    { decision: "APPROVED" },
    { decision: "PENDING", lines: expect.arrayContaining(["512 -120", "401 120"]) },
  ]);
});

test("a line that was read by mistake leaves its statement once its entry is taken back", async () => {
  // The two lines differ only in their day, as when one charge was read twice.
  const line = (day: string) => ({
    type: "MOUVEMENT",
    libelle: "FRAIS",
    sens: "DEBIT",
    montant: 15,
    date_operation: `${desk.year}-02-${day}`,
  });
  const iban = "FR7630006000011234567890189";
  const id = await desk.bring("RELEVE_BANCAIRE", { iban, operations: [line("03"), line("04")] });
  const movements = () =>
    desk.books.rows<{ id: string }>(
      "SELECT id FROM v_transaction_list WHERE label = 'FRAIS' ORDER BY value_date",
    );
  const justification = "Frais";
  const explained = (txn_id = "") => ({ txn_id, category: "services_bancaires", justification });
  // Sorted by day, the first is that of 3 February, which stays, and the second that of 4
  // February, which is to go.
  const [kept, gone] = await movements();
  for (const one of [kept, gone]) {
    await desk.done("reconciliation_action", "MATCH_DIRECT", explained(one?.id));
  }
  await desk.approve(id);
  const correct = () => desk.correct(id, { operations: [line("03")] });
  // Dropping a line whose entry is approved is refused, and the refusal says to reverse the entry
  // first.
  await expect(correct()).rejects.toThrow("Contrepassez-la d’abord");
  const [, doubled] = await desk.entriesOf(id);
  const reversal = { header_id: doubled?.id, date_piece: `${desk.year}-02-28` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  // With the second entry reversed, the very same correction passes. One movement is left, and the
  // statement still counts as done.
  await correct();
  expect(await movements()).toHaveLength(1);
  expect(await desk.stageOf(id)).toBe("done");
  // Another window may show it still.
  expect(
    await desk.call("reconciliation_action", "MATCH_DIRECT", explained(gone?.id)),
  ).toMatchObject({
    message: expect.stringContaining("n’existe plus"),
  });
});

test("VAT of a payment that waits follows when another one is taken back", async () => {
  const doc_id = await desk.invoice();
  const pay = async (month: string) => {
    // A payment of 10.04 on an invoice of 120 with 20 of VAT carries 10.04 × 20 / 120 = 1.673. The
    // amount is chosen so that rounding shows.
    const { statement, txn_id } = await desk.movement(month, -10.04);
    const lignes = [{ type: "TXN", txn_id, amount: 10.04 }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    return statement;
  };
  const approved = await pay("11");
  await desk.approve(approved);
  const waiting = await pay("10");
  const vat = async () => (await desk.entriesOf(waiting))[0]?.lines[2];
  // Both payments together carry 20.08 × 20 / 120 = 3.347, rounded to 3.35. The approved one has
  // 1.67, so 1.68 is left for the second.
  expect(await vat()).toBe("44566 1.68");
  const [payment] = await desk.entriesOf(approved);
  const reversal = { header_id: payment?.id, date_piece: `${desk.year}-11-30` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  // With the other payment taken back, this one stands alone and gets its own rounded share of
  // 1.67. The waiting entry has to be booked again although nobody touched it.
  expect(await vat()).toBe("44566 1.67");
});

test("a charge stays on its day when its payment is taken back in a later month", async () => {
  const doc_id = await desk.invoice();
  const paid = { doc_id, amount_settled: 120 };
  const { group_id } = await desk.done("reconciliation_action", "MATCH_455_DOC_PAYMENT", paid);
  const waiting = () =>
    desk.books.rows<{ id: string; journal: string; day: string }>(
      `SELECT id, journal_code AS journal, to_char(entry_date, 'MM-DD') AS day
       FROM journal_entry_header WHERE source_doc_id = $1 AND decision = 'PENDING'
       ORDER BY journal_code`,
      [doc_id],
    );
  // The rows are sorted by journal, and the purchase in AC comes first, so the second row is the
  // payment.
  const header_id = (await waiting())[1]?.id;
  await desk.done("accounting_action", "APPROVE_ENTRY", { header_id });
  const reversal = { header_id, date_piece: `${desk.year}-05-04` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
  // The payment was taken back in May and its group cancelled, yet the purchase still waits on 12
  // March. Exactly one row is expected, so nothing of the payment may wait any more.
  expect(await waiting()).toMatchObject([{ journal: "AC", day: "03-12" }]);
});

test("an entry on an unknown account waits for a correction, and says so", async () => {
  const id = await desk.bring("OD", {
    type_od: "autre",
    date_piece: `${desk.year}-09-30`,
    libelle: "Reclassement",
    lignes: [
      { compte: "4719", debit: 5 },
      { compte: "512", credit: 5 },
    ],
  });
  const { document } = await desk.books.done("database_document", { id });
  // The account 4719 isn't in the chart, so no entry can be made. The piece stops at `reconciled`,
  // and the reason names the nearest account that can be used.
  expect(document).toMatchObject({
    stage: "reconciled",
    blocking_reasons: [
      {
        code: "posting_error",
        description: "Le compte 4719 n’existe pas dans le plan comptable\u00a0: prenez le 471.",
      },
    ],
  });
});

test("an asset is written off once for each year that the books hold", async () => {
  const asset = {
    label: "Ordinateur",
    acquisition_date: `${Number(desk.year) - 1}-01-01`,
    acquisition_amount: 1800,
    account_code: "2183",
    useful_life_months: 36,
  };
  const computer = { accounting_category: "immo_materiel_informatique" };
  const purchase = await desk.invoice(computer);
  // Both assets cost the same, but only the second hangs on the purchase that is reversed below.
  // Were it still written off, the amount would be twice as high.
  for (const params of [asset, { ...asset, label: "Écran", source_doc_id: purchase }]) {
    await desk.books.done("entity_action", { entity: "fixed_asset", action: "CREATE", params });
  }
  // The second one went back to its seller.
  await desk.approve(purchase);
  const reversal = { document_id: purchase, date_piece: `${desk.year}-04-02` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  const [exercise] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  // Asked for twice, the depreciation may be posted only once: the query below has to find a
  // single document.
  for (const _ of [1, 2]) {
    await desk.done("accounting_action", "POST_DEPRECIATION", { period_id: exercise?.id }, "LLM");
  }
  const posted = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE metadata->>'type_od' = 'amortissement'",
  );
  expect(posted).toHaveLength(1);
  // 1800 over 36 months is 50 a month, so twelve months make 600. The screen that went back adds
  // nothing.
  expect(await desk.entriesOf(posted[0]?.id ?? "")).toMatchObject([
    { decision: "PENDING", lines: ["6811 600", "28183 -600"] },
  ]);

  // Asked for before its year has ended, it would be there twice.
  const [running] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND current_date BETWEEN start_date AND end_date",
  );
  // A year that is still running is refused, whichever day the test is run on, since the period is
  // looked up by current_date.
  expect(
    await desk.call("accounting_action", "POST_DEPRECIATION", { period_id: running?.id }, "LLM"),
  ).toMatchObject({ message: expect.stringContaining("n’est pas terminé") });

  // Whoever sends one back later is told what stays.
  const bought = await desk.invoice(computer);
  const screen = { ...asset, label: "Écran", source_doc_id: bought };
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "CREATE",
    params: screen,
  });
  await desk.approve(bought);
  // Now there is a new screen whose purchase stands, so the same year has something to write off
  // again.
  await desk.done("accounting_action", "POST_DEPRECIATION", { period_id: exercise?.id });
  const sentBack = { document_id: bought, date_piece: `${desk.year}-04-02` };
  const cash = { doc_id: bought, amount_settled: 120 };
  await desk.done("reconciliation_action", "MATCH_530_CASH_PAYMENT", cash);
  await desk.approveAll();
  const payment = (await desk.entriesOf(bought)).find(({ lines }) => lines[0] === "530 -120");
  const unpaid = { header_id: payment?.id, date_piece: sentBack.date_piece };
  // Taking back only the cash payment leaves the purchase in place, so there is nothing to say
  // about the asset.
  expect(await desk.done("accounting_action", "REVERSE_ENTRY", unpaid)).not.toHaveProperty(
    "to_check",
  );
  // Here the purchase itself goes, but its approved depreciation doesn't go with it. The answer
  // has to say so.
  expect(await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", sentBack)).toMatchObject({
    to_check: ["Ses amortissements restent dans les comptes\u00a0: retirez-les aussi."],
  });
});

test("equipment follows its invoice until its depreciation is approved", async () => {
  // Builds the amounts of a bill from its net lines, so that total and lines always agree: 900 and
  // 900 make 1800 net and 2160 with VAT.
  const priced = (...nets: number[]) => {
    const ht = nets.reduce((sum, net) => sum + net, 0);
    return {
      montants: {
        ttc: ht * 1.2,
        has_taxes: true,
        detail_ht: [{ montant_ht: ht, taux_tva: "20.00" }],
      },
      lignes_economiques: nets.map((montant_ht) => ({
        description: "Écran",
        montant_ht,
        taux_tva: "20.00",
        accounting_category: "immo_materiel_informatique",
      })),
    };
  };
  const bill = await desk.invoice({
    accounting_category: "immo_materiel_informatique",
    ...priced(900, 900),
  });
  const bought = `${desk.year}-03-12`;
  // A has the bill's day and the price of a line, B has a day of its own, and C has an amount that
  // matches no line. Each must follow the bill only where it agreed with it.
  for (const [label, acquisition_date, acquisition_amount] of [
    ["A", bought, 900],
    ["B", `${desk.year}-04-01`, 900],
    ["C", bought, 850],
  ] as const) {
    const params = {
      label,
      acquisition_date,
      acquisition_amount,
      account_code: "2183",
      useful_life_months: 36,
      source_doc_id: bill,
    };
    await desk.books.done("entity_action", { entity: "fixed_asset", action: "CREATE", params });
  }
  // One text for each asset: its label, day and amount, and the sum of its schedule. The last two
  // must stay equal, which shows that the schedule was worked out again too.
  const recorded = async () =>
    (
      await desk.books.rows<{ text: string }>(
        `SELECT concat_ws(' ', label, to_char(acquisition_date, 'MM-DD'),
           trim_scale(acquisition_amount), trim_scale(sum(amount))) AS text
         FROM fixed_asset asset JOIN depreciation_schedule ON fixed_asset_id = asset.id
         WHERE source_doc_id = $1 GROUP BY asset.id ORDER BY label`,
        [bill],
      )
    ).map(({ text }) => text);
  const asTyped = ["A 03-12 900 900", "B 04-01 900 900", "C 03-12 850 850"];
  expect(await recorded()).toEqual(asTyped);

  const correction = { ...priced(900, 1800), date_facture: `${desk.year}-03-20` };
  const corrected = await desk.correct(bill, correction);
  // A and C move to 20 March with the bill, B keeps its 1 April. The second line rises from 900 to
  // 1800 and takes B with it, while the 850 typed for C stays.
  expect(await recorded()).toEqual(["A 03-20 900 900", "B 04-01 1800 1800", "C 03-20 850 850"]);
  // Undoing the correction must bring back the assets as well as the bill, since both changed
  // under one correlation.
  await undo(desk.books, correlationOf(corrected));
  expect(await recorded()).toEqual(asTyped);

  const [exercise] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  await desk.done("accounting_action", "POST_DEPRECIATION", { period_id: exercise?.id });
  const waiting = await desk.books.rows<{ id: string }>(
    `SELECT DISTINCT source_doc_id AS id FROM depreciation_schedule
     JOIN journal_entry_header header ON header.id = posted_header_id WHERE decision = 'PENDING'`,
  );
  // Approving the waiting depreciation is what fixes the assets; merely posting it wouldn't show
  // the difference.
  for (const { id } of waiting) await desk.approve(id);
  await desk.correct(bill, correction);
  // The same correction that moved all three before now leaves them as they were typed.
  expect(await recorded()).toEqual(asTyped);
});

test("a sole trader's contributions are a charge, and his money is his own", async () => {
  // The settings are written straight into the database and stay for the tests that follow, so
  // from here on the company is a sole trader's.
  await desk.books.prepare(
    "UPDATE fiscal_settings SET caisse_retraite = 'SSI', regime_imposition = 'IR'",
  );
  await desk.books.prepare("UPDATE company SET legal_form = 'Entrepreneur individuel'");
  // Contributions are a charge on 646. What the owner pays himself, by whatever category, goes to
  // 108, his own account, and daily allowances come in on 758.
  for (const [month, category, account, amount] of [
    ["11", "urssaf", "646", -500],
    ["12", "remboursement_cca", "108", -500],
    ["10", "remuneration_gerant", "108", -500],
    ["09", "pas_salaries", "108", -500],
    ["08", "indemnites_journalieres", "758", 500],
  ] as const) {
    const { statement, txn_id } = await desk.movement(month, amount);
    const params = { txn_id, category, justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    // The bank line has the sign of the movement and the other line the opposite one: -500 on 512
    // stands against 500 on 646.
    expect(await desk.entriesOf(statement)).toMatchObject([
      { lines: [`512 ${amount}`, `${account} ${-amount}`] },
    ]);
  }
  const car = { label: "Clio", vehicle_type: "auto", puissance_cv: 5, is_electric: false };
  const { id: vehicle_id } = await desk.done("ik_action", "ADD_VEHICLE", car);
  const trips = { vehicle_id, km: 100, period: `${desk.year}-03` };
  const { id: claim } = await desk.done("ik_action", "CREATE", trips);
  // The mileage claim has to get as far as `posted` under these settings too, without being
  // stopped on its way.
  expect(await desk.stageOf(String(claim))).toBe("posted");
  const { categories } = await desk.done("reconciliation_action", "LIST_DIRECT_CATEGORIES", {});
  // The category keeps its name but is shown as a private withdrawal, since a sole trader has no
  // partner's account to be repaid from.
  const ownMoney = {
    category: "remboursement_cca",
    label: "Prélèvement personnel",
    side: "OUT",
  };
  expect(categories).toContainEqual(expect.objectContaining(ownMoney));
  const lunch = await desk.bring("FRAIS", {
    date_frais: `${desk.year}-03-04`,
    emetteur: "Bistrot du Port",
    accounting_category: "restaurant_affaires",
    meal_details: { meal_context: "seul" },
    settlement_channel: "bank",
    montants: { ttc: 31.3, has_taxes: false },
  });
  await desk.skipPayment(lunch);
  // The tax office takes what lies between a meal at home and its own limit.
  expect(await desk.entriesOf(lunch)).toMatchObject([
    { lines: ["6256 15.65", "108 15.65", "401 -31.3"] },
  ]);
});

test("what waits for approval follows the company's tax regime", async () => {
  const rent = await desk.invoice();
  await desk.skipPayment(rent);
  // Sets the regime and reads the entry of the same rent again. The invoice itself isn't touched,
  // so a difference can only come from the regime.
  const linesUnder = async (regime_tva: string) => {
    const regime = { siren: "123456789", regime_tva, assujetti_tva: regime_tva !== "FRANCHISE" };
    await desk.books.done("init_fiscal_config", regime);
    return (await desk.entriesOf(rent)).map(({ lines }) => lines);
  };
  // Without VAT to recover, the whole 120 is a charge.
  expect(await linesUnder("FRANCHISE")).toEqual([["6132 120", "401 -120"]]);
  // Going back must split the amount again, and it also leaves the books under a regime with VAT
  // for the tests below.
  expect(await linesUnder("MENSUEL")).toEqual([["6132 100", "4458 20", "401 -120"]]);
});

test("what someone decides on the VAT of a purchase goes into its entry", async () => {
  const id = await desk.invoice();
  await desk.skipPayment(id);
  const choice = { doc_id: id, rule_key: "standard", rate: 100, tva_deductible: false };
  await desk.done("qualification_action", "SET_RATE", choice);
  // The VAT was declared not deductible, so its 20 joins the charge: 6132 goes from 100 to 120 and
  // the line on 4458 disappears.
  expect(await desk.entriesOf(id)).toMatchObject([{ lines: ["6132 120", "401 -120"] }]);
});

test("a third party with another name has it on what waits for approval, and may end a doubt", async () => {
  const rent = await desk.invoice({ sender: { nom: "Quai Nord" } });
  await desk.skipPayment(rent);
  const change = async (action: string, params: object) => {
    const call = { entity: "third_party", action, params, context: { reason: "Essai" } };
    return String((await desk.books.done("entity_action", call)).id);
  };
  // The new party's name differs from Quai Nord only by SAS, so an invoice from Quai Nord could
  // mean either of them.
  const other = await change("CREATE", { name: "Quai Nord SAS", role: "SUPPLIER" });
  const unclear = await desk.invoice({ sender: { nom: "Quai Nord" }, numero_facture: "QN-2" });
  expect(await desk.stageOf(unclear)).toBe("extracted");
  await change("PATCH", { id: other, patch: { name: "Quai Sud" } });
  // Renaming the other party leaves one that fits. The invoice goes on by itself, without being
  // corrected.
  expect(await desk.stageOf(unclear)).toBe("qualified");

  const sql = "SELECT third_party_id AS id FROM document WHERE id = $1";
  const [party] = await desk.books.rows<{ id: string }>(sql, [rent]);
  await change("PATCH", { id: party?.id, patch: { name: "Quai Ouest" } });
  expect(
    await desk.books.rows("SELECT label FROM journal_entry_header WHERE source_doc_id = $1", [
      rent,
    ]),
  ).toEqual([{ label: expect.stringMatching(/^Quai Ouest /) }]);

  // Written by hand, an entry names its parties itself, and so do its payments.
  const written = await desk.bring("OD", {
    type_od: "autre",
    date_piece: `${desk.year}-05-02`,
    libelle: "Avance",
    lignes: [
      { compte: "455", debit: 10 },
      { compte: "401", tiers_name: "Quai Ouest", credit: 10 },
    ],
  });
  // Approved before the renaming, so this entry shows that the party is still found from a fixed
  // entry and from a later payment of it.
  await desk.approve(written);
  const { statement, txn_id } = await desk.movement("06", -10);
  const items = [{ role: "PAYMENT", document_id: written, amount_eur: 10 }];
  const group = { txn_id, items, justification: "Essai" };
  await desk.done("reconciliation_action", "CREATE_GROUP", group);
  await change("PATCH", { id: party?.id, patch: { name: "Quai Est" } });
  // The join drops lines without a party, such as those on 455 and 512. What remains is one line
  // of the written entry and one of its payment, and both must lead to the same renamed party.
  expect(
    await desk.books.rows(
      `SELECT name FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       JOIN third_party party ON party.id = third_party_id WHERE source_doc_id = ANY ($1)`,
      [[written, statement]],
    ),
  ).toEqual([{ name: "Quai Est" }, { name: "Quai Est" }]);
});

test("an approved payment keeps its bank account, and is told when its piece is taken back", async () => {
  const rent = await desk.invoice({ date_facture: `${desk.year}-11-02`, numero_facture: "N-11" });
  const { statement, txn_id } = await desk.movement("11", -120);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: rent, lignes });
  await desk.approveAll();
  // Another IBAN would move approved entries to another bank account, so the correction is
  // refused.
  await expect(desk.correct(statement, { iban: "FR7610107001011234567890129" })).rejects.toThrow(
    "écritures validées",
  );
  const reversal = { document_id: rent, date_piece: `${desk.year}-11-30` };
  const answer = await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  // Only the purchase is taken back. The payment stays booked, and the answer has to point that
  // out, as nothing else here would.
  expect(answer.to_check).toEqual([expect.stringContaining("règlement reste comptabilisé")]);
});

test("the agent takes a private purchase back by what the answers name, without asking twice", async () => {
  const id = await desk.invoice({
    numero_facture: "PERSO",
    date_facture: `${desk.year}-11-03`,
    accounting_category: "petit_materiel",
  });
  const { statement, txn_id } = await desk.movement("11", -120, undefined, `${desk.year}-11-06`);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  await desk.approveAll();
  // Acts as the agent and then approves, one by one, just those entries that the answer lists. If
  // an answer left one out, it would stay waiting and the next step would fail.
  const act = async (tool: string, action: string, params: object) => {
    const answer = await desk.done(tool, action, params, "LLM");
    for (const header_id of answer.awaiting_approval as string[]) {
      await desk.done("accounting_action", "APPROVE_ENTRY", { header_id }, "LLM");
    }
    return answer;
  };
  const [payment] = await desk.entriesOf(statement);
  const { to_check } = await act("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: id,
  });
  // The hint has to carry the header_id of the payment itself, since that is what the agent needs
  // for its next call.
  expect(to_check).toEqual([expect.stringContaining(`header_id ${payment?.id}`)]);
  await act("accounting_action", "REVERSE_ENTRY", { header_id: payment?.id });
  const category = "depense_personnelle_associe";
  // The movement is open again after its reversal, so it can be explained anew as a private
  // expense without a piece.
  await act("reconciliation_action", "MATCH_DIRECT", { txn_id, category, justification: "Jouets" });
  // The reversed payment stays first and the private expense follows, already approved through
  // act. Its account depends on the legal form: 108 for the sole trader set up by an earlier test,
  // 455 if this test runs alone.
  expect(await desk.entriesOf(statement)).toMatchObject([
    { id: payment?.id },
    { decision: "APPROVED", lines: ["512 -120", expect.stringMatching(/^(108|455) 120$/)] },
  ]);
});
