/*
 * Checks how payments of loans are split into capital (164), insurance (616) and interest (661),
 * and what is asked while no table of instalments tells the split. A test brings contracts, pays
 * them through a bank statement and reads the sums of the entries back. The tests share one desk
 * and leave their loans in it, so they keep to months of their own, and the question about missing
 * interest can be expected exactly once only because the loans before it all had a table.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

type Instalment = readonly [day: string, total: number, interest: number, insurance?: number];

/**
 * Capital is what the total leaves: 282.25 less 50 and 6 is 226.25, rounded to cents because the
 * subtraction is done in floating point. The loan begins on 5 January of the desk's year even
 * where the instalments fall in another, which the last test relies on. The desk must be open
 * before this is called, as its year is read then.
 */
const tableOf = (objet: string, instalments: readonly Instalment[], year = Number(desk.year)) => ({
  type_engagement: "emprunt",
  organisme: "Banque du Port",
  objet,
  taux_interet: 4,
  date_debut: `${desk.year}-01-05`,
  echeances: instalments.map(([day, montant_total, montant_interets, montant_assurance = 0]) => ({
    date_echeance: `${year}-${day}`,
    montant_total,
    montant_interets,
    montant_assurance,
    montant_capital: Math.round(100 * (montant_total - montant_interets - montant_assurance)) / 100,
  })),
});

const contract = (...told: Parameters<typeof tableOf>) =>
  desk.bring("ENGAGEMENT", tableOf(...told));

type Payment = readonly [day: string, amount: number];

/** Each is paid on a statement of its own; gives the lines of its entry beside the bank's. */
async function pay(payments: readonly Payment[]): Promise<string[]> {
  // The payments of one call share one statement, whose id later picks out their entries. The sign
  // moves into sens, as montant is given without one.
  const statement = await desk.bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: payments.map(([day, amount], index) => ({
      type: "MOUVEMENT",
      date_operation: `${desk.year}-${day}`,
      libelle: `PRET ${index}`,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });
  const movements = await desk.books.rows<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1 ORDER BY extract_index",
    [statement],
  );
  for (const { id } of movements) {
    const params = { txn_id: id, category: "emprunt_versement", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
  }
  // Debits less credits, so a debit and its refusal cancel out. The bank's own account is left
  // out, and trim_scale turns 12.00 into 12. Entries count whether approved or not.
  const sums = await desk.books.rows<{ text: string }>(
    `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS text
     FROM journal_entry_header header JOIN journal_entry_line ON header_id = header.id
     WHERE source_doc_id = $1 AND account_code <> '512' GROUP BY account_code ORDER BY account_code`,
    [statement],
  );
  return sums.map(({ text }) => text);
}

// First case: capital of 226.25 and 227 makes 453.25, and the cent too many goes to 164 as well.
// Second: of three movements one payment remains, and it pays the April instalment (interest 50),
// not the one of May (49.25). Third: 820 and 860 of capital make 1680, 180 and 140 of interest
// make 320, so neither table may be used twice.
test.each<[string, Instalment[][], Payment[], string[]]>([
  [
    "insurance that is debited apart, and a cent more than the table",
    [
      [
        ["02-05", 282.25, 50, 6],
        ["03-05", 282.25, 49.25, 6],
      ],
    ],
    [
      ["02-05", -276.25],
      ["02-07", -6],
      ["03-05", -282.26],
    ],
    ["164 453.26", "616 12", "661 99.25"],
  ],
  [
    "a debit that was refused, and taken again",
    [
      [
        ["04-05", 282.25, 50, 6],
        ["05-05", 282.25, 49.25, 6],
      ],
    ],
    [
      ["04-05", -282.25],
      ["04-07", 282.25],
      ["04-20", -282.25],
    ],
    ["164 226.25", "616 6", "661 50"],
  ],
  [
    "two loans of the same instalment on one day",
    [[["07-05", 1000, 180]], [["07-05", 1000, 140]]],
    [
      ["07-05", -1000],
      ["07-05", -1000],
    ],
    ["164 1680", "661 320"],
  ],
])("a loan is split as its table tells: %s", async (name, tables, payments, lines) => {
  // The index keeps apart two contracts of one case, which otherwise differ only in their
  // interest.
  for (const [index, table] of tables.entries()) await contract(`${name} ${index}`, table);
  expect(await pay(payments)).toEqual(lines);
});

test("while no table tells the interest of a loan, it is asked for", async () => {
  const payments = [
    ["09-15", -537.2],
    ["10-15", -537.2],
  ] as const;
  // Without a table both payments of 537.20 stand whole on 164.
  expect(await pay(payments)).toEqual(["164 1074.4"]);
  // A function, as the same question is looked for again once the table is read.
  const asked = () =>
    desk.books.rows(
      `SELECT question->>'description' AS text FROM document, jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' = 'loan_interest_missing'`,
    );
  // Two payments lack their interest, yet the statement asks once.
  expect(await asked()).toEqual([
    { text: expect.stringContaining("quelle est la part des intérêts") },
  ]);
  const planned = async (subject: string) => {
    const { action_plan } = (await desk.books.done("workflow_status", { scope: "global" }))
      .presentation as WorkflowPresentation;
    return Object.values(action_plan)
      .flat()
      .filter(({ subject_key }) => subject_key === subject);
  };
  const tables = await planned("loans.table");
  // No VAT return waits for a loan: its year asks once.
  expect(tables.map(({ business_scope }) => business_scope.label)).toEqual([
    `Exercice ${desk.year}`,
  ]);

  // A table that nobody has read is there: it is to be read, and not to be added once more.
  const path = join(desk.books.folder, "..", "tableau.pdf");
  await writeFile(path, "tableau");
  const { id } = await desk.done("document_action", "IMPORT", { path, nature: "ENGAGEMENT" });
  const [unread] = await planned("pieces.read");
  expect(unread).toMatchObject({ caused_by: [{ entity_ids: [id] }] });
  // The wish for a table stays in the plan, but waits for the reading of the one just imported.
  expect(await planned("loans.table")).toMatchObject([{ blocked_by: [unread?.id] }]);
  const extract_json = tableOf("Four", [
    ["09-15", 537.2, 74],
    ["10-15", 537.2, 72],
  ]);
  const read = { document_id: id, nature: "ENGAGEMENT", extract_json };
  await desk.done("document_action", "ANNOTATE", read, "LLM");
  // The statement was not touched again: reading the contract alone has to bring its entries up to
  // date and take the question away.
  expect(await asked()).toEqual([]);
  expect([await planned("pieces.read"), await planned("loans.table")]).toEqual([[], []]);
});

test("the interest of a year without any instalment counts from the loan's first day", async () => {
  // The first instalment falls on 5 January of the next year and pays 1000 of interest for the
  // whole year before it. About 1000 × 360 / 365 = 986.30 of that belongs to the desk's year; the
  // pattern leaves room for the length of the year.
  await contract("Presse", [["01-05", 2000, 1000]], Number(desk.year) + 1);
  const { presentation } = await desk.books.done("workflow_status", {});
  // Lent on 5 January: all but five days of the year that the first instalment pays.
  expect(JSON.stringify(presentation)).toMatch(/Presse \(98[67],\d\d.€ d’intérêts\)/);
});
