/*
 * Checks that a changed figure in ref_law shows from its first day on, and leaves the year before
 * as it was. One ledger with the same sales in six years is filled once; the figures table then
 * says which value to try, from which year, and in which places it shows. A Place reads one such
 * result for a year. The test reads two years, changes the law, reads them again and compares, all
 * in a transaction that is undone, so the cases can share the ledger.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Reader, Transaction } from "./core/database";
import { book, type Entry, type Ledger, openLedger, settings } from "./database/testing/ledger";
import { loadCells } from "./declarations/cells";
import { findFiling } from "./declarations/filing";
import { formalitySections } from "./declarations/formalities";
import { loadFacts as loadReturnFacts } from "./declarations/load-facts";
import { loadReturn } from "./declarations/load-return";
import { remarksOn } from "./declarations/remarks";
import { periodsOfExercise } from "./periods/calendar";
import { evaluatePeriods } from "./periods/evaluate";
import { calendarRules, loadSettings } from "./periods/settings";
import { loadAssetRules } from "./pieces/assets";
import { qualify } from "./qualification/qualify";
import { loadRules } from "./qualification/rules";
import { toCents } from "./records/money";
import type { CompanyRecord, ExerciseSales } from "./workflow/facts";
import { loadFacts } from "./workflow/load-facts";
import { reminders } from "./workflow/reminders";

let ledger: Ledger;
afterAll(() => ledger.close());

/**
 * Reaches past the tested years on both sides: a change in 2028 is also looked for in the
 * instalment of 2029, and undeclared_fees, from 2025, is compared with 2024.
 */
const years = [2024, 2025, 2026, 2027, 2028, 2029];

/** Each year the same large company: whatever has a limit is near it, or far beyond. */
const sold: readonly Entry[] = [
  { day: "01-10", lines: "411 30000, 707 -30000" },
  { day: "02-10", lines: "411 10000, 706 -10000" },
  { day: "06-01", lines: "411 5000000, 707 -5000000" },
  { day: "06-02", lines: "6238 30000, 6226 3000, 401 -33000" },
];

beforeAll(async () => {
  ledger = await openLedger();
  // The ids join a kind and a year, as in vat_2027; the places below build them the same way to
  // find a period.
  await ledger.run(
    "INSERT INTO company (siren, name, creation_date) VALUES ('123456789', 'Atelier', '2020-01-01')",
    settings("RSI", "MENSUEL"),
    ...years.flatMap((year) => [
      `INSERT INTO period (id, type, start_date, end_date, metadata) VALUES
         ('year_${year}', 'EXERCICE', '${year}-01-01', '${year}-12-31', '{"label": "Exercice ${year}"}'),
         ('vat_${year}', 'TVA', '${year}-01-01', '${year}-12-31', '{"label": "TVA ${year}"}'),
         ('tax_${year}', 'IS_SOLDE', '${year}-01-01', '${year}-12-31', '{"label": "Solde IS ${year}"}'),
         ('ahead_${year}', 'IS_ACOMPTE', '${year}-07-01', '${year}-09-30', '{"label": "Acompte IS"}')`,
      `INSERT INTO fiscal_obligation (period_id, form_code, due_date) VALUES
         ('year_${year}', 'LIASSE_RSI', '2030-05-01'), ('year_${year}', 'DAS2', '2030-05-01'),
         ('tax_${year}', '2572', '2030-05-15'), ('ahead_${year}', '2571', '2030-09-15'),
         ('vat_${year}', '3514', '2030-07-15')`,
    ]),
  );
  // In a year, goods come to 5,030,000, work to 10,000, and fees on 6226 to 3,000. The values
  // tried in the figures table are to be read against these sums: undeclared_fees at 5,000, for
  // one, lies above the 3,000.
  await ledger.write(async (tx) => {
    for (const year of years) {
      for (const { day, lines } of sold) {
        await book(tx, { day: `${year}-${day}`, lines, exercise: `year_${year}` });
      }
    }
  });
});

/** What somebody reads of a year. */
type Place = (tx: Transaction, year: number) => Promise<unknown>;

/**
 * Without an amount the label is taken. A cell that isn't found gives undefined, and the test
 * fails if that is so before and after, since it asks for a difference.
 */
const cell =
  (period: string, form: string, ref: string): Place =>
  async (tx, year) => {
    const cells = await loadCells(tx, `${period}_${year}`, [form]);
    const { amount, label } = cells.find(({ cell_ref }) => cell_ref === ref) ?? {};
    return amount ?? label;
  };

/**
 * These labels carry the rate in their text, so those with a percent sign are the ones to compare.
 */
const label: Place = async (tx, year) =>
  (await loadCells(tx, `tax_${year}`, ["2572", "2065"]))
    .filter(({ label }) => label.includes("%"))
    .map(({ label }) => label);

/** The tax of a year, as the next one pays it ahead. */
const nextInstalment: Place = (tx, year) => cell("ahead", "2571", "acompte")(tx, year + 1);

async function factsOf(tx: Reader, year: number) {
  const filing = await findFiling(tx, `tax_${year}`, "2572");
  return (await loadReturnFacts(tx, filing, await loadCells(tx, `tax_${year}`, ["2572"]))).facts;
}

const remarks: Place = async (tx, year) => remarksOn(await factsOf(tx, year));

const creditOf =
  (credit: number, month: string): Place =>
  async (tx, year) => {
    const facts = await factsOf(tx, year);
    // An existing cell serves as a model and becomes the VAT credit, so its other fields keep
    // their shape. The month tells the two limits apart: 800 at the end of November goes with
    // vat_refund, 200 at the end of December with vat_refund_at_end.
    const cells = facts.cells.slice(0, 1).map((one) => ({
      ...one,
      cell_ref: "25_TAXE",
      amount: credit,
    }));
    const end_date = `${year}-${month}`;
    return remarksOn({ ...facts, form_code: "CA3", cells, end_date });
  };

type Regime = NonNullable<CompanyRecord["regime"]>;

type Sales = Pick<ExerciseSales, "all" | "services">;

/** What the plan reminds of after a year with these sales, and one before. */
const reminded =
  (regime: Partial<Regime>, sales: Sales, before = sales): Place =>
  async (tx, year) => {
    const facts = await loadFacts(tx);
    const period = facts.periods.find(({ id }) => id === `year_${year}`);
    const company = facts.company && {
      ...facts.company,
      regime: { vat: "MENSUEL", corporate_tax: true, annual_return: "RN", ...regime } as const,
    };
    // The facts of the ledger stay, except for regime, settings, day and sales. Both exercises
    // need their sales, as the year before is told apart from this one; it has the same sales
    // unless the case gives others.
    const known = {
      ...facts,
      company,
      settings: new Map(),
      today: `${year}-12-31`,
      sales: [year - 1, year].map((one) => ({
        exercise_id: `year_${one}`,
        franchise_ended: null,
        ...(one < year ? before : sales),
      })),
    };
    return period && reminders({ period, matters: [] }, known).map(({ summary }) => summary);
  };

/** Sales of goods alone, and of as much work. */
const goods = (all: number) => ({ all, services: 0 });
/**
 * Services are a part of all, not added to it: work(90_000) is 90,000 in total.
 */
const work = (all: number) => ({ all, services: all });

/** The sales pass all of its limits: the others are lifted. */
const endOfFranchise =
  (limit: string): Place =>
  async (tx, year) => {
    // Another franchise limit could be passed first and hide the one under test, so the others go
    // to 1e9. With franchise_services set to 5,000, the 10,000 of work sold on 10 February pass
    // it.
    await tx.run("UPDATE ref_law SET value = 1e9 WHERE name ~ '^franchise' AND name <> $1", [
      limit,
    ]);
    const { sales } = await loadFacts(tx);
    return sales.find(({ exercise_id }) => exercise_id === `year_${year}`)?.franchise_ended;
  };

const deducted =
  (category: string, ttc: number): Place =>
  async (tx, year) => {
    // The details for meals and for fuel are both filled in, so that one purchase serves the three
    // categories tried.
    const purchase = {
      expense: {
        expense_category: category,
        montants: { ttc },
        meal_details: { meal_context: "seul" },
        fuel_details: { vehicle_type: "vp" },
      },
      amount: toCents(ttc),
      supplier: null,
      category,
      hasVatToDeduct: true,
      isVan: false,
    };
    // Rules are taken as of 1 March, when a figure valid from 1 January of that year already
    // applies.
    const { deductible_amount, vat_share } = qualify(
      purchase,
      (await loadRules(tx))(`${year}-03-01`),
    );
    return { deductible_amount, vat_share };
  };

const told =
  (period: string, form: string, ref: string, amount: number, place: Place): Place =>
  async (tx, year) => {
    // The same year is read twice in one transaction, before and after the change: the second
    // insertion finds the row and leaves it.
    await tx.run(
      `INSERT INTO fiscal_input (period_id, form_code, cell_ref, amount) VALUES ($1, $2, $3, $4)
       ON CONFLICT DO NOTHING`,
      [`${period}_${year}`, form, ref, amount],
    );
    return place(tx, year);
  };

/** Whether something is left to do for a form. */
const isDue =
  (period: string, form: string): Place =>
  async (tx, year) => {
    // The status is a stored column, so it has to be evaluated anew after the law has changed,
    // before it is read.
    await evaluatePeriods(tx);
    return tx.first(
      "SELECT status FROM fiscal_obligation WHERE period_id = $1 AND form_code = $2",
      [`${period}_${year}`, form],
    );
  };

/** Last year's tax was filed: 7,500 € on 30,000. */
const taxFiled: Place = async (tx, year) => {
  // The filed return belongs to the year before, whose tax the instalments follow. Its id is built
  // from the period, so a second reading meets the conflict and adds nothing.
  await tx.run(
    `INSERT INTO fiscal_declaration (id, period_id, form_code, state, submitted_at, payload_json)
     VALUES ('filed_' || $1, $1, '2572', 'SUBMITTED', now(),
       '{"2572": {"103": {"amount": 30000}, "base_25": {"amount": 0}}}')
     ON CONFLICT DO NOTHING`,
    [`tax_${year - 1}`],
  );
  return isDue("ahead", "2571")(tx, year);
};

const tax = { "the return": cell("tax", "2572", "15"), "the next instalment": nextInstalment };

/** Where each figure counts, and another value that shows there. */
const figures: Readonly<
  Record<string, { to: number; from?: number; places: Readonly<Record<string, Place>> }>
> = {
  corporate_tax: { to: 26, places: { ...tax, label, remarks } },
  reduced_corporate_tax: { to: 14, places: { ...tax, label, remarks } },
  reduced_corporate_tax_profit: { to: 100_000, places: tax },
  corporate_tax_instalments: {
    to: 9_000_000,
    places: { "the instalment": cell("ahead", "2571", "acompte"), "the plan": taxFiled },
  },
  rents_contribution: {
    to: 3,
    places: {
      label,
      // The ledger books no rents, so without this amount the rate would have nothing to apply to.
      remarks: async (tx, year) => remarksOn({ ...(await factsOf(tx, year)), untaxed_rents: 100 }),
    },
  },
  social_contribution: { to: 3.4, places: { remarks } },
  social_contribution_tax: { to: 9_000_000, places: { remarks } },
  losses_in_full: {
    to: 2_000_000,
    places: { "the return": told("year", "2033D", "982", 9_000_000, cell("year", "2033B", "360")) },
  },
  subsidiary_dividends: {
    to: 90,
    places: {
      remarks: async (tx, year) =>
        remarksOn({ ...(await factsOf(tx, year)), untold_dividends: 100 }),
    },
  },
  donations: { to: 50, places: { remarks } },
  donations_limit: { to: 10_000, places: { remarks } },
  vat_instalments: {
    to: 3000,
    places: {
      "the instalment": told("vat", "3514", "base", 2000, cell("vat", "3514", "a_payer")),
      "the plan": told("vat", "3514", "base", 2000, isDue("vat", "3514")),
    },
  },
  vat_refund: { to: 900, places: { remarks: creditOf(800, "11-30") } },
  vat_refund_at_end: { to: 300, places: { remarks: creditOf(200, "12-31") } },
  franchise_sales: { to: 9_000_000, places: { "its end": endOfFranchise("franchise_sales") } },
  franchise_services: { to: 5000, places: { "its end": endOfFranchise("franchise_services") } },
  franchise_sales_at_once: {
    to: 20_000,
    places: { "its end": endOfFranchise("franchise_sales_at_once") },
  },
  franchise_services_at_once: {
    to: 5000,
    places: { "its end": endOfFranchise("franchise_services_at_once") },
  },
  micro_sales: {
    to: 300_000,
    places: { reminders: reminded({ annual_return: "MICRO" }, goods(210_000)) },
  },
  micro_services: {
    to: 100_000,
    places: { reminders: reminded({ annual_return: "MICRO" }, work(90_000)) },
  },
  simplified_return_sales: {
    to: 1_200_000,
    places: { reminders: reminded({ annual_return: "RSI" }, goods(1_000_000)) },
  },
  simplified_return_services: {
    to: 400_000,
    places: { reminders: reminded({ annual_return: "RSI" }, work(300_000)) },
  },
  // Ended before 2028.
  simplified_vat_sales: {
    to: 1_200_000,
    from: 2026,
    places: { reminders: reminded({ vat: "SIMPLIFIE" }, goods(1_000_000)) },
  },
  simplified_vat_services: {
    to: 400_000,
    from: 2026,
    places: { reminders: reminded({ vat: "SIMPLIFIE" }, work(300_000)) },
  },
  quarterly_vat_sales: {
    to: 1_200_000,
    places: { reminders: reminded({ vat: "TRIMESTRIEL" }, goods(1_100_000)) },
  },
  value_added_sales: {
    to: 9_000_000,
    places: {
      "the return": async (tx, year) =>
        (await loadReturn(tx, await findFiling(tx, `year_${year}`, "LIASSE_RSI"))).summary
          .visibleForms,
    },
  },
  undeclared_fees: {
    to: 5000,
    // Nobody is asked before a year has ended.
    from: 2025,
    places: {
      "its proof": async (tx, year) =>
        formalitySections(tx, await findFiling(tx, `year_${year}`, "DAS2")),
      "the plan": isDue("year", "DAS2"),
    },
  },
  small_equipment: {
    to: 600,
    places: {
      purchases: async (tx, year) => (await loadAssetRules(tx)).threshold(`${year}-03-01`),
    },
  },
  meal_at_home: { to: 6, places: { purchases: deducted("restaurant_affaires", 30) } },
  meal_limit: { to: 22, places: { purchases: deducted("restaurant_affaires", 30) } },
  gift_with_vat: { to: 90, places: { purchases: deducted("dons", 80) } },
  car_fuel_vat: { to: 90, places: { purchases: deducted("carburant_vehicule", 60) } },
};

test("each figure of the law is looked for where it counts", async () => {
  // Both lists must be equal: a figure added to ref_law without an entry here fails, and so does
  // an entry whose figure is gone.
  const known = await ledger.rows<{ name: string }>("SELECT DISTINCT name FROM ref_law");
  expect(known.map(({ name }) => name).toSorted()).toEqual(Object.keys(figures).toSorted());
});

/** Leaves the books as they were. */
async function tried<Result>(work: (tx: Transaction) => Promise<Result>): Promise<Result> {
  // The transaction ends by throwing and can't return anything, so the result leaves it through
  // this object.
  const outcome: { result?: Result } = {};
  // Compared by identity below, this one object tells the intended rollback from a real failure,
  // which is thrown on.
  const undone = new Error("undone");
  await ledger
    .write(async (tx) => {
      outcome.result = await work(tx);
      throw undone;
    })
    .catch((error) => {
      if (error !== undone) throw error;
    });
  return outcome.result as Result;
}

const turns = Object.entries(figures).flatMap(([name, { to, from = 2028, places }]) =>
  Object.entries(places).map(([place, look]) => ({ name, to, from, place, look })),
);

test.each(turns)("$name changes $place from its day on", async ({ name, to, from, look }) => {
  const [before, after] = await tried(async (tx) => {
    // What ships is read once for each change: these are two.
    const both = async () => {
      // Object.create makes a new object that still works through tx. What is remembered for one
      // object isn't found for the other, while both see the changes of the same transaction.
      const change: Transaction = Object.create(tx);
      return [await look(change, from - 1), await look(change, from)];
    };
    const first = await both();
    // A row that already starts on that day is overwritten. Otherwise a new one is added, and the
    // earlier rows go on serving the year before.
    await tx.run(
      `INSERT INTO ref_law VALUES ($1, $2, $3)
       ON CONFLICT (name, valid_from) DO UPDATE SET value = excluded.value`,
      [name, `${from}-01-01`, to],
    );
    return [first, await both()];
  });
  // With from at 2028, before and after both hold the results of 2027 and 2028: the first must be
  // the same, the second must differ.
  expect(after?.[0]).toEqual(before?.[0]);
  expect(after?.[1]).not.toEqual(before?.[1]);
});

test("the simplified regime of VAT ends when the law says so", async () => {
  // Asks in two ways about 2027 for a company in the simplified regime: how many VAT periods are
  // planned, and which regime the database gives for the middle of the year.
  const vatOf = async (tx: Transaction) => {
    const stored = await loadSettings(tx);
    const year = { start: "2027-01-01", end: "2027-12-31" };
    const rules = stored && { ...calendarRules(stored), vatRegime: "SIMPLIFIE" as const };
    const planned = rules ? periodsOfExercise(year, rules) : [];
    await tx.run("UPDATE fiscal_settings SET regime_tva = 'SIMPLIFIE'");
    const then = await tx.first<{ regime: string }>(
      "SELECT regime_tva AS regime FROM settings_on('2027-06-30')",
    );
    return [planned.filter(({ type }) => type === "TVA").length, then?.regime];
  };
  const found = await tried(async (tx) => {
    const ended = await vatOf(tx);
    // The row with value 0 is what ends the regime. While it applies, 2027 is split into four
    // quarters; once it starts in 2028, 2027 keeps a single VAT period.
    await tx.run("UPDATE ref_law SET valid_from = '2028-01-01' WHERE name = $1 AND value = 0", [
      "simplified_vat_sales",
    ]);
    return [ended, await vatOf(tx)];
  });
  expect(found).toEqual([
    [4, "TRIMESTRIEL"],
    [1, "SIMPLIFIE"],
  ]);
});
