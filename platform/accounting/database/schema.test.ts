/*
 * Checks the rules that the database itself keeps, whoever writes to it: balanced entries,
 * approved entries that don't change, closed exercises, periods that don't overlap, and the record
 * of row changes. Most tests write through enter, which leaves an entry waiting, or book, which
 * leaves it approved, and then try a change that must be refused. They share one database and run
 * in order, so what one leaves behind, such as the closed exercise of 2024, is there for the next.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { accounts } from "../core/accounts";
import { approve, book, type Entry, enter, type Ledger, openLedger } from "./testing/ledger";

let ledger: Ledger;

beforeAll(async () => {
  ledger = await openLedger();
  await ledger.run(
    "INSERT INTO company (siren, name) VALUES ('123456789', 'Atelier')",
    `INSERT INTO period (id, type, start_date, end_date, stage, closed_at) VALUES
       ('per_2024', 'EXERCICE', '2024-01-01', '2024-12-31', 'open', NULL),
       ('per_2025', 'EXERCICE', '2025-01-01', '2025-12-31', 'open', NULL)`,
  );
});
afterAll(() => ledger.close());

/**
 * Amounts above zero are debits and those below are credits, so a balanced entry adds up to zero:
 * 120 - 100 - 20.
 */
const sale: Entry = {
  day: "2025-03-10",
  lines: "411 120, 706 -100, 44571 -20",
};

// Neither exercise reaches 2026, so the third case is refused for its date alone, its lines being
// balanced.
test.each<[string, Entry, RegExp]>([
  [
    "sides that differ",
    {
      ...sale,
      lines: "411 120, 706 -100",
    },
    /entry_totals_equal/,
  ],
  ["no lines", { ...sale, lines: "" }, /au moins deux lignes/],
  [
    "a date outside the exercise",
    { ...sale, day: "2026-01-01" },
    /01\/01\/2026.*pas dans l’exercice/,
  ],
])("an entry with %s is refused", async (_, entry, reason) => {
  await expect(ledger.write((tx) => enter(tx, entry))).rejects.toThrow(reason);
});

test("the chart has all accounts that the rules name", async () => {
  const listed = await ledger.rows<{ code: string }>("SELECT code FROM ref_account");
  const codes = listed.map(({ code }) => code);
  // Works one way only: the chart may hold accounts that no rule names. Printing the missing codes
  // tells more than a bare false.
  expect(Object.values(accounts).filter((account) => !codes.includes(account))).toEqual([]);
});

test("lines that don't reach the announced total are refused at the end", async () => {
  const id = await ledger.write((tx) => enter(tx, sale));
  // Puts 121 on the debit side against 120 on the credit side, while the header still announces
  // 120.
  const change = "UPDATE journal_entry_line SET debit = 121 WHERE header_id = $1 AND line_no = 1";
  // The whole transaction is expected to fail, not the single statement, since the sides are
  // compared only at its end. Entries can thus be changed line by line as long as they balance
  // when it closes.
  await expect(ledger.write((tx) => tx.run(change, [id]))).rejects.toThrow(/n’est pas équilibrée/);
});

test.each([
  ["its label changed", "UPDATE journal_entry_header SET label = 'x' WHERE id = $1"],
  [
    "taken back",
    "UPDATE journal_entry_header SET decision = 'PENDING', ecriture_num = NULL WHERE id = $1",
  ],
  ["deleted", "DELETE FROM journal_entry_header WHERE id = $1"],
  ["a line changed", "UPDATE journal_entry_line SET label = 'x' WHERE header_id = $1"],
  ["a line deleted", "DELETE FROM journal_entry_line WHERE header_id = $1"],
  [
    "a line added",
    "INSERT INTO journal_entry_line (header_id, line_no, account_code, debit) VALUES ($1, 9, '411', 1)",
  ],
])("an approved entry is never %s", async (_, change) => {
  // The entry is booked in a transaction of its own, so the change meets one that is already
  // stored as approved.
  const id = await ledger.write((tx) => book(tx, sale));
  // The message has to begin with the rule's name, so a refusal for another reason doesn't count.
  await expect(ledger.write((tx) => tx.run(change, [id]))).rejects.toThrow(
    /^approved_entries_immutable/,
  );
});

test("a closed exercise takes no entry and no approval, one that waits may go", async () => {
  const old: Entry = { ...sale, day: "2024-05-01", exercise: "per_2024" };
  // Entered while the exercise is still open; after the next statement the same call is refused.
  const waiting = await ledger.write((tx) => enter(tx, old));
  await ledger.run("UPDATE period SET stage = 'closed', closed_at = now() WHERE id = 'per_2024'");
  await expect(ledger.write((tx) => enter(tx, old))).rejects.toThrow(/L’exercice est clôturé/);
  await expect(ledger.write((tx) => approve(tx, waiting))).rejects.toThrow(/est clôturé/);
  await ledger.write((tx) => tx.run("DELETE FROM journal_entry_header WHERE id = $1", [waiting]));
});

test("periods of one type don't overlap, those of several do", async () => {
  // Shares just one day, 2025-12-31, with the exercise of 2025. That is enough to clash, so the
  // last day belongs to a period.
  const add = (type: string) =>
    ledger.run(
      `INSERT INTO period (type, start_date, end_date) VALUES ('${type}', '2025-12-31', '2026-01-31')`,
    );
  await expect(add("EXERCICE")).rejects.toThrow(/period_exercice_overlap/);
  await add("TVA");
});

test("row changes are recorded under the action of the transaction, else not at all", async () => {
  // Runs without an action, so this insert must be absent from the changes read below.
  await ledger.run("INSERT INTO third_party (id, name, role) VALUES ('tp_a', 'Avant', 'CLIENT')");
  // The setting lasts only for its transaction, so it stands first and in the same call as the
  // changes. The second update alters nothing and leaves no trace: update, insert and delete make
  // the 3 of mutation_count.
  await ledger.run(
    "SELECT set_config('tolvo.correlation_id', 'act_1', true)",
    "UPDATE third_party SET name = 'Après' WHERE id = 'tp_a'",
    "UPDATE third_party SET name = 'Après' WHERE id = 'tp_a'",
    `INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount)
     VALUES ('per_2025', '2058A', 'WQ', 5)`,
    "DELETE FROM third_party WHERE id = 'tp_a'",
    `INSERT INTO audit_action (correlation_id, action_at, business_action, actor, summary, subjects,
       entities, operations, period_ids, mutation_count)
     VALUES ('act_1', now(), 'essai', 'USER', 'Essai', '[]', '{}', '{}', '{}', 3)`,
  );
  const changes = await ledger.rows(
    "SELECT table_name, row_id, op, before FROM audit_change ORDER BY id",
  );
  // An update keeps only the old values of what changed, a delete the whole row, an insert
  // nothing. Where the key has several columns, row_id joins them with colons.
  expect(changes).toEqual([
    { table_name: "third_party", row_id: "tp_a", op: "update", before: { name: "Avant" } },
    {
      table_name: "fiscal_input",
      row_id: "per_2025:2058A:WQ",
      op: "insert",
      before: null,
    },
    {
      table_name: "third_party",
      row_id: "tp_a",
      op: "delete",
      before: expect.objectContaining({ name: "Après", role: "CLIENT" }),
    },
  ]);
});

test("addresses that stand for no file survive a move of the company's folder", async () => {
  await ledger.run(
    `INSERT INTO source_file (id, storage_url, filename, type) VALUES
       ('sf_fec', 'internal://fec/12', 'a', 'FEC'), ('sf_pdf', 'pieces/a.pdf', 'a', 'PDF')`,
    "UPDATE source_file SET storage_url = 'moved/' || id",
  );
  expect(await ledger.rows("SELECT id, storage_url FROM source_file ORDER BY id")).toEqual([
    { id: "sf_fec", storage_url: "internal://fec/12" },
    { id: "sf_pdf", storage_url: "moved/sf_pdf" },
  ]);
});
