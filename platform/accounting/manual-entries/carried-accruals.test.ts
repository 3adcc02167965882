/*
 * Takes accruals through whole exercises and checks that they are taken back once and not twice.
 * The tests write entries or import the file of a former year, approve and close, then read from
 * the workflow plan which reversal it still proposes. openYears opens books for each test and adds
 * the helpers; moved turns a proposed entry into accounts with signed amounts. The steps of a test
 * share its books, so an approval or a closing put elsewhere changes what the later ones see.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { WorkflowPresentation } from "../records/workflow";
import type { ProposedEntry } from "../records/workflow-actions";
import { openBookkeeping } from "../testing/bookkeeper";
import { entriesHead } from "../testing/former-books";

async function openYears() {
  const desk = await openBookkeeping();
  // Registered at once, so the books are closed even when an expectation fails halfway.
  onTestFinished(() => desk.books.close());
  const periodOf = async (year: number) => {
    const [found] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM period WHERE type = 'EXERCICE' AND end_date = $1",
      [`${year}-12-31`],
    );
    // A year without such a period gives an id that matches none, and the call that uses it has to
    // cope with that.
    return found?.id ?? "";
  };
  return {
    ...desk,
    periodOf,
    // The entry is spread last, so a proposal of the plan that has its own justification keeps it.
    write: (entry: object) =>
      desk.done("od_manual_action", "CREATE", { justification: "Fin d’année", ...entry }),
    /** What the plan of a year says about accruals of the one before. */
    async asked(year: number) {
      const period_id = await periodOf(year);
      const answer = await desk.books.done("workflow_status", { read_only: true, period_id });
      const { action_plan } = answer.presentation as WorkflowPresentation;
      const { quick_actions, soon, later } = action_plan;
      // The plan may put the action in any of its three lists, depending on urgency. Undefined
      // means that it asks for no reversal.
      return [...quick_actions, ...soon, ...later].find(({ family }) =>
        family.endsWith("post_reversals"),
      );
    },
  };
}

/**
 * Debits are positive and credits negative: a credit of 120 on 486 reads ["486", -120].
 */
const moved = (entry: ProposedEntry | undefined) =>
  entry?.lignes?.map(({ compte, debit, credit }) => [compte, (debit ?? 0) - (credit ?? 0)]);

test("the next year asks for what no entry takes back, until that is done", async () => {
  const { year, periodOf, write, asked, approveAll, done } = await openYears();
  const accrue = (libelle: string, debit: string, credit: string, amount: number, more = {}) =>
    write({
      type_od: "charge_constatee_avance",
      date_piece: `${year}-12-31`,
      libelle,
      lignes: [
        { compte: debit, debit: amount },
        { compte: credit, credit: amount },
      ],
      ...more,
    });
  // Of the three accruals only the insurance says that it needs no reversal. It is the one that
  // the plan must ask about later; the 800 and the 2000 must not show up there.
  await accrue("Loyer de janvier", "486", "613", 800);
  await accrue("Travaux", "615", "408", 2000, { type_od: "charge_a_payer" });
  await accrue("Assurance jusqu’en mars", "486", "616", 120, { needs_reversal: false });
  await approveAll();
  const next = Number(year) + 1;
  // As long as the year is open, the plan of the next one says nothing of it.
  expect(await asked(next)).toBeUndefined();
  await done("period_action", "CLOSE", { period_id: await periodOf(Number(year)) });
  const action = await asked(next);
  // The dot stands for whatever kind of space comes before the euro sign.
  expect(action?.summary).toMatch(/^120,00.€ sur le compte 486/);
  expect(action?.entry?.date_piece).toBe(`${next}-01-01`);
  // The mirror of the accrual, which had 486 in debit and 616 in credit.
  expect(moved(action?.entry)).toEqual([
    ["486", -120],
    ["616", 120],
  ]);
  // The proposal is written as it came, and is enough to silence the plan without another
  // approval.
  await write(action?.entry ?? {});
  expect(await asked(next)).toBeUndefined();
});

test("a bill that never comes is taken back after the closing too, and only once", async () => {
  const { books, year, periodOf, write, asked, approveAll, done } = await openYears();
  const { id } = await write({
    type_od: "charge_a_payer",
    date_piece: `${year}-12-31`,
    libelle: "Téléphone",
    lignes: [
      { compte: "626", debit: 60 },
      { compte: "408", credit: 60 },
    ],
  });
  await approveAll();
  await done("period_action", "CLOSE", { period_id: await periodOf(Number(year)) });
  await approveAll();
  await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", { document_id: id });
  // Decisions are not filtered, so an entry that still waits for approval would count as well.
  const sql = `SELECT account_code, sum(debit - credit)::int AS balance
    FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
    WHERE account_code IN ('408', '626') AND entry_date > $1 GROUP BY 1 ORDER BY 1`;
  // 408 comes to 0 when the 60 carried into the new year are taken back once. A second time would
  // leave 60 there and -120 on 626.
  expect(await books.rows(sql, [`${year}-12-31`])).toEqual([
    { account_code: "408", balance: 0 },
    { account_code: "626", balance: -60 },
  ]);
  expect(await asked(Number(year) + 1)).toBeUndefined();
});

// The balances start on 1 November. A bill dated after that raises another question than one dated
// before, yet both answers must lead to the same accounts.
test.each([
  ["amid it", "12-05", "bill_expected", "take_back"],
  ["before them", "10-28", "period_mismatch", "current_exercise"],
])(
  "a bill that balances from amid an exercise await counts once, when it is dated %s",
  async (_, day, code, action) => {
    const { year, periodOf, write, asked, approveAll, done, bring, questionsOf, books } =
      await openYears();
    await write({
      type_od: "soldes_depart",
      date_piece: `${year}-11-01`,
      libelle: "Soldes de départ",
      lignes: [
        { compte: "6226", debit: 1500 },
        { compte: "44586", debit: 300 },
        { compte: "512", debit: 1000 },
        { compte: "408", libelle: "Cabinet Sarda", credit: 1800 },
        { compte: "101", credit: 1000 },
      ],
    });
    await approveAll();
    // Balances dated amid the exercise leave the plan of that same year silent, unlike those of 1
    // January in the tests below.
    expect(await asked(Number(year))).toBeUndefined();
    const document_id = await bring("FACTURE_FOURNISSEUR", {
      numero_facture: "S-12",
      date_facture: `${year}-${day}`,
      accounting_category: "honoraires",
      sender: { nom: "Cabinet Sarda" },
      receiver: { nom: "Atelier Lumen" },
      montants: {
        ttc: 1920,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1600, taux_tva: "20.00" }],
      },
    });
    // toMatchObject wants arrays of equal length, so the bill must raise this question and no
    // other.
    expect(await questionsOf(document_id)).toMatchObject([
      { code, description: expect.stringContaining("facture attendue de 1") },
    ]);
    const resolution = { action };
    await done("document_action", "RESOLVE_BLOCKING", { document_id, code, resolution });
    await approveAll();
    const held = await books.rows(
      `SELECT account_code AS account, sum(debit - credit)::int AS sum
     FROM journal_entry_line GROUP BY 1 HAVING sum(debit - credit) <> 0 ORDER BY 1`,
    );
    // The bill counts with 1600 and its VAT of 320; the awaited 1500 and 300 are gone. Counted
    // twice, 6226 would hold 3100. 408 and 44586 are absent because the query leaves out accounts
    // that come to 0.
    expect(held).toEqual([
      { account: "101", sum: -1000 },
      { account: "401", sum: -1920 },
      { account: "4458", sum: 320 },
      { account: "512", sum: 1000 },
      { account: "6226", sum: 1600 },
    ]);
    await done("period_action", "CLOSE", { period_id: await periodOf(Number(year)) });
    expect(await asked(Number(year) + 1)).toBeUndefined();
  },
);

test("of accruals in opening balances the plan knows the third party, and leaves a charge open that can be another one", async () => {
  const { year, write, asked, entriesOf, done, periodOf, approveAll } = await openYears();
  // Approves whatever waits before it prepares the return, and gives back what that return wants
  // checked.
  const remarks = async () => {
    await approveAll();
    const told = { period_id: await periodOf(Number(year)), form_code: "LIASSE_RSI" };
    return String((await done("fiscal_action", "PREPARE", told)).to_check);
  };
  await write({
    type_od: "soldes_depart",
    date_piece: `${year}-01-01`,
    libelle: "Soldes de départ",
    lignes: [
      { compte: "512", debit: 1000 },
      { compte: "408", libelle: "Énergie du Rhône", credit: 90 },
      { compte: "4282", credit: 300 },
      { compte: "101", credit: 610 },
    ],
  });
  expect(await remarks()).toMatch(/90.€ sur le compte 408 et 300.€ sur le compte 4282/);
  const entry = (await asked(Number(year)))?.entry;
  // 4282 leads to 641 by itself. The bill of 90 could belong to several charges, so its other side
  // comes without an account.
  expect(moved(entry)).toEqual([
    ["408", 90],
    ["", -90],
    ["4282", 300],
    ["641", -300],
  ]);
  // Fills in the account that the plan left open, as a user would; the other lines stay as
  // proposed.
  const lignes = entry?.lignes?.map((line) => ({ ...line, compte: line.compte || "6061" }));
  // Goes past write and its default justification, so the entry has only what the proposal
  // brought.
  const { id } = await done("od_manual_action", "CREATE", { ...entry, lignes });
  expect(await entriesOf(String(id))).toMatchObject([
    { lines: ["408 90", "6061 -90", "4282 300", "641 -300"] },
  ]);
  expect(await asked(Number(year))).toBeUndefined();
  expect(await remarks()).not.toMatch(/sur le compte 408/);
});

/** What a former accountant awaited, with its VAT: his own fees of 2 400, and sales of 1 200 to bill. */
const awaited = ["408 -2400", "44586 400", "418 1200", "44587 -200"];
/**
 * Turns "408 -2400" into a credit of 2400 on 408, and "44586 400" into a debit of 400.
 */
const lines = (balances: readonly string[]) =>
  balances.map((balance) => {
    const [compte = "", amount] = balance.split(" ");
    const side = Number(amount) > 0 ? "debit" : "credit";
    return { compte, [side]: Math.abs(Number(amount)) };
  });

test("VAT of bills that a former accountant awaited is taken back with them, and no payment has it", async () => {
  const { year, write, asked } = await openYears();
  // 44586 comes twice, with 400 that belong to the awaited fees and 30 that don't. The bank and
  // the capital bring the sum to 0.
  const balances = [...awaited, "44586 30", "512 2000", "101 -1030"];
  const lignes = lines(balances);
  await write({
    type_od: "soldes_depart",
    date_piece: `${year}-01-01`,
    libelle: "Soldes de départ",
    lignes,
  });
  // Each open line is the bill without its VAT: 2400 less 400, and 1200 less 200.
  expect(moved((await asked(Number(year)))?.entry)).toEqual([
    ["408", 2400],
    // The other 30 wait for a payment.
    ["44586", -400],
    ["", -2000],
    ["418", -1200],
    ["44587", 200],
    ["", 1000],
  ]);
});

// Both ways to import must lead to the same proposal. Here the charges and sales are known by
// account, since the file has the entries that awaited them.
test.each(["FULL", "OPENING_ONLY"])(
  "the file of the former year tells which charges it awaited: %s",
  async (mode) => {
    const { books, year, periodOf, asked, done } = await openYears();
    const entries = [
      ["AN", "512 5090", "408 -90", "101 -5000"],
      // What the year before had awaited, and was taken back.
      ["OD", "408 90", "606 -90"],
      ["OD", "6226 2000", "44586 400", "408 -2400"],
      ["OD", "418 1200", "706 -1000", "44587 -200"],
      ["OD", "486 300", "616 -300"],
    ];
    const former = Number(year) - 1;
    // The lines of one entry share its number, index + 1. Each amount fills one of two columns:
    // "408 -90" gives 0 in debit and 90 in credit.
    const rows = entries.flatMap(([journal, ...told], index) =>
      told.map((line) => {
        const [account, amount] = [line.split(" ")[0], Number(line.split(" ")[1])];
        return [
          ...[journal, journal, index + 1, `${former}1231`, account, account, "", "", "P"],
          ...[`${former}1231`, "Reprise", Math.max(amount, 0), Math.max(-amount, 0)],
          ...["", "", "", "", ""],
        ].join("|");
      }),
    );
    const path = join(books.folder, "..", "former.txt");
    await writeFile(path, [entriesHead, ...rows].join("\r\n"));
    await done("fec_action", "IMPORT", { path, mode });
    // Only the full import is followed by a closing of the former year; with the opening alone the
    // plan must know without it.
    if (mode === "FULL")
      await done("period_action", "CLOSE", { period_id: await periodOf(former) });
    // 606 is absent: its 90 on 408 were already taken back within the former year.
    expect(moved((await asked(Number(year)))?.entry)).toEqual([
      ...[
        ["408", 2400],
        ["44586", -400],
        ["6226", -2000],
      ],
      ...[
        ["418", -1200],
        ["44587", 200],
        ["706", 1000],
      ],
      ...[
        ["486", -300],
        ["616", 300],
      ],
    ]);
  },
);
