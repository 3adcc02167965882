/*
 * Stored results that depend on the day or on the program's version are brought up to date, by a
 * timer while the program runs and by set_database when books are opened. Apart from the timer
 * test, each one opens books of its own, makes rows look outdated with direct SQL, calls
 * set_database with the same address and reads what has become of them. Where a test needs an
 * update of the program, it changes the comment on schema_migrations before that call.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { Company } from "../core/company";
import { addDays } from "../records/days";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { refreshDaily } from "./refresh-periods";

// The tests with books need real timers again after the one that fakes them.
afterEach(() => {
  vi.useRealTimers();
});

test("a computer that slept over midnight learns of the new day when it wakes", () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 18) });
  const write = vi.fn(async () => undefined);
  refreshDaily({ connected: true, database: { write } } as unknown as Company);
  vi.advanceTimersByTime(3_600_000);
  expect(write).not.toHaveBeenCalled();
  // setSystemTime moves the clock from 19:00 to 9:00 the next day without firing a timer, as sleep
  // does. A single timeout set at 18:00 for midnight would still have five hours to run, so the
  // day has to be compared within each minute.
  vi.setSystemTime(new Date(2027, 0, 1, 9));
  vi.advanceTimersByTime(60_000);
  expect(write).toHaveBeenCalledOnce();
});

test("a piece from the future asks nothing any more once its day has come", async () => {
  const { books, invoice, stageOf } = await openBookkeeping();
  // The day comes from the database, since its current_date may differ from the clock of the test
  // near midnight.
  const [now] = await books.rows<{ today: string }>("SELECT current_date AS today");
  const tomorrow = addDays(now?.today ?? "", 1);
  const piece = await invoice({ date_facture: tomorrow });
  expect(await stageOf(piece)).toBe("extracted");
  // The night passes.
  await books.prepare(
    `UPDATE source_file SET extract_json = extract_json || jsonb_build_object('date_facture', $1::text)
     WHERE id = (SELECT source_file_id FROM document WHERE id = $2)`,
    [now?.today, piece],
  );
  // The day is kept twice, in the paper's data and on the document, and both have to move.
  await books.prepare("UPDATE document SET doc_date = $1 WHERE id = $2", [now?.today, piece]);
  await books.done("set_database", { dsn: books.address });
  expect(await stageOf(piece)).toBe("qualified");
  await books.close();
});

test("what waited at an update is asked what the new version asks", async () => {
  const { books, invoice, questionsOf, skipPayment } = await openBookkeeping();
  await books.done("set_database", { dsn: books.address });
  const asked = async (piece: string) => (await questionsOf(piece)).map(({ code }) => code);
  await skipPayment(await invoice({ numero_facture: "F-7" }));
  const copy = await invoice({ numero_facture: "F-7" });
  const former = { code: "accounting_validation_pending", kind: "hard" };
  await books.prepare("UPDATE document SET blocking_reasons = $2, stage = 'posted' WHERE id = $1", [
    copy,
    JSON.stringify([former]),
  ]);
  // Opened again without an update, the books keep the stored question, though the same number
  // twice would raise another.
  await books.done("set_database", { dsn: books.address });
  expect(await asked(copy)).toEqual(["accounting_validation_pending"]);
  await books.prepare("COMMENT ON TABLE schema_migrations IS 'updated'");
  await books.done("set_database", { dsn: books.address });
  expect(await asked(copy)).toEqual(["duplicate_suspect"]);
  await books.close();
});

test("a return that a version before told in another box is to be prepared anew", async () => {
  const { books, done, invoice, approve, skipPayment } = await openBookkeeping();
  await books.done("set_database", { dsn: books.address });
  const piece = await invoice();
  await skipPayment(piece);
  await approve(piece);
  const [march] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date::text LIKE '%-03-31' ORDER BY end_date LIMIT 1",
  );
  await done("fiscal_action", "PREPARE", { period_id: march?.id, form_code: "CA3" });
  // Only the stored payload gets this box; the entries behind it stay as they are, so the return
  // no longer matches what they give.
  await books.prepare(
    `UPDATE fiscal_declaration SET payload_json = jsonb_set(payload_json, '{CA3,B5_BASE_HT}', '{"amount": 140}')`,
  );
  await books.prepare("COMMENT ON TABLE schema_migrations IS 'updated'");
  await books.done("set_database", { dsn: books.address });
  expect(await books.rows("SELECT state FROM fiscal_declaration")).toEqual([
    { state: "NEEDS_REVISION" },
  ]);
  await books.close();
});

test("fees that a statement asked about before an update are asked about by their approved bill", async () => {
  const { books, done, year, ...desk } = await openBookkeeping();
  const bill = await desk.invoice({
    numero_facture: "C-11",
    date_facture: `${year}-11-30`,
    accounting_category: "services_bancaires",
    sender: { nom: "Carte Plus" },
    montants: { ttc: 20, has_taxes: false },
  });
  const closing = await desk.bring("FACTURE_CLIENT", {
    numero_facture: "Z 11",
    date_facture: `${year}-11-20`,
    accounting_category: "vente_marchandises",
    sender: { nom: "Atelier Lumen" },
    receiver: { nom: "Clients de passage" },
    montants: taxed(1000 / 1.2),
  });
  await desk.approveAll();
  // Of the 1000 on the closing, 980 arrive: the group below pays it in full and names the other 20
  // as a fee, the same amount as the bill.
  const { statement, txn_id } = await desk.movement("11", 980);
  const items = [
    { role: "PAYMENT", document_id: closing, amount_eur: 1000 },
    { role: "FEE", amount_eur: 20 },
  ];
  await done("reconciliation_action", "CREATE_GROUP", { txn_id, items, justification: "Relevé" });
  await desk.approveAll();
  // Questions of both papers go into one list, so a single code means that the fee is asked about
  // once, not on each side.
  const asked = async () =>
    [...(await desk.questionsOf(statement)), ...(await desk.questionsOf(bill))].map(
      ({ code }) => code,
    );
  expect(await asked()).toEqual(["fees_withheld"]);
  const former = {
    code: "charge_counted_twice",
    kind: "hard",
    description: "La facture « Carte Plus C-11 »",
  };
  // CASE without ELSE gives null for the bill, so only the statement is left with a question, and
  // an outdated one.
  await books.prepare(
    "UPDATE document SET blocking_reasons = CASE id WHEN $1 THEN $2::jsonb END WHERE id IN ($1, $3)",
    [statement, JSON.stringify([former]), bill],
  );
  await books.prepare("COMMENT ON TABLE schema_migrations IS 'updated'");
  await books.done("set_database", { dsn: books.address });
  expect(await asked()).toEqual(["fees_withheld"]);
  await books.close();
});

test("returns that a clock ahead made late are so no more once it is right", async () => {
  const { books } = await openBookkeeping();
  const coming = "SELECT DISTINCT status FROM fiscal_obligation WHERE due_date >= current_date";
  await books.prepare(
    "UPDATE fiscal_obligation SET status = 'LATE' WHERE due_date >= current_date AND status = 'PENDING'",
  );
  expect(await books.rows(`${coming} AND status <> 'EXEMPT'`)).toEqual([{ status: "LATE" }]);
  // No update is feigned here: opening the books is enough to compare due dates with today.
  await books.done("set_database", { dsn: books.address });
  expect(await books.rows(`${coming} AND status <> 'EXEMPT'`)).toEqual([{ status: "PENDING" }]);
  await books.close();
});
