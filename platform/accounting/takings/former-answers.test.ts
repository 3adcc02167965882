/*
 * Turns current books back into the form in which answers about tills lay with the third party,
 * opens them again, and checks that entries and answers come through. `keep` brings a month's
 * papers and answers what they ask, `putBack` strips the sources and plants the old answers, and
 * `open` connects to the same books anew. Comparing `state` from before and after shows whether a
 * document or its entries moved.
 */
import { expect, test } from "vitest";
import { refreshPeriods } from "../changes/refresh-periods";
import { Company } from "../core/company";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";
import { taxed } from "../testing/monthly-papers";
import { sale, takings } from "../testing/usual-papers";

const desk = await openFreshBookkeeping();
const { books } = desk;

const closing = (month: string) =>
  takings(`Z ${month}`, `${month}-28`, 1000, { settlement_channel: "bank", paid_by_card: 960 });
/**
 * 800 net is 960 with VAT at 20 %, just what the closing says was paid by card. That makes the
 * statement tell the same sales twice.
 */
const cards = (month: string) =>
  takings(`SumUp ${month}`, `${month}-28`, 800, {
    description: "Relevé du lecteur de cartes",
    settlement_channel: "bank",
  });
const invoice = (month: string) =>
  sale({ date_facture: `${month}-12`, numero_facture: `F-${month}`, montants: taxed(100) });

const told: Readonly<Record<string, string>> = {
  invoices_counted: "all",
  sales_told_twice: "same",
};

/** Brings a month's papers, and tells what was asked of them. */
async function keep(month: string): Promise<readonly string[]> {
  // The codes are kept in the order in which they were asked, so a test can also check that a
  // month raised none.
  const asked: string[] = [];
  for (const paper of [closing(month), cards(month), invoice(month)]) {
    await paper.tell(desk);
    const open = await books.rows<{ document_id: string; code: string }>(
      `SELECT id AS document_id, question->>'code' AS code FROM document, jsonb_array_elements(blocking_reasons) AS question
       WHERE question->>'code' = ANY ($1)`,
      [Object.keys(told)],
    );
    for (const { document_id, code } of open) {
      asked.push(code);
      const resolution = { action: told[code] };
      await desk.done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
    }
  }
  return asked;
}

/** Former versions kept it with the third party, by what the papers said. */
async function putBack(metadata: object): Promise<void> {
  // Documents let go of their sources before the sources are deleted.
  await books.prepare(
    "UPDATE document SET sales_source_id = NULL, sold_from = NULL, sold_until = NULL",
  );
  await books.prepare("DELETE FROM sales_source");
  await books.prepare(
    "UPDATE third_party SET metadata = metadata || $1 WHERE name = 'Clients de passage'",
    [metadata],
  );
  await books.prepare("UPDATE fiscal_settings SET metadata = metadata - 'examined_by'");
}

const open = () => books.done("set_database", { dsn: books.address });

/**
 * Entry lines are sorted within a document, so the order in which they were stored makes no
 * difference.
 */
const state = () =>
  books.rows(
    `SELECT document.id, stage, blocking_reasons, (SELECT jsonb_agg(lines ORDER BY lines) FROM (
       SELECT account_code, debit, credit FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE source_doc_id = document.id) AS lines) AS entries
     FROM document ORDER BY id`,
  );

test("what its owner said of his till and his card reader holds on, and nothing that was approved changes", async () => {
  expect(await keep("03")).toEqual(["sales_told_twice", "invoices_counted"]);
  await desk.approveAll();
  const before = await state();
  // Old answers are found by the exact text that `closing_says` gives, so the test takes it from
  // the same function.
  const [paper] = await books.rows<{ says: string }>(
    "SELECT closing_says(document) AS says FROM document WHERE metadata->>'invoice_number' = 'SumUp 03'",
  );
  await putBack({
    counts_invoices: [{ which: "all", says: "caisse" }],
    in_till: [{ answer: "same", says: paper?.says }],
  });
  // The second opening finds the sources already named and must leave the books as they are too.
  for (const _ of ["first", "again"]) {
    await open();
    expect(await state()).toEqual(before);
  }
  // April's papers are like March's, so no question here means that the old answers now hold for
  // the sources.
  expect(await keep("04")).toEqual([]);
  await desk.approveAll();
  // Two closings of 1000 net give 200 of VAT each; statements and invoices add nothing.
  expect(await desk.balances("^44571")).toEqual({ 44571: -400 });
});

test("two windows that open updated books at once name each till once", async () => {
  await keep("03");
  // The query keeps duplicates, so a till named by both windows would show up as a further row.
  const kinds = () => books.rows("SELECT kind FROM sales_source ORDER BY kind");
  const before = await kinds();
  await putBack({});
  const windows = [new Company(books.folder), new Company(books.folder)];
  await Promise.all(windows.map((window) => window.connect(books.address)));
  await Promise.all(windows.map(refreshPeriods));
  await Promise.all(windows.map((window) => window.disconnect()));
  expect(await kinds()).toEqual(before);
});

test("a statement that was told apart from the till, and taken back later, says nothing of the next one", async () => {
  const holder = await closing("03").tell(desk);
  const apart = await cards("03").tell(desk);
  // "keep" tells the statement apart from the till. With nothing put back at the third party, this
  // answer on the reversed paper is what the opening has to go by, and it must not turn into
  // "same".
  const answers = { payment_counted: { answer: "keep", about: [holder] } };
  await books.prepare(
    "UPDATE document SET stage = 'reversed', metadata = metadata || jsonb_build_object('answers', $2::jsonb) WHERE id = $1",
    [apart, JSON.stringify(answers)],
  );
  await putBack({});
  await open();
  const said = "SELECT answers FROM sales_source WHERE answers @? '$[*] ? (@.answer == \"same\")'";
  expect(await books.rows(said)).toEqual([]);
});
