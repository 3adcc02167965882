/*
 * Follows a company with a capital of 10,000 through one exercise in which its partners pay in
 * 5,000 twice, and checks that the action plan, the balance sheet, the remarks on the declarations
 * and the tax agree after each step. It is one long scenario on a shared desk: each payment, and
 * each entry taken from the plan, changes what the next expectations read, so the steps can't be
 * reordered.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { UNPAID_CAPITAL_SQL } from "../proposals/facts-sql";
import type { WorkflowPresentation } from "../records/workflow";
import { type Bookkeeping, openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";

let desk: Bookkeeping;
beforeAll(async () => {
  desk = await openBookkeeping();
});
afterAll(() => desk.books.close());

/**
 * Approval comes last because the payment is meant to stand in the books before the next
 * expectation reads them.
 */
async function payIn(month: string, amount: number) {
  const { txn_id } = await desk.movement(month, amount);
  const justification = "Apport";
  const direct = { txn_id, category: "apport_associe", justification };
  await desk.done("reconciliation_action", "MATCH_DIRECT", direct);
  await desk.approveAll();
}

test("a capital of which a half is paid in stands in the books as in the statutes", async () => {
  const { books, year, done } = desk;
  await books.done("init_company", {
    siren: monthlyRegime.siren,
    name: "Atelier Lumen",
    adresse: "3 quai des Verriers",
    forme_juridique: "SARL",
    date_creation: `${year}-01-01`,
    capital: 10_000,
  });
  const [exercise] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' AND start_date = $1",
    [`${year}-01-01`],
  );
  const period_id = exercise?.id;
  const plan = async () => {
    const answer = await books.done("workflow_status", { read_only: true, period_id });
    const { action_plan } = answer.presentation as WorkflowPresentation;
    const { quick_actions, soon, later, blocked } = action_plan;
    // An action moves between these lists as others get done, so the search covers all four.
    const all = [...quick_actions, ...soon, ...later, ...blocked];
    return {
      capital: all.find(({ family }) => family.endsWith("pass_capital")),
      annualReturn: all.find(({ subject_key }) => subject_key.endsWith(":LIASSE_RSI")),
    };
  };
  /** Writes the entry that the plan proposes. */
  const pass = async () => {
    // The plan is read afresh on each call, since the entry it proposes depends on what has been
    // paid in so far.
    const { capital } = await plan();
    await done("od_manual_action", "CREATE", { ...capital?.entry });
    await desk.approveAll();
    return capital?.summary;
  };
  const prepare = async (form_code: string) => {
    const answer = await done("fiscal_action", "PREPARE", { period_id, form_code });
    const [stored] = await books.rows<{ cells: Record<string, { amount: number }> }>(
      "SELECT payload_json->'2033A' AS cells FROM fiscal_declaration WHERE id = $1",
      [answer.declaration_id],
    );
    return { cells: stored?.cells, remarks: String(answer.to_check) };
  };
  const sheet = async () => {
    const { cells } = await prepare("LIASSE_RSI");
    // The names follow the order of the box codes, and a box that the form leaves out counts as 0.
    const [capital, owed, assets, all] = ["120", "072", "110", "180"].map(
      (box) => cells?.[box]?.amount ?? 0,
    );
    // Box 110 less box 180: anything but 0 means that the two sides of the balance sheet differ.
    return { capital, owed, left: (assets ?? 0) - (all ?? 0) };
  };
  const unpaid = async () => (await books.rows<{ left: number }>(UNPAID_CAPITAL_SQL))[0]?.left;

  await done("od_manual_action", "CREATE", {
    type_od: "autre",
    date_piece: `${year}-06-10`,
    libelle: "Bénéfice",
    justification: "Essai",
    lignes: [
      { compte: "411", debit: 9000 },
      { compte: "706", credit: 9000 },
    ],
  });
  await desk.approveAll();
  // The dots in these patterns stand for whatever kind of space the formatted amounts contain.
  const lacks = /bilan ne montre rien des 10.000.€ de capital/;
  expect((await prepare("LIASSE_RSI")).remarks).toMatch(lacks);
  await payIn("02", 5000);
  const waits = /capital du bilan ne compte pas encore les 5.000.€/;
  const owed = /capital entièrement versé[^.]*5.000.€ ne l’étaient pas/;
  const { capital, annualReturn } = await plan();
  // The return has to wait for the capital entry, or its balance sheet would leave out the 5,000
  // paid in.
  expect(annualReturn?.blocked_by).toContain(capital?.id);
  const { remarks } = await prepare("LIASSE_RSI");
  expect(remarks).toMatch(waits);
  expect(remarks).not.toMatch(lacks);
  const tax = async () =>
    (await books.rows<{ tax: number }>(`SELECT corporate_tax(9000, 1, '${year}-12-31') AS tax`))[0]
      ?.tax;
  // 2250 is 25 % of 9000: the reduced rate is refused while part of the capital is unpaid. Booking
  // the capital entry below must not change that.
  expect(await tax()).toBe(2250);
  expect((await prepare("2065")).remarks).toMatch(owed);

  expect(await pass()).toMatch(/Sur les 10.000,00.€ des statuts, il manque 5.000,00.€/);
  expect((await prepare("LIASSE_RSI")).remarks).not.toMatch(waits);
  expect(await sheet()).toEqual({ capital: 10_000, owed: 5000, left: 0 });
  expect(await unpaid()).toBe(5000);
  expect(await tax()).toBe(2250);
  expect((await prepare("2065")).remarks).toMatch(owed);
  const rights = async () => {
    const on = (of: number | string) => `(SELECT reduced_rate FROM settings_on('${of}-12-31'))`;
    return (await books.rows(`SELECT ${on(year)} AS now, ${on(Number(year) + 1)} AS later`))[0];
  };
  // Going back to 0 after 1 shows that a later answer replaces the earlier one, and that a refusal
  // is stored as false, not as null.
  for (const amount of [0, 1, 0]) {
    const inputs = [{ cell_ref: "taux_reduit", amount }];
    await done("fiscal_action", "UPSERT_INPUTS", { period_id, form_code: "2065", inputs });
    // The next year may have the whole capital, and is asked again.
    expect(await rights()).toEqual({ now: amount === 1, later: null });
  }
  // The second half completes the 10,000, so the next entry from the plan must bring box 072 from
  // 5000 down to 0 and leave the capital as it was.
  await payIn("10", 5000);
  await pass();
  expect(await sheet()).toEqual({ capital: 10_000, owed: 0, left: 0 });
  expect(await unpaid()).toBe(0);
  expect((await prepare("2065")).remarks).not.toMatch(owed);
});
