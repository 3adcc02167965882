/*
 * Checks what a corrected fiscal setting does to VAT periods, exercises, entry numbers, returns
 * and depreciation that already exist. Each test sets the scene through `desk`, sends settings
 * through `choose` and reads the resulting rows with plain SQL. The tests count on starting from
 * monthly VAT and exercises that end in December, whatever the one before chose. A setting and the
 * day since which it holds can arrive in separate calls, and much here depends on their order.
 */
import { expect, test } from "vitest";
import { monthlyRegime } from "../testing/books";
import { openFreshBookkeeping } from "../testing/fresh-bookkeeping";

const { siren } = monthlyRegime;
const desk = await openFreshBookkeeping();
/**
 * All dates are built from this year. It can't be a leap year, since February is expected to end
 * on the 28th.
 */
const last = Number(desk.year);

/**
 * Only the fields that are named change. A day given as null is emptied, which is not the same as
 * leaving it out.
 */
const choose = (more: object) => desk.books.done("init_fiscal_config", { siren, ...more });

/** "07-01 06-30" for each period of a type that ends in a year. */
async function periodsOf(type: string, year = last): Promise<string[]> {
  const found = await desk.books.rows<{ days: string }>(
    `SELECT to_char(start_date, 'MM-DD ') || to_char(end_date, 'MM-DD') AS days FROM period
     WHERE type = $1 AND extract(year FROM end_date) = $2 ORDER BY start_date`,
    [type, year],
  );
  return found.map(({ days }) => days);
}

/** Entries without an exercise that holds their day, and numbers that don't follow each other. */
const astray = () =>
  desk.books.rows(
    `SELECT entry_date, ecriture_num FROM (
       SELECT *, row_number() OVER (PARTITION BY exercise_id ORDER BY ecriture_num::int) AS place
       FROM journal_entry_header WHERE decision = 'APPROVED') header
     WHERE ecriture_num <> place::text
     UNION ALL SELECT entry_date, ecriture_num FROM journal_entry_header header
     WHERE NOT EXISTS (SELECT FROM period WHERE type = 'EXERCICE' AND id = exercise_id
       AND entry_date BETWEEN start_date AND end_date)`,
  );

/**
 * Brings an invoice to the approved state. Its payment is skipped first, then it is approved.
 */
async function approved(date_facture: string) {
  const id = await desk.invoice({ date_facture });
  await desk.skipPayment(id);
  await desk.approve(id);
  return id;
}

test("what a new company chose wrongly is put right for all that nobody filed, whatever was approved", async () => {
  // The days are approved out of order on purpose, and the third lies in the following year. The
  // invoice after them stays unapproved.
  await approved(`${last}-09-02`);
  await approved(`${last}-03-12`);
  await approved(`${last + 1}-01-01`);
  await desk.invoice();
  const quarters = ["01-01 03-31", "04-01 06-30", "07-01 09-30", "10-01 12-31"];

  await choose({ regime_tva: "TRIMESTRIEL", assujetti_tva: true });
  expect(await periodsOf("TVA")).toEqual(quarters);
  await choose({ regime_tva: "SIMPLIFIE" });
  expect(await periodsOf("TVA")).toEqual(["01-01 12-31"]);
  // Since 2027 the simplified regime counts as right until its end, unless its day is emptied.
  await choose({ regime_tva: "MENSUEL", regime_tva_depuis: null });
  expect(await periodsOf("TVA")).toHaveLength(12);

  await choose({ closing_month: 6 });
  // `periodsOf` goes by the year of the end, so the exercise found for `last` began in July of the
  // year before.
  for (const year of [last, last + 1]) {
    expect(await periodsOf("EXERCICE", year)).toEqual(["07-01 06-30"]);
  }
  // The move splits the approved entries: March stays in the exercise that ends in June of `last`,
  // while September and the following January belong to the next. Each exercise must count from 1
  // without a gap again; of the numbers 1, 2 and 4, `astray` would return the 4, which stands in
  // third place.
  expect(await astray()).toEqual([]);
  await choose({ closing_month: 12 });
  expect(await periodsOf("EXERCICE")).toEqual(["01-01 12-31"]);
  expect(await astray()).toEqual([]);
});

test("a choice that was right until a day leaves what came before", async () => {
  await approved(`${last}-03-12`);
  await choose({ regime_tva: "TRIMESTRIEL" });
  // Without a day the quarters covered the whole year. The day gives the months before July back,
  // which makes six months and two quarters.
  await choose({ regime_tva_depuis: `${last}-07-01` });
  expect(await periodsOf("TVA")).toEqual([
    ...["01-01 01-31", "02-01 02-28", "03-01 03-31", "04-01 04-30", "05-01 05-31", "06-01 06-30"],
    ...["07-01 09-30", "10-01 12-31"],
  ]);
  const owed = await desk.books.rows(
    `SELECT form_code FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE type = 'TVA' AND extract(year FROM end_date) = $1`,
    [last],
  );
  // One return for each of the eight periods, so none is left over from the choices before.
  expect(owed).toHaveLength(8);

  await choose({ closing_month: 6 });
  // The exercise of `last` gets its December end back, and the next one is cut short to January
  // through June.
  await choose({ closing_depuis: `${last + 1}-01-01` });
  expect(await periodsOf("EXERCICE")).toEqual(["01-01 12-31"]);
  expect(await periodsOf("EXERCICE", last + 1)).toEqual(["01-01 06-30"]);

  // First the choice, then its day, as the screen saves them.
  await choose({ regime_tva: "FRANCHISE" });
  expect(await periodsOf("TVA")).toEqual([]);
  await choose({ tva_depuis: `${last}-10-01` });
  // Six months and the third quarter remain; the quarter that begins on the day of the exemption
  // is gone.
  expect(await periodsOf("TVA")).toHaveLength(7);
});

test.each([
  ["TRIMESTRIEL", 4],
  ["MENSUEL", 12],
])(
  "%s, then the simplified regime after its end: all stays due until its owner says that he had it",
  async (regime_tva, returns) => {
    const end = `${last + 1}-01-01`;
    // Moves the legal end of the simplified regime to the first day of the next year, so the test
    // doesn't depend on the real one. It has to happen before the first choice below.
    await desk.books.prepare(
      `UPDATE ref_law SET valid_from = '${end}' WHERE name = 'simplified_vat_sales' AND value = 0`,
    );
    await choose({ regime_tva });
    const due = () =>
      desk.books.rows<{ form: string }>(
        `SELECT form_code AS form, start_date, due_date FROM fiscal_obligation JOIN period ON period.id = period_id
       WHERE type = 'TVA' AND end_date < '${end}' ORDER BY end_date, form_code`,
      );
    const before = await due();
    expect(before).toHaveLength(returns);
    // Sent together with the regime, the day changes nothing before it. The year after is divided
    // into quarters, as the simplified regime no longer exists then.
    await choose({ regime_tva: "SIMPLIFIE", regime_tva_depuis: end });
    expect(await due()).toEqual(before);
    expect(await periodsOf("TVA", last + 1)).toHaveLength(4);

    // The same day sent alone, after the regime, says that the simplified regime was in force
    // until then. The year now owes the two forms of that regime instead of its 4 or 12 returns,
    // until the day is emptied again.
    await choose({ regime_tva_depuis: end });
    expect((await due()).map(({ form }) => form)).toEqual(["3514", "CA12"]);
    await choose({ regime_tva_depuis: null });
    expect(await due()).toEqual(before);
    await choose({ regime_tva });
    expect(await due()).toEqual(before);
  },
);

test("a quarter that was filed leaves the others of its year due, and no yearly return beside them", async () => {
  await choose({ regime_tva: "TRIMESTRIEL" });
  const forms = () =>
    desk.books.rows<{ id: string }>(
      `SELECT period.id, form_code FROM period JOIN fiscal_obligation ON period_id = period.id
       WHERE type = 'TVA' AND extract(year FROM end_date) = ${last} ORDER BY end_date`,
    );
  const before = await forms();
  const params = { period_id: before[0]?.id, form_code: "CA3" };
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", params);
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  await choose({ regime_tva: "SIMPLIFIE" });
  // The ids are compared too, so the quarters must be the same rows as before and not new ones
  // with equal dates. A yearly return would show as an extra row.
  expect(await forms()).toEqual(before);
});

test("who chose months, then quarters on one day may still have had months since July", async () => {
  await choose({ regime_tva: "TRIMESTRIEL" });
  await choose({ regime_tva: "MENSUEL" });
  expect(await periodsOf("TVA")).toHaveLength(12);
  // The day brings back what was chosen before the months, which is quarters and not the months
  // that the company began with. Two quarters therefore come before July.
  await choose({ regime_tva_depuis: `${last}-07-01` });
  expect((await periodsOf("TVA")).slice(0, 3)).toEqual([
    "01-01 03-31",
    "04-01 06-30",
    "07-01 07-31",
  ]);
});

test("filed returns and closed years stay, with their neighbours of the same quarter", async () => {
  await approved(`${last}-02-12`);
  const february = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND start_date = $1",
    [`${last}-02-01`],
  );
  const period_id = february[0]?.id;
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", {
    period_id,
    form_code: "CA3",
  });
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  await choose({ regime_tva: "TRIMESTRIEL" });
  // The filed February can't be part of a quarter from January to March, so January and March stay
  // months as well. Quarters begin in April.
  expect(await periodsOf("TVA")).toEqual([
    ...["01-01 01-31", "02-01 02-28", "03-01 03-31"],
    ...["04-01 06-30", "07-01 09-30", "10-01 12-31"],
  ]);
});

test("a founding date that is told late begins the first exercise, and no return is due before", async () => {
  const piece = await desk.invoice({ date_facture: `${last}-11-20` });
  await desk.skipPayment(piece);
  const prepared = async () =>
    desk.books.rows("SELECT id, start_date FROM period WHERE type = 'EXERCICE' AND end_date = $1", [
      `${last}-12-31`,
    ]);
  const [before] = await prepared();
  await desk.books.done("init_company", { siren, date_creation: `${last}-11-02` });
  // The exercise keeps its id and only its start moves, so whatever refers to it still does.
  expect(await prepared()).toEqual([{ ...before, start_date: `${last}-11-02` }]);
  // VAT periods stay whole months: November begins on the 1st although the company was founded on
  // the 2nd.
  expect(await periodsOf("TVA")).toEqual(["11-01 11-30", "12-01 12-31"]);
  expect(await desk.entriesOf(piece)).toHaveLength(1);

  // Put right once more: what was approved for an earlier day keeps its exercise.
  await approved(`${last}-11-10`);
  await desk.books.done("init_company", { siren, date_creation: `${last}-12-01` });
  // The new founding day is later than the approved entry of 10 November. The exercise therefore
  // starts on the day of that entry and not on 1 December, which would leave it without an
  // exercise.
  expect(await prepared()).toEqual([{ ...before, start_date: `${last}-11-10` }]);
  expect(await astray()).toEqual([]);
});

test("a corrected closing month is taken back with the entries that it moved", async () => {
  await approved(`${last}-09-02`);
  await desk.invoice({ date_facture: `${last}-02-02` });
  const headers = "SELECT id, exercise_id, ecriture_num FROM journal_entry_header ORDER BY id";
  const before = await desk.books.rows(headers);
  await choose({ closing_month: 6 });
  // Makes sure that the correction moved something; otherwise the comparison after the undo would
  // prove nothing.
  expect(await desk.books.rows(headers)).not.toEqual(before);
  // Takes the newest action, so no other change may come between the correction and this query.
  const [{ id: correlation_id } = { id: "" }] = await desk.books.rows<{ id: string }>(
    "SELECT correlation_id AS id FROM audit_action ORDER BY action_at DESC LIMIT 1",
  );
  await desk.done("undo_action", "UNDO", { correlation_id });
  expect(await desk.books.rows(headers)).toEqual(before);
  expect(await periodsOf("EXERCICE")).toEqual(["01-01 12-31"]);
});

test("equipment loses its value by the new exercises", async () => {
  await desk.books.done("entity_action", {
    entity: "fixed_asset",
    action: "CREATE",
    context: { reason: "Essai" },
    params: {
      label: "Serveur",
      account_code: "2183",
      acquisition_date: `${last}-01-01`,
      acquisition_amount: 3600,
      useful_life_months: 36,
    },
  });
  // Reads the next two shares that are not posted yet. `trim_scale` cuts trailing zeros, so
  // 1200.00 reads as 1200.
  const shares = async () =>
    (
      await desk.books.rows<{ share: string }>(
        `SELECT to_char(period_end, 'YYYY-MM ') || trim_scale(amount) AS share
         FROM depreciation_schedule WHERE posted_header_id IS NULL ORDER BY period_end LIMIT 2`,
      )
    ).map(({ share }) => share);
  const [year] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  await desk.done("accounting_action", "POST_DEPRECIATION", { period_id: year?.id });
  // 3600 over 36 months is 100 a month, or 1200 a year. The first year has been posted, so two
  // shares remain.
  expect(await shares()).toEqual([`${last + 1}-12 1200`, `${last + 2}-12 1200`]);
  await choose({ closing_month: 6 });
  // January to June makes six months of 100, then a full exercise follows. The open shares begin
  // in `last` again, although that year had been posted.
  expect(await shares()).toEqual([`${last}-06 600`, `${last + 1}-06 1200`]);
});

test.each([
  ["its profit is taxed as a company's", "init_fiscal_config", { regime_imposition: "IS" }],
  ["it becomes a company", "init_company", { forme_juridique: "SASU" }],
])("a micro-business files a return of its own once %s", async (_, tool, change) => {
  await desk.books.done("init_company", { siren, forme_juridique: "Entrepreneur individuel" });
  // The micro regime has to be in force first, so that the change below has something to replace.
  await choose({ regime_imposition: "IR", regime_fiscal: "MICRO" });
  await desk.books.done(tool, { siren, ...change });
  expect(await desk.books.rows("SELECT regime_fiscal FROM fiscal_settings")).toEqual([
    { regime_fiscal: "RSI" },
  ]);
  // The replaced regime can't be chosen again either, as long as the change stands.
  await expect(choose({ regime_fiscal: "MICRO" })).rejects.toThrow(/micro-entreprise/);
});

test("the agent says since when a VAT regime holds: without a day all that was approved would count as wrong", async () => {
  // Hides the outer `choose`: it calls as the agent and uses `call`, because a refusal is an
  // expected answer here and `done` would throw.
  const choose = (more: object) =>
    desk.books.call("init_fiscal_config", { siren, ...more }, { actor: "LLM" });
  await approved(`${last}-03-12`);
  const franchise = { regime_tva: "FRANCHISE", assujetti_tva: false };
  for (const [regime, field] of [
    [franchise, "tva_depuis"],
    [{ regime_tva: "SIMPLIFIE" }, "regime_tva_depuis"],
  ] as const) {
    // The space before the name matters: without it, "tva_depuis," would also be found inside
    // "regime_tva_depuis,".
    expect(await choose(regime)).toMatchObject({
      status: "ERROR",
      suggested_alternative: expect.stringContaining(` ${field},`),
    });
  }
  const dated = { ...franchise, tva_depuis: `${last + 1}-01-01` };
  expect(await choose(dated)).toMatchObject({ status: "OK" });
  // The exemption begins only in the next year, so the twelve months of `last` stay as they were.
  expect(await periodsOf("TVA")).toHaveLength(12);
});
