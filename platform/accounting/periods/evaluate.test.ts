/*
 * Checks through the tools an owner would use which obligations end up exempt, as evaluatePeriods
 * decides it. Each test opens books of its own, changes the settings or books a piece, reads
 * fiscal_obligation joined to its period, and closes the books again. Where the day of the run
 * matters, a status is only compared with EXEMPT: what is due reads PENDING until its due date has
 * passed and LATE from then on.
 */
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime, openTestBooks } from "../testing/books";

// An instalment looks back to a cutoff on the 19th, about a quarter before, and is excused while
// the exercise in which the company was created ends after that day. For a period ending on 30
// June the cutoff is 19 February, so an exercise closing on 28 February is still too recent. For
// one ending on 30 September it is 19 May, and that exercise counts. This is why six are excused
// and the seventh is not.
test("tax is paid ahead from the second instalment of the second year on", async () => {
  const books = await openTestBooks();
  const february = { ...monthlyRegime, closing_month: 2, closing_day: 28 };
  const { siren } = monthlyRegime;
  await books.done("init_company", { siren, name: "Atelier" });
  const { exercises } = await books.done("init_fiscal_config", february);
  const [{ start_date }] = exercises as [{ start_date: string }];
  // The company is sent twice because the first day of its first exercise is only known once the
  // fiscal settings have planned the exercises. With that day as its creation date, no earlier
  // exercise can serve as a measure.
  await books.done("init_company", { siren, name: "Atelier", date_creation: start_date });
  const instalments = await books.rows<{ status: string }>(
    `SELECT status FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code = '2571' ORDER BY end_date LIMIT 7`,
  );
  // Of March, when it began, to March after its end. That of June would follow the year before.
  expect(instalments.map(({ status }) => status === "EXEMPT")).toEqual([
    ...Array(6).fill(true),
    false,
  ]);
  await books.close();
});

// The two profits lie just on either side of the legal limit. The declared tax is brought to
// twelve months and excuses an instalment when it is at or below the limit, so 20 000 still passes
// and 20 010 does not. The lists hold the four instalments that follow those of the declared year.
test.each([
  [20_000, [false, true, true, true]],
  [20_010, [false, false, false, false]],
])("a declared profit of %d € decides which instalments are excused", async (profit, excused) => {
  const desk = await openBookkeeping();
  const { books, year } = desk;
  // Bank against sales, with no cost beside it: the amount of the entry is the profit of the year.
  await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${year}-05-04`,
    libelle: "Vente",
    justification: "Vente",
    lignes: [
      { compte: "512", debit: profit },
      { compte: "706", credit: profit },
    ],
  });
  await desk.approveAll();
  const [balance] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'IS_SOLDE' ORDER BY start_date LIMIT 1",
  );
  const { declaration_id } = await desk.done("fiscal_action", "PREPARE", {
    period_id: balance?.id,
    form_code: "2572",
  });
  // Preparing the return would not be enough. Its tax is measured only in the state SUBMITTED or
  // RECTIFIED, and the instalments of its own year fall away only once the obligation of the
  // balance is FILED.
  await desk.done("fiscal_action", "SUBMIT", { declaration_id });
  // Ordered by end date from the first day of the declared year, so the first four rows are
  // excused by the filed balance whatever the profit, and the next four depend on the measure.
  const instalments = await books.rows<{ status: string }>(
    `SELECT status FROM fiscal_obligation JOIN period ON period.id = period_id
     WHERE form_code = '2571' AND end_date >= $1 ORDER BY end_date`,
    [`${year}-01-01`],
  );
  // Those of the declared year itself came too late. The next one follows the year before.
  expect(instalments.map(({ status }) => status === "EXEMPT")).toEqual([
    ...Array(4).fill(true),
    ...excused,
  ]);
  await books.close();
});

// What counts is the regime on the last day of the latest exercise that ended by the cutoff, not
// the regime on the day of the instalment. A company can therefore be under corporate tax already
// and still have nothing to pay ahead.
test("nothing is paid ahead in the first year of corporate tax after income tax", async () => {
  const { books, year } = await openBookkeeping();
  // The change of tax is put on the first day of the year after that of the books, so that the
  // exercise before it is still one of income tax.
  const now = Number(year) + 1;
  const settle = (regime_imposition: string, regime_imposition_depuis: string | null) =>
    books.done("init_fiscal_config", {
      ...monthlyRegime,
      regime_imposition,
      regime_imposition_depuis,
    });
  await settle("IR", null);
  // With a day, the earlier choice of IR stays true for the time before it, and the exercise that
  // serves as measure keeps that regime.
  await settle("IS", `${now}-01-01`);
  // DISTINCT folds all instalments from that year on into one row when they agree. Were some
  // excused and others due, two rows would come back and the comparison would fail.
  const due = () =>
    books.rows<{ excused: boolean }>(
      `SELECT DISTINCT status = 'EXEMPT' AS excused FROM fiscal_obligation
       JOIN period ON period.id = period_id WHERE form_code = '2571' AND end_date >= $1`,
      [`${now}-01-01`],
    );
  expect(await due()).toEqual([{ excused: true }]);
  // It was so all along: last year's tax is the measure.
  await settle("IS", null);
  // Null instead of a day takes IR for a mistake, so no exercise is left under income tax and the
  // same instalments become due. An exemption has to be withdrawn as readily as it is given.
  expect(await due()).toEqual([{ excused: false }]);
  await books.close();
});

test("no instalment of VAT is due once its year is declared, nor in the next one after so little VAT", async () => {
  const books = await openTestBooks();
  await books.done("init_company", { siren: monthlyRegime.siren, name: "Atelier" });
  // Exercises of calendar years have no simplified regime from 2027 on.
  const january = { ...monthlyRegime, regime_tva: "SIMPLIFIE", closing_month: 1 };
  await books.done("init_fiscal_config", january);
  const [year] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' ORDER BY start_date LIMIT 1",
  );
  const act = (action: string, params: object) => books.done("fiscal_action", { action, params });
  // The yearly return is prepared for the very period that holds the instalment, because the
  // exemption finds the CA12 by that shared period_id.
  const { declaration_id } = await act("PREPARE", { period_id: year?.id, form_code: "CA12" });
  await act("SUBMIT", { declaration_id });
  // One status covers two reasons: the CA12 of the same period is filed, or the base of the
  // instalment is below the legal limit. It can be compared in full here, since the step that
  // tells PENDING from LATE leaves EXEMPT alone whatever the day.
  expect(
    await books.rows(
      `SELECT status FROM fiscal_obligation JOIN period ON period.id = period_id
       WHERE form_code = '3514' ORDER BY end_date LIMIT 2`,
    ),
  ).toEqual([{ status: "EXEMPT" }, { status: "EXEMPT" }]);
  await books.close();
});

test("a month that becomes the last one of a year with one VAT return has no return of its own", async () => {
  const { books } = await openBookkeeping();
  const january = { ...monthlyRegime, regime_tva: "SIMPLIFIE", closing_month: 1 };
  await books.done("init_fiscal_config", january);
  // Finds a period that is asked for both the monthly and the yearly form, as would happen if the
  // obligation from before the change stayed beside the new one. The same form twice in one period
  // would show up too.
  const twice = await books.rows(
    `SELECT period_id FROM fiscal_obligation WHERE form_code IN ('CA3', 'CA12')
     GROUP BY period_id HAVING count(*) > 1`,
  );
  expect(twice).toEqual([]);
  await books.close();
});

test("who rented no premises has no rent to declare", async () => {
  const desk = await openBookkeeping();
  // Only exercises that have ended are counted. The exemption is not decided before that, so the
  // obligation of a running exercise would be counted although nobody has looked at its rents yet.
  // The query selects no columns, as the number of rows is all that is needed.
  const isDue = async () =>
    (
      await desk.books.rows(
        `SELECT FROM fiscal_obligation JOIN period ON period.id = period_id
         WHERE form_code = 'DECLOYER' AND status <> 'EXEMPT' AND end_date < current_date`,
      )
    ).length;
  // An exercise that has just ended is looked at with the next change.
  await desk.invoice({ accounting_category: "petit_materiel" });
  // The small equipment leaves no line on a rent account, and booking it is the change that has
  // the ended exercise looked at.
  expect(await isDue()).toBe(0);
  // This one has to leave a standing line on an account from 6132 up to, but without, 6133. The
  // exemption given a moment ago is then taken back: the update runs whenever being exempt and
  // what the books say differ, in either direction.
  await desk.invoice({ sender: { nom: "Foncière du Port" } });
  expect(await isDue()).toBe(1);
  await desk.books.close();
});
