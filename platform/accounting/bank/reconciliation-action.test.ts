/*
 * Tests how bank movements, cash and private money are matched with pieces, and what is booked for
 * it. The tests share one set of books, opened once, so amounts, months and invoice numbers chosen
 * in one can matter to another. A typical test brings in a movement and an invoice, matches them
 * through a tool, and then reads the entries, the groups or the balance views. `desk.call` is used
 * where a refusal is expected or the status is examined, `desk.done` where the step just has to
 * succeed. Cancelling, correcting and reversing are tested as the way back from each match.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

const justification = "Essai";

function groupsOf(txn_ids: readonly string[]) {
  // The justification is dropped so that the rest of the metadata can be compared. An item reads
  // like "DIRECT 30", as `trim_scale` removes trailing zeros, and a movement without a group gives
  // no row.
  return desk.books.rows(
    `SELECT txn_id, metadata - 'justification' AS metadata,
       (SELECT jsonb_agg(role || ' ' || trim_scale(amount) ORDER BY item_no)
        FROM reconciliation_item WHERE group_id = recon.id) AS items
     FROM reconciliation_group recon WHERE txn_id = ANY ($1) ORDER BY created_at, id`,
    [txn_ids],
  );
}

test("a transfer between own accounts has both sides, and loses both", async () => {
  const from = await desk.movement("01", -500);
  const to = await desk.movement("01", 500, "FR7610107001011234567890129");
  const pair = { txn_id_1: from.txn_id, txn_id_2: to.txn_id, justification };
  // The same movement on both sides is no transfer and has to be refused.
  const wrong = { ...pair, txn_id_2: from.txn_id };
  expect(await desk.call("reconciliation_action", "MATCH_TXN_TO_TXN", wrong)).toMatchObject({
    status: "ERROR",
  });
  const { group_id } = await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", pair);
  // In these lines a debit is positive and a credit negative. The 500 on 580 here and the -500 on
  // the other statement cancel out.
  expect(await desk.entriesOf(from.statement)).toMatchObject([{ lines: ["512 -500", "580 500"] }]);
  expect(await desk.entriesOf(to.statement)).toMatchObject([{ lines: ["512 500", "580 -500"] }]);

  const unchanged = {
    group_id,
    items: [{ role: "TXN_TO_TXN", amount_eur: 500, metadata: { paired_txn_id: to.txn_id } }],
    justification,
  };
  // Sending the pair again unchanged is accepted. Turning it into a part of one side only is
  // refused below, since the second movement belongs to the same group.
  await desk.done("reconciliation_action", "UPDATE_ITEMS", unchanged);
  const ofOneSide = [{ role: "DIRECT", amount_eur: 500, metadata: { direct_category: "loyer" } }];
  expect(
    await desk.call("reconciliation_action", "UPDATE_ITEMS", { ...unchanged, items: ofOneSide }),
  ).toMatchObject({ message: expect.stringContaining("supprimez d’abord ce rapprochement") });
  // Cancelling through the one group takes the entries of both statements away.
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
  expect(await groupsOf([from.txn_id, to.txn_id])).toEqual([]);
  expect(await desk.entriesOf(to.statement)).toEqual([]);

  await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", pair);
  await desk.approveAll();
  const [entry] = await desk.entriesOf(to.statement);
  const reversal = { header_id: entry?.id, date_piece: `${desk.year}-01-31` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  // Only the entry of the receiving side was reversed, yet the same pair can be matched again at
  // once, so the reversal must have freed both movements.
  await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", pair);
  await desk.approveAll();
  const whole = { document_id: from.statement, date_piece: reversal.date_piece };
  // This time the reversal starts from the statement of the paying side, and again no group may be
  // left on either.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", whole);
  expect(await groupsOf([from.txn_id, to.txn_id])).toEqual([]);
  const inTransit =
    "SELECT sum(debit - credit) AS left FROM journal_entry_line WHERE account_code = '580'";
  // The sum runs over all entries in the books, reversals included. Any transfer that kept only
  // one side would show here.
  expect(await desk.books.rows(inTransit)).toEqual([{ left: 0 }]);
});

test("a movement is explained once; its parts can be changed until it is approved", async () => {
  const { statement, txn_id } = await desk.movement("02", -122);
  const id = await desk.invoice({ date_facture: `${desk.year}-02-12` });
  const payment = { role: "PAYMENT", document_id: id, amount_eur: 120 };
  const created = { txn_id, items: [payment], justification };
  // The payment explains 120 of the 122, and the group is accepted with 2 still open. The second
  // attempt is refused because the movement has a group by then.
  const { group_id } = await desk.done("reconciliation_action", "CREATE_GROUP", created);
  expect(await desk.call("reconciliation_action", "CREATE_GROUP", created)).toMatchObject({
    status: "ERROR",
  });
  // The fee is sent as text with a decimal comma, which has to be read as 2.
  const items = [payment, { role: "FEE", amount_eur: "2,00" }];
  await desk.done("reconciliation_action", "UPDATE_ITEMS", { group_id, items, justification });
  // The entry balances: -122 + 120 + 20 - 20 + 2 = 0. The payment also moves the VAT of 20 from
  // 4458 to 44566.
  expect(await desk.entriesOf(statement)).toMatchObject([
    { lines: ["512 -122", "401 120", "44566 20", "4458 -20", "627 2"] },
  ]);
  // Reads the piece afresh at each call, as the same question is asked before and after the
  // approval.
  const bookedPayment = async () => {
    const piece = await desk.books.done("document_detail", { doc_id: id });
    return (piece.reconciliation_groups as { booked: unknown }[])[0]?.booked;
  };
  expect(await bookedPayment()).toBeNull();
  await desk.approve(statement);
  const [entry] = await desk.entriesOf(statement);
  expect(await bookedPayment()).toEqual({ header_id: entry?.id, count: 1 });
  const change = { group_id, items: [payment], justification };
  // Once approved, the entry can no longer follow a change of the parts, so the answer points to a
  // reversal instead.
  expect(await desk.call("reconciliation_action", "UPDATE_ITEMS", change)).toMatchObject({
    status: "ERROR",
    suggested_alternative: "Contrepasser l’écriture",
  });
});

test("a movement without entry names the piece that holds it up", async () => {
  const { statement, txn_id } = await desk.movement("08", -1200);
  // 1000 plus 20% makes the 1200 of the movement, so a difference in the amounts is not what keeps
  // the entry from being made.
  const doc_id = await desk.invoice({
    accounting_category: "immo_materiel_informatique",
    montants: { ttc: 1200, detail_ht: [{ montant_ht: 1000, taux_tva: "20.00" }] },
  });
  const lignes = [{ type: "TXN", txn_id, amount: 1200 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes, justification });
  const detail = await desk.books.done("document_detail", { doc_id: statement });
  // The statement itself shows which piece to finish: its movement stays unposted and carries the
  // id of the invoice.
  expect(detail.bank_transactions).toMatchObject([
    { accounting_workflow_status: "unposted", unfinished_doc_id: doc_id },
  ]);
});

test("a part that tells too little is refused, and says where", async () => {
  const { statement, txn_id } = await desk.movement("12", -5);
  // Each item has one thing wrong with it. `toMatchObject` also compares the length of arrays, so
  // exactly one error must come back, with the path to that field.
  for (const [item, field] of [
    [{ role: "PAYMENT", amount_eur: 5 }, "document_id"],
    [{ role: "DIRECT", amount_eur: 5 }, "metadata"],
    [{ role: "DIRECT", amount_eur: -5 }, "amount_eur"],
  ] as const) {
    const params = { txn_id, items: [item], justification };
    expect(await desk.call("reconciliation_action", "CREATE_GROUP", params)).toMatchObject({
      status: "ERROR",
      validation_errors: [{ loc: ["items", 0, field] }],
    });
  }
  const params = { id: statement };
  // With the statement goes its unexplained movement of -5, which later tests would otherwise find
  // in the shared books.
  await desk.books.done("entity_action", { entity: "document", action: "DELETE", params });
});

test("a movement pays no more than it brought, credit notes taken off", async () => {
  // The movement of 100 fits the invoice of 120 once the credit note of 20 is taken off. The
  // payment of 120 alone is too much for it.
  const { txn_id } = await desk.movement("06", -100);
  const invoice = await desk.invoice({ numero_facture: "N-1" });
  const credit = await desk.bring("AVOIR_FOURNISSEUR", {
    numero_facture: "N-2",
    date_facture: `${desk.year}-06-02`,
    is_avoir: true,
    accounting_category: "loyer",
    rent_details: { local_type: "commercial" },
    sender: { nom: "SCI des Quais" },
    receiver: { nom: "Atelier Lumen" },
    montants: { ttc: 20, has_taxes: false, montant_non_taxable: 20 },
  });
  const payment = { role: "PAYMENT", document_id: invoice, amount_eur: 120 };
  const netted = { role: "CREDIT_NOTE", document_id: credit, amount_eur: 20 };
  const group = (items: object[]) =>
    desk.call("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
  expect(await group([payment])).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("n’est que de 100,00"),
  });
  // 130 less 30 is again the 100 of the movement, so the total is right. The refusal comes from
  // the credit note, which has only 20 to give.
  const tooMuch = { ...netted, amount_eur: 30 };
  expect(await group([{ ...payment, amount_eur: 130 }, tooMuch])).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("ne reste que 20,00"),
  });
  expect(await group([payment, netted])).toMatchObject({ status: "OK" });
  const { reconciliation_groups } = await desk.books.done("database_document", { id: credit });
  // Only the credit note counts as taken off, and taking it off is not the same as giving money
  // back.
  expect(reconciliation_groups).toMatchObject([
    { items: [{ is_taken_off: false }, { is_taken_off: true, gives_back: false }] },
  ]);
});

test("a fee was kept from money that came in, whichever sign it is told with", async () => {
  // The net amount is 100 / 1.2, so that the sale comes to 100 with its VAT.
  const sale = (month: string) =>
    desk.bring("FACTURE_CLIENT", {
      numero_facture: `Z-${month}`,
      date_facture: `${desk.year}-${month}-02`,
      accounting_category: "vente_marchandises",
      montants: taxed(100 / 1.2),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    });
  // The fee is told once as 2 and once as -2; the entry and the stored item must be the same for
  // both.
  for (const [month, fee] of [
    ["07", 2],
    ["08", -2],
  ] as const) {
    const { statement, txn_id } = await desk.movement(month, 98);
    const items = [
      { role: "PAYMENT", document_id: await sale(month), amount_eur: 100 },
      { role: "FEE", amount_eur: fee },
    ];
    await desk.done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
    // The customer owed 100 and 98 arrived, so 411 is cleared in full and the missing 2 goes to
    // 627.
    expect((await desk.entriesOf(statement))[0]?.lines).toEqual(["512 98", "411 -100", "627 2"]);
    const [kept] = await desk.books.rows(
      "SELECT amount FROM reconciliation_item JOIN reconciliation_group recon ON recon.id = group_id WHERE txn_id = $1 AND role = 'FEE'",
      [txn_id],
    );
    // The fee is kept as a negative part, because the parts have to add up to the movement: 100 -
    // 2 = 98.
    expect(kept).toEqual({ amount: -2 });
  }
});

test("the cash box pays a piece once", async () => {
  const id = await desk.invoice();
  const pay = (amount_settled: number) =>
    desk.call("reconciliation_action", "MATCH_530_CASH_PAYMENT", { doc_id: id, amount_settled });
  expect(await pay(50)).toMatchObject({ status: "OK" });
  // After the first 50 only 70 of the 120 is left, so 71 is refused and 70 settles the piece.
  expect(await pay(71)).toMatchObject({ status: "ERROR" });
  expect(await pay(70)).toMatchObject({ status: "OK" });
  expect(await pay(70)).toMatchObject({
    status: "ERROR",
    message: "Cette pièce est déjà réglée.",
  });
  // Each payment releases its share of the VAT: 20 × 50 / 120 = 8.33 and 20 × 70 / 120 = 11.67,
  // together the full 20.
  const entries = [
    { lines: ["6132 100", "4458 20", "401 -120"] },
    { lines: ["530 -50", "401 50", "44566 8.33", "4458 -8.33"] },
    { lines: ["530 -70", "401 70", "44566 11.67", "4458 -11.67"] },
  ];
  expect(await desk.entriesOf(id)).toMatchObject(entries);

  await desk.approve(id);
  const reversal = { document_id: id, date_piece: `${desk.year}-04-01` };
  const answer = await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  // The three are the entry of the invoice and one for each cash payment.
  expect(answer.output).toEqual({ data: { reversed_count: 3 } });
  expect(await desk.stageOf(id)).toBe("reversed");
  await desk.correct(id, { description: "Payé en espèces" });
  // After the correction the same three entries stand there a second time, so the cash payments
  // are booked anew with the piece and need not be told again.
  expect(await desk.entriesOf(id)).toMatchObject([...entries, ...entries]);
});

test("a movement settles its piece with the amount that it was told with", async () => {
  const [doc_id, { txn_id }] = [await desk.invoice(), await desk.movement("03", -120)];
  const { candidates } = await desk.done("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", {
    doc_id,
  });
  const told = (candidates as { txn_id: string; amount_eur: number }[]).find(
    (one) => one.txn_id === txn_id,
  );
  // The amount goes back just as the search gave it. The two actions have to agree on its sign and
  // unit, or the payment would be refused.
  const lignes = [{ type: "TXN", txn_id, amount: told?.amount_eur }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
});

test("a payment by hand waits with what was paid, without the VAT that it makes due", async () => {
  // 210 plus 20% is 252, so the VAT that the payment makes due is 42.
  const doc_id = await desk.invoice({
    accounting_category: "honoraires",
    rent_details: undefined,
    montants: { ttc: 252, has_taxes: true, detail_ht: [{ montant_ht: 210, taux_tva: "20.00" }] },
  });
  const lignes = [{ type: "PERSO", amount: 252 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  // The entry of the payment totals 294, which is the 252 paid plus the 42 of VAT moved between
  // two accounts.
  expect(
    await desk.books.rows(
      "SELECT total_debit FROM journal_entry_header WHERE source_doc_id = $1 ORDER BY 1",
      [doc_id],
    ),
  ).toEqual([{ total_debit: 252 }, { total_debit: 294 }]);
  const work = JSON.stringify(await desk.books.done("workflow_status", {}));
  // The whole answer is searched as text. Another piece in the shared books that shows 294,00
  // would break the second check, so keep that amount out of the tests before this one.
  expect(work).toContain("252,00");
  expect(work).not.toContain("294,00");
});

test("of two forms that settle one piece in the same instant, one is told of the other", async () => {
  const [cash, twice] = [await desk.invoice(), await desk.invoice()];
  const movements = [await desk.movement("04", -120), await desk.movement("04", -120)];
  const itemsOf = async (id: string) =>
    (
      await desk.books.rows<{ id: string }>(
        "SELECT id FROM reconciliation_item WHERE doc_id = $1",
        [id],
      )
    ).map((item) => item.id);
  // By default the caller says that it knew of no payment. Passing `{}` as the last argument
  // leaves that statement out.
  const pay = (doc_id: string, line: object, more: object = { known_items: [] }) =>
    desk.call("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes: [line], ...more });
  const box = { type: "CASH", amount: 50 };
  // Which of the calls gets there first is not settled, so the accepted one is put in front before
  // comparing.
  const outcome = async (calls: readonly Promise<object>[]) =>
    (await Promise.all(calls)).toSorted((a) => ("error" in a ? 1 : -1));

  // Twice 50 would fit into the 120, so the amount is no reason to refuse. The second call fails
  // because its empty `known_items` is no longer true.
  expect(await outcome([pay(cash, box), pay(cash, box)])).toMatchObject([
    { status: "OK" },
    {
      code: "outdated",
      message:
        "Noté entre-temps\u00a0: 50,00\u00a0€ en espèces pour SCI des Quais. Vérifiez avant de recommencer.",
    },
  ]);
  // Here two different movements each want to pay the whole invoice, so the conflict lies in the
  // piece and not in the movement.
  const explained = movements.map(({ txn_id }) => {
    const items = [{ role: "PAYMENT", document_id: twice, amount_eur: 120 }];
    const group = { txn_id, items, known_items: [], justification };
    return desk.call("reconciliation_action", "CREATE_GROUP", group);
  });
  expect(await outcome(explained)).toMatchObject([{ status: "OK" }, { code: "outdated" }]);
  // One item on each piece shows that the refused calls left nothing behind.
  expect([await itemsOf(cash), await itemsOf(twice)]).toMatchObject([[{}], [{}]]);

  // A correction whose answer was lost is sent again, and then says what it found.
  const [paid] = await desk.books.rows<{ group_id: string }>(
    "SELECT group_id FROM reconciliation_item WHERE doc_id = $1",
    [cash],
  );
  // Tells which item was read and which group the new payment takes the place of. Both are gone
  // after the first success, so the same request is outdated when it comes again.
  const anew = { known_items: await itemsOf(cash), replaced_group_id: paid?.group_id };
  const corrected = { type: "CASH", amount: 40 };
  expect(await pay(cash, corrected, anew)).toMatchObject({ status: "OK" });
  expect(await pay(cash, corrected, anew)).toMatchObject({
    message: expect.stringMatching(/^Modifié entre-temps.*40,00/),
  });
  // A movement that only waits is free, until somebody explains it.
  const { txn_id } = await desk.movement("04", -30);
  await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", {
    txn_id,
    resolution_action: "POST_TO_471",
  });
  const rent = await desk.invoice();
  const moved = { type: "TXN", txn_id, amount: 30 };
  expect(await pay(rent, moved)).toMatchObject({ status: "OK" });
  // The new invoice has no payment, so its `known_items` is right. It is the movement that has
  // been taken by the rent in the meantime.
  expect(await pay(await desk.invoice(), moved)).toMatchObject({
    message: expect.stringContaining("par le mouvement «\u00a0Mouvement 04\u00a0» pour SCI"),
  });
  // Whoever tells nothing of what was read pays as before.
  expect(await pay(cash, box, {})).toMatchObject({ status: "OK" });
  // The two items are the corrected 40 and this last 50, together 90 of the 120.
  expect(await itemsOf(cash)).toHaveLength(2);
});

test("a piece is only said to be lost by who knows what was told of its payment", async () => {
  const { txn_id } = await desk.movement("05", -120);
  // The second IBAN puts the inflow on another account, so that the two movements can form a
  // transfer.
  const other = await desk.movement("05", 120, "FR7610107001011234567890129");
  const lose = (more: object) =>
    desk.call("reconciliation_action", "MARK_TXN_LOST", { txn_id, reason: "Perdue", ...more });
  const sides = { txn_id_1: txn_id, txn_id_2: other.txn_id, justification };
  const { group_id } = await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", sides);
  // The caller says it knew of nothing while the transfer exists. The answer therefore tells of
  // the 120,00 instead of replacing it.
  expect(await lose({ known_items: [] })).toMatchObject({
    code: "outdated",
    message: expect.stringMatching(/^Noté entre-temps.*120,00/),
  });
  const [item] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM reconciliation_item WHERE group_id = $1",
    [group_id],
  );
  // The item and the group that is to go are both named, which is what lets the same action
  // through.
  const known = { known_items: [item?.id], replaced_group_id: group_id };
  expect(await lose(known)).toMatchObject({ status: "OK" });
  // The shared group is gone as a whole: the first movement has its new one, and the other has
  // none.
  expect(await groupsOf([txn_id, other.txn_id])).toMatchObject([
    { txn_id, metadata: { mode: "LOST_DOC" } },
  ]);
  // The known item went with the transfer, so repeating the request is refused and the answer
  // tells what stands there now.
  expect(await lose(known)).toMatchObject({ message: expect.stringContaining("une pièce perdue") });
});

test("a payment is told anew as a whole or not at all", async () => {
  const { txn_id } = await desk.movement("10", -200);
  const [doc_id, other] = [await desk.invoice(), await desk.invoice()];
  const share = (document_id: string, amount_eur: number) => ({
    role: "PAYMENT",
    document_id,
    amount_eur,
  });
  // One movement of 200 pays two invoices, 120 and 80. Retelling the first must not touch the
  // share of the second.
  const items = [share(doc_id, 120), share(other, 80)];
  const made = { txn_id, items, justification };
  const { group_id } = await desk.done("reconciliation_action", "CREATE_GROUP", made);
  const paidBy = async (id: string) =>
    (
      await desk.books.rows<{ paid: string }>(
        `SELECT source_kind || ' ' || trim_scale(amount) AS paid FROM reconciliation_item item
         JOIN reconciliation_group recon ON recon.id = group_id WHERE doc_id = $1 ORDER BY paid`,
        [id],
      )
    ).map(({ paid }) => paid);
  // Unless told otherwise, the lines replace what the first group paid for this piece.
  const tell = (lignes: object[], replaced_group_id = group_id) =>
    desk.call("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes, replaced_group_id });
  const bank = { type: "TXN", txn_id, amount: 70 };

  expect(await tell([bank, { type: "CASH", amount: 51 }])).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("Il ne reste que 50,00"),
  });
  expect(await paidBy(doc_id)).toEqual(["BANK 120"]);

  const both = [bank, { type: "CASH", amount: 30 }, { type: "PERSO", amount: 20 }];
  expect(await tell(both)).toMatchObject({ status: "OK" });
  // 70 + 30 + 20 settles the 120 exactly, and each source is a payment of its own. A line of type
  // PERSO is stored with the kind CCA.
  expect(await paidBy(doc_id)).toEqual(["BANK 70", "CASH 30", "CCA 20"]);
  expect(await paidBy(other)).toEqual(["BANK 80"]);

  const [cash] = await desk.books.rows<{ id: string }>(
    `SELECT recon.id FROM reconciliation_group recon JOIN reconciliation_item ON group_id = recon.id
     WHERE doc_id = $1 AND source_kind = 'CASH'`,
    [doc_id],
  );
  // Only the cash payment is named as replaced, so the bank's 70 and the first 20 stay, and the
  // total is 120 again.
  expect(await tell([{ type: "PERSO", amount: 30 }], cash?.id)).toMatchObject({ status: "OK" });
  expect(await paidBy(doc_id)).toEqual(["BANK 70", "CCA 20", "CCA 30"]);
});

test("money that goes back undoes its payment, with the VAT", async () => {
  const id = await desk.invoice({ date_facture: `${desk.year}-09-01`, numero_facture: "R-1" });
  // With nothing paid, it would owe more than it ever asked.
  const early = await desk.movement("09", 60);
  const items = [{ role: "PAYMENT", document_id: id, amount_eur: 60 }];
  // Both ways of telling the refund have to refuse it, whether one starts from the piece or from
  // the movement.
  for (const [action, params] of [
    ["RECONCILE_DOC", { doc_id: id, lignes: [{ type: "TXN", txn_id: early.txn_id, amount: 60 }] }],
    ["CREATE_GROUP", { txn_id: early.txn_id, items, justification }],
  ] as const) {
    expect(await desk.call("reconciliation_action", action, params)).toMatchObject({
      message: expect.stringContaining("Rien n’a encore été payé"),
    });
  }
  // The amount defaults to what moved, without its sign. A caller can claim another one, as the
  // payment of 120 from a movement of 60 below does.
  const settle = async (month: string, moved: number, amount = Math.abs(moved)) => {
    const { statement, txn_id } = await desk.movement(month, moved);
    const lignes = [{ type: "TXN", txn_id, amount }];
    const answer = await desk.call("reconciliation_action", "RECONCILE_DOC", {
      doc_id: id,
      lignes,
    });
    return { statement, answer };
  };
  // A movement pays no more than it moved.
  expect((await settle("09", -60, 120)).answer).toMatchObject({ status: "ERROR" });
  // Pays 30 more than the 120 of the invoice, so there is a surplus to send back first.
  await settle("10", -150);
  const surplus = await settle("11", 30);
  expect(surplus.answer).not.toHaveProperty("to_check");
  const half = await settle("12", 60);
  // The first 30 only returns the surplus, so no VAT moves with it. The next 60 undoes half of the
  // real payment and with it half of the VAT, 10 of 20.
  expect(await desk.entriesOf(surplus.statement)).toMatchObject([{ lines: ["512 30", "401 -30"] }]);
  expect(await desk.entriesOf(half.statement)).toMatchObject([
    { lines: ["512 60", "401 -60", "44566 -10", "4458 10"] },
  ]);
  // 150 - 30 - 60 leaves 60 paid, so 60 of the 120 is open again.
  expect(
    await desk.books.rows("SELECT open_balance_eur AS open FROM v_open_doc_balance WHERE id = $1", [
      id,
    ]),
  ).toEqual([{ open: 60 }]);
});

test("money that comes back on a credit note pays it, and is no refund of it", async () => {
  // The credit note is worth 40 with its VAT, and the supplier sends 20 of it.
  const document_id = await desk.bring("AVOIR_FOURNISSEUR", {
    numero_facture: "AV-1",
    date_facture: `${desk.year}-09-03`,
    accounting_category: "petit_materiel",
    montants: taxed(40 / 1.2),
    sender: { nom: "Quincaillerie du Port" },
    receiver: { nom: "Atelier Lumen" },
  });
  const { txn_id } = await desk.movement("09", 20);
  const tell = (role: string) => {
    const items = [{ role, document_id, amount_eur: 20 }];
    return desk.call("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification });
  };
  // Money that arrives for a credit note settles it, so the role REFUND is refused and CREDIT_NOTE
  // is the one that fits.
  expect(await tell("REFUND")).toMatchObject({ status: "ERROR" });
  expect(await tell("CREDIT_NOTE")).toMatchObject({ status: "OK" });
  // 20 of the 40 is still to come. Counted as a refund, the amount would have gone the other way.
  expect(
    await desk.books.rows("SELECT left_to_pay AS left FROM v_open_doc_balance WHERE id = $1", [
      document_id,
    ]),
  ).toEqual([{ left: 20 }]);
});

test("a payment settles the instalment of its commitment, until it is cancelled", async () => {
  const { txn_id } = await desk.movement("08", -120);
  const id = await desk.invoice({ date_facture: `${desk.year}-08-01` });
  // The lease takes over the third party of the invoice, which ties the payment to its
  // instalments.
  const [piece] = await desk.books.rows<{ third_party_id: string }>(
    "SELECT third_party_id FROM document WHERE id = $1",
    [id],
  );
  const lease = {
    type: "LEASE",
    label: "Atelier",
    start_date: `${desk.year}-07-15`,
    end_date: `${desk.year}-09-15`,
    frequency: "MONTHLY",
    period_amount: 120,
    // A form that lists no due dates leaves them to the terms.
    echeances: [],
    ...piece,
  };
  await desk.books.done("entity_action", { entity: "commitment", action: "CREATE", params: lease });
  // Reads the instalments of all commitments in the books, so no other test may leave a paid one
  // behind.
  const paid = () =>
    desk.books.rows(
      "SELECT due_date, paid_txn_id FROM commitment_schedule WHERE paid_at IS NOT NULL",
    );
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  const payment = { doc_id: id, lignes };
  const { group_id } = await desk.done("reconciliation_action", "RECONCILE_DOC", payment);
  // Of the monthly dates from 15 July on, the invoice of 1 August pays the one of 15 August, and
  // the movement is noted with it.
  expect(await paid()).toEqual([{ due_date: `${desk.year}-08-15`, paid_txn_id: txn_id }]);
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
  // Cancelling the payment must also free the instalment, or it would count as paid with no money
  // behind it.
  expect(await paid()).toEqual([]);
});

/**
 * 100 USD at 0.92 is booked as 92 euros. The tests below pay 95, which leaves a difference of 3.
 */
const goodsInDollars = {
  sender: { nom: "Bolt Inc", country_code: "US" },
  accounting_category: "achat_marchandises",
  devise: "USD",
  booking_rate: 0.92,
  fiscal_categories: [{ category_type: "type_operation_tva", value: "autres_non_imposables" }],
  montants: { ttc: 100, has_taxes: false },
};

test("a foreign invoice paid at another rate leaves nothing open", async () => {
  const { statement, txn_id } = await desk.movement("04", -95);
  const id = await desk.invoice(goodsInDollars);
  const lignes = [{ type: "TXN", txn_id, amount: 95 }];
  const { group_id } = await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: id,
    lignes,
  });
  const paid = () =>
    desk.books.rows(
      `SELECT amount, original_amount, original_currency, exchange_rate FROM reconciliation_item
       WHERE group_id = $1 ORDER BY item_no`,
      [group_id],
    );
  const before = await paid();
  // One line of 95 was sent, yet two items are stored: the payment with its currency, and the 3
  // that the other rate cost.
  expect(before).toMatchObject([{ original_currency: "USD" }, { amount: 3 }]);
  const items = [
    { role: "PAYMENT", document_id: id, amount_eur: 92 },
    { role: "FX_DIFF", amount_eur: 3 },
  ];
  // Tells the same split by hand, without currency or rate. The stored items must come out equal,
  // so an update may not lose what the caller left unsaid.
  await desk.done("reconciliation_action", "UPDATE_ITEMS", { group_id, items, justification });
  expect(await paid()).toEqual(before);
  expect(await desk.entriesOf(id)).toMatchObject([{ lines: ["607 92", "401 -92"] }]);
  // The supplier is cleared at the booked 92, and the 3 goes to 656 as a loss on the rate.
  expect(await desk.entriesOf(statement)).toMatchObject([
    { lines: ["512 -95", "401 92", "656 3"] },
  ]);
  const settled = () =>
    desk.books.rows(
      `SELECT settlement_rate AS rate, settlement_rate_date = value_date AS is_then
       FROM document, bank_transaction txn WHERE document.id = $1 AND txn.id = $2`,
      [id, txn_id],
    );
  // 95 euros for 100 USD makes 0.95, dated with the value date of the movement.
  expect(await settled()).toEqual([{ rate: 0.95, is_then: true }]);
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
  // Without the payment there is no rate. The comparison of the dates is null as well, since SQL
  // gives null when one side is null.
  expect(await settled()).toEqual([{ rate: null, is_then: null }]);

  const own = { doc_id: id, lignes: [{ type: "PERSO", amount: 95 }] };
  await desk.done("reconciliation_action", "RECONCILE_DOC", own);
  // Paid with private money, the difference is booked in the same way, but the entry belongs to
  // the invoice because there is no bank statement to carry it.
  expect(await desk.entriesOf(id)).toMatchObject([
    { lines: ["607 92", "401 -92"] },
    { lines: ["455 -95", "401 92", "656 3"] },
  ]);
});

test("foreign invoices that one movement paid at another rate leave nothing open either", async () => {
  const { statement, txn_id } = await desk.movement("05", -190);
  const invoice = (numero_facture: string) => desk.invoice({ ...goodsInDollars, numero_facture });
  // Each payment is told in full at 95, without a part for the difference.
  const items = [await invoice("B1"), await invoice("B2")].map((document_id) => ({
    role: "PAYMENT",
    document_id,
    amount_eur: 95,
  }));
  // The split is made for each invoice: 92 + 3 + 92 + 3 = 190. One sum for both would hide which
  // piece the loss belongs to.
  const entry = { lines: ["512 -190", "401 92", "656 3", "401 92", "656 3"] };
  const created = { txn_id, items, justification };
  const { group_id } = await desk.done("reconciliation_action", "CREATE_GROUP", created);
  expect(await desk.entriesOf(statement)).toMatchObject([entry]);

  // The second came later.
  await desk.done("reconciliation_action", "CANCEL_GROUP", { group_id, reason: "Erreur" });
  const first = { txn_id, items: items.slice(0, 1), justification };
  const begun = await desk.done("reconciliation_action", "CREATE_GROUP", first);
  const settled = [
    { role: "PAYMENT", document_id: items[0]?.document_id, amount_eur: 92 },
    { role: "FX_DIFF", amount_eur: 3 },
  ];
  // The first payment arrives already split into 92 and 3, the second still as a plain 95. The
  // entry must be the same as when both came together, so the known difference is not counted
  // twice.
  await desk.done("reconciliation_action", "UPDATE_ITEMS", {
    group_id: begun.group_id,
    items: [...settled, items[1]],
    justification,
  });
  expect(await desk.entriesOf(statement)).toMatchObject([entry]);
  // Without the second invoice among the items, its rate must go and that of the first must stay.
  await desk.done("reconciliation_action", "UPDATE_ITEMS", {
    group_id: begun.group_id,
    items: settled,
    justification,
  });
  const rates = () =>
    desk.books.rows(
      "SELECT settlement_rate AS rate FROM document WHERE id = ANY ($1) ORDER BY rate",
      [items.map(({ document_id }) => document_id)],
    );
  // PostgreSQL sorts nulls last here, so the rate that was kept comes first.
  expect(await rates()).toEqual([{ rate: 0.95 }, { rate: null }]);
  await desk.approve(statement);
  const reversal = { document_id: statement, date_piece: `${desk.year}-05-31` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  // Reversing the entry takes the payment back as well, and the remaining rate goes with it.
  expect(await rates()).toEqual([{ rate: null }, { rate: null }]);
});

test("a rate typed the other way round is noticed when the piece is paid", async () => {
  // At 1.1 the invoice of 1100 USD is booked as 1210 euros, while 1000 were paid. Divided by 1.1
  // it would be exactly those 1000, which gives the mistake away.
  const { txn_id } = await desk.movement("09", -1000);
  const id = await desk.invoice({
    sender: { nom: "Bolt Inc", country_code: "US" },
    devise: "USD",
    booking_rate: 1.1,
    reverse_charge: true,
    montants: { ttc: 1100, has_taxes: false },
  });
  const lignes = [{ type: "TXN", txn_id, amount: 1000 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  const [asked] = await desk.questionsOf(id);
  // The payment goes through all the same; the doubt is raised as a question on the piece, with
  // the typed rate in it.
  expect(asked?.description).toContain("combien d’euros vaut 1 USD (ici 1,1\u00a0€)");
  await desk.correct(id, { booking_rate: 0.9091 });
  // 1100 × 0.9091 = 1000.01, the cent being due to the rounded rate.
  expect((await desk.entriesOf(id))[0]?.lines).toContain("401 -1000.01");
});

test("a statement is passed over as a whole, what was settled before left as it is", async () => {
  const out = await desk.movement("05", -30);
  const into = await desk.movement("06", 40);
  const lost = await desk.movement("07", -7);
  // Settled before the batch runs, this movement stands for what the batch has to leave alone.
  await desk.done("reconciliation_action", "MARK_TXN_LOST", { txn_id: lost.txn_id, reason: "?" });
  const inflow = { txn_id: into.txn_id, resolution_action: "POST_TO_471" };
  // Only an outflow can wait on 471, so the inflow of 40 is refused.
  expect(await desk.call("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", inflow)).toMatchObject({
    status: "ERROR",
  });
  const outflows = [out, lost].map(({ txn_id }) => ({
    txn_id,
    resolution_action: "POST_TO_471",
    reason: "En attente",
  }));
  const inflows = [{ txn_id: into.txn_id, resolution_action: "MARK_PENDING", reason: "À revoir" }];
  // In the second round the outflow has its group already and the inflow its mark. Neither call
  // may fail or add anything.
  for (const _ of ["first", "again"]) {
    await desk.done("bank_action", "RESOLVE_SUPPORTING_DOCUMENTS", { items: outflows });
    await desk.done("bank_action", "RESOLVE_UNRECONCILED_INFLOWS", { items: inflows });
  }
  // The lost piece keeps its group although the batch named it, and the inflow has no row, since
  // leaving it for review makes no group.
  expect(await groupsOf([out.txn_id, into.txn_id, lost.txn_id])).toMatchObject([
    { txn_id: lost.txn_id, metadata: { mode: "LOST_DOC", lost_document: true } },
    { txn_id: out.txn_id, metadata: { mode: "WAITING_471" }, items: ["DIRECT 30"] },
  ]);
  // The lost piece stays booked on 6589, untouched by the batch, while the inflow under review has
  // no entry at all.
  expect(await desk.entriesOf(lost.statement)).toMatchObject([{ lines: ["512 -7", "6589 7"] }]);
  expect(await desk.entriesOf(into.statement)).toEqual([]);
  const asked = () => desk.questionsOf(into.statement);
  // The mark silences the question about the inflow, and reopening the movement brings it back.
  expect(await asked()).toEqual([]);
  const reopened = { txn_id: into.txn_id, resolution_action: "REOPEN" };
  await desk.done("bank_action", "RESOLVE_UNRECONCILED_INFLOW", reopened);
  expect(await asked()).toMatchObject([{ code: "unreconciled_inflow" }]);
});

test("two bank accounts never share an IBAN", async () => {
  const accounts = await desk.books.rows<{ id: string; iban: string }>(
    "SELECT id, iban FROM bank_account ORDER BY iban",
  );
  // The books need two accounts at this point. With only one, `other?.iban` would be undefined and
  // no duplicate would be tried.
  const [one, other] = accounts;
  const take = (iban: string | undefined) =>
    desk.call("bank_action", "SET_BANK_ACCOUNT_IDENTITY", { bank_account_id: one?.id, iban });
  expect(await take(other?.iban)).toMatchObject({ status: "ERROR" });
  // An IBAN typed in groups with spaces is accepted, so the refusal above was about the duplicate
  // and not about the action.
  expect(await take("FR14 2004 1010 0505 0001 3M02 606")).toMatchObject({
    status: "OK",
    data: { bank_account_id: one?.id },
  });
});

test("a piece that waits for its payment learns of a new movement", async () => {
  // No movement before this one has the amount of 84, so at first there is nothing to propose.
  const montants = {
    ttc: 84,
    has_taxes: true,
    detail_ht: [{ montant_ht: 70, taux_tva: "20.00" }],
  };
  const rent = await desk.invoice({ montants });
  const proposed = async () => (await desk.questionsOf(rent))[0]?.details?.display;
  expect(await proposed()).toBeUndefined();
  await desk.movement("03", -84);
  // Nothing was called on the invoice in between. The arrival of the movement alone must bring its
  // question up to date.
  expect(await proposed()).toHaveLength(1);
});

test("an entry that leaves no debt cannot be paid", async () => {
  const { txn_id } = await desk.movement("10", -50);
  // The lines only move 50 from 6811 to 28183 and name no supplier or customer, so there is no
  // debt that a payment could settle.
  const depreciation = await desk.bring("OD", {
    type_od: "amortissement",
    date_piece: `${desk.year}-10-31`,
    libelle: "Dotation",
    lignes: [
      { compte: "6811", debit: 50 },
      { compte: "28183", credit: 50 },
    ],
  });
  const items = [{ role: "PAYMENT", amount_eur: 50, document_id: depreciation }];
  const group = { txn_id, items, justification };
  expect(await desk.call("reconciliation_action", "CREATE_GROUP", group)).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("rien à payer"),
  });
});

test("an invoice that was paid twice says how much there is to get back", async () => {
  const doc_id = await desk.invoice();
  const told: unknown[] = [];
  // After the first 100 there is 20 left, so the second payment of 50 is 30 too much. A bank
  // movement is accepted all the same, unlike cash above the rest, because the money has already
  // left.
  for (const amount of [100, 50]) {
    const { txn_id } = await desk.movement("11", -amount);
    const lignes = [{ type: "TXN", txn_id, amount }];
    const answer = await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    told.push(answer.to_check);
  }
  // Only the second answer carries the remark; a payment that fits leaves `to_check` out.
  expect(told).toEqual([undefined, ["30,00\u00a0€ réglés en trop"]]);
});

test("what is put aside lets go of what it was matched with, and a copy's payment is the original's", async () => {
  const putAside = (document_id: string, code: string) =>
    desk.done("document_action", "RESOLVE_BLOCKING", {
      document_id,
      code,
      resolution: { action: "reject" },
    });
  // The same number and date on both invoices make the second one a suspected duplicate.
  const bill = { numero_facture: "DOUBLE", date_facture: `${desk.year}-11-12` };
  const first = await desk.invoice(bill);
  const { statement, txn_id } = await desk.movement("11", -120);
  const copy = await desk.movement("11", -120);
  // The copied statement holds a movement of the same amount and month, which must not turn up as
  // a candidate further down.
  await putAside(copy.statement, "bank_statement_duplicate");

  const second = await desk.invoice(bill);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: second, lignes });
  // The copy is rejected after it was paid, so its payment needs another piece to belong to.
  await putAside(second, "duplicate_suspect");
  const [payer] = await desk.books.rows<{ group_id: string; doc_id: string }>(
    `SELECT group_id, doc_id FROM reconciliation_item
     JOIN reconciliation_group recon ON recon.id = group_id WHERE txn_id = $1`,
    [txn_id],
  );
  // The item now names the first invoice: the payment was carried over and not dropped.
  expect(payer).toMatchObject({ doc_id: first });
  const cancelled = { group_id: payer?.group_id, reason: "Erreur" };
  await desk.done("reconciliation_action", "CANCEL_GROUP", cancelled);
  // With the payment cancelled, the statement has an unexplained movement again and falls back to
  // "qualified".
  expect(await desk.stageOf(statement)).toBe("qualified");
  // The rejected copy cannot be paid again, although the movement is free.
  expect(
    await desk.call("reconciliation_action", "RECONCILE_DOC", { doc_id: second, lignes }),
  ).toMatchObject({ status: "ERROR" });
  const found = await desk.done("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", {
    doc_id: first,
  });
  const exact = (found.candidates as { exact: boolean }[]).filter((candidate) => candidate.exact);
  // Exactly one candidate fits, the movement of the statement that was kept. That of the rejected
  // copy is not offered.
  expect(exact).toMatchObject([{ txn_id }]);

  // A payment that was booked and taken back holds its piece no longer.
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: first, lignes });
  // Approves the payment and then reverses its entry, so that the deletion below meets a piece
  // whose payment was booked once but no longer counts.
  await desk.approve(statement);
  const [payment] = await desk.entriesOf(statement);
  const reversal = { header_id: payment?.id, date_piece: `${desk.year}-12-01` };
  await desk.done("accounting_action", "REVERSE_ENTRY", reversal);
  const removal = { entity: "document", action: "DELETE", params: { id: first } };
  await desk.books.done("entity_action", { ...removal, context: { reason: "Essai" } });
  // The deletion went through, and no group of the movement is left that could point to the
  // missing piece.
  expect(await groupsOf([txn_id])).toEqual([]);
});

test("a statement read the wrong way round, once corrected, no longer pays the piece", async () => {
  const id = await desk.invoice({ numero_facture: "SENS" });
  const { statement, txn_id } = await desk.movement("10", -120);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: id, lignes });
  // Being paid is what brought the invoice to "posted", so losing the payment has to show in its
  // stage.
  expect(await desk.stageOf(id)).toBe("posted");
  const operation = {
    type: "MOUVEMENT",
    date_operation: `${desk.year}-10-20`,
    libelle: "Virement",
  };
  // The corrected line has the same amount but is now a credit. Money that came in cannot have
  // paid a supplier's invoice, so the match has to go.
  await desk.correct(statement, { operations: [{ ...operation, sens: "CREDIT", montant: 120 }] });
  expect(await desk.stageOf(id)).toBe("qualified");
});

test("a movement that needed no piece is explained as a whole also after its amount was corrected", async () => {
  const { statement, txn_id } = await desk.movement("11", -120);
  const part = (amount_eur: number, direct_category: string) => ({
    role: "DIRECT",
    amount_eur,
    metadata: { direct_category },
  });
  // The two parts add up to the 120 of the movement, so nothing is left to explain before the
  // correction.
  const items = [part(100, "urssaf"), part(20, "amende")];
  const told = { txn_id, items, justification: "Relevé" };
  await desk.done("reconciliation_action", "CREATE_GROUP", told);
  const operation = { type: "MOUVEMENT", date_operation: `${desk.year}-11-20`, libelle: "URSSAF" };
  // The corrected amount is 90 higher than the sum of the parts, and nobody tells the parts anew.
  await desk.correct(statement, { operations: [{ ...operation, sens: "DEBIT", montant: 210 }] });
  // The first part takes up the difference, 100 + 90 = 190, and the fine of 20 stays, so the entry
  // balances at 210.
  expect(await desk.entriesOf(statement)).toMatchObject([
    { lines: ["512 -210", "431 190", "6582 20"] },
  ]);
});
