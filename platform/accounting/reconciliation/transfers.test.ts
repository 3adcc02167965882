/*
 * Runs transfers between two accounts of one company through a set of books that the tests share.
 * Each test takes a month of its own, pairs an outflow with an inflow by an action, then corrects,
 * approves or reverses one side. What counts is how the other statement follows, in its entries or
 * its open questions.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

test("a transfer whose amount is put right on one side is asked about until both agree", async () => {
  const from = await desk.movement("01", -500);
  const to = await desk.movement("01", 500, "FR7610107001011234567890129");
  const pair = { txn_id_1: from.txn_id, txn_id_2: to.txn_id, justification: "Épargne" };
  await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", pair);
  // Stands for a new reading of the whole statement with one operation, so that a correction
  // changes just the amount or the side.
  const read = (sens: string, montant: number) => ({
    operations: [
      {
        type: "MOUVEMENT",
        date_operation: `${desk.year}-01-20`,
        libelle: "VIR",
        sens,
        montant,
      },
    ],
  });
  // Both statements are asked, as each compares its own movement with the paired one: -550 against
  // 500 shows on either side.
  const asked = async () =>
    Promise.all(
      [from, to].map(async ({ statement }) =>
        (await desk.questionsOf(statement)).some(({ code }) => code === "transfer_uneven"),
      ),
    );
  await desk.correct(from.statement, read("DEBIT", 550));
  expect(await asked()).toEqual([true, true]);
  await desk.correct(to.statement, read("CREDIT", 550));
  expect(await asked()).toEqual([false, false]);
});

test("a transfer that is told as what one movement was for explains the other one too", async () => {
  const from = await desk.movement("02", -300);
  const to = await desk.movement("02", 300, "FR7610107001011234567890129");
  // Only the outflow is told here, and the pair is known by the id in the item's metadata.
  const item = { role: "TXN_TO_TXN", amount_eur: 300, metadata: { paired_txn_id: to.txn_id } };
  const params = { txn_id: from.txn_id, items: [item], justification: "Épargne" };
  await desk.done("reconciliation_action", "CREATE_GROUP", params, "LLM");
  // The two entries mirror each other, so that 580 ends at zero: 300 and -300.
  expect(await desk.entriesOf(from.statement)).toMatchObject([{ lines: ["512 -300", "580 300"] }]);
  expect(await desk.entriesOf(to.statement)).toMatchObject([{ lines: ["512 300", "580 -300"] }]);
});

test("a transfer whose one statement is taken back waits on the other one for what it was", async () => {
  const from = await desk.movement("03", -200);
  const to = await desk.movement("03", 200, "FR7610107001011234567890129");
  const pair = { txn_id_1: from.txn_id, txn_id_2: to.txn_id, justification: "Épargne" };
  await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", pair);
  // Only the outflow's statement is approved, so the inflow's has nothing of its own to reverse.
  await desk.approve(from.statement);
  const taken = { document_id: from.statement, date_piece: `${desk.year}-03-20` };
  await desk.done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
  expect(await desk.entriesOf(to.statement)).toEqual([]);
  expect((await desk.questionsOf(to.statement))[0]?.code).toBe("unreconciled_inflow");
});

test("a transfer of which one entry is taken back is open on both sides", async () => {
  const from = await desk.movement("04", -300);
  const to = await desk.movement("04", 300, "FR7610107001011234567890129");
  const pair = { txn_id_1: from.txn_id, txn_id_2: to.txn_id, justification: "Épargne" };
  await desk.done("reconciliation_action", "MATCH_TXN_TO_TXN", pair);
  await desk.approve(from.statement);
  const [entry] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM journal_entry_header WHERE source_txn_id = $1",
    [from.txn_id],
  );
  await desk.done("accounting_action", "REVERSE_ENTRY", { header_id: entry?.id });
  expect(await desk.entriesOf(to.statement)).toEqual([]);
  // The codes differ by the sign of the movement, so their order follows that of the pair.
  const open = [from, to].map(
    async ({ statement }) => (await desk.questionsOf(statement))[0]?.code,
  );
  expect(await Promise.all(open)).toEqual(["unreconciled_outflow", "unreconciled_inflow"]);
});
