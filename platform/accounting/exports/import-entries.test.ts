/*
 * Imports small files of another program's entries into one set of books and checks what they
 * leave there: entries, debts, lettering, remarks and refusals. The tests share these books and
 * build on each other in the order written, so one that is moved or run alone can fail: the DIFF
 * import of d.txt, for example, needs the entries of b.txt. Files for the shared books go through
 * bring, which fills in the year, adds the header and asks for the import. The last test works in
 * books of its own, which hold none of these entries.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { entriesHead } from "../testing/former-books";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * Three entries that balance: an opening with 5000,00 on both sides, a bill of 100,00 + 20,00 =
 * 120,00 and its payment of 120,00. The letters AA tie the bill to the payment. YYYY is filled in
 * later, so the same rows serve for several years. The opening keeps its date of 2020, which must
 * not decide the exercise that the file belongs to.
 */
const year = `RAN|Nouveaux|1|20200101|512100|Banque|||AN|20200101|Soldes|5000,00|0,00|||20250102||
RAN|Nouveaux|1|20200101|101300|Capital souscrit|||AN|20200101|Soldes|0,00|5000,00|||20250102||
AC|Achats|2|YYYY0110|606400|Fournitures|||D-881|YYYY0110|Papier|100,00|0,00|||YYYY0112||
AC|Achats|2|YYYY0110|445660|TVA déductible|||D-881|YYYY0110|Papier|20,00|0,00|||YYYY0112||
AC|Achats|2|YYYY0110|401000|Fournisseurs|F001|Papeterie Durand|D-881|YYYY0110|Papier|0,00|120,00|AA|YYYY0116|YYYY0112||
B1|Banque du Port|3|YYYY0115|401000|Fournisseurs|F001|Papeterie Durand|VIR|YYYY0115|Virement|120,00|0,00|AA|YYYY0116|YYYY0116||
B1|Banque du Port|3|YYYY0115|512100|Banque|||VIR|YYYY0115|Virement|0,00|120,00|||YYYY0116||`;

/**
 * Rows whose year is already filled in pass through unchanged, which lets a test bring the year
 * before or after. A refusal comes back as an answer with the status ERROR, so callers have to
 * check the status themselves.
 */
async function bring(name: string, rows: string, mode: string, more: object = {}) {
  const path = join(desk.books.folder, "..", name);
  await writeFile(
    path,
    [entriesHead, ...rows.replaceAll("YYYY", desk.year).split("\n")].join("\r\n"),
  );
  return desk.call("fec_action", "IMPORT", { path, mode, ...more }, "LLM");
}

/**
 * Only approved entries count here. The number is cast because text would sort 12 before 2.
 */
const entries = () =>
  desk.books.rows<{ entry: string }>(
    `SELECT concat_ws(' ', journal_code, ecriture_num, to_char(entry_date, 'MM-DD'), total_debit) AS entry
     FROM journal_entry_header WHERE decision = 'APPROVED' ORDER BY ecriture_num::int`,
  );

test("a file is taken whole or not at all", async () => {
  // Only the last line matches, so the payment has 120,00 in debit and 119,00 in credit. The
  // message has to name the difference of 1,00.
  const broken = year.replace("0,00|120,00|||YYYY0116", "0,00|119,00|||YYYY0116");
  expect(await bring("a.txt", broken, "FULL")).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("1,00"),
  });
  // The nine digits before FEC in the file name are compared with the SIREN of the company. The
  // rows themselves are correct, so the name alone causes this refusal.
  expect(await bring("987654321FEC20251231.txt", year, "FULL")).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("987654321"),
  });
  // In the broken file the first two entries do balance, so an import that booked entry by entry
  // would have left them here.
  expect(await entries()).toEqual([]);
});

test("the books of another program go on here", async () => {
  const brought = await bring("b.txt", year, "FULL");
  expect(brought).toMatchObject({ status: "OK", imported_lines: 7 });
  // Its entries stay: nobody would know any more where they came from.
  const document_id = brought.id;
  // Deleting, reclassifying and annotating are three ways to change a document, and each has to be
  // refused for the document of an import.
  for (const [tool, action, params] of [
    ["entity_action", "DELETE", { id: document_id }],
    ["entity_action", "RECLASSIFY_DOCUMENT", { document_id, segments: [{ type: "FRAIS" }] }],
    ["document_action", "ANNOTATE", { document_id, nature: "FRAIS", extract_json: {} }],
  ] as const) {
    // For document_action this is false, and spreading false adds no key, so only entity_action
    // gets an entity.
    const entity = tool === "entity_action" && { entity: "document" };
    const asked = { ...entity, action, params, context: { reason: "Essai" } };
    expect(await desk.books.call(tool, asked)).toMatchObject({
      status: "ERROR",
      message: expect.stringContaining("import d’écritures"),
    });
  }
  expect((await entries()).map(({ entry }) => entry)).toEqual([
    "AN 1 01-01 5000.00",
    "AC 2 01-10 120.00",
    "B1 3 01-15 120.00",
  ]);
  // What is read of thousands of lines hangs on it.
  const counted =
    "SELECT reltuples::int AS lines FROM pg_class WHERE relname = 'journal_entry_line'";
  // PostgreSQL doesn't count rows for reltuples: it is the planner's estimate, renewed by ANALYZE
  // or VACUUM. Seven here means that the statistics were refreshed after the import, not merely
  // that seven lines exist.
  expect(await desk.books.rows(counted)).toEqual([{ lines: 7 }]);
  // The letters AA of the file became a lettering group: 120 in credit from the bill and 120 in
  // debit from the payment, so it is balanced.
  const [supplier] = await desk.books.rows(
    `SELECT party.name, is_balanced FROM lettering_group
     JOIN third_party party ON party.id = third_party_id`,
  );
  expect(supplier).toEqual({ name: "Papeterie Durand", is_balanced: true });
  // The contents are those of b.txt under another name, so the digest already refuses them. With
  // other contents, FULL would still be refused, because the exercise holds approved entries.
  expect(await bring("c.txt", year, "FULL")).toMatchObject({ status: "ERROR" });

  // What comes a second time is known by its day, its journal and its sums; opening balances are
  // there already, however the file parts them now.
  const capital = "101300|Capital souscrit|||AN|20200101|Soldes|0,00|";
  // The credit of 5000,00 on the capital becomes 4000,00 + 1000,00. The opening still balances,
  // but it no longer matches the booked one line by line.
  const parted = year.replace(
    `${capital}5000,00|||20250102||`,
    `${capital}4000,00|||20250102||\nRAN|Nouveaux|1|20200101|${capital}1000,00|||20250102||`,
  );
  // The bill gets the number 12 instead of 2, so it can't be recognised by its number. Only the
  // deposit of 9,00 is new, which makes the two imported lines expected below.
  const later = `${parted.replaceAll("|2|", "|12|")}
OD|Divers|4|YYYY0301|275000|Cautions|||X|YYYY0301|Caution|9,00|0,00|||||
OD|Divers|4|YYYY0301|455100|Compte courant|||X|YYYY0301|Caution|0,00|9,00|||||`;
  expect(await bring("d.txt", later, "DIFF")).toMatchObject({
    status: "OK",
    imported_lines: 2,
    to_check: [expect.stringContaining("a déjà ses à-nouveaux")],
  });
  expect(await entries()).toHaveLength(4);
  // What the manager or the company paid before, and what they get back here, meet on one account.
  const paid =
    "SELECT account_code FROM journal_entry_line WHERE account_code ~ '^(275|455)' ORDER BY 1";
  // The two accounts get shorter in different ways. 275000 loses its zeros one by one until 275 is
  // found in the chart. Cutting zeros from 455100 stops at 4551, so the 455 has to come from
  // ourAccount.
  expect(await desk.books.rows(paid)).toEqual([{ account_code: "275" }, { account_code: "455" }]);
  // The line break at the end changes the digest, so the file isn't refused as known. It then has
  // to be recognised entry by entry, and nothing is left to book.
  expect(await bring("d2.txt", `${later}\n`, "DIFF")).toMatchObject({ imported_lines: 0 });

  const output_path = join(desk.books.folder, "..", "back.txt");
  const days = { start_date: `${desk.year}-01-01`, end_date: `${desk.year}-12-31` };
  // The 7 lines of b.txt and the 2 new ones of d.txt: nothing was booked twice.
  expect(await desk.done("fec_action", "EXPORT", { ...days, output_path })).toMatchObject({
    rows: 9,
  });
  expect(await readFile(output_path, "utf8")).toContain("Papeterie Durand");
});

test("what was owed when another program's entries end is paid here", async () => {
  // Neither entry has letters, so both debts stay open: 100,00 owed to Cave Bonnet and 30,00 owed
  // by it. The same name is supplier and client, so payments must find the right side. The 5,00 on
  // 445800 is VAT that waits for the payment.
  const bills = `AC|Achats|21|YYYY1212|607|Vins|||V-1|YYYY1212|Vins|100,00|0,00|||||
AC|Achats|21|YYYY1212|401000|Fournisseurs|F002|Cave Bonnet|V-1|YYYY1212|Vins|0,00|100,00|||||
VE|Ventes|22|YYYY1213|411000|Clients|C001|Cave Bonnet|R-1|YYYY1213|Repas|30,00|0,00|||||
VE|Ventes|22|YYYY1213|706|Repas|||R-1|YYYY1213|Repas|0,00|25,00|||||
VE|Ventes|22|YYYY1213|445800|TVA en attente|||R-1|YYYY1213|Repas|0,00|5,00|||||`;
  expect(await bring("bills.txt", bills, "DIFF")).toMatchObject({ status: "OK" });
  // The join asks for the same amount in both views. A debt on which they disagree would drop out
  // of the result and fail the test, instead of passing with one of the two amounts.
  const open = () =>
    desk.books.rows<{ document_id: string; party: string; open: number }>(
      `SELECT document_id, third_party_id AS party, account_code, open FROM v_former_debt
       JOIN v_open_invoices invoice ON invoice.id = document_id AND open_balance = abs(open)
       ORDER BY account_code`,
    );
  const [bill, meal] = await open();
  // The sign follows the side: what is owed to a supplier is negative, what a client owes is
  // positive.
  expect([bill, meal]).toMatchObject([
    { account_code: "401", open: -100 },
    { account_code: "411", open: 30 },
  ]);
  // Pays part or all of a debt, approves the statement and returns the lines of its first entry. A
  // negative amount leaves the bank. An empty string for the party isn't replaced by the default,
  // which applies to undefined only, so it means that no party is named.
  const pay = async (month: string, amount: number, third_party_id = bill?.party) => {
    const { statement, txn_id } = await desk.movement(month, amount);
    const metadata = third_party_id ? { third_party_id } : {};
    const amount_eur = Math.abs(amount);
    const item = { role: "PAYMENT", amount_eur, document_id: bill?.document_id, metadata };
    const params = { txn_id, items: [item], justification: "Facture de décembre" };
    await desk.done("reconciliation_action", "CREATE_GROUP", params);
    const shown = JSON.stringify(await desk.books.done("database_document", { id: statement }));
    // Without a party the label is that of the document itself. It reads b.txt although the bill
    // came with bills.txt: the debt hangs on the document of the first import.
    expect(shown).toContain(`"doc_label":"${third_party_id ? "Cave Bonnet" : "b.txt"}"`);
    await desk.approve(statement);
    return (await desk.entriesOf(statement))[0]?.lines;
  };
  // Where nobody says whose debt it is, the likeliest one is paid.
  expect(await pay("10", -60, "")).toEqual(["512 -60", "401 60"]);
  // Of the 100 owed, 60 are paid and 40 stay open. The 30 of the client aren't touched, since
  // money that goes out pays the supplier.
  expect(await open()).toMatchObject([{ open: -40 }, { open: 30 }]);
  expect(await pay("11", -40)).toEqual(["512 -40", "401 40"]);
  // What the bank holds goes on in the same account, also in the next file for the accountant.
  const bank = "SELECT fec_account FROM bank_account";
  expect(await desk.books.rows(bank)).toEqual([{ fec_account: "512100" }]);
  // VAT on services is due once they are paid.
  expect(await pay("12", 30)).toEqual(["512 30", "411 -30", "44571 -5", "4458 5"]);
  expect(await open()).toEqual([]);

  // The paper of such a bill comes later: it is in the books already.
  const paper = async (numero_facture: string, date_facture: string) => {
    // Sender and amount are those of the imported bill V-1 in both calls below, so only the number
    // and the date decide whether a duplicate is suspected.
    const sender = { nom: "Cave Bonnet" };
    const montants = { ttc: 100, has_taxes: false };
    const id = await desk.invoice({ sender, montants, numero_facture, date_facture });
    return (await desk.questionsOf(id)).some(({ code }) => code === "duplicate_suspect");
  };
  // V 1 stands for V-1 despite the other separator, and one day between the dates doesn't matter.
  expect(await paper("V 1", `${desk.year}-12-11`)).toBe(true);
  // With another number and a date a month earlier, the same sender and amount aren't enough.
  expect(await paper("V-2", `${desk.year}-11-12`)).toBe(false);
});

test("entries that wait here and come with the file are told", async () => {
  // This invoice is left unapproved, so its entry waits. The remark is about waiting entries with
  // the date and amount of imported ones, so the test holds only while this invoice comes to the
  // 120,00 of the rent below.
  await desk.invoice({ date_facture: `${desk.year}-09-05` });
  const rent = `AC|Achats|90|YYYY0905|613200|Loyer|||Q-9|YYYY0905|Loyer|120,00|0,00|||||
AC|Achats|90|YYYY0905|401000|Fournisseurs|F009|SCI des Quais|Q-9|YYYY0905|Loyer|0,00|120,00|||||`;
  // The remark doesn't stop the import: both lines are booked, and the waiting entry is left to
  // whoever approves it.
  expect(await bring("i.txt", rent, "DIFF")).toMatchObject({
    status: "OK",
    imported_lines: 2,
    to_check: [expect.stringContaining("en double")],
  });
});

test("a payment that waits goes to the debt that a later file brings", async () => {
  // The oldest import is the document that former debts hang on, so the payment below is tied to
  // it before any debt of 77 is known.
  const [former] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature LIKE 'FEC_%' ORDER BY created_at LIMIT 1",
  );
  const { txn_id } = await desk.movement("07", -77);
  const items = [{ role: "PAYMENT", amount_eur: 77, document_id: former?.id }];
  const payment = { txn_id, items, justification: "Facture de juin" };
  await desk.done("reconciliation_action", "CREATE_GROUP", payment);
  const repair = `AC|Achats|97|YYYY0605|615|Réparation|||G-1|YYYY0605|Vidange|77,00|0,00|||||
AC|Achats|97|YYYY0605|401000|Fournisseurs|F010|Garage Morel|G-1|YYYY0605|Vidange|0,00|77,00|||||`;
  expect(await bring("k.txt", repair, "DIFF")).toMatchObject({ status: "OK" });
  // The join on third_party drops lines without a party, such as that of the bank. One row with
  // Garage Morel therefore means that the waiting payment was given the party of the new debt,
  // without being grouped again.
  const paid = `SELECT name FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
    JOIN third_party party ON party.id = third_party_id WHERE source_txn_id = $1`;
  expect(await desk.books.rows(paid, [txn_id])).toEqual([{ name: "Garage Morel" }]);
});

test("a bill that was read before the books of another program came is told to be in them", async () => {
  // Here the paper comes first and the books second, the reverse of the bills from Cave Bonnet.
  // The sums agree: 110 with VAT at 20 % gives 22, together the 132 of the file.
  const id = await desk.invoice({
    numero_facture: "L-7",
    date_facture: `${desk.year}-05-03`,
    sender: { nom: "Halle Nord" },
    montants: { ttc: 132, has_taxes: true, detail_ht: [{ montant_ht: 110, taux_tva: "20.00" }] },
  });
  const rent = `AC|Achats|91|YYYY0503|613200|Loyer|||L-7|YYYY0503|Loyer|110,00|0,00|||YYYY0503||
AC|Achats|91|YYYY0503|445660|TVA déductible|||L-7|YYYY0503|Loyer|22,00|0,00|||YYYY0503||
AC|Achats|91|YYYY0503|401000|Fournisseurs|F091|Halle Nord|L-7|YYYY0503|Loyer|0,00|132,00|||YYYY0503||`;
  expect(await bring("l.txt", rent, "DIFF")).toMatchObject({ status: "OK" });
  expect((await desk.questionsOf(id))[0]?.code).toBe("duplicate_suspect");
});

test("the year before leaves its balances as a piece to approve", async () => {
  // Three more entries without letters: a bill of 30,00 and two sales of 1200,00. The sales differ
  // in their VAT: for Galerie Nord it waits on 445800, for Hôtel du Lac it is already due on
  // 445710.
  const flour = `AC|Achats|4|YYYY0203|607|Farine|||M-1|YYYY0203|Farine|30,00|0,00|||||
AC|Achats|4|YYYY0203|401000|Fournisseurs|F009|Moulin Riva|M-1|YYYY0203|Farine|0,00|30,00|||||
VE|Ventes|5|YYYY1128|411000|Clients|C004|Galerie Nord|V-9|YYYY1128|Pose|1200,00|0,00|||||
VE|Ventes|5|YYYY1128|706000|Pose|||V-9|YYYY1128|Pose|0,00|1000,00|||||
VE|Ventes|5|YYYY1128|445800|TVA en attente|||V-9|YYYY1128|Pose|0,00|200,00|||||
VE|Ventes|6|YYYY1129|411000|Clients|C005|Hôtel du Lac|V-10|YYYY1129|Lampes|1200,00|0,00|||||
VE|Ventes|6|YYYY1129|707000|Lampes|||V-10|YYYY1129|Lampes|0,00|1000,00|||||
VE|Ventes|6|YYYY1129|445710|TVA|||V-10|YYYY1129|Lampes|0,00|200,00|||||`;
  // The letters go first, because their pattern still contains YYYY. Without them the bill of
  // 120,00 and its payment both stay open, each with a line of its own in the balances.
  const former = `${year}\n${flour}`.replaceAll("|AA|YYYY0116", "||").replaceAll("YYYY", desk.year);
  const answer = await bring("e.txt", `${former}`, "OPENING_ONLY");
  expect(answer).toMatchObject({ status: "OK" });
  const [entry] = await desk.entriesOf(String(answer.id));
  expect(entry).toMatchObject({ decision: "PENDING" });
  // The bank has 5000 - 120 = 4880. The result is 2000 of sales less 100 + 30 of purchases, so
  // 1870, a credit on 120. The bill of 120 shows by itself and isn't netted with its payment.
  // Other lines of the entry aren't checked.
  expect(entry?.lines).toEqual(
    expect.arrayContaining(["512100 4880", "401 -120", "120 -1870", "44566 20"]),
  );

  // They wait for approval when the file of the next year brings its own.
  const bills = year.replaceAll("|AA|YYYY0116", "||").replace(/\nB1.*/g, "");
  const next = bills.replaceAll("YYYY", `${Number(desk.year) + 1}`);
  // FULL is refused only where approved entries exist, and the balances are still pending. They do
  // count as the opening of that exercise, so the file's own two opening lines are left out: 5 - 2
  // = 3.
  expect(await bring("f.txt", next, "FULL")).toMatchObject({ status: "OK", imported_lines: 3 });
  // Approved beside them, the balances of a corrected file would count twice.
  const corrected = former.replaceAll("Papier", "Papeterie");
  // One changed word gives the file a new digest, so the refusal comes from the opening that is
  // there and not from the check for known files.
  expect(await bring("g.txt", corrected, "OPENING_ONLY")).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("a déjà ses à-nouveaux"),
  });

  // VAT on services is due with the payment of its own invoice.
  await desk.approve(String(answer.id));
  const iban = "FR7630006000011234567890189";
  // No later day of this year has come for sure.
  const paid = await desk.movement("01", 1200, iban, `${Number(desk.year) + 1}-01-01`);
  const [client] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM third_party WHERE name = 'Galerie Nord'",
  );
  // Two clients owe 1200 on the same document, so amount and document don't tell them apart. The
  // party does.
  const metadata = { third_party_id: client?.id };
  const item = { role: "PAYMENT", amount_eur: 1200, document_id: answer.id, metadata };
  await desk.done("reconciliation_action", "CREATE_GROUP", {
    txn_id: paid.txn_id,
    items: [item],
    justification: "Facture de novembre",
  });
  // The 200 leave 4458, which only the sale to Galerie Nord used. Had the payment gone to Hôtel du
  // Lac, no VAT would move.
  expect((await desk.entriesOf(paid.statement))[0]?.lines).toEqual([
    ...["512 1200", "411 -1200", "44571 -200", "4458 200"],
  ]);

  // What a later file paid of them is no longer owed.
  const open = "SELECT open_balance FROM v_open_invoices WHERE third_party_name = 'Moulin Riva'";
  expect(await desk.books.rows(open)).toEqual([{ open_balance: 30 }]);
  const payment = `B1|Banque du Port|9|YYYY0120|401000|Fournisseurs|F009|Moulin Riva|VIR|YYYY0120|Virement|30,00|0,00|||||
B1|Banque du Port|9|YYYY0120|512100|Banque|||VIR|YYYY0120|Virement|0,00|30,00|||||`;
  // The name i.txt was used before, but files are known by their digest, so this one is new. After
  // booking, the import letters the opening balances again, which closes the 30 owed to Moulin
  // Riva.
  await bring("i.txt", payment.replaceAll("YYYY", `${Number(desk.year) + 1}`), "DIFF");
  expect(await desk.books.rows(open)).toEqual([]);
});

test("opening balances that a question holds up aren't brought a second time", async () => {
  const before = `${Number(desk.year) - 1}`;
  // Debit 5000 and credit 4000 don't balance, so the piece is held up and has no entries, as the
  // next check shows.
  const opening = await desk.bring("OPENING_BALANCES", {
    date_piece: `${before}-01-01`,
    lignes: [
      { compte: "512", debit: 5000 },
      { compte: "101", credit: 4000 },
    ],
  });
  expect(await desk.entriesOf(opening)).toEqual([]);
  const file = year.replaceAll("YYYY", before);
  // Five of the seven lines come in. The piece counts as the opening although nothing of it is
  // booked; otherwise the balances would be there twice once it is put right.
  expect(await bring("h.txt", file, "FULL")).toMatchObject({
    status: "OK",
    imported_lines: 5,
    to_check: [expect.stringContaining("a déjà ses à-nouveaux")],
  });
  // Other programs letter each year from "AA" on.
  const codes = `SELECT code FROM lettering_group JOIN third_party party ON party.id = third_party_id
    WHERE name = 'Papeterie Durand' AND code LIKE 'AA%' ORDER BY code`;
  // The supplier already has a group AA from the other year. The second one gets a suffix, so the
  // two years stay apart.
  expect(await desk.books.rows(codes)).toEqual([{ code: "AA" }, { code: "AA-2" }]);
});

test("long account numbers become one where a third party parts them, else it is told", async () => {
  const lunch = `AC|Achats|95|YYYY1005|625700000001|Repas|||L-1|YYYY1005|Repas|10,00|0,00|||||
AC|Achats|95|YYYY1005|625700000002|Cadeaux|||L-1|YYYY1005|Cadeaux|20,00|0,00|||||
AC|Achats|95|YYYY1005|401000000001|Halles Roux|||L-1|YYYY1005|Repas|0,00|10,00|||||
AC|Achats|95|YYYY1005|401000000002|Fleurs Blanc|||L-1|YYYY1005|Cadeaux|0,00|20,00|||||`;
  // Cut to ten digits, both 6257 accounts become 6257000000 and both 401 accounts 4010000000. The
  // lines on 401 are told apart by their third party, so the remark names the first pair only.
  expect(await bring("j.txt", lunch, "DIFF")).toMatchObject({
    status: "OK",
    imported_lines: 4,
    to_check: [expect.stringContaining("(625700000001, 625700000002)")],
  });
  const owed = `SELECT account_code, name, credit FROM journal_entry_line
    JOIN third_party party ON party.id = third_party_id
    WHERE name IN ('Halles Roux', 'Fleurs Blanc') ORDER BY credit`;
  expect(await desk.books.rows(owed)).toEqual([
    { account_code: "401", name: "Halles Roux", credit: 10 },
    { account_code: "401", name: "Fleurs Blanc", credit: 20 },
  ]);
});

test("own invoices go on after the last one of the other program", async () => {
  const lines = [{ description: "Pose", unit_price: 100 }];
  const order = { buyer_name: "Villa Ker", issue_date: `${desk.year}-06-13`, lines };
  const first = await desk.done("invoice_action", "CREATE", order);
  // The number in the file has no hyphen after FA, unlike those written here, and must still count
  // as the last of the series: 0021 is followed by 0022.
  const sale = `VE|Ventes|96|YYYY0612|411000|Clients|C006|Villa Ker|FAYYYY-0021|YYYY0612|Pose|120,00|0,00|||||
VE|Ventes|96|YYYY0612|706000|Pose|||FAYYYY-0021|YYYY0612|Pose|0,00|120,00|||||`;
  expect(await bring("m.txt", sale, "DIFF")).toMatchObject({ status: "OK" });
  const { invoice_number } = await desk.done("invoice_action", "CREATE", order);
  expect(invoice_number).toBe(`FA-${desk.year}-0022`);
  // What was written before the file came can still be put right.
  await desk.done("invoice_action", "UPDATE", { ...order, id: first.id, notes: "Merci" });
});

test("opening balances that were taken back come from their file again", async () => {
  const other = await openBookkeeping();
  // All three imports below read this one file, so the digest is the same each time and only the
  // state of the books changes the answer.
  const path = join(other.books.folder, "..", "balances.txt");
  const rows = year.replaceAll("YYYY", other.year).replaceAll("|AA|", "||");
  await writeFile(path, [entriesHead, ...rows.split("\n")].join("\r\n"));
  const bringAs = (mode: string) => other.call("fec_action", "IMPORT", { path, mode }, "LLM");
  const takeBack = (document_id: unknown) =>
    other.call("accounting_action", "REVERSE_DOCUMENT_ENTRIES", {
      document_id,
      date_piece: `${other.year}-01-31`,
    });

  const first = await bringAs("OPENING_ONLY");
  await other.approve(String(first.id));
  expect(await bringAs("FULL")).toMatchObject({ message: "Ce fichier a déjà été importé." });
  expect(await takeBack(first.id)).toMatchObject({ status: "OK" });
  // The balances no longer count once they are reversed, which frees the digest. All seven lines
  // come in, the opening included.
  const whole = await bringAs("DIFF");
  expect(whole).toMatchObject({ status: "OK", imported_lines: 7 });
  // What holds for balances doesn't hold for a whole import: its entries can't be reversed
  // together through the document.
  expect(await takeBack(whole.id)).toMatchObject({
    message: expect.stringContaining("une à une"),
  });
  await other.books.close();
});
