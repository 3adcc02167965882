/*
 * Follows what becomes of entries, VAT and opening balances when bills, payments and corrections
 * cross the end of a month or a year. `desk` keeps its state from one test to the next, so the
 * tests that use it must run in the order they stand: later sums count the debts, the rent and the
 * late purchases of earlier ones. `other` goes back to its starting state through `openApart`, for
 * tests with closings or settings of their own. Steps are taken through tool calls, and results
 * are read from their answers, the tables or `form_cell_values`.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { addDays, todayIso } from "../records/days";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { correlationOf, undo } from "../testing/recorder";

let desk: Bookkeeping;
let other: Bookkeeping;
let restart: () => Promise<void>;
beforeAll(async () => {
  desk = await openBookkeeping();
  other = await openBookkeeping();
  // `keep` is called before a test has touched `other`, so what `restart` goes back to is the
  // state of newly opened books.
  restart = await other.books.keep();
});
afterAll(async () => {
  await desk.books.close();
  await other.books.close();
});

/** Empty books, for tests that close years or change settings. */
async function openApart() {
  // The same object is handed out each time, so a test must not hold on to books it got from an
  // earlier call.
  await restart();
  return other;
}

/**
 * `desk` is assigned only in `beforeAll`, so this works inside a test but would fail while the
 * module loads.
 */
const inYear = (day: string) => `${desk.year}-${day}`;

/** Such books whose year in work began months ago, and the last day of the one before. */
async function openWithinYear() {
  const own = await openApart();
  // The closing day is chosen so that the year in work began at least six months ago. In September
  // it closes on 31 December and began on 1 January; in March it closes on 30 June and began on 1
  // July. Days a few weeks after `end_date` have therefore passed whenever the tests run.
  const [closing_month, closing_day] = Number(todayIso().slice(5, 7)) > 6 ? [12, 31] : [6, 30];
  const regime = { ...monthlyRegime, closing_month, closing_day };
  const { exercises } = await own.books.done("init_fiscal_config", regime);
  const [{ end_date }] = exercises as [{ end_date: string }];
  return { own, end_date };
}

test("payments of what was owed before the books began go to the opening balances", async () => {
  // `side` is spread last, so the one amount it names replaces its zero.
  const owed = (compte: string, tiers_name: string, side: object) => ({
    compte,
    tiers_name,
    debit: 0,
    credit: 0,
    ...side,
  });
  const opening = await desk.bring("OPENING_BALANCES", {
    date_piece: inYear("01-01"),
    lignes: [
      { compte: "101300", debit: 0, credit: 100 },
      { compte: "706000", debit: 0, credit: 900 },
      { compte: "622600", debit: 400, credit: 0 },
      owed("411AUBERGE", "Auberge du Pont", { debit: 1200 }),
      owed("401", "Papeterie Claire", { credit: 100 }),
      owed("401", "Garage Morel", { credit: 500 }),
    ],
  });
  // The 900 earned less the 400 spent leaves 500, carried to 120 as a credit. The two debts on 401
  // stay separate lines, so that each can be paid by itself. Together the lines come to zero: 1200
  // - 100 - 100 - 500 - 500.
  expect((await desk.entriesOf(opening))[0]?.lines).toEqual([
    "101 -100",
    "411 1200",
    "401 -100",
    "401 -500",
    "120 -500", // what the former year earned
  ]);
  await desk.approve(opening);
  const operations = [
    ["AUBERGE DU PONT", "CREDIT", 1200],
    ["PRLV GARAGE MOREL 1/2", "DEBIT", 300],
  ].map(([libelle, sens, montant]) => ({
    type: "MOUVEMENT",
    date_operation: inYear("03-02"),
    libelle,
    sens,
    montant,
  }));
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations,
  });
  const movements = await desk.books.rows<{ id: string; amount: number }>(
    "SELECT id, amount FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
    [statement],
  );
  // Movements are signed, with -300 for money that leaves, while the link takes a positive amount.
  // Both are tied to the document of the opening balances, which stands in for the bills behind
  // these debts.
  for (const { id, amount } of movements) {
    const lignes = [{ type: "TXN", txn_id: id, amount: Math.abs(amount) }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: opening, lignes });
  }
  expect((await desk.entriesOf(statement)).map(({ lines }) => lines)).toEqual([
    ["512 1200", "411 -1200"],
    ["512 -300", "401 300"],
  ]);
  await desk.approve(statement);
  // The customer paid all 1200 and drops out of the list. The garage got 300 of its 500, so 200
  // stays open, and the other 100 was not touched.
  expect(
    await desk.books.rows(
      `SELECT third_party_name AS who, open_balance AS open FROM v_open_invoices
       WHERE source_origin = 'A_NOUVEAU' ORDER BY who`,
    ),
  ).toEqual([
    { who: "Garage Morel", open: 200 },
    { who: "Papeterie Claire", open: 100 },
  ]);
});

test("closing a year that was kept elsewhere leaves the opening balances alone", async () => {
  const before = { type: "EXERCICE", period_month: `${Number(desk.year) - 1}-06` };
  const { period_id } = await desk.done("period_action", "INITIALIZE_PERIOD", before);
  await desk.done("period_action", "CLOSE", { period_id });
  const opening = await desk.books.rows(
    "SELECT sum(total_debit) AS total FROM journal_entry_header WHERE journal_code = 'AN'",
  );
  // 1200 is the one debit of the opening balances from the test before. A closing that wrote
  // opening balances of its own would raise this sum.
  expect(opening).toEqual([{ total: 1200 }]);
});

test("a payment that brings VAT into a closed month is booked once that month is open", async () => {
  const [april] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [inYear("04-01")],
  );
  const rent = await desk.invoice();
  await desk.done("period_action", "CLOSE", { period_id: april?.id });
  const { statement, txn_id } = await desk.movement("04", -120);
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id: rent, lignes });
  // The whole payment waits, its bank line included, because booking it would also add deductible
  // VAT to April.
  expect(await desk.entriesOf(statement)).toEqual([]);
  await desk.done("period_action", "REOPEN", { period_id: april?.id, reason: "Loyer oublié" });
  // The VAT of the rent sits on 4458 until the bill is paid. The payment then moves it to 44566:
  // 20 of the 120, at a rate of 20%.
  expect(await desk.entriesOf(statement)).toMatchObject([
    { lines: ["512 -120", "401 120", "44566 20", "4458 -20"] },
  ]);
  await desk.approveAll();

  // The balances that were taken over tell that no older credit was left.
  const form = { period_id: april?.id, form_code: "CA3" };
  const { to_check } = await desk.done("fiscal_action", "PREPARE", form);
  expect(String(to_check)).not.toContain("crédit à reporter");
  const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
  // The return has 20 to deduct and nothing to set it against, so nothing is payable and the 20 is
  // carried forward.
  expect(presentation).toMatchObject({
    inventory: { declarations: [{ payable: 0, carried: 20 }] },
  });
});

test("a purchase found after its month was closed is deducted in the next one", async () => {
  const [june, july] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date IN ($1, $2) ORDER BY start_date",
    [inYear("06-01"), inYear("07-01")],
  );
  await desk.done("period_action", "CLOSE", { period_id: june?.id });
  const late = { date_facture: inYear("06-12"), accounting_category: "achat_marchandises" };
  const goods = await desk.invoice(late);
  await desk.approve(goods);
  // Only the entry moves, to the first day of the next month; the date of the document itself
  // stays in June.
  expect(
    await desk.books.rows(
      "SELECT entry_date AS day, piece_date FROM journal_entry_header WHERE source_doc_id = $1",
      [goods],
    ),
  ).toEqual([{ day: inYear("07-01"), piece_date: inYear("06-12") }]);
  const boxes = await desk.books.rows(
    `SELECT cell_ref AS box, amount FROM form_cell_values($1, 'CA3')
     WHERE cell_ref IN ('20_TAXE', '21_TAXE', '27_TAXE') ORDER BY cell_ref`,
    [july?.id],
  );
  // VAT that comes from an earlier month goes to 21_TAXE, so 20_TAXE stays at 0 although the goods
  // are booked in July.
  expect(boxes).toEqual([
    { box: "20_TAXE", amount: 0 },
    { box: "21_TAXE", amount: 20 },
    // With the rent of April, whose return nobody has filed yet.
    { box: "27_TAXE", amount: 40 },
  ]);
  // Whoever forgot a sale owes its VAT since then.
  const us = { nom: "Atelier Lumen" };
  const sale = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "F-9",
    date_facture: inYear("06-20"),
    sender: us,
    receiver: { nom: "Mairie" },
    accounting_category: "vente_marchandises",
    montants: { ttc: 120, has_taxes: true, detail_ht: [{ montant_ht: 100, taux_tva: "20.00" }] },
  });
  expect(await desk.stageOf(sale)).toBe("extracted");
  // The sale must leave the shared books, since later tests close this whole year and add up what
  // it holds.
  await desk.books.done("entity_action", {
    entity: "document",
    action: "DELETE",
    params: { id: sale },
  });
});

test("a purchase of December that comes after its return is deducted in the next year", async () => {
  const [december] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [inYear("12-01")],
  );
  await desk.done("period_action", "CLOSE", { period_id: december?.id });
  const late = { date_facture: inYear("12-29"), accounting_category: "achat_marchandises" };
  const goods = await desk.invoice(late);
  await desk.approve(goods);
  // The VAT takes a detour here. The first entry books the goods and parks 20 on 4458, the second
  // brings it to 44566, and 4458 is back at zero.
  expect(await desk.entriesOf(goods)).toMatchObject([
    { decision: "APPROVED", lines: ["607 100", "4458 20", "401 -120"] },
    { decision: "APPROVED", lines: ["44566 20", "4458 -20"] },
  ]);
  expect(
    await desk.books.rows(
      `SELECT amount FROM period, form_cell_values(period.id, 'CA3')
       WHERE type = 'TVA' AND start_date = $1 AND cell_ref = '21_TAXE'`,
      [`${Number(desk.year) + 1}-01-01`],
    ),
  ).toEqual([{ amount: 20 }]);
  // Both are one bill: who takes the first one back, as the agent may, takes back its VAT.
  const other = await desk.invoice({ ...late, sender: { nom: "Papeterie Claire" } });
  await desk.approve(other);
  const [first] = await desk.entriesOf(other);
  // Only the first of the two entries is named, yet the document as a whole must come out as
  // reversed.
  await desk.done("accounting_action", "REVERSE_ENTRY", { header_id: first?.id });
  expect(await desk.stageOf(other)).toBe("reversed");
});

test("a purchase put right after its return was filed is deducted there, as the wrong one was", async () => {
  const own = await openApart();
  // Keeps the number and the sender while the amount changes, so the second call describes the
  // same bill put right: 100 gives 120 with VAT, 150 gives 180.
  const bill = (montant_ht: number) => ({
    numero_facture: "F-1",
    date_facture: `${own.year}-01-12`,
    sender: { nom: "Papeterie Claire" },
    receiver: { nom: "Atelier Lumen" },
    accounting_category: "achat_marchandises",
    montants: {
      ttc: montant_ht * 1.2,
      has_taxes: true,
      detail_ht: [{ montant_ht, taux_tva: "20.00" }],
    },
  });
  const document_id = await own.bring("FACTURE_FOURNISSEUR", bill(100));
  await own.approve(document_id);
  const [january] = await own.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${own.year}-01-01`],
  );
  const prepared = { period_id: january?.id, form_code: "CA3" };
  const { declaration_id } = await own.done("fiscal_action", "PREPARE", prepared);
  await own.done("fiscal_action", "SUBMIT", { declaration_id });
  // The return is submitted before the bill is taken back, and the reversal bears today's date.
  // The corrected VAT must still find its way to January, not to the month of the reversal.
  const reversal = { document_id, date_piece: todayIso() };
  await own.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  await own.correct(document_id, bill(150));
  await own.approve(document_id);
  const deducted = await own.books.rows(
    `SELECT cell_ref AS box, amount FROM form_cell_values($1, 'CA3')
     WHERE cell_ref IN ('20_TAXE', '21_TAXE') ORDER BY cell_ref`,
    [january?.id],
  );
  // The 30 is the VAT of the corrected 150 and replaces the former 20 instead of adding to it.
  // 21_TAXE stays at 0 because the bill is no late one for January.
  expect(deducted).toEqual([
    { box: "20_TAXE", amount: 30 },
    { box: "21_TAXE", amount: 0 },
  ]);
});

test("a closed year takes late invoices once it is open, and hands them on to the next", async () => {
  // AND binds before OR, so this reads both years that start on these days and the VAT month of
  // next January. The names on the left depend on the ORDER BY: this year first, then the next
  // year before its January.
  const [exercise, next, january] = await desk.books.rows<{ id: string }>(
    `SELECT id FROM period WHERE type = 'EXERCICE' AND start_date IN ($1, $2)
       OR type = 'TVA' AND start_date = $2 ORDER BY start_date, type`,
    [inYear("01-01"), `${Number(desk.year) + 1}-01-01`],
  );
  const period_id = exercise?.id;
  // January of the next year is closed before the year itself, so the balances carried over arrive
  // in a month that no longer takes ordinary entries.
  await desk.done("period_action", "CLOSE", { period_id: january?.id });
  await desk.done("period_action", "CLOSE", { period_id });
  const late = await desk.invoice();
  expect(await desk.stageOf(late)).toBe("extracted");
  const reopen = () =>
    desk.done("period_action", "REOPEN", { period_id, reason: "Facture oubliée" });
  await reopen();
  expect(await desk.stageOf(late)).toBe("qualified");
  await desk.approve(late);
  await desk.done("period_action", "CLOSE", { period_id });

  const reopened = await reopen();
  const another = await desk.invoice();
  // Closes the year by undoing its second reopening, not by a CLOSE of its own. The attempt that
  // is refused leaves that step in place, so the same call works once the waiting bill is
  // approved.
  const closeAgain = () => undo(desk.books, correlationOf(reopened));
  expect(await closeAgain()).toMatchObject({
    error: expect.stringContaining("attend votre validation"),
  });
  await desk.approve(another);
  expect(await closeAgain()).toMatchObject({ status: "OK" });
  // Leaves out the opening balances of the closed year itself and reads just what was carried out
  // of it. Debts come out negative, as credits.
  const carried = await desk.books.rows(
    `SELECT sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE journal_code = 'AN' AND account_code = '401' AND exercise_id <> $1`,
    [period_id],
  );
  // What is left of the time before, the goods of June and December, and the two late invoices.
  expect(carried).toEqual([{ amount: -300 - 4 * 120 }]);

  // They bring VAT along, which no return of the new year counts: January may be closed.
  await desk.done("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id: next?.id });
  // DISTINCT with a single row proves that none of these entries is still pending, although the
  // month they fall in is closed.
  expect(
    await desk.books.rows(
      `SELECT DISTINCT decision FROM journal_entry_header JOIN journal_entry_line ON header_id =
         journal_entry_header.id WHERE journal_code = 'AN' AND account_code = '44566'`,
    ),
  ).toEqual([{ decision: "APPROVED" }]);
});

test("a mistake of a closed year is put right where it was taken back, and counts once", async () => {
  // Takes a bill booked on 12 March in the closed year. There is no ORDER BY, so the test must
  // hold for whichever matching bill comes back.
  const [closed] = await desk.books.rows<{ id: string }>(
    `SELECT source_doc_id AS id FROM journal_entry_header header
     JOIN journal_entry_line ON header_id = header.id
     WHERE account_code = '6132' AND entry_date = $1 LIMIT 1`,
    [inYear("03-12")],
  );
  const document_id = closed?.id ?? "";
  const date_piece = `${Number(desk.year) + 1}-02-03`;
  // The day of the reversal matters twice: it lies in the next year, which is open, and the
  // corrected entry is expected on the same day.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id, date_piece });
  const montants = {
    ttc: 132,
    has_taxes: true,
    detail_ht: [{ montant_ht: 110, taux_tva: "20.00" }],
  };
  await desk.correct(document_id, { montants });
  expect(await desk.stageOf(document_id)).toBe("qualified");
  const entries = await desk.books.rows(
    `SELECT entry_date AS day, decision, total_debit AS total FROM journal_entry_header
     WHERE source_doc_id = $1 ORDER BY created_at`,
    [document_id],
  );
  // The old entry keeps its day and its 120, and the corrected one, 110 plus 22 of VAT, waits for
  // approval in the next year. The reversal isn't among the rows, because the query finds entries
  // by their source document.
  expect(entries).toEqual([
    { day: inYear("03-12"), decision: "APPROVED", total: 120 },
    { day: date_piece, decision: "PENDING", total: 132 },
  ]);
});

test("a payment of a closed year that was taken back is told anew where its reversal is", async () => {
  const own = await openApart();
  const { txn_id, statement } = await own.movement("12", -120);
  // Called twice, before the closing and after the reversal. It reads `doc_id`, which is declared
  // further down, so it can't be called before that line has run.
  const pay = async () => {
    const lignes = [{ type: "TXN", txn_id, amount: 120 }];
    return own.call("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  };
  const doc_id = await own.invoice({ date_facture: `${own.year}-12-05` });
  await pay();
  await own.approveAll();
  const [exercise] = await own.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
    [`${own.year}-12-31`],
  );
  await own.done("period_action", "CLOSE", { period_id: exercise?.id });
  const [paid] = await own.entriesOf(statement);
  // Takes back the entry of the payment alone; the bill stays booked in December.
  await own.done("accounting_action", "REVERSE_ENTRY", {
    header_id: paid?.id,
    date_piece: todayIso(),
  });
  expect(await pay()).toMatchObject({ status: "OK" });
  const again = await own.books.rows(
    "SELECT entry_date AS day FROM journal_entry_header WHERE source_txn_id = $1 AND decision = 'PENDING'",
    [txn_id],
  );
  // The same movement of December is booked again, but on the day of the reversal, since its own
  // year is closed.
  expect(again).toEqual([{ day: todayIso() }]);
});

test("a purchase that was booked in the wrong year comes into its own", async () => {
  const { own, end_date } = await openWithinYear();
  const montants = { ttc: 60, has_taxes: false };
  // With a year that ended on 31 December, the bill is first dated 12 January, taken back on 3
  // February and then corrected to 1 December, which lies in the year before.
  const document_id = await own.invoice({ date_facture: addDays(end_date, 12), montants });
  await own.approve(document_id);
  const reversal = { document_id, date_piece: addDays(end_date, 34) };
  await own.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal, "LLM");
  await own.approveAll();
  const day = addDays(end_date, -30);
  await own.correct(document_id, { date_facture: day });
  const waiting = await own.books.rows(
    `SELECT entry_date AS day FROM journal_entry_header
     WHERE source_doc_id = $1 AND decision = 'PENDING'`,
    [document_id],
  );
  // The new entry follows the corrected date into the earlier year. It doesn't stay at the day of
  // the reversal, because that year is still open.
  expect(waiting).toEqual([{ day }]);
});

test("what is learnt of purchases after their month was declared leaves its return as it was", async () => {
  const { own, end_date } = await openWithinYear();
  const day = addDays(end_date, 1);
  const document_id = await own.invoice({ date_facture: day });
  // The rent is paid 19 days after the year begins, so its VAT of 20 belongs to the first month.
  const { txn_id } = await own.movement(day.slice(5, 7), -120, undefined, addDays(day, 19));
  const lignes = [{ type: "TXN", txn_id, amount: 120 }];
  await own.done("reconciliation_action", "RECONCILE_DOC", { doc_id: document_id, lignes });
  await own.approveAll();
  const months = await own.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date >= $1 ORDER BY start_date LIMIT 2",
    [day],
  );
  // Both returns are prepared first and submitted later, which leaves a gap in which a bill can
  // still arrive.
  const prepared: unknown[] = [];
  for (const { id } of months) {
    const ca3 = { period_id: id, form_code: "CA3" };
    prepared.push((await own.done("fiscal_action", "PREPARE", ca3)).declaration_id);
  }
  const goods = { date_facture: addDays(day, 3), accounting_category: "achat_marchandises" };
  // This bill comes after the returns were prepared but before they are submitted; the next one
  // comes after both were submitted. Neither may change what the returns say.
  const late = [await own.invoice(goods)];
  for (const declaration_id of prepared) {
    await own.done("fiscal_action", "SUBMIT", { declaration_id });
  }
  late.push(await own.invoice({ ...goods, date_facture: addDays(day, 4) }));
  await own.approveAll();
  const deducted = await own.books.rows(
    `SELECT DISTINCT entry_date - start_date AS days, state
     FROM journal_entry_header JOIN period ON type = 'TVA' AND start_date = $2::date + interval '2 months'
     JOIN fiscal_declaration ON form_code = 'CA3' WHERE source_doc_id = ANY ($1)`,
    [late, day],
  );
  // With a year that begins on 1 January, both bills are booked on 1 March, the first day after
  // the two declared months. DISTINCT folds the bills and the returns into one row, so a single
  // entry on another day or a return in another state would add a second.
  expect(deducted).toEqual([{ days: 0, state: "SUBMITTED" }]);

  const reversal = { document_id, date_piece: todayIso() };
  await own.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal);
  const detail_ht = [{ montant_ht: 50, taux_tva: "20.00" }];
  // The bill shrinks from 120 to 60, so its VAT falls from 20 to 10 after the payment was already
  // declared.
  await own.correct(document_id, { montants: { ttc: 60, has_taxes: true, detail_ht } });
  await own.approveAll();
  const vat = await own.books.rows(
    `SELECT entry_date AS day, debit - credit AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE source_txn_id = $1 AND account_code = '44566' ORDER BY entry_date`,
    [txn_id],
  );
  // The declared 20 stays on its day and only the difference is booked today: 20 - 10 leaves the
  // 10 that the corrected bill allows.
  expect(vat).toEqual([
    { day: addDays(day, 19), amount: 20 },
    { day: todayIso(), amount: -10 },
  ]);
});

test("a purchase of a closed year may count in the one in work, a sale may not", async () => {
  const own = await openApart();
  // Two closed years are needed because the VAT of a late purchase depends on its age: the recent
  // one may still be deducted, the one two years older may not.
  const [recent, old] = [Number(own.year), Number(own.year) - 2];
  const period = { type: "EXERCICE", period_month: `${old}-06` };
  await own.done("period_action", "INITIALIZE_PERIOD", period);
  const free = { ttc: 0, has_taxes: false };
  // Entered while its year is open, this bill over nothing is corrected after the closing, and
  // must raise no question then.
  const gift = await own.invoice({ date_facture: `${recent}-12-18`, montants: free });
  for (const year of [old, recent]) {
    const [exercise] = await own.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
      [`${year}-12-31`],
    );
    await own.done("period_action", "CLOSE", { period_id: exercise?.id });
  }
  await own.correct(gift, { description: "Échantillons" });
  expect(await own.questionsOf(gift)).toEqual([]);
  // Enters a purchase of a closed year, checks what the question says of its VAT, and answers that
  // it shall count in the current year. The bill isn't approved here, so the caller can still
  // correct it.
  const counted = async (date_facture: string, vat: RegExp) => {
    const accounting_category = "achat_marchandises";
    const id = await own.invoice({ date_facture, accounting_category });
    expect((await own.questionsOf(id))[0]?.description).toMatch(vat);
    await own.done("document_action", "RESOLVE_BLOCKING", {
      document_id: id,
      code: "period_mismatch",
      resolution: { action: "current_exercise" },
    });
    return id;
  };
  const late = async (date_facture: string, vat: RegExp, lines: string[]) => {
    const id = await counted(date_facture, vat);
    await own.approve(id);
    expect(await own.entriesOf(id)).toMatchObject([{ decision: "APPROVED", lines }]);
  };
  // The last day is computed from the year of the bill, two years on, so the expected text moves
  // along with the books.
  const kept = new RegExp(`reste déductible jusqu’au 31 décembre ${recent + 2}`);
  await late(`${recent}-12-20`, kept, ["607 100", "44566 20", "401 -120"]);
  // Once the VAT is lost it becomes part of the cost: 120 on 607 and no line on 44566, where the
  // recent bill has 100 and 20.
  await late(`${old}-12-20`, /n’est plus déductible/, ["607 120", "401 -120"]);
  const misread = await counted(`${old}-01-01`, /n’est plus déductible/);
  // The bill was only misread as an old one. With its real date in the open year the VAT must come
  // back, so the answer given for the old date can't fix how it is booked.
  await own.correct(misread, { date_facture: `${recent + 1}-01-01` });
  const lines = ["607 100", "44566 20", "401 -120"];
  expect(await own.entriesOf(misread)).toMatchObject([{ lines }]);
  // Just one 20 is expected: the bill of 20 December brings its VAT from the year before, while
  // the misread one is now dated in January itself and isn't late.
  expect(
    await own.books.rows(
      `SELECT amount FROM period, form_cell_values(period.id, 'CA3')
       WHERE type = 'TVA' AND start_date = $1 AND cell_ref = '21_TAXE'`,
      [`${recent + 1}-01-01`],
    ),
  ).toEqual([{ amount: 20 }]);

  const sale = await own.bring("FACTURE_CLIENT", {
    numero_facture: "F-9",
    date_facture: `${recent}-12-20`,
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Mairie" },
    accounting_category: "vente_marchandises",
    montants: { ttc: 100, has_taxes: false },
  });
  // A late sale gets a question too, but without choices: the text ends by asking to reopen the
  // period, so `current_exercise` is not on offer.
  const [asked] = await own.questionsOf(sale);
  expect(asked?.description).toMatch(/rouvrez la période\.$/);
  expect(asked?.resolution_schema?.choices).toBeUndefined();
});

test.each(["before", "after"])(
  "a quarter in which a year ends counts its VAT once, when it is filed %s the closing",
  async (order) => {
    const own = await openApart();
    // The year closes on 30 November, in the middle of the quarter from October to December. One
    // purchase falls on each side of that day, with 20 of VAT each.
    const regime = { regime_tva: "TRIMESTRIEL", closing_month: 11, closing_day: 30 };
    await own.books.done("init_fiscal_config", { ...monthlyRegime, ...regime });
    for (const month of ["10", "12"]) {
      const date_facture = `${own.year}-${month}-12`;
      await own.approve(
        await own.invoice({ date_facture, accounting_category: "achat_marchandises" }),
      );
    }
    // Years come before VAT periods and earlier ends before later ones, which the names below rely
    // on: the year that closes, the one after it, then the quarter.
    const periods = await own.books.rows<{ id: string }>(
      `SELECT id FROM period WHERE type = 'TVA' AND end_date = $2 OR type = 'EXERCICE' AND end_date >= $1
     ORDER BY type, end_date`,
      [`${own.year}-11-30`, `${own.year}-12-31`],
    );
    const [exercise, next, quarter] = periods.map(({ id }) => id);
    // The balances carried into the next year are approved as well, so that they are fully booked
    // when the return is read.
    const close = async () => {
      await own.done("period_action", "CLOSE", { period_id: exercise });
      await own.done("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id: next });
    };
    if (order === "after") await close();
    const ca3 = { period_id: quarter, form_code: "CA3" };
    const { declaration_id } = await own.done("fiscal_action", "PREPARE", ca3);
    await own.done("fiscal_action", "SUBMIT", { declaration_id });
    if (order === "before") await close();
    // Compares the amount stored when the return was prepared with the one the books give now.
    const filed = await own.books.rows(
      `SELECT state, payload_json #> '{CA3,20_TAXE,amount}' AS deducted, (
       SELECT amount FROM form_cell_values(period_id, 'CA3') WHERE cell_ref = '20_TAXE') AS now
     FROM fiscal_declaration WHERE form_code = 'CA3'`,
    );
    // 40 is 20 from October and 20 from December. The closing carries balances into a year that
    // shares this quarter, so counting the carried 20 again would give 60, in `deducted` if it
    // came first and in `now` either way.
    expect(filed).toEqual([{ state: "SUBMITTED", deducted: 40, now: 40 }]);
  },
);
