/*
 * Checks that paying a debt taken over from another accounting program makes the VAT that waited
 * for it due, and no other VAT. The first two tests share one desk, which is filled once: the
 * former entries are imported, a bank statement pays their debts, each movement is matched with
 * the imported file, and the statement is approved. One test then reads the entry of each payment,
 * the other the monthly return over all of them. The last two tests open books of their own,
 * because they need a second file or opening balances entered by hand, and close them at their
 * end.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { entriesHead, type FormerEntry, takeOver } from "../testing/former-books";

let desk: Bookkeeping;

/**
 * Each entry gives its day and journal, then its lines: account, party if there is one, and
 * amount, with debits above zero. The amounts of an entry must add up to zero.
 */
const former: readonly FormerEntry[] = [
  // Some of what both owe was goods, whose VAT is declared.
  ["0101 AN", "411 Ancien 1200", "411 Vieux 1200", "44580 -200", "101 -2200"],
  ["0102 AN", "401 Durand -1000", "408 Cabinet -2400", "44586 400", "101 3000"],
  ["0201 VE", "411 Célestins 7200", "706 -6000", "44571 -1200"],
  ["0202 VE", "411 Nord 1200", "706 -1000", "445740 -200"],
  ["0203 VE", "411 Décor 1100", "706 -1000", "44580 -100"],
  ["0204 VE", "411 Loft 2300", "706 -1000", "44580 -200", "706 -1000", "44580 -100"],
  ["0205 VE", "411 Salon 1200", "706 -1000", "44580 -200"],
  ["0206 VE", "411 Salon 600", "707 -500", "44571 -100"],
  ["0207 VE", "411 Moitié 1200", "706 -1000", "44580 -200"],
  ["0301 BQ", "512 600", "411 Moitié -600", "44580 100", "44571 -100"],
  ["0208 VE", "411 Autre 120", "706 -100", "44587 -20"],
  ["0210 VE", "411 Un 600", "411 Deux 1800", "706 -2000", "44580 -400"],
  ["0209 AC", "604 200", "44564 40", "401 Studio -240"],
];

/** In the order of their days. */
const payments: readonly (readonly [
  of: string,
  party: string,
  amount: number,
  ...vat: string[],
])[] = [
  ["a bill whose VAT was declared", "Célestins", 7200],
  ["a service", "Nord", 1200, "44571 -200", "4458 200"],
  ["a service at another rate", "Décor", 1100, "44571 -100", "4458 100"],
  ["half of a bill", "Loft", 1150, "44571 -100", "4458 150", "44571 -50"],
  ["its other half", "Loft", 1150, "44571 -100", "4458 150", "44571 -50"],
  ["goods that were billed after a service", "Salon", 600],
  ["that service", "Salon", 1200, "44571 -200", "4458 200"],
  ["what was left of a bill", "Moitié", 600, "44571 -100", "4458 100"],
  ["a bill whose VAT waits elsewhere", "Autre", 120, "44571 -20", "44587 20"],
  ["a supplier's service", "Studio", -240, "44566 40", "4458 -40"],
  ["a bill beside the VAT of one that is still to come", "Durand", -1000],
  ["one of two who share the usual VAT", "Un", 600, "44571 -100", "4458 100"],
  ["one of two whose VAT nobody can tell apart", "Ancien", 1200],
  ["a service, which bounces,", "Décor", -1100, "44571 100", "4458 -100"],
  ["a service that is paid anew", "Décor", 1100, "44571 -100", "4458 100"],
];

beforeAll(async () => {
  desk = await openBookkeeping();
  const { id: document_id } = await takeOver(desk, former);

  // The days run from 12-10 on in the order of the list, which matters where a party pays twice,
  // as Loft and Salon do. All must stay in December, the month of the return below, so the list
  // has room for 22 payments.
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: payments.map(([of, , amount], index) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-12-${index + 10}`,
      libelle: of,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });
  for (const [of, party, amount] of payments) {
    // The join has no condition between the two tables: the label picks the movement and the name
    // the party. Labels must therefore differ, and the tests find the entry by them too.
    const [found] = await desk.books.rows<{ txn_id: string; third_party_id: string }>(
      `SELECT txn.id AS txn_id, party.id AS third_party_id
       FROM bank_transaction txn, third_party party WHERE label = $1 AND name = $2`,
      [of, party],
    );
    // The document is the whole file with the debts of many parties, so the item has to name whose
    // debt is paid. Its amount has no sign; the movement tells that Décor's 1100 bounced.
    const metadata = { third_party_id: found?.third_party_id };
    const item = { role: "PAYMENT", amount_eur: Math.abs(amount), document_id, metadata };
    const params = { txn_id: found?.txn_id, items: [item], justification: "Ancienne facture" };
    await desk.done("reconciliation_action", "CREATE_GROUP", params);
  }
  await desk.approve(statement);
});
afterAll(() => desk.books.close());

test.each(payments)("the payment of %s brings its own VAT due", async (of, _, __, ...vat) => {
  // The first two lines are the bank and the third party, so only VAT is left, and nothing at all
  // where none comes due. Half of Loft's 2300 brings half of its 300: 100 from the part taxed at
  // 20% and 50 from the part at 10%.
  const lines = await desk.books.rows<{ line: string }>(
    `SELECT account_code || ' ' || trim_scale(debit - credit) AS line
     FROM bank_transaction txn JOIN journal_entry_line line USING (header_id)
     WHERE txn.label = $1 ORDER BY line_no OFFSET 2`,
    [of],
  );
  expect(lines.map(({ line }) => line)).toEqual(vat);
});

test("the return counts it, and says what can't be known", async () => {
  const [december] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${desk.year}-12-01`],
  );
  const params = { period_id: december?.id, form_code: "CA3" };
  const { to_check } = await desk.done("fiscal_action", "PREPARE", params);
  // The 200 stood in the opening balances beside both Ancien and Vieux, who owe 1200 each, so it
  // can't be told whose payment makes it due. The dot in the pattern matches whichever space
  // precedes the sign.
  expect(to_check).toEqual([
    expect.stringContaining("reste à déposer"),
    expect.stringMatching(/^200.€ de TVA sur des ventes d’avant/),
  ]);
  // At 20%: Nord 200, Loft 200, Salon 200, Moitié 100, Autre 20 and Un 100 make 820. At 10%: Loft
  // 100 and Décor twice 100 make 300. The bases are 4100 + 3000 = 7100, and 820 + 300 - 40 - 100
  // for the bounce leaves 980.
  expect(
    await desk.books.rows(
      `SELECT cell_ref AS box, amount FROM form_cell_values($1, 'CA3')
       WHERE cell_ref IN ('A1_BASE_HT', '08_TAXE', '9B_TAXE', '20_TAXE', '32_TAXE') ORDER BY cell_ref`,
      [december?.id],
    ),
  ).toEqual([
    { box: "08_TAXE", amount: 820 },
    { box: "20_TAXE", amount: 40 },
    { box: "32_TAXE", amount: 980 },
    // What bounced and was paid anew counts twice here, and once in B5 and 21.
    { box: "9B_TAXE", amount: 300 },
    { box: "A1_BASE_HT", amount: 7100 },
  ]);
});

/** The entry of what a client of the former books pays in a month. */
async function paid(
  { books, done, movement, entriesOf }: Bookkeeping,
  document_id: unknown,
  month: string,
  client: string,
  amount_eur: number,
) {
  const { statement, txn_id } = await movement(month, amount_eur);
  const [party] = await books.rows<{ id: string }>("SELECT id FROM third_party WHERE name = $1", [
    client,
  ]);
  const metadata = { third_party_id: party?.id };
  const items = [{ role: "PAYMENT", amount_eur, document_id, metadata }];
  await done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification: "Facture" });
  // The entry is returned as the match wrote it, without an approval, and is undefined if there is
  // none.
  return (await entriesOf(statement))[0]?.lines;
}

test("a bill of one year that the file of the next one pays leaves the VAT of later bills waiting", async () => {
  const other = await openBookkeeping();
  // The day also serves as the number of the entry, so rows of one day form one entry and have to
  // balance together. The first of January becomes the journal of opening balances.
  const row = (day: string, account: string, party: string, amount: number, letter = "") =>
    [
      ...[
        day.slice(4) === "0101" ? "AN" : "OD",
        "Journal",
        day,
        day,
        account,
        account,
        party,
        party,
      ],
      ...[day, day, "Reprise", Math.max(amount, 0), Math.max(-amount, 0), letter, "", day, "", ""],
    ].join("|");
  const bring = async (name: string, rows: readonly string[]) => {
    const path = join(other.books.folder, "..", name);
    await writeFile(path, [entriesHead, ...rows].join("\r\n"));
    return other.done("fec_action", "IMPORT", { path, mode: "FULL" });
  };
  const before = `${Number(other.year) - 1}`;
  const sale = (day: string, party: string, net: number) => [
    row(day, "411000", party, net * 1.2),
    row(day, "704000", "", -net),
    row(day, "445800", "", -net * 0.2),
  ];
  // The payment below names this first file, although the bill it pays stands in the second one:
  // it is the party that leads to the debt.
  const { id: document_id } = await bring("before.txt", sale(`${before}1201`, "Vernois", 2750));
  await bring("now.txt", [
    row(`${other.year}0101`, "411000", "Vernois", 3300, "AA"),
    row(`${other.year}0101`, "445800", "", -550),
    row(`${other.year}0101`, "120000", "", -2750),
    row(`${other.year}0201`, "512000", "", 3300),
    row(`${other.year}0201`, "411000", "Vernois", -3300, "AA"),
    row(`${other.year}0201`, "445800", "", 550),
    row(`${other.year}0201`, "445710", "", -550),
    ...sale(`${other.year}0301`, "Vernois", 6000),
  ]);
  // The second file paid the 3300 in February and brought its 550 due. The payment of 7200
  // therefore belongs to the bill of March alone and brings all of its 1200.
  expect(await paid(other, document_id, "04", "Vernois", 7200)).toEqual([
    ...["512 7200", "411 -7200", "44571 -1200", "4458 1200"],
  ]);
  await other.books.close();
});

test("VAT that the file brings due of opening balances entered by hand isn’t that of its own bills", async () => {
  const other = await openBookkeeping();
  await other.done("od_manual_action", "CREATE", {
    type_od: "soldes_depart",
    date_piece: `${other.year}-01-01`,
    libelle: "Soldes de départ",
    justification: "Bilan",
    lignes: [
      { compte: "411", tiers_name: "Granger", debit: 3600 },
      { compte: "4458", credit: 600 },
      { compte: "101", credit: 3000 },
    ],
  });
  // Only approved opening balances count when the waiting VAT is added up.
  await other.approveAll();
  const entries: FormerEntry[] = [
    ["0114 BQ", "512 3600", "411 Granger -3600", "44580 600", "44571 -600"],
    ["1030 VE", "411 Domaine 1800", "706 -1500", "44580 -300"],
  ];
  const { id: document_id } = await takeOver(other, entries, "DIFF");
  // By itself the file leaves 300 - 600 = -300 waiting, as if nothing were left for Domaine. With
  // the 600 of the opening balances it is 300, just the VAT of this bill.
  expect(await paid(other, document_id, "12", "Domaine", 1800)).toEqual([
    ...["512 1800", "411 -1800", "44571 -300", "4458 300"],
  ]);
  await other.books.close();
});
