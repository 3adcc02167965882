/*
 * Plays thirty random steps on a small set of books and checks after each one that the accounts
 * still agree. A step draws its target from the database, calls a tool and gives back the answer,
 * or undefined if there was nothing to try. A refused step must leave the snapshot as it was, and
 * an accepted one is sometimes undone and must then lead back to it. Every fifth round also
 * evaluates all documents again inside a transaction that is rolled back, which must find nothing
 * to change.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Database } from "./core/database";
import { netChanges, recordedChanges } from "./core/recorded";
import type { Answer } from "./core/tool";
import { evaluatePieces } from "./evaluation/evaluate-pieces";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { correlationOf, snapshot, undo } from "./testing/recorder";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/** The same numbers at each run, so that a failure comes back. */
function randomFrom(seed: number) {
  // The state lives on between calls, so one more draw anywhere shifts all later ones. The seed
  // must not be 0 or a multiple of the modulus, or every draw would be 0.
  let state = seed;
  return (below: number) => {
    // The product stays below 2^47, so a plain number holds it exactly. From the seed 20261 the
    // first state is 978018731, which modulo the nine steps gives 8: the first step is `remove`.
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

const random = randomFrom(20_261);
/**
 * For an empty list the index is NaN, as a remainder by 0 is, and the result is undefined. Callers
 * have to provide for that.
 */
const oneOf = <Value>(values: readonly Value[]) => values[random(values.length)];

async function oneId(sql: string): Promise<string> {
  // The order makes a draw point to the same row in each run; without it the seed would not be
  // enough to repeat a failure. If no row is found, the step goes on with the id "none".
  const found = await desk.books.rows<{ id: string }>(`SELECT id FROM ${sql} ORDER BY created_at`);
  return oneOf(found)?.id ?? "none";
}

const aPiece = () => oneId("document WHERE nature <> 'RELEVE_BANCAIRE' AND stage <> 'pending'");
const aMovement = () => oneId("bank_transaction");
const justification = "Au hasard";

/** Some of these are refused most of the time; that is a part of the test. */
const steps: Readonly<Record<string, () => Promise<Answer | undefined>>> = {
  pay: async () => {
    const doc_id = await aPiece();
    const found = await desk.call("reconciliation_action", "FIND_TRANSACTIONS_FOR_DOC", { doc_id });
    const candidates = (found.candidates ?? []) as { txn_id: string; exact: boolean }[];
    // Only an exact candidate is paid. Without one the step returns undefined, and the loop counts
    // it neither as succeeded nor as refused. The fixed 120 is the size of the movements that the
    // test brings in.
    const match = candidates.find(({ exact }) => exact);
    const lignes = [{ type: "TXN", txn_id: match?.txn_id, amount: 120 }];
    return match && desk.call("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  },
  payInCash: async () =>
    desk.call("reconciliation_action", "MATCH_530_CASH_PAYMENT", {
      doc_id: await aPiece(),
      amount_settled: 60,
    }),
  wait: async () =>
    desk.call("bank_action", "RESOLVE_SUPPORTING_DOCUMENT", {
      txn_id: await aMovement(),
      resolution_action: "POST_TO_471",
    }),
  explain: async () =>
    desk.call("reconciliation_action", "MATCH_DIRECT", {
      txn_id: await aMovement(),
      category: "urssaf",
      justification,
    }),
  cancel: async () =>
    desk.call("reconciliation_action", "CANCEL_GROUP", {
      group_id: await oneId("reconciliation_group"),
      reason: justification,
    }),
  skip: async () => {
    const document_id = await aPiece();
    const [open] = await desk.questionsOf(document_id);
    // A piece without an open question is still sent, with "-" as its code.
    return desk.call("document_action", "SKIP_BLOCKING", { document_id, code: open?.code ?? "-" });
  },
  approve: async () =>
    desk.call("accounting_action", "APPROVE_ENTRY", {
      header_id: await oneId("journal_entry_header"),
    }),
  reverse: async () =>
    desk.call("accounting_action", "REVERSE_ENTRY", {
      header_id: await oneId("journal_entry_header"),
      date_piece: `${desk.year}-12-01`,
    }),
  remove: async () =>
    desk.books.call("entity_action", {
      entity: "document",
      action: "DELETE",
      params: { id: await oneId("document") },
    }),
};

/** Movements booked for another amount than theirs, and third parties whose account is not the sum of their open pieces. */
const faults = `
  WITH counted AS (
    SELECT * FROM journal_entry_header header
    WHERE reversal_of_header_id IS NULL AND NOT EXISTS (
      SELECT 1 FROM journal_entry_header back
      WHERE back.reversal_of_header_id = header.id AND back.decision = 'APPROVED')
  ), owed AS (
    SELECT third_party_id, -amount AS amount FROM document
    WHERE nature <> 'OD' AND id IN (SELECT source_doc_id FROM counted WHERE journal_code = 'AC')
    UNION ALL
    SELECT third_party_id, item.amount FROM reconciliation_item item
    JOIN reconciliation_group recon ON recon.id = group_id JOIN document ON document.id = doc_id
    JOIN counted ON counted.source_txn_id = txn_id OR counted.id = recon.metadata->>'entry_id'
    WHERE counted.journal_code <> 'OD'
    UNION ALL
    SELECT third_party_id, credit - debit FROM journal_entry_line JOIN counted ON counted.id = header_id
    WHERE account_code = '401'
  )
  SELECT 'account' AS fault, third_party_id AS id FROM owed
  GROUP BY third_party_id HAVING sum(amount) <> 0
  UNION ALL
  SELECT 'movement', txn.id FROM bank_transaction txn
  JOIN counted ON source_txn_id = txn.id JOIN journal_entry_line line ON line.header_id = counted.id
  WHERE account_code = '512' GROUP BY txn.id HAVING sum(debit - credit) <> txn.amount`;

/** What another evaluation of everything would change. */
async function unsettled(database: Database): Promise<unknown[]> {
  const pieces = await desk.books.rows<{ id: string }>("SELECT id FROM document ORDER BY id");
  let changes: unknown[] = [];
  // One error object serves as the signal, so that it can be told by identity from a real failure.
  const rollback = new Error("Nothing is kept");
  const evaluated = database.write(async (tx) => {
    // The third argument limits the setting to this transaction. The changes recorded under this
    // id can then be read apart from those of the steps.
    await tx.run("SELECT set_config('tolvo.correlation_id', 'act_again', true)");
    await evaluatePieces(
      tx,
      pieces.map(({ id }) => id),
    );
    // This has to be read before the throw, since the rollback takes the records away too. The
    // outer variable keeps the result.
    changes = netChanges(await recordedChanges(tx, "act_again"));
    throw rollback;
  });
  // `toBe` accepts only the error thrown above. If the evaluation itself failed, the test would
  // fail here instead of reporting that nothing changed.
  await expect(evaluated).rejects.toBe(rollback);
  return changes;
}

test("whatever comes in whatever order, the books are in order", async () => {
  for (const month of ["02", "03", "04", "05"]) {
    await desk.invoice({ date_facture: `${desk.year}-${month}-12` });
    await desk.movement(month, -120);
  }
  const database = new Database(desk.books.address);
  const succeeded = new Set<string>();
  for (let count = 0; count < 30; count += 1) {
    const name = oneOf(Object.keys(steps)) ?? "";
    // Taken before the step, as both the refusal and the undoing below are compared with it.
    const before = await snapshot(desk.books);
    const answer = await steps[name]?.();
    const refused = answer?.status === "ERROR";
    if (answer?.status === "OK") succeeded.add(name);
    if (refused) expect(await snapshot(desk.books), name).toEqual(before);
    // For an unpaid invoice of 120 the query adds -120 for the piece and 120 for the credit on
    // 401, which makes 0 and gives no row. Each row that does come back is a fault.
    expect(await desk.books.rows(faults), name).toEqual([]);
    if (count % 5 === 0) expect(await unsettled(database), name).toEqual([]);
    // The draw comes last in the condition, so it is only made for an accepted step. About one in
    // three of those is undone.
    if (!answer || refused || random(3) > 0) continue;
    const undone = await undo(desk.books, correlationOf(answer));
    // The undoing may itself be refused; only one that succeeded has to restore the snapshot.
    if (undone.status === "OK") expect(await snapshot(desk.books), name).toEqual(before);
  }
  await database.close();
  // Else little was tried.
  expect(succeeded.size).toBeGreaterThan(5);
});
