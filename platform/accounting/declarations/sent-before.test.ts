/*
 * Runs a set of books through its quarterly CA3 returns and checks when one that was sent turns to
 * NEEDS_REVISION and when its differences go into the next return instead. Papers are approved
 * through helpers, a return is prepared and submitted, and the stored state, the settling entry
 * and the boxes of a later quarter are then read back with SQL. The books are opened once and
 * shared, so the tests build on each other in order: the credit left by the first lowers the tax
 * of the third quarter, and the last two need the fourth quarter's return as the test before them
 * left it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { FISCAL_DEADLINES_SQL } from "../../../renderer/foundation/database/fiscal-deadlines-sql";
import type { FiscalDeadline } from "../../../renderer/foundation/fiscal-deadline";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { taxed, untaxed } from "../testing/monthly-papers";

let desk: Bookkeeping;
/**
 * Ids of the VAT periods by the month in which they end: "03", "06", "09" and "12".
 */
const quarters = new Map<string, string>();
beforeAll(async () => {
  desk = await openBookkeeping();
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_tva: "TRIMESTRIEL" });
  const found = await desk.books.rows<{ id: string; end: string }>(
    `SELECT id, to_char(end_date, 'MM') AS "end" FROM period
     WHERE type = 'TVA' AND extract(year FROM end_date) = $1`,
    [Number(desk.year)],
  );
  for (const { id, end } of found) quarters.set(end, id);
});
afterAll(() => desk.books.close());

/**
 * Days are given as month and day, such as "02-11"; the year is that of the books. The settled
 * amounts below show 20 % of tax, so a net of 500 gives 100 to deduct.
 */
const buy = async (day: string, net: number) =>
  desk.approve(
    await desk.invoice({
      date_facture: `${desk.year}-${day}`,
      accounting_category: "achat_marchandises",
      montants: taxed(net),
    }),
  );
/**
 * The day also serves as the invoice number, so two sales need two days to have numbers of their
 * own. What the approval answers is returned, since its effects tell which returns have to be
 * corrected.
 */
const sell = async (
  day: string,
  net: number,
  montants: object = taxed(net),
  accounting_category = "vente_marchandises",
) =>
  desk.approve(
    await desk.bring("FACTURE_CLIENT", {
      numero_facture: day,
      date_facture: `${desk.year}-${day}`,
      accounting_category,
      montants,
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Hôtel Bellevue" },
    }),
  );

/**
 * Once a return was sent, regenerate is passed as true to prepare its correction; the id returned
 * is then that of the correction.
 */
const prepare = async (quarter: string, regenerate = false) => {
  const params = { period_id: quarters.get(quarter), form_code: "CA3", regenerate };
  return String((await desk.done("fiscal_action", "PREPARE", params)).declaration_id);
};
const stored = async (id: string) => {
  const [row] = await desk.books.rows<{ state: string; payable: number }>(
    "SELECT state, payable FROM fiscal_declaration WHERE id = $1",
    [id],
  );
  return row;
};
/**
 * Debit less credit by account, so a debt to the state shows as a negative amount. All documents
 * that settle the quarter are added up, a return together with its correction, and entries count
 * whether or not they are approved.
 */
const settled = (quarter: string) =>
  desk.books.rows<{ line: string }>(
    `SELECT account_code || ' ' || trim_scale(sum(debit - credit)) AS line
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     JOIN document ON document.id = source_doc_id WHERE metadata->>'settles' = $1
     GROUP BY account_code ORDER BY 1`,
    [quarters.get(quarter)],
  );
/**
 * Computed for the period rather than read from a stored declaration: the second quarter is asked
 * for its boxes before a return of it was prepared.
 */
const box = async (quarter: string, ref: string) => {
  const [cell] = await desk.books.rows<{ amount: number }>(
    "SELECT amount FROM form_cell_values($1, 'CA3') WHERE cell_ref = $2",
    [quarters.get(quarter), ref],
  );
  return cell?.amount;
};

test("a return that was sent is noted with its figures; a purchase approved since goes into the next one", async () => {
  await sell("02-10", 8000);
  await buy("02-11", 500);
  const declaration_id = await prepare("03");
  // Adds 200 of tax to deduct after the figures were prepared. The return still says 1600 - 100 =
  // 1500, and as it has no submitted_at yet, it must be prepared again.
  await buy("02-12", 1000);
  expect(await stored(declaration_id)).toEqual({ state: "NEEDS_REVISION", payable: 1500 });
  // Nobody has said that it was sent.
  expect(await desk.call("fiscal_action", "SUBMIT", { declaration_id })).toMatchObject({
    status: "ERROR",
    message: expect.stringContaining("préparez à nouveau"),
  });
  const submitted_at = `${desk.year}-04-12`;
  // With a day of sending, the same return is accepted as it was prepared. It is then judged as a
  // sent one, and the late purchase no longer asks for a correction.
  await desk.done("fiscal_action", "SUBMIT", { declaration_id, submitted_at });
  expect(await stored(declaration_id)).toEqual({ state: "SUBMITTED", payable: 1500 });
  expect((await settled("03")).map(({ line }) => line)).toEqual([
    ...["44551 -1500", "44566 -100", "44571 1600"],
  ]);
  // Without its entry the accounts would no longer say what was declared.
  const [settling] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE metadata->>'settles' = $1",
    [quarters.get("03")],
  );
  const deletion = { entity: "document", action: "DELETE", params: { id: settling?.id } };
  const refusal = { message: expect.stringContaining("préparez une déclaration rectificative") };
  expect(await desk.books.call("entity_action", deletion)).toMatchObject(refusal);
  await desk.approveAll();
  const reversal = { document_id: settling?.id, date_piece: `${desk.year}-04-12` };
  expect(await desk.call("accounting_action", "REVERSE_DOCUMENT_ENTRIES", reversal)).toMatchObject(
    refusal,
  );
  expect(await stored(declaration_id)).toEqual({ state: "SUBMITTED", payable: 1500 });
  // The 200 of the late purchase appear in the second quarter as a credit, since nothing was sold
  // in it so far.
  expect([await box("06", "21_TAXE"), await box("06", "25_TAXE")]).toEqual([200, 200]);
});

test("an exempt sale approved since corrects nothing: the next return tells it, or the one after", async () => {
  await desk.books.done("init_fiscal_config", {
    ...monthlyRegime,
    regime_tva: "TRIMESTRIEL",
    ventes_exonerees: true,
  });
  const care = (day: string, amount: number) =>
    sell(day, amount, untaxed(amount), "prestation_services");
  const states = () =>
    desk.books.rows("SELECT DISTINCT state FROM fiscal_declaration WHERE state <> 'ARCHIVED'");
  await care("03-20", 84);
  await care("04-20", 10);
  expect(await states()).toEqual([{ state: "SUBMITTED" }]);
  // The 84 of March that the sent return lacks, and the 10 of April. E2 is among the boxes from
  // which no tax follows, so the difference is kept in told_later.
  expect(await box("06", "E2_BASE_HT")).toBe(94);
  // A former version asked for its correction.
  await desk.books.prepare(
    "UPDATE fiscal_declaration SET state = 'NEEDS_REVISION', told_later = NULL WHERE state = 'SUBMITTED'",
  );
  // The changed table comment and the new connection stand for an update of the program. The state
  // has to be judged again and told_later filled anew, or the 94 below would fall to 10.
  await desk.books.prepare("COMMENT ON TABLE schema_migrations IS 'updated'");
  await desk.books.done("set_database", { dsn: desk.books.address });
  expect(await states()).toEqual([{ state: "SUBMITTED" }]);
  expect(await box("06", "E2_BASE_HT")).toBe(94);
  const declaration_id = await prepare("06");
  const submitted_at = `${desk.year}-07-12`;
  await desk.done("fiscal_action", "SUBMIT", { declaration_id, submitted_at });
  await desk.approveAll();
  await care("03-21", 5);
  expect(await states()).toEqual([{ state: "SUBMITTED" }]);
  // The 5 pass through two sent returns: the first quarter now hands on 89 instead of 84, the
  // second would tell 99 but was sent with 94, and the third takes over the remaining 5.
  expect(await box("09", "E2_BASE_HT")).toBe(5);
});

test("a sale approved since asks for a correction, which settles the difference", async () => {
  await sell("08-10", 3000);
  const declaration_id = await prepare("09");
  await sell("08-11", 400);
  const submitted_at = `${desk.year}-10-12`;
  await desk.done("fiscal_action", "SUBMIT", { declaration_id, submitted_at }, "LLM");
  expect(await stored(declaration_id)).toMatchObject({ state: "NEEDS_REVISION" });
  // Settled as it was sent, without the later sale: 600 of tax on 3000, less the credit of 200
  // from the second quarter, leaves 400 to pay.
  expect((await settled("09")).map(({ line }) => line)).toEqual([
    "44551 -400",
    "44567 -200",
    "44571 600",
  ]);
  await desk.approveAll();
  const correction = await prepare("09", true);
  await desk.done("fiscal_action", "SUBMIT", { declaration_id: correction });
  // The sale of 400 adds 80 of tax, so return and correction together come to 680 - 200 = 480.
  expect((await settled("09")).map(({ line }) => line)).toEqual([
    "44551 -480",
    "44567 -200",
    "44571 680",
  ]);
  const toCorrect = { period_id: quarters.get("09"), form_code: "CA3" };
  /** How the start's chart shows it. */
  const shown = async () =>
    (await desk.books.rows<FiscalDeadline>(FISCAL_DEADLINES_SQL)).find(
      (one) => one.period_id === toCorrect.period_id && one.form_code === "CA3",
    )?.status;
  expect(await shown()).toBe("FILED");
  expect((await sell("08-12", 100)).effects).toMatchObject({ returns_to_correct: [toCorrect] });
  expect(await shown()).toBe("TO_CORRECT");
  // Told once.
  expect((await sell("08-13", 100)).effects).not.toHaveProperty("returns_to_correct");
  await desk.approveAll();
  const again = await prepare("09", true);
  // Preparing a correction isn't enough: the deadline stays open until it is submitted.
  expect(await shown()).toBe("TO_CORRECT");
  await desk.done("fiscal_action", "SUBMIT", { declaration_id: again });
  await desk.approveAll();
  const period_id = quarters.get("09");
  await desk.done("period_action", "CLOSE", { period_id });
  const reopening = { period_id, reason: "Facture oubliée" };
  // Closing and reopening changes no figure, so nothing may be reported. The next sale is reported
  // again, because the return had become right in between.
  const { effects } = await desk.done("period_action", "REOPEN", reopening);
  expect(effects).not.toHaveProperty("returns_to_correct");
  expect(await shown()).toBe("FILED");
  expect((await sell("08-14", 100)).effects).toMatchObject({ returns_to_correct: [toCorrect] });
});

test("the agent hears which entries make the return that was sent right again", async () => {
  await sell("11-10", 8000);
  const declaration_id = await prepare("12");
  await buy("11-12", 1000);
  const submitted_at = `${Number(desk.year) + 1}-01-12`;
  const { awaiting_approval } = await desk.done(
    "fiscal_action",
    "SUBMIT",
    { declaration_id, submitted_at },
    "LLM",
  );
  // The settling entries still await approval here, and the return counts as right only once they
  // are approved.
  expect((await stored(declaration_id))?.state).toBe("NEEDS_REVISION");
  for (const header_id of awaiting_approval as string[]) {
    await desk.done("accounting_action", "APPROVE_ENTRY", { header_id });
  }
  expect((await stored(declaration_id))?.state).toBe("SUBMITTED");
});

test("what was sold and taken back since corrects nothing: each has boxes of its own, and no tax changes", async () => {
  const [sent] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM fiscal_declaration WHERE state = 'SUBMITTED' AND period_id = $1",
    [quarters.get("12")],
  );
  const id = sent?.id ?? "";
  const credit = async (net: number) =>
    desk.approve(
      await desk.bring("AVOIR_CLIENT", {
        numero_facture: `AV-${net}`,
        date_facture: `${desk.year}-12-06`,
        accounting_category: "vente_marchandises",
        montants: taxed(net),
        sender: { nom: "Atelier Lumen" },
        receiver: { nom: "Hôtel Bellevue" },
      }),
    );
  // Tax of 140 is added, then 120 and 20 are taken back. After the first credit note 20 are still
  // missing, so only the second one makes the return right again.
  await sell("12-05", 700);
  expect((await stored(id))?.state).toBe("NEEDS_REVISION");
  await credit(600);
  expect((await stored(id))?.state).toBe("NEEDS_REVISION");
  await credit(100);
  expect((await stored(id))?.state).toBe("SUBMITTED");
});

test("what an update counts in other boxes corrects nothing, also once something else of those days is approved", async () => {
  const sent = "submitted_at IS NOT NULL AND state <> 'ARCHIVED' AND period_id = $1";
  const state = async () => {
    const sql = `SELECT state FROM fiscal_declaration WHERE ${sent}`;
    return (await desk.books.rows<{ state: string }>(sql, [quarters.get("12")]))[0]?.state;
  };
  // Makes the sent return differ from the books in one box, as if they had been counted otherwise
  // when it was filed. Such a difference is what noteRecounted keeps, and changesOf then subtracts
  // it.
  await desk.books.prepare(
    `UPDATE fiscal_declaration SET payload_json = jsonb_set(payload_json, '{CA3,B5_BASE_HT}', '{"amount": 140}') WHERE ${sent}`,
    [quarters.get("12")],
  );
  await desk.books.prepare("COMMENT ON TABLE schema_migrations IS 'updated again'");
  await desk.books.done("set_database", { dsn: desk.books.address });
  const { txn_id } = await desk.movement("12", -5);
  const told = { txn_id, category: "services_bancaires", justification: "Relevé" };
  await desk.done("reconciliation_action", "MATCH_DIRECT", told);
  await desk.approveAll();
  expect(await state()).toBe("SUBMITTED");
  // The noted difference must not hide a real one: 20 of new tax still ask for a correction.
  await sell("12-21", 100);
  expect(await state()).toBe("NEEDS_REVISION");
});
