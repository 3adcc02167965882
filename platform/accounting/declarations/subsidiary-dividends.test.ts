/*
 * Follows dividends of subsidiaries through a holding's corporate tax: the step that the workflow
 * proposes, the tax entry, the yearly return and form 2572. Each test opens its own books with a
 * profit of 76,000 €, then either deducts 53,200 €, which is 95 % of the 56,000 € received, or
 * leaves the dividends taxed and looks at what is asked.
 */
import { expect, onTestFinished, test } from "vitest";
import type { AmountToTell } from "../records/declarations";
import type { WorkflowPresentation } from "../records/workflow";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

/** A holding that received 56,000 € from its subsidiaries, and 20,000 € for its work. */
async function openHolding(regime_fiscal: string) {
  const desk = await openBookkeeping();
  // Registered before the books are filled, so they are closed even if a later step fails.
  onTestFinished(() => desk.books.close());
  await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_fiscal });
  await desk.done("od_manual_action", "CREATE", {
    type_od: "autre",
    libelle: "Année",
    justification: "Essai",
    date_piece: `${desk.year}-06-10`,
    lignes: [
      { compte: "512", debit: 76_000 },
      { compte: "761", credit: 56_000 },
      { compte: "706", credit: 20_000 },
    ],
  });
  await desk.approveAll();
  const periods = await desk.books.rows<{ id: string }>(
    `SELECT id FROM period WHERE end_date = $1 AND type IN ('EXERCICE', 'IS_SOLDE') ORDER BY type`,
    [`${desk.year}-12-31`],
  );
  // Relies on the query's order by type: EXERCICE first, then IS_SOLDE, the period that form 2572
  // is prepared for.
  const [year = "", balance = ""] = periods.map(({ id }) => id);
  return {
    ...desk,
    // Looks among blocked steps as well as open ones; undefined means that no tax step is left.
    async taxStep() {
      const { presentation } = await desk.books.done("workflow_status", { scope: "global" });
      const { quick_actions, blocked } = (presentation as WorkflowPresentation).action_plan;
      return [...quick_actions, ...blocked].find(({ family }) => family.endsWith("compute_tax"));
    },
    // Approves the entry too, so that what follows sees the tax as booked.
    async bookTax(more: object = {}) {
      const params = { period_id: year, ...more };
      const { amount } = await desk.done("od_manual_action", "BOOK_CORPORATE_TAX", params);
      await desk.approveAll();
      return amount;
    },
    prepareReturn: () =>
      desk.done("fiscal_action", "PREPARE", {
        period_id: year,
        form_code: `LIASSE_${regime_fiscal}`,
      }),
    prepareTax: () =>
      desk.done("fiscal_action", "PREPARE", { period_id: balance, form_code: "2572" }),
    tell: (form_code: string | undefined, cell_ref: string | undefined, amount: number) =>
      desk.done("fiscal_action", "UPSERT_INPUTS", {
        period_id: year,
        form_code,
        inputs: [{ cell_ref, amount }],
      }),
  };
}

/**
 * The dots stand for whichever kind of space the amount is printed with.
 */
const asked = expect.stringMatching(/56.000.€ de dividendes/);

test.each(["RSI", "RN"])("dividends of subsidiaries are told with the tax (%s)", async (regime) => {
  const { taxStep, bookTax, prepareReturn, prepareTax } = await openHolding(regime);
  const step = await taxStep();
  expect(step?.summary).toEqual(asked);
  expect(step?.deductions).toMatchObject([{ name: "exempt_dividends", amount: 53_200 }]);
  // 76,000 less 53,200 leaves 22,800, taxed at 15 %: 3,420.
  expect(await bookTax({ exempt_dividends: 53_200 })).toBe(3420);
  expect(await taxStep()).toBeUndefined();
  expect((await prepareReturn()).to_check).not.toContainEqual(asked);
  expect(await prepareTax()).toMatchObject({ payable: 3420 });
});

test.each(["RSI", "RN"])(
  "whoever taxed them in full is asked in the return (%s)",
  async (regime) => {
    const { taxStep, bookTax, prepareReturn, prepareTax, tell } = await openHolding(regime);
    // Nothing is deducted: 42,500 at 15 % makes 6,375, and the other 33,500 at 25 % makes 8,375.
    expect(await bookTax()).toBe(14_750);
    expect((await prepareTax()).to_check).toContainEqual(asked);
    const { to_check, to_tell } = await prepareReturn();
    expect(to_check).toContainEqual(expect.stringMatching(/indiquez alors 53.200.€/));
    // The answer goes to the very cell that the return names, so this also checks that the place
    // is right.
    const [place] = to_tell as readonly AmountToTell[];
    await tell(place?.form_code, place?.cell_ref, 53_200);
    // The tax is booked already, so the step comes back as a correction.
    expect((await taxStep())?.title).toMatch(/^Corriger/);
    expect(await bookTax()).toBe(3420);
    expect(await prepareTax()).toMatchObject({ payable: 3420 });
  },
);

test("who has had the shares for too short a time says so once", async () => {
  const { remarksOf, prepareReturn, prepareTax, tell } = await openHolding("RSI");
  await prepareTax();
  await prepareReturn();
  // Zero is an answer as well: it must silence the question in the return and in form 2572, which
  // was prepared before it.
  const { to_check } = await tell("2033B", "filiales", 0);
  expect(to_check).not.toContainEqual(asked);
  expect((await remarksOf("2572")).to_check).not.toContainEqual(asked);
});
