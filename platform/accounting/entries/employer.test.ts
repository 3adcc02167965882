/*
 * Checks which accounts take the payments for wages, contributions, withheld tax and a manager's
 * pay, depending on the legal form and on what shows that the company has employees: payslips, or
 * entries taken over from another program. Most tests set up the company, bring in bank movements,
 * match each with a category and read the lines of the entries. Some bring that evidence only
 * after the match, and expect the entry to follow it. Each test opens books of its own and closes
 * them even when it fails, since legal form and evidence would change the result of the next.
 */
import { expect, test } from "vitest";
import { openBookkeeping } from "../testing/bookkeeper";
import { monthlyRegime } from "../testing/books";
import { type FormerEntry, takeOver } from "../testing/former-books";

/**
 * Debits of 2,100 and 780 equal credits of 1,620, 1,240 and 20. The statement below pays exactly
 * the 1,240 and the 20, and a later test pays the 1,620, so these amounts have to change together.
 */
const wages: FormerEntry = ["1130 OD", "641 2100", "645 780", "421 -1620", "431 -1240", "4421 -20"];
/** Of the manager alone, who withholds nothing from himself. */
const ownPay: FormerEntry = ["1130 OD", "644 2000", "646 900", "455 -2000", "431 -900"];

// The last two columns are the accounts for the 1,240 and for the 20. Contributions go to 646 only
// for an EURL without wages, and the manager's own pay doesn't change that. Tax goes to 4421 only
// after wages, whatever the form.
test.each([
  ["SASU", undefined, "431", "447"],
  ["EURL", undefined, "646", "447"],
  ["EURL", ownPay, "646", "447"],
  ["EURL", wages, "431", "4421"],
  ["SASU", wages, "431", "4421"],
])("%s after the entries %o of another program: URSSAF on %s", async (form, entry, funds, tax) => {
  const desk = await openBookkeeping();
  try {
    const { siren } = monthlyRegime;
    await desk.books.done("init_company", { siren, name: "Atelier", forme_juridique: form });
    await desk.books.done("init_fiscal_config", { ...monthlyRegime, caisse_retraite: "SSI" });
    const statement = await desk.bring("RELEVE_BANCAIRE", {
      iban: "FR7630006000011234567890189",
      operations: [
        ["PRLV URSSAF", 1240],
        ["PRLV DGFIP PAS DSN", 20],
      ].map(([libelle, montant]) => ({
        type: "MOUVEMENT",
        date_operation: `${desk.year}-12-15`,
        sens: "DEBIT",
        libelle,
        montant,
      })),
    });
    const movements = await desk.books.rows<{ id: string; label: string }>(
      "SELECT id, label FROM bank_transaction",
    );
    // The query gives the movements in no set order, so the label decides which category each
    // gets.
    for (const { id, label } of movements) {
      const category = label.includes("URSSAF") ? "urssaf" : "prelevement_obligatoire";
      const params = { txn_id: id, category, justification: "Relevé" };
      await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    }
    // They may come after the statement.
    if (entry) await takeOver(desk, [entry]);
    // The last line of each entry is the one against the bank account. Both lists are sorted
    // below, because the order of the two movements doesn't matter.
    const paid = (await desk.entriesOf(statement)).map(({ lines }) => lines.at(-1));
    expect(paid.sort()).toEqual([`${funds} 1240`, `${tax} 20`].sort());
  } finally {
    await desk.books.close();
  }
});

test.each([
  ["SASU", "421"],
  ["EURL", "644"],
  ["Entrepreneur individuel", "108"],
])("the pay of who manages a %s, told without its piece, stands on %s", async (form, account) => {
  const desk = await openBookkeeping();
  try {
    const { siren } = monthlyRegime;
    await desk.books.done("init_company", { siren, forme_juridique: form });
    // Only the sole trader, whose pay stands on 108, is set up under income tax. The two companies
    // are under corporate tax.
    const regime_imposition = account === "108" ? "IR" : "IS";
    await desk.books.done("init_fiscal_config", { ...monthlyRegime, regime_imposition });
    const { statement, txn_id } = await desk.movement("11", -1500);
    const params = { txn_id, category: "remuneration_gerant", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    expect(await desk.entriesOf(statement)).toMatchObject([
      { lines: ["512 -1500", `${account} 1500`] },
    ]);
  } finally {
    await desk.books.close();
  }
});

test("wages that another program's entries still owe are paid without their payslip", async () => {
  const desk = await openBookkeeping();
  try {
    // Looks for the category anywhere in the answer, and asks anew at each call, as the offer
    // changes three times in this test.
    const isOffered = async () => {
      const answer = await desk.done("reconciliation_action", "LIST_DIRECT_CATEGORIES", {});
      return JSON.stringify(answer).includes("salaires_net");
    };
    expect(await isOffered()).toBe(false);
    await takeOver(desk, [wages]);
    expect(await isOffered()).toBe(true);
    const { statement, txn_id } = await desk.movement("12", -1620);
    const params = { txn_id, category: "salaires_net", justification: "Novembre" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    // The payment debits 421 with the 1,620 that the former entry had credited. Nothing is owed
    // any more, so the category is gone again below.
    expect(await desk.entriesOf(statement)).toMatchObject([{ lines: ["512 -1620", "421 1620"] }]);
    expect(await isOffered()).toBe(false);

    // The same figures as in the former entry: 2,100 less 460 and 20 gives 1,620 net. Only the
    // month differs between the two calls.
    const payslipOf = (month: string) =>
      desk.bring("BULLETIN_PAIE", {
        periode: `${desk.year}-${month}-30`,
        employe: "Léa Fournel",
        net_a_payer: 1620,
        salaire_brut: 2100,
        cotisations_salariales: 460,
        cotisations_patronales: 780,
        prelevement_source: 20,
      });
    // November's wages are in the books through the other program already, so their payslip would
    // count them twice.
    const [known] = await desk.questionsOf(await payslipOf("11"));
    expect(known?.code).toBe("duplicate_suspect");
    // Equal amounts alone don't make a duplicate: the month has to be the same as well. Having no
    // question at all is fine too.
    const [next] = await desk.questionsOf(await payslipOf("12"));
    expect(next?.code).not.toBe("duplicate_suspect");
  } finally {
    await desk.books.close();
  }
});

test("a payment to URSSAF that was taken for the manager's own is told anew once it was reversed", async () => {
  const desk = await openBookkeeping();
  try {
    const { siren } = monthlyRegime;
    await desk.books.done("init_company", { siren, name: "Atelier", forme_juridique: "EURL" });
    await desk.books.done("init_fiscal_config", { ...monthlyRegime, caisse_retraite: "SSI" });
    const { statement, txn_id } = await desk.movement("02", -1240);
    // Reads the last entry of the statement at the time of the call, so after the reversal it
    // gives the one that was written anew.
    const booked = async () => (await desk.entriesOf(statement)).at(-1)?.lines;
    const params = { txn_id, category: "urssaf", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    // No payslip is known yet, so the payment of an EURL counts as the manager's own
    // contributions.
    expect(await booked()).toContain("646 1240");
    // Approved before the payslip comes, so the entry has to be reversed for the payment to be
    // told otherwise.
    await desk.approveAll();
    await desk.bring("BULLETIN_PAIE", {
      periode: `${desk.year}-01-31`,
      employe: "Léa Fournel",
      net_a_payer: 1620,
      salaire_brut: 2100,
      cotisations_salariales: 480,
      cotisations_patronales: 780,
    });
    const [entry] = await desk.entriesOf(statement);
    const date_piece = `${desk.year}-02-20`;
    // After this the payment is understood with what is known now. January's payslip shows an
    // employee, so the 1,240 moves from 646 to 431.
    await desk.done("accounting_action", "REVERSE_ENTRY", { header_id: entry?.id, date_piece });
    expect(await booked()).toContain("431 1240");
  } finally {
    await desk.books.close();
  }
});

test("the manager's own contributions are a charge again once the last employee has left", async () => {
  const desk = await openBookkeeping();
  try {
    const { siren } = monthlyRegime;
    await desk.books.done("init_company", { siren, name: "Atelier", forme_juridique: "EURL" });
    await desk.books.done("init_fiscal_config", { ...monthlyRegime, caisse_retraite: "SSI" });
    await desk.bring("BULLETIN_PAIE", {
      periode: `${desk.year}-06-30`,
      employe: "Léa Fournel",
      net_a_payer: 1620,
      salaire_brut: 2100,
      cotisations_salariales: 480,
      cotisations_patronales: 780,
    });
    // The statements come back in the order of the months, whichever is done first, so July stays
    // before October in what is compared below.
    const paid = await Promise.all(
      ["07", "10"].map(async (month) => {
        const { statement, txn_id } = await desk.movement(month, -900);
        const params = { txn_id, category: "urssaf", justification: "Relevé" };
        await desk.done("reconciliation_action", "MATCH_DIRECT", params);
        return statement;
      }),
    );
    // The first line is the bank's, the second the account that is looked for. Called twice, as
    // the same two movements are read before and after the employee's leaving is told.
    const funds = async () =>
      (await Promise.all(paid.map(desk.entriesOf))).map((entries) => entries[0]?.lines[1]);
    expect(await funds()).toEqual(["431 900", "431 900"]);
    // June's are paid in July.
    const left = { siren, salaries_jusqu_au: `${desk.year}-06-30` };
    // Told after both payments were matched, so October's entry has to be rewritten: it goes from
    // 431 to 646, while July's stays.
    await desk.books.done("init_fiscal_config", left);
    expect(await funds()).toEqual(["431 900", "646 900"]);
  } finally {
    await desk.books.close();
  }
});

test("sick pay that came with the wages is no cost, and owed to nobody, once health insurance pays it back", async () => {
  const desk = await openBookkeeping();
  try {
    // Gross pay of 1,850 less 407 gives 1,443. The net is 1,629.40, so 186.40 of sick pay was
    // handed on with the wages, the very sum that comes in below.
    await desk.bring("BULLETIN_PAIE", {
      periode: `${desk.year}-11-30`,
      employe: "Léa Fournel",
      salaire_brut: 1850,
      cotisations_salariales: 407,
      cotisations_patronales: 500,
      pourboires: 0,
      net_a_payer: 1629.4,
    });
    const { txn_id } = await desk.movement("12", 186.4);
    const params = { txn_id, category: "indemnites_journalieres", justification: "Relevé" };
    await desk.done("reconciliation_action", "MATCH_DIRECT", params);
    await desk.approveAll();
    // What is left on 431 is 407 and 500, a credit of 907. The 186.40 received has cancelled the
    // sick pay that was advanced, so 648 doesn't appear and nothing more is owed on 431.
    expect(await desk.balances("^(431|648)")).toEqual({ "431": -907 });
  } finally {
    await desk.books.close();
  }
});
