/*
 * Checks how books that begin partway through a business's life deal with what came before: months
 * kept elsewhere, opening balances, entries taken over from another program, and statements that
 * open with money already held. One bookkeeping is opened for the whole run and shared, so a
 * scenario starts by calling restart, usually through openInJuly, and they have to run one after
 * another. A scenario then brings papers, statements or balances through the desk, approves,
 * corrects or reverses them, and reads the outcome back with SQL or from the plan that the
 * workflow shows. The expected sums can be worked out from the amounts that were brought.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Database } from "./core/database";
import { takings } from "./declarations/owners-income";
import { todayIso } from "./records/days";
import type { WorkflowPresentation } from "./records/workflow";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { monthlyRegime } from "./testing/books";
import { type FormerEntry, takeOver } from "./testing/former-books";
import {
  bringBalances,
  comeInJuly,
  declaredElsewhere,
  iban,
  lastYear,
  planOf,
  prepare,
} from "./testing/newcomer";

/**
 * One object for all scenarios: openInJuly hands out this same bookkeeping again and again, so a
 * desk is never a private copy, and what one scenario books stays until restart runs.
 */
let july: Bookkeeping;
let restart: () => Promise<void>;
beforeAll(async () => {
  july = await openBookkeeping();
  // Taken right after opening, before a scenario has booked anything, because this is the state
  // that each of them wants to begin from.
  restart = await july.books.keep();
});
afterAll(() => july.books.close());

/**
 * Restart comes first, since comeInJuly sets the company up in the shared books and would
 * otherwise meet what the scenario before had left there. Without a regime the choice is left to
 * comeInJuly.
 */
async function openInJuly(created: string, regime?: object): Promise<Bookkeeping> {
  await restart();
  await comeInJuly(july, created, regime);
  return july;
}

/**
 * Gives the first missing day of each month as month and day, without the year. That day isn't
 * always the first of the month: a company created on 2 March lacks "03-02", then "04-01".
 */
const missing = async ({ books }: Bookkeeping) =>
  (
    await books.rows<{ month: string }>(
      "SELECT to_char(first_day, 'MM-DD') AS month FROM missing_months() ORDER BY first_day",
    )
  ).map(({ month }) => month);

// The creation day alone makes nothing missing. Only declaredElsewhere, which says that somebody
// else kept the earlier months, turns March to June into a gap.
test("months that somebody else kept are missing until they were brought along", async () => {
  const desk = await openInJuly(`${lastYear}-03-02`);
  expect(await missing(desk)).toEqual([]);
  await declaredElsewhere(desk);
  expect(await missing(desk)).toEqual(["03-02", "04-01", "05-01", "06-01"]);
  // The plan offers opening balances for 1 July, and its reason has to speak of the day before
  // ("la veille"), since they hold what was there when June ended.
  const { start, waiting } = await planOf(desk);
  expect(start).toMatchObject({
    date_piece: `${desk.year}-07-01`,
    justification: expect.stringContaining("la veille"),
  });
  // The tax return waits in the plan and, when it is prepared all the same, names the gap in
  // words: the four missing days above become "mars à juin".
  expect(waiting).toContain("declaration.prepare:LIASSE_RSI");
  expect(await prepare(desk, "LIASSE_RSI")).toContain(`manquent\u00a0: mars à juin ${desk.year}.`);
  // Whoever brings their papers along keeps them here.
  await desk.invoice({ date_facture: `${desk.year}-03-12` });
  // One invoice of 12 March is enough to take March off the list, while April to June, of which
  // nothing was brought, stay on it.
  expect(await missing(desk)).toEqual(["04-01", "05-01", "06-01"]);
});

test("a micro business takes no books over: its income paper asks for what came in before", async () => {
  const desk = await openInJuly("2015-05-04", {
    regime_imposition: "IR",
    regime_fiscal: "MICRO",
    assujetti_tva: false,
    regime_tva: "FRANCHISE",
  });
  await desk.books.done("entity_action", {
    entity: "bank_account",
    action: "CREATE",
    params: { label: "Compte courant", iban },
  });
  // Its first statement opens with money that the books don't know.
  await desk.bring("RELEVE_BANCAIRE", {
    iban,
    operations: [
      {
        type: "SOLDE",
        date_operation: `${desk.year}-07-01`,
        libelle: "Solde",
        montant: 3000,
        sens: "CREDIT",
      },
      {
        type: "MOUVEMENT",
        date_operation: `${desk.year}-07-08`,
        libelle: "VIR",
        montant: 50,
        sens: "CREDIT",
      },
    ],
  });
  // The statement opens with 3 000 that no entry explains, yet under this regime neither a missing
  // month nor a proposal for opening balances may come of it.
  expect(await missing(desk)).toEqual([]);
  expect(await planOf(desk)).toMatchObject({ start: undefined });
  await desk.approve(await desk.invoice({ date_facture: `${desk.year}-07-12` }));
  // The takings are computed by calling the function itself instead of a tool, and it wants a
  // reader, so a second connection to the same database is opened for that one read.
  const database = new Database(desk.books.address);
  const paper = await database.read(async (tx) => {
    const exercise = await tx.first<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
      [`${desk.year}-12-31`],
    );
    return takings(tx, exercise?.id ?? "");
  });
  // Closed before the paper is looked at, so that a failed expectation doesn't leave the
  // connection open.
  await database.close();
  expect(JSON.stringify(paper)).toContain(`commencent ici en juillet ${desk.year}`);
  // The next year may have a balance sheet, which begins with what the bank held.
  const [movement] = await desk.books.rows<{ id: string }>("SELECT id FROM bank_transaction");
  // Booking the 50 of 8 July as interest leaves the 3 000 of the first balance as the one sum that
  // the books still can't explain.
  const interest = { txn_id: movement?.id, category: "interets", justification: "Relevé" };
  await desk.done("reconciliation_action", "MATCH_DIRECT", interest);
  await desk.approveAll();
  const answer = await desk.books.done("workflow_status", { read_only: true, scope: "global" });
  const { quick_actions, soon, later } = (answer.presentation as WorkflowPresentation).action_plan;
  // The step may be in any of the three lists, depending on how urgent the plan finds it, so they
  // are searched together and by the end of its family name.
  const money = [...quick_actions, ...soon, ...later].find(({ family }) =>
    family.endsWith("post_first_money"),
  );
  // The entry is posted just as the plan proposed it. That the gap is empty afterwards shows that
  // the proposal was complete: 3 000 held before and 50 moved since.
  await desk.done("od_manual_action", "CREATE", money?.entry ?? {});
  expect(await desk.books.rows("SELECT * FROM v_statement_gap")).toEqual([]);
});

// Each of two accounts has its own opening sum, and the plan must carry both: 5 400 and 1 200 on
// the bank's side, 6 600 together against them.
test("a practice takes over what its banks held, and its books agree with them at the end of the year", async () => {
  const desk = await openInJuly("2015-05-04", {
    regime_imposition: "IR",
    categorie_activite: "BNC",
    assujetti_tva: false,
    regime_tva: "FRANCHISE",
  });
  const forme_juridique = "Entrepreneur individuel";
  await desk.books.done("init_company", { siren: monthlyRegime.siren, forme_juridique });
  // Object.entries keeps the order in which these keys were written, so the 5 400 are brought
  // first, as the expected lines below have them.
  const banks = { [iban]: 5400, FR7610107001011234567890129: 1200 };
  for (const [own, held] of Object.entries(banks)) {
    // Both balances and the movement are made alike. For the first bank that gives 5 400 on 1
    // January, 50 on the 8th and 5 450 on the 31st, so each statement adds up by itself.
    const line = (type: string, day: string, montant: number) => ({
      type,
      date_operation: `${desk.year}-${day}`,
      libelle: "INTERETS",
      montant,
      sens: "CREDIT",
    });
    await desk.bring("RELEVE_BANCAIRE", {
      iban: own,
      operations: [
        line("SOLDE", "01-01", held),
        line("MOUVEMENT", "01-08", 50),
        line("SOLDE", "01-31", held + 50),
      ],
    });
  }
  const { start, summary } = await planOf(desk);
  // The pattern takes any kind of space between the thousands, as French amounts are often written
  // with a non-breaking one that a plain space wouldn't match.
  expect(summary).toMatch(/6\s600,00/);
  // The banks stay apart as two debits on 512 and aren't added up there; only the owner's account
  // 108 takes the total, which balances the entry.
  expect(start?.lignes).toEqual([
    { compte: "512", debit: 5400, credit: null },
    { compte: "512", debit: 1200, credit: null },
    { compte: "108", debit: null, credit: 6600 },
  ]);
  // Lists the statements on which what the bank told and what is booked differ, cast to whole
  // numbers. An empty answer means that they agree.
  const gaps = () => desk.books.rows("SELECT told::int, booked::int FROM v_statement_gap");
  for (const { id } of await desk.books.rows<{ id: string }>("SELECT id FROM bank_transaction")) {
    const interest = { txn_id: id, category: "interets", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", interest);
  }
  await desk.approveAll();
  // Both movements are booked and approved by now, so what still separates each bank from the
  // books is the money it held on 1 January.
  expect(await gaps()).toHaveLength(2);
  // Posted unchanged from the plan. One entry has to close both gaps at once, and afterwards the
  // plan has no start left to propose.
  await desk.done("od_manual_action", "CREATE", { ...start });
  await desk.approveAll();
  expect(await gaps()).toEqual([]);
  expect(await missing(desk)).toEqual([]);
  expect(await planOf(desk)).toMatchObject({ start: undefined });
});

test("months that are missing after the opening balances ask for their reversal until it is there", async () => {
  const desk = await openInJuly("2015-05-04");
  // Balances are given by account with signed amounts, a debit above zero and a credit below, and
  // they add up to zero: 8 000 in the bank against 8 000 of capital.
  await bringBalances(desk, "01-01", { 512: 8000, 101: -8000 });
  await declaredElsewhere(desk);
  // Gives undefined when the plan has no summary at all. The check for false further down
  // therefore asks for more than missing words: a summary must be there and no longer ask for the
  // reversal.
  const toReverse = async () => (await planOf(desk)).summary?.includes("contrepassez-les");
  expect(await toReverse()).toBe(true);
  const [opening] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'OPENING_BALANCES'",
  );
  // The reversal carries the day of the balances themselves, so that nothing of them is left in
  // between.
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: opening?.id,
    date_piece: `${desk.year}-01-01`,
  });
  expect(await toReverse()).toBe(false);
  // What replaces them counts alone, from its own day on.
  const credit = { 512: 7500, 44567: 500, 101: -8000 };
  // The new balances begin in July instead of January and bring 500 of VAT credit on 44567, which
  // shows below whether they count once.
  await bringBalances(desk, "07-01", credit);
  // A reversed document stays in the table with its stage, so the nature alone would now find two
  // of them.
  const [again] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'OPENING_BALANCES' AND stage <> 'reversed'",
  );
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: again?.id,
    date_piece: `${desk.year}-07-01`,
  });
  await bringBalances(desk, "07-01", credit);
  // The same balances were brought twice for 1 July and reversed once in between. The 500 are
  // those of a single set, so neither the reversed one nor its reversal may leave a trace in the
  // period that begins that day.
  const [carried] = await desk.books.rows(
    "SELECT balance_before(id, '44567')::int AS held FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-07-01`],
  );
  expect(carried).toEqual({ held: 500 });
});

// The balances are entered twice with the same debts and differ only in the account of their VAT:
// first 44571, where it is due, then 4458, where it waits for the customer's payment.
test("what was paid of balances that are entered anew stays paid, and brings due the VAT that waits there now", async () => {
  const desk = await openInJuly("2015-05-04");
  const bring = async (vat: string) => {
    // Splits a signed amount into two columns: -200 becomes a debit of 0 and a credit of 200, and
    // 600 a debit of 600 and a credit of 0.
    const line = (compte: string, amount: number, libelle = "") => ({
      compte,
      libelle,
      debit: Math.max(amount, 0),
      credit: Math.max(-amount, 0),
    });
    const { id } = await desk.done("od_manual_action", "CREATE", {
      type_od: "soldes_depart",
      libelle: "Soldes de départ",
      justification: "Balance",
      date_piece: `${desk.year}-07-01`,
      lignes: [
        line("411", 1200, "Lys Nord"),
        line("411", 600, "Mairie"),
        line(vat, -200, "Lys Nord"),
        line("101", -1600),
      ],
    });
    // Approved at once, because the payment below is matched with this document and needs its
    // debts in the books.
    await desk.approve(String(id));
    return String(id);
  };
  const owed = () =>
    desk.books.rows(
      "SELECT third_party_name AS name, open_balance AS open FROM v_owed ORDER BY name",
    );
  // 1 200 and 600 are owed, against 200 of VAT and 1 600 of capital. The movement of 1 200 then
  // settles Lys Nord in full, which leaves the 600 of the Mairie.
  const first = await bring("44571");
  const { txn_id } = await desk.movement("08", 1200);
  const items = [{ role: "PAYMENT", amount_eur: 1200, document_id: first }];
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id,
    items,
    justification: "Relevé",
  });
  await desk.approveAll();
  expect(await owed()).toEqual([{ name: "Mairie", open: 600 }]);
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: first,
    date_piece: `${desk.year}-07-01`,
  });
  await bring("4458");
  await desk.approveAll();
  // The payment was matched with a document that is now reversed. It still has to count against
  // the new one, or Lys Nord would owe its 1 200 again.
  expect(await owed()).toEqual([{ name: "Mairie", open: 600 }]);
  // The first balances and their reversal cancel out on 44571, and the second ones put nothing
  // there. The 200 found here have thus come over from 4458, because the debt that they belong to
  // is paid.
  const [due] = await desk.books.rows(
    "SELECT sum(credit - debit)::int AS vat FROM journal_entry_line WHERE account_code = '44571'",
  );
  expect(due).toEqual({ vat: 200 });
});

/**
 * Takes the year first and returns the maker of lines, so that a scenario names its year once. The
 * type serves as label too, as these cases don't depend on the wording.
 */
const creditsOf = (year: string) => (type: string, day: string, montant: number) => ({
  type,
  date_operation: `${year}-${day}`,
  libelle: type,
  sens: "CREDIT",
  montant,
});

test("a savings account that moved late isn't asked for months that its first statement tells", async () => {
  const desk = await openInJuly("2015-05-04");
  const line = creditsOf(desk.year);
  // The balance of 31 March and the next movement on 30 June tell that nothing moved in between.
  // April to June are covered by that, and only the months before the balance are left to ask for.
  const operations = [line("SOLDE", "03-31", 5000), line("MOUVEMENT", "06-30", 25)];
  await desk.bring("RELEVE_BANCAIRE", { iban, operations });
  expect(await missing(desk)).toEqual(["01-01", "02-01", "03-01"]);
});

test("the months that an account lacks stay missing when it is switched off, unless none are awaited", async () => {
  const desk = await openInJuly("2015-05-04");
  const line = creditsOf(desk.year);
  await desk.bring("RELEVE_BANCAIRE", {
    iban,
    operations: [line("SOLDE", "04-01", 8000), line("MOUVEMENT", "04-12", 600)],
  });
  const [account] = await desk.books.rows<{ id: string }>("SELECT id FROM bank_account");
  // The account is read once, above, and each change patches that same one.
  const change = (patch: object) =>
    desk.books.done("entity_action", {
      entity: "bank_account",
      action: "PATCH",
      params: { id: account?.id, patch },
      context: { reason: "Essai" },
    });
  const spring = ["01-01", "02-01", "03-01"];
  expect(await missing(desk)).toEqual(spring);
  // Switching the account off doesn't answer for the past, so the three months before its first
  // balance stay on the list.
  await change({ is_active: false });
  expect(await missing(desk)).toEqual(spring);
  // The account is still off here. It is the empty off_since, not is_active, that says no months
  // are awaited from it.
  await change({ off_since: null });
  expect(await missing(desk)).toEqual([]);
});

test("who changes his bank isn't asked for statements from before his new account", async () => {
  const desk = await openInJuly("2015-05-04");
  const open = (label: string, iban: string) =>
    desk.books.done("entity_action", {
      entity: "bank_account",
      action: "CREATE",
      params: { label, iban },
    });
  const asked = async () => {
    const answer = await desk.books.done("workflow_status", { read_only: true, scope: "global" });
    // With the g flag match returns each name found, or null when there is none, and a Set made
    // from null is empty. Repeated names collapse, so the answer is just which banks are
    // mentioned.
    return new Set(JSON.stringify(answer.presentation).match(/(Ancienne|Nouvelle) banque/g));
  };
  await open("Ancienne banque", iban);
  expect(await asked()).toEqual(new Set(["Ancienne banque"]));
  const movement = { type: "MOUVEMENT", libelle: "VIR", sens: "CREDIT", montant: 600 };
  // This statement belongs to the old bank, which was opened with the same iban, and nothing is
  // ever brought for the new one.
  const operations = [{ ...movement, date_operation: `${desk.year}-07-12` }];
  await desk.bring("RELEVE_BANCAIRE", { iban, operations });
  await open("Nouvelle banque", "FR7613906001180000000055546");
  // It may have been there all along.
  expect(await asked()).toEqual(new Set(["Ancienne banque", "Nouvelle banque"]));
  const change = async (label: string, patch: object) => {
    const [account] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM bank_account WHERE label = $1",
      [label],
    );
    const params = { id: account?.id, patch };
    await desk.books.done("entity_action", { entity: "bank_account", action: "PATCH", params });
  };
  // An account that opens today can't have earlier statements, so only the old bank is still asked
  // about.
  await change("Nouvelle banque", { open_since: todayIso() });
  expect(await asked()).toEqual(new Set(["Ancienne banque"]));
  // The opening day is taken back first, so that the next answer comes from the old bank's closing
  // day: with one account ending on 1 August, neither is asked about any more.
  await change("Nouvelle banque", { open_since: null });
  await change("Ancienne banque", { is_active: false, off_since: `${desk.year}-08-01` });
  expect(await asked()).toEqual(new Set());
});

test("quiet months are in the books as soon as a statement covers them", async () => {
  const desk = await openInJuly("2015-05-04");
  await bringBalances(desk, "01-01", { 512: 8000, 101: -8000 });
  await declaredElsewhere(desk);
  const line = (type: string, day: string, libelle: string, montant: number) => ({
    type,
    date_operation: `${desk.year}-${day}`,
    libelle,
    sens: "CREDIT",
    montant,
  });
  // The only movement is in February, but the two balances frame the whole quarter: 8 000 and 600
  // make 8 600. January and March count as told although nothing happened in them.
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      line("SOLDE", "01-01", "Ancien solde", 8000),
      line("MOUVEMENT", "02-12", "VIR CLIENT", 600),
      line("SOLDE", "03-31", "Nouveau solde", 8600),
    ],
  });
  expect(await missing(desk)).toEqual(["04-01", "05-01", "06-01"]);
});

test("what another program had booked covers the days until its last payment, and their papers", async () => {
  const desk = await openInJuly("2015-05-04");
  await declaredElsewhere(desk);
  const billedOn = (day: string) => desk.invoice({ date_facture: `${desk.year}-${day}` });
  const early = await billedOn("05-14");
  // Each entry gives month, day and journal, then its lines as account and signed amount. The last
  // one that moves the bank is of 12 June; that of 20 June books a cost as owed and leaves 512
  // alone.
  await takeOver(desk, [
    ["0101 AN", "512 8000", "101 -8000"],
    ["0612 BQ", "512 -100", "627 100"],
    ["0620 AC", "627 100", "401 Banque -100"],
  ]);
  // Movements are expected from the day after that last payment, the 13th, and not from the day
  // after the last entry, which would be the 21st.
  const [day] = await desk.books.rows("SELECT movements_begin()");
  expect(day).toEqual({ movements_begin: `${desk.year}-06-13` });
  expect(await missing(desk)).toEqual([]);
  // Only the first question is looked at, as it is the one that decides what is asked of the user.
  // A piece without questions gives undefined.
  const askedFirst = async (piece: string) => (await desk.questionsOf(piece))[0]?.code;
  // One invoice came in before the other books were taken over and two after it, and the order
  // must not matter. That of 18 June is later than the last payment but still belongs to a month
  // that those books cover.
  for (const piece of [early, await billedOn("05-20"), await billedOn("06-18")]) {
    expect(await askedFirst(piece)).toBe("period_mismatch");
  }
  expect(await askedFirst(await billedOn("07-02"))).not.toBe("period_mismatch");
});

test("balances that hold the result of the first months in one sum leave these missing", async () => {
  const desk = await openInJuly("2015-05-04");
  await declaredElsewhere(desk);
  const months = ["01-01", "02-01", "03-01", "04-01", "05-01", "06-01"];
  // The 1 000 on 120 are the result of the half-year in one sum. They balance the entry but don't
  // say which income and costs they come from, so no month counts as brought along.
  await bringBalances(desk, "07-01", { 512: 9000, 101: -8000, 120: -1000 });
  expect(await missing(desk)).toEqual(months);
  expect((await planOf(desk)).summary).toMatch(
    /que le résultat de janvier à juin .* comptes 6 et 7/,
  );
  // A second case in the same scenario needs its own clean start, since the balances just brought
  // would otherwise count along with the next ones.
  await restart();
  await comeInJuly(desk, "2015-05-04");
  await declaredElsewhere(desk);
  // The result is again 1 000, but told by account: 3 000 of income on 706 less 2 000 of costs on
  // 613. With that detail no month is missing.
  await bringBalances(desk, "07-01", { 512: 9000, 101: -8000, 706: -3000, 613: 2000 });
  expect(await missing(desk)).toEqual([]);
});

test("the entries of the first months take the place of the balances that stood for them", async () => {
  const desk = await openInJuly("2015-05-04");
  // The debits of 7 900 and 1 200 make 9 100, as do the credits of 200, 8 000 and 900. The 900 on
  // 120 are the result in one sum, which is why the answer asks for it account by account.
  const { id, to_check } = await desk.done("od_manual_action", "CREATE", {
    type_od: "soldes_depart",
    libelle: "Soldes de départ",
    justification: "Balance",
    date_piece: `${desk.year}-07-01`,
    lignes: [
      { compte: "512", debit: 7900 },
      { compte: "411", libelle: "Lys", tiers_name: "Lys", debit: 1200 },
      { compte: "4458", credit: 200 },
      { compte: "101", credit: 8000 },
      { compte: "120", credit: 900 },
    ],
  });
  expect(String(to_check)).toContain("compte par compte");
  await desk.approve(String(id));
  const { txn_id } = await desk.movement("08", 1200);
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id,
    items: [{ role: "PAYMENT", amount_eur: 1200, document_id: id }],
    justification: "Relevé",
  });
  await desk.approveAll();
  // These entries lead to the same balances by another way: 8 000 less 100 gives the 7 900 in the
  // bank, and 1 000 of sales less 100 of costs the result of 900.
  const months: FormerEntry[] = [
    ["0101 AN", "512 8000", "101 -8000"],
    ["0420 BQ", "512 -100", "627 100"],
    ["0612 VE", "411 Lys 1200", "706 -1000", "4458 -200"],
  ];
  // Without the sale of June nothing explains the 1 200 owed by Lys or the VAT on it. The balances
  // already count these months, so the shorter list is turned down, and the full one must still go
  // in afterwards.
  await expect(takeOver(desk, months.slice(0, 2), "DIFF")).rejects.toThrow(
    /comptent déjà les mois/,
  );
  await takeOver(desk, months, "DIFF");
  await desk.approveAll();
  // Sums the approved entries alone and drops the accounts that end at zero, such as 411, 4458 and
  // 120 here.
  const held = await desk.books.rows<{ account: string; sum: number }>(
    `SELECT account_code AS account, sum(debit - credit)::int AS sum
     FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     WHERE decision = 'APPROVED' GROUP BY account_code HAVING sum(debit - credit) <> 0 ORDER BY 1`,
  );
  // The bank holds 8 000 less 100 plus the 1 200 that Lys paid. The payment was matched with the
  // old balances and now settles the sale of June, so its VAT stands on 44571 and no longer on
  // 4458.
  expect(held.map(({ account, sum }) => `${account} ${sum}`)).toEqual([
    "101 -8000",
    "44571 -200",
    "512 9100",
    "627 100",
    "706 -1000",
  ]);
  expect(await desk.books.rows("SELECT third_party_name FROM v_owed")).toEqual([]);
});

test("months after another program's file ask for a newer one, not for balances that it brought", async () => {
  const desk = await openInJuly("2015-05-04");
  await takeOver(desk, [
    ["0101 AN", "512 8000", "101 -8000"],
    ["0420 BQ", "512 -100", "627 100"],
  ]);
  await declaredElsewhere(desk);
  // The file ends on 20 April, and April counts as covered by it; what is missing begins with May.
  expect(await missing(desk)).toEqual(["05-01", "06-01"]);
  const answer = await desk.books.done("workflow_status", { read_only: true, scope: "global" });
  const told = JSON.stringify(answer.presentation);
  expect(told).toContain("opening_balances.import_fec");
  // The balances came with the file, so neither typing them in by hand nor reversing them may be
  // suggested, only a newer file.
  expect(told).not.toContain("opening_balances.manual");
  expect(told).not.toContain("contrepassez");
});

test("a month in which nothing happened isn't missing once somebody tells what came after it", async () => {
  const desk = await openInJuly("2015-05-04");
  const begin: FormerEntry = ["0101 AN", "512 8000", "101 -8000"];
  const spring: FormerEntry = ["0315 BQ", "512 -100", "627 100"];
  await takeOver(desk, [begin, ["0110 BQ", "512 -50", "627 50"]]);
  await declaredElsewhere(desk);
  // With a last entry on 10 January nobody can tell yet whether February was quiet or just not
  // brought.
  expect(await missing(desk)).toEqual(["02-01", "03-01", "04-01", "05-01", "06-01"]);
  // The list repeats what is already in the books and adds a payment of 15 March. February still
  // has no entry, but something known after it shows that it was quiet.
  await takeOver(desk, [begin, ["0110 BQ", "512 -50", "627 50"], spring], "DIFF");
  expect(await missing(desk)).toEqual(["04-01", "05-01", "06-01"]);
  // The bank's next statement begins with what the books hold.
  const open = (montant: number) =>
    desk.bring("RELEVE_BANCAIRE", {
      iban,
      operations: [
        { type: "SOLDE", date_operation: `${desk.year}-07-01`, sens: "CREDIT", montant },
        { type: "MOUVEMENT", date_operation: `${desk.year}-07-12`, sens: "CREDIT", montant: 600 },
      ].map((line) => ({ ...line, libelle: line.type })),
    });
  // The books hold 8 000 less 50 and 100, that is 7 850. A bank that opens with 9 000 has seen
  // something that they lack, so the spring months stay missing.
  const other = await open(9000);
  expect(await missing(desk)).toEqual(["04-01", "05-01", "06-01"]);
  // The statement that didn't fit is removed before the other is brought, as both tell of the same
  // account and the same days.
  const removal = { entity: "document", action: "DELETE", params: { id: other } };
  await desk.books.done("entity_action", removal);
  // Now the bank opens with exactly what the books hold, which proves that nothing happened from
  // April to June.
  await open(7850);
  expect(await missing(desk)).toEqual([]);
});

test("what another program held in two banks is theirs, however it fills up its accounts", async () => {
  const desk = await openInJuly("2015-05-04");
  await takeOver(desk, [["0101 AN", "512100 8000", "512200 500", "101 -8500"]]);
  // Number keys become text in Object.entries, which is the form that label and fec_account take,
  // and banks[512100] still finds its iban.
  const banks = { 512100: "FR7630006000011234567890189", 512200: "FR7610107001011234567890129" };
  // Each account is tied to the other program's own number for it, so that the 8 000 and the 500
  // can be told apart by bank.
  for (const [fec_account, iban] of Object.entries(banks)) {
    const params = { label: fec_account, iban, fec_account };
    const account = { entity: "bank_account", action: "CREATE", params };
    await desk.books.done("entity_action", { ...account, context: { reason: "Essai" } });
  }
  const balance = { type: "SOLDE", libelle: "Solde", sens: "CREDIT", montant: 8000 };
  await desk.bring("RELEVE_BANCAIRE", {
    iban: banks[512100],
    operations: [
      { ...balance, date_operation: `${desk.year}-07-01` },
      { ...balance, type: "MOUVEMENT", date_operation: `${desk.year}-07-12`, montant: 600 },
      { ...balance, date_operation: `${desk.year}-07-31`, montant: 8600 },
    ],
  });
  expect(await missing(desk)).toEqual([]);
  // The first bank counts with its last printed balance of 8 600, the second, which has no
  // statement, with the 500 that the books hold: 9 100 together.
  const [held] = await desk.books.rows("SELECT bank_balance(current_date)::int AS held");
  expect(held).toEqual({ held: 9100 });
});

test("what founders paid before the first day is booked on it, and keeps its own date", async () => {
  const desk = await openInJuly(`${lastYear}-03-02`);
  const piece = await desk.invoice({ date_facture: `${lastYear}-02-20` });
  const { statement, txn_id } = await desk.movement("02", -120);
  await desk.done("reconciliation_action", "RECONCILE_DOC", {
    doc_id: piece,
    lignes: [{ type: "TXN", txn_id, amount: 120 }],
  });
  // The inner array is the one parameter of ANY, so both documents are searched at once. DISTINCT
  // leaves a single row if all their entries share their days.
  const days = await desk.books.rows(
    `SELECT DISTINCT entry_date, doc_date FROM journal_entry_header
     JOIN document ON document.id = source_doc_id WHERE source_doc_id = ANY ($1)`,
    [[piece, statement]],
  );
  // The company exists from 2 March, so the entry can't be earlier, while the document keeps the
  // 20 February that is printed on it.
  expect(days).toEqual([{ entry_date: `${lastYear}-03-02`, doc_date: `${lastYear}-02-20` }]);
  // One of years before was misread.
  const misread = await desk.invoice({ date_facture: `${lastYear - 5}-02-20` });
  // A few days before the creation are plausible for a founder, five years aren't: no financial
  // year is opened for them, and the piece gets a question instead.
  expect((await desk.questionsOf(misread))[0]?.description).toContain("Aucun exercice");
});

test("what is older than the opening balances counts in them alone", async () => {
  const desk = await openInJuly("2015-05-04");
  const piece = await desk.invoice({ date_facture: `${lastYear}-06-12` });
  const { statement } = await desk.movement("06", -120);
  const held = () => desk.books.rows("SELECT bank_balance(current_date)::int AS held");
  expect(await held()).toEqual([{ held: -120 }]);
  await bringBalances(desk, "07-01", { 512: 8000, 101: -8000 });
  // The payment of 120 in June is part of what the 8 000 of 1 July already count. Taken off once
  // more it would give 7 880.
  expect(await held()).toEqual([{ held: 8000 }]);
  const [asked] = await desk.questionsOf(piece);
  expect(asked?.description).toContain("est tenu ailleurs, avec cette pièce");
  const [txn] = await desk.books.rows<{ id: string }>("SELECT id FROM bank_transaction");
  const wait = { txn_id: txn?.id, resolution_action: "POST_TO_471" };
  // Uses call and not done because a refusal is expected here, and its message is what has to be
  // read.
  const refused = await desk.call("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", wait);
  expect(refused.message).toContain("compris dans les soldes de départ");
  // The refused attempt must leave the statement where it was, without a half-made booking.
  expect(await desk.stageOf(statement)).toBe("extracted");
  // Unless nobody had counted it, as a tax whose notice comes weeks before its payment.
  const notice = await desk.bring("AVIS_FISCAL", {
    type_impot: "Taxe foncière",
    date_emission: `${lastYear}-06-25`,
    montant_a_payer: 2148,
  });
  // Both papers are older than the balances. Once the user says that they belong to this year,
  // they are booked on 1 July, the first day that the balances don't already cover.
  for (const document_id of [piece, notice]) {
    const answer = { document_id, code: "period_mismatch" };
    const resolution = { action: "current_exercise" };
    await desk.done("document_action", "RESOLVE_BLOCKING", { ...answer, resolution });
    const [entry] = await desk.books.rows<{ day: string }>(
      "SELECT entry_date AS day FROM journal_entry_header WHERE source_doc_id = $1",
      [document_id],
    );
    expect(entry?.day).toBe(`${lastYear}-07-01`);
  }
});

test("balances whose day is put right leave no doubt about what came after them", async () => {
  const desk = await openInJuly("2015-05-04");
  const piece = await desk.invoice({ date_facture: `${lastYear}-06-12` });
  const balances = await desk.bring("OPENING_BALANCES", {
    date_piece: `${lastYear}-07-01`,
    lignes: [
      { compte: "512", debit: 8000, credit: 0 },
      { compte: "101", debit: 0, credit: 8000 },
    ],
  });
  const codes = async () => (await desk.questionsOf(piece)).map(({ code }) => code);
  // The invoice of 12 June is older than balances of 1 July, so it may be counted in them. Dated 1
  // June they come before it, and the question has to vanish by itself, without an answer to it.
  expect(await codes()).toContain("period_mismatch");
  await desk.correct(balances, { date_piece: `${lastYear}-06-01` });
  expect(await codes()).not.toContain("period_mismatch");
});

test("the bank's money is what its last statement says, whatever the books hold of it", async () => {
  const desk = await openInJuly("2015-05-04");
  const line = (type: string, day: string, libelle: string, montant: number) => ({
    type,
    date_operation: `${desk.year}-${day}`,
    libelle,
    sens: "CREDIT",
    montant,
  });
  await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: [
      line("SOLDE", "07-01", "Ancien solde", 8200),
      line("MOUVEMENT", "07-12", "VIR CLIENT", 600),
      line("SOLDE", "07-31", "Nouveau solde", 8800),
    ],
  });
  // Moves the money after the last printed balance: 8 800 on 31 July less 100 in August gives 8
  // 700, though no opening balance is in the books yet.
  await desk.movement("08", -100);
  const [held] = await desk.books.rows("SELECT bank_balance(current_date)::int AS held");
  expect(held).toEqual({ held: 8700 });
  // Nobody said that these months were kept elsewhere: their statements are asked for.
  expect(await missing(desk)).toEqual(["01-01", "02-01", "03-01", "04-01", "05-01", "06-01"]);
  expect(await prepare(desk, "LIASSE_RSI")).toContain(`janvier à juin ${desk.year}`);
  await bringBalances(desk, "07-01", { 512: 8200, 101: -8200 });
  expect(await missing(desk)).toEqual([]);
  // The balances put the 8 200 into the books that the statement had already told. Compared with
  // the row read before, the bank's money must not have grown by them.
  expect(await desk.books.rows("SELECT bank_balance(current_date)::int AS held")).toEqual([held]);
});

// The same two movements in four layouts. In the last one the balance of the 5th already contains
// the 1 000 of that day, in the first it doesn't, so the date alone can't tell whether a movement
// is still to be added.
test.each([
  ["forwards", ["SOLDE 05 0", "VIR 05 1000", "CB 20 -60", "SOLDE 31 940"]],
  ["backwards", ["SOLDE 31 940", "CB 20 -60", "VIR 05 1000", "SOLDE 05 0"]],
  ["with its first balance alone", ["SOLDE 05 0", "VIR 05 1000", "CB 20 -60"]],
  ["with the balance of each day", ["VIR 05 1000", "SOLDE 05 1000", "CB 20 -60", "SOLDE 20 940"]],
])("what moves on a statement's first day counts once in a list that runs %s", async (_, list) => {
  const desk = await openInJuly("2015-05-04");
  const operations = list.map((line) => {
    // "CB 20 -60" gives a label, a day of July and a signed amount, which is split below into 60
    // and the direction DEBIT.
    const [libelle = "", day, amount] = line.split(" ");
    return {
      type: libelle === "SOLDE" ? "SOLDE" : "MOUVEMENT",
      libelle,
      date_operation: `${desk.year}-07-${day}`,
      montant: Math.abs(Number(amount)),
      sens: Number(amount) < 0 ? "DEBIT" : "CREDIT",
    };
  });
  await desk.bring("RELEVE_BANCAIRE", { iban: "FR7630006000011234567890189", operations });
  // The numbers are added to 1 July, so 5 and 25 ask for the 6th and the 26th: after the first
  // movement, and after the second.
  const held = await desk.books.rows(
    "SELECT day, bank_balance($1::date + day)::int AS held FROM unnest(ARRAY[5, 25]) day",
    [`${desk.year}-07-01`],
  );
  // Counted twice, the 1 000 would give 2 000 on the first of these days; taken as already
  // contained in the opening balance, they would give 0.
  expect(held).toEqual([
    { day: 5, held: 1000 },
    { day: 25, held: 940 },
  ]);
});

/** "07-28 -60 CB GARAGE" moves 60 euros; a "Solde" is what the bank printed, "EPARGNE" another poste. */
const bringStatement = (desk: Bookkeeping, ...lines: readonly string[]) =>
  desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: lines.map((line) => {
      // Everything after the amount is the label. "07-30 5010 Solde EPARGNE" thus becomes a
      // balance of 5 010 for the poste EPARGNE; without that word the key is left out altogether.
      const [day, amount, ...label] = line.split(" ");
      return {
        type: label[0] === "Solde" ? "SOLDE" : "MOUVEMENT",
        libelle: label.join(" "),
        date_operation: `${desk.year}-${day}`,
        montant: Math.abs(Number(amount)),
        sens: Number(amount) < 0 ? "DEBIT" : "CREDIT",
        ...(label.includes("EPARGNE") && { poste: "EPARGNE" }),
      };
    }),
  });

/**
 * Days are given as month and day and completed with the desk's year; the answer holds one balance
 * for each of them.
 */
const heldOn = async ({ books, year }: Bookkeeping, ...days: readonly string[]) =>
  (
    await books.rows<{ held: number }>(
      "SELECT bank_balance(day::date)::int AS held FROM unnest($1::text[]) day",
      [days.map((day) => `${year}-${day}`)],
    )
  ).map(({ held }) => held);

test("an export adds to the last printed balance what the statement of that day doesn't tell", async () => {
  const desk = await openInJuly("2015-05-04");
  await bringStatement(
    desk,
    "07-01 1000 Solde initial",
    "07-28 -60 CB GARAGE",
    "07-29 940 Solde final",
  );
  // The garage's payment is told again, in other words and a day later; another one is new.
  await bringStatement(
    desk,
    "07-29 -60 PAIEMENT CARTE GARAGE",
    "07-29 -60 PAIEMENT CARTE GARAGE BIS",
    "07-29 300 VIR HOTEL",
  );
  // 940 is printed for the 29th. Of the two payments of 60 told later, one is the known one of the
  // 28th and changes nothing; the other and the 300 are new: 940 less 60 plus 300 makes 1 180.
  expect(await heldOn(desk, "07-28", "07-29")).toEqual([940, 1180]);
});

test("who has told which movements a statement holds has paid the others once more", async () => {
  const desk = await openInJuly("2015-05-04");
  const known = "07-29 -25 CB PRESSE";
  await bringStatement(
    desk,
    "07-01 1000 Solde initial",
    "07-27 -60 VIR DUPUIS",
    known,
    "07-29 915 Solde final",
  );
  // The press payment is told again word for word, but the transfer to Dupuis has another day than
  // the one of the 27th, so it may be the same or a second one.
  const document_id = await bringStatement(desk, known, "07-29 -60 VIR DUPUIS");
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id,
    code: "duplicate_movements",
    resolution: { action: "drop" },
  });
  // Dropping the repeated movements says that the rest is new: 915 less another 60 makes 855. The
  // 25 must not be taken off again, which would give 830.
  expect(await heldOn(desk, "07-29")).toEqual([855]);
});

test("the parts of a statement count together, though the bank printed them on different days", async () => {
  const desk = await openInJuly("2015-05-04");
  await bringStatement(
    desk,
    "07-01 1000 Solde initial",
    "07-01 5000 Solde EPARGNE",
    "07-12 100 VIR HOTEL",
    "07-30 10 INTERETS EPARGNE",
    "07-30 5010 Solde EPARGNE",
    "07-31 1100 Solde final",
  );
  // The savings were last printed on the 30th and the current account on the 31st. Taking only the
  // latest day would lose the 5 010; both parts make 6 110.
  expect(await heldOn(desk, "07-31")).toEqual([6110]);
  await bringStatement(
    desk,
    "08-01 5010 Solde EPARGNE",
    "08-30 10 INTERETS EPARGNE",
    "08-30 5020 Solde EPARGNE",
  );
  // August tells of the savings alone, so the current account goes on with its 1 100 of July: with
  // 5 020 that makes 6 120.
  expect(await heldOn(desk, "08-31")).toEqual([6120]);
  // Without its name it may be either of them: none is counted twice.
  await bringStatement(desk, "09-01 5020 Solde", "09-29 10 INTERETS", "09-30 5030 Solde");
  // An unnamed balance takes the place of both named parts, so the 1 100 aren't added to the 5
  // 030.
  expect(await heldOn(desk, "09-30")).toEqual([5030]);
});

test("a quarter whose books begin in its middle is declared with the VAT of its first months", async () => {
  const desk = await openInJuly("2015-05-04", { regime_tva: "TRIMESTRIEL" });
  await declaredElsewhere(desk);
  // The return covers July to September, but the books begin on 1 September, so the VAT of the two
  // months before is only in these balances.
  await bringBalances(desk, "09-01", { 512: 2500, 44566: 1500, 44571: -4000 });
  const [quarter] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-07-01`],
  );
  const params = { period_id: quarter?.id, form_code: "CA3" };
  // 4 000 of VAT on sales less 1 500 of VAT on purchases leaves 2 500 to pay, all of it from the
  // opening balances.
  expect(await desk.done("fiscal_action", "PREPARE", params)).toMatchObject({ payable: 2500 });
  const sold = `SELECT amount::int AS sold FROM form_cell_values($1, 'CA3')
    WHERE cell_ref = 'A1_BASE_HT'`;
  // No sale is booked here, so the net sales are worked back from their VAT: 4 000 at 20 % come
  // from 20 000.
  expect(await desk.books.rows(sold, [quarter?.id])).toEqual([{ sold: 20_000 }]);
});

test("equipment that came with the balances of a month is written off from then on", async () => {
  const desk = await openInJuly("2015-05-04");
  // 12 000 over 60 months is 200 a month, which makes 2 400 for the full year that is looked at
  // below.
  const machine = {
    label: "Tour",
    account_code: "2154",
    acquisition_amount: 12_000,
    useful_life_months: 60,
    acquisition_date: `${lastYear - 1}-01-01`,
  };
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "CREATE",
    params: machine,
    context: { reason: "Essai" },
  });
  const due = async () => {
    // Adds up what is left to write off for last year, not what the schedule first planned, so it
    // falls as soon as balances already contain a part of it.
    const sql = `SELECT sum(depreciation_left(part))::int AS due FROM depreciation_schedule part
      WHERE period_end BETWEEN $1 AND $2`;
    const [left] = await desk.books.rows(sql, [`${lastYear}-01-01`, `${lastYear}-12-31`]);
    return left;
  };
  expect(await due()).toEqual({ due: 2400 });
  // The 4 200 on 2815 are 21 months at 200, and the 1 800 on 6811 the nine of them that fall in
  // this year. Only October to December remain: 600.
  await bringBalances(desk, "10-01", { 2154: 12_000, 2815: -4200, 6811: 1800, 101: -9600 });
  expect(await due()).toEqual({ due: 600 });
  const [opening] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'OPENING_BALANCES'",
  );
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
    document_id: opening?.id,
    date_piece: `${lastYear}-10-01`,
  });
  // With the balances reversed, nothing says any more that nine months were written off, so the
  // whole 2 400 are due again.
  expect(await due()).toEqual({ due: 2400 });
});

test("equipment that came with the balances is recorded from what the plan knows of it", async () => {
  const desk = await openInJuly("2015-05-04");
  // There is no cost on 6811 this time, so the 2 400 on 2815 are what the machine had lost before
  // this year began.
  await bringBalances(desk, "07-01", { 2154: 12_000, 2815: -2400, 101: -9600 });
  // Reads two things from the same plan: the equipment that it proposes to record, and the
  // sentence about write-offs that are due. Either is undefined when no step has it.
  const asked = async () => {
    const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
    const { quick_actions, soon, later } = (presentation as WorkflowPresentation).action_plan;
    const steps = [...quick_actions, ...soon, ...later];
    return {
      asset: steps.find(({ asset }) => asset)?.asset,
      lost: steps.find(({ family }) => family.endsWith("post_amort"))?.summary,
    };
  };
  const { asset, lost } = await asked();
  expect({ asset, lost }).toMatchObject({ asset: { acquisition_amount: 12_000 }, lost: undefined });
  // The date and the years come after the plan's proposal in the object, so they win over it if it
  // holds them too.
  const record = async (useful_life_months: number) => {
    const acquisition_date = `${lastYear - 1}-01-01`;
    const { id, to_check } = await desk.books.done("entity_action", {
      entity: "fixed_asset",
      action: "CREATE",
      context: { reason: "Essai" },
      params: { ...asset, acquisition_date, useful_life_months },
    });
    return { id, to_check };
  };
  // With the years of another one it had lost 4 000 by then.
  const { id, to_check } = await record(36);
  // Over 36 months 12 000 lose 4 000 in the first twelve, but the balances have 2 400. The user is
  // told of both sums, and the asset is recorded all the same.
  expect(to_check).toEqual([expect.stringMatching(/2.400,00.* 4.000,00/)]);
  // The wrong one is removed first, so that the machine isn't in the list twice when it is
  // recorded again.
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "DELETE",
    params: { id },
    context: { reason: "Essai" },
  });
  // Over 60 months the first twelve make exactly the 2 400 of the balances, so there is nothing to
  // check.
  expect(await record(60)).toMatchObject({ to_check: undefined });
  // Once recorded, the machine is no longer proposed, and the plan turns to the 2 400 of the
  // current year.
  expect(await asked()).toEqual({
    asset: undefined,
    lost: expect.stringMatching(/^2.400,00.€/),
  });
});

test("the first VAT return here asks for the credit of the last one made elsewhere", async () => {
  const desk = await openInJuly(`${lastYear}-03-02`);
  await declaredElsewhere(desk);
  // Within this scenario july is the VAT period of that month and hides the shared bookkeeping of
  // the same name.
  const [july] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${lastYear}-07-01`],
  );
  const ca3 = { period_id: july?.id, form_code: "CA3" };
  // String makes text of whatever comes back, also of a missing answer, so that both checks can
  // look for the words in it.
  const toCheck = async () => String((await desk.done("fiscal_action", "PREPARE", ca3)).to_check);
  expect(await toCheck()).toContain("laissait-elle un crédit à reporter");
  // A credit of 300 on 44551 is VAT still to be paid. Balances that say so leave no room for a
  // credit to carry over, and the question is dropped.
  await bringBalances(desk, "07-01", { 512: 300, 44551: -300 });
  expect(await toCheck()).not.toContain("laissait-elle un crédit à reporter");
});

test("a paper that is only called opening balances moves nothing", async () => {
  // Goes back to the kept state without comeInJuly, so this company has no arrival in July, and
  // its books begin on 1 January.
  await restart();
  const desk = july;
  const bill = await desk.invoice();
  // Pairs the day on which the books begin with the number of entries of the bill, because
  // balances that count move the one and take away the other.
  const begins = async () => {
    const entries = (await desk.entriesOf(bill)).length;
    const [books] = await desk.books.rows<{ day: string }>("SELECT books_begin()::text AS day");
    return [books?.day.slice(5), entries];
  };
  // A debit of 900 with nothing against it. The paper is called opening balances but doesn't add
  // up, so the beginning stays on 1 January and the bill stays booked.
  const lignes = [{ compte: "512", debit: 900 }];
  const date_piece = `${desk.year}-06-18`;
  const paper = await desk.bring("OPENING_BALANCES", { date_piece, lignes });
  expect(await begins()).toEqual(["01-01", 1]);
  // The credit of 900 makes the paper balance. From then on the books begin on its day, 18 June,
  // and the entry of the bill is gone.
  await desk.correct(paper, { date_piece, lignes: [...lignes, { compte: "1013", credit: 900 }] });
  expect(await begins()).toEqual(["06-18", 0]);
  const invoice = [{ type: "FACTURE_FOURNISSEUR" }];
  await desk.books.done("entity_action", {
    entity: "document",
    action: "RECLASSIFY_DOCUMENT",
    params: { document_id: paper, segments: invoice },
  });
  // As a supplier's invoice the same paper no longer opens the books, and both effects must be
  // undone: the old beginning is back, and so is the bill's entry.
  expect(await begins()).toEqual(["01-01", 1]);
});
