/*
 * Checks that correcting a wrongly chosen VAT regime leads to the same balances as choosing the
 * right one from the start. Each case keeps the same year of papers twice, first under the right
 * regime to get the expected balances and then under the wrong one, optionally with its months
 * filed. It then switches the regime, answers the grouped questions that the plan raises, and
 * depreciates again. The cases share one `ways`, which `keepBooks` restarts, so nothing may be
 * kept from one run to the next except the expected lines.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import type { WorkflowPresentation } from "./records/workflow";
import { monthlyRegime } from "./testing/books";
import { balancesOf } from "./testing/books-lines";
import { type Detours, openDetours } from "./testing/detours";
import { type MonthlyPaper, papers, taxed, untaxed } from "./testing/monthly-papers";

let ways: Detours;
beforeAll(async () => {
  ways = await openDetours();
});
afterAll(() => ways.close());

const us = { nom: "Atelier Lumen" };
/**
 * Month and day without a year, unlike the full dates sent straight to the desk further down.
 */
const billed = { numero_facture: "F-9", date_facture: "03-20" };
const deposit = papers["deposit to a supplier"];
/**
 * A sale written without VAT, whose `told` gives the answer `included_20`, the same that the case
 * moving to MENSUEL gives for sales.
 */
const workshop: MonthlyPaper = {
  nature: "FACTURE_CLIENT",
  data: {
    ...billed,
    sender: us,
    receiver: { nom: "Musée" },
    accounting_category: "prestation_services",
    montants: untaxed(1200),
  },
  told: { untaxed_sale: "included_20" },
};
const returned: MonthlyPaper = {
  nature: "AVOIR_FOURNISSEUR",
  data: {
    ...billed,
    sender: papers.goods.data.sender,
    receiver: us,
    accounting_category: "achat_marchandises",
    montants: taxed(10),
  },
};

/** With what the bank moved for them a month later. */
const year: readonly (readonly [MonthlyPaper, paid?: number])[] = [
  [papers.rent, -600],
  [papers["car lease"]],
  [papers.goods, -96],
  [returned],
  [papers.advice, -3000],
  [papers.computer],
  [papers.hosting],
  [papers["goods from Germany"]],
  [papers.ticket],
  [deposit],
  [{ ...deposit.next, told: deposit.told }],
  [papers.sale, 2400],
  [workshop, 1200],
];

/**
 * The flag follows from the regime, so the two can't contradict each other. Used both for the
 * first choice and for the correction.
 */
const setRegime = (regime_tva: string) =>
  ways.desk.books.done("init_fiscal_config", {
    ...monthlyRegime,
    regime_tva,
    assujetti_tva: regime_tva !== "FRANCHISE",
    tva_depuis: null,
  });

async function depreciate() {
  const { books, done, approveAll } = ways.desk;
  const [first] = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'EXERCICE' ORDER BY start_date LIMIT 1",
  );
  // Posting leaves entries to approve, hence the approval right after it. The test calls this once
  // more when the correction has changed what equipment cost.
  await done("accounting_action", "POST_DEPRECIATION", { period_id: first?.id });
  await approveAll();
}

async function keepBooks(regime: string) {
  // These are taken before the restart, so they have to stay valid across it.
  const { bring, books, done, approveAll } = ways.desk;
  await ways.restart();
  await setRegime(regime);
  const paid = new Map<string, readonly [doc_id: string, amount: number]>();
  // Each paper's questions are settled before the next one arrives, so an answer in `told` goes to
  // the paper it was written for.
  for (const [paper, amount] of year) {
    const id = await ways.bring(paper);
    await ways.settle(paper.told);
    // The map's size before the insertion numbers the label: "VIR 0" for the rent, "VIR 1" for the
    // goods. That label is the one link between a document and its movement on the statement.
    if (amount) paid.set(`VIR ${paid.size}`, [id, amount]);
  }
  // 8.25 at 20 % makes 1.65 of VAT, together the 9.90 debited. It has no document, so it isn't in
  // `paid`.
  const fee = "COTISATION HT 8,25 TVA 1,65";
  const moved = [
    ...[...paid].map(([label, [, amount]]) => [label, amount] as const),
    [fee, -9.9] as const,
  ];
  await bring("RELEVE_BANCAIRE", {
    iban: "FR7630006000011234567890189",
    operations: moved.map(([libelle, amount]) => ({
      type: "MOUVEMENT",
      date_operation: `${ways.desk.year}-04-20`,
      libelle,
      sens: amount < 0 ? "DEBIT" : "CREDIT",
      montant: Math.abs(amount),
    })),
  });
  const movements = await books.rows<{ id: string; label: string; amount: number }>(
    "SELECT id, label, amount FROM bank_transaction",
  );
  // A label found in `paid` settles its document. The fee finds none and is explained directly by
  // a category.
  for (const { id: txn_id, label, amount } of movements) {
    const [doc_id] = paid.get(label) ?? [];
    if (doc_id) {
      const lignes = [{ type: "TXN", txn_id, amount: Math.abs(amount) }];
      await done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    } else {
      const told = { txn_id, category: "services_bancaires", justification: "Relevé" };
      await done("reconciliation_action", "MATCH_DIRECT", told);
    }
  }
  await approveAll();
  await depreciate();
}

/** Nothing more with VAT is booked in the months that hold these books. */
async function fileMonths() {
  const { books, done } = ways.desk;
  // The bank's movements are dated 20 April, so months ending by 30 April hold everything with
  // VAT. The order matters, as each return is filed and its month closed before the next one is
  // prepared.
  const months = await books.rows<{ period_id: string }>(
    `SELECT id AS period_id FROM period WHERE type = 'TVA' AND end_date <= $1 ORDER BY end_date`,
    [`${ways.desk.year}-04-30`],
  );
  for (const { period_id } of months) {
    const { declaration_id } = await done("fiscal_action", "PREPARE", {
      period_id,
      form_code: "CA3",
    });
    await done("fiscal_action", "SUBMIT", { declaration_id });
    // Submitting comes before approval and approval before closing, so a month is closed with
    // nothing left waiting.
    await ways.desk.approveAll();
    await done("period_action", "CLOSE", { period_id });
  }
}

/** What several pieces ask alike is answered for all of them, as the plan offers it. */
async function answerAll(code: string, action: string, side: "FOURNISSEUR|FRAIS" | "CLIENT") {
  // `~` matches a pattern, so "FOURNISSEUR|FRAIS" takes in both FACTURE_FOURNISSEUR and
  // AVOIR_FOURNISSEUR. `@>` finds the code whatever else the reason carries, and the cast gives
  // the parameter the type that `jsonb_build_object` can't infer.
  const asked = await ways.desk.books.rows<{ id: string }>(
    `SELECT id FROM document WHERE nature ~ $2
       AND blocking_reasons @> jsonb_build_array(jsonb_build_object('code', $1::text))`,
    [code, side],
  );
  const document_ids = asked.map(({ id }) => id);
  const resolution = { action };
  return ways.desk.done("document_action", "RESOLVE_ALIKE", { document_ids, code, resolution });
}

/** How many of which kind the plan names. */
async function planned(code: string) {
  const { presentation } = await ways.desk.books.done("workflow_status", { read_only: true });
  // An item may stand in one list or another, so the four are read together. Of its summary the
  // first two words are kept, such as "11 achats".
  const { quick_actions, soon, later, watch } = (presentation as WorkflowPresentation).action_plan;
  return [...quick_actions, ...soon, ...later, ...watch].flatMap(({ answers, summary }) =>
    answers?.code === code ? summary.split(" ", 2).join(" ") : [],
  );
}

/** Without what was remembered of answers that a franchise needs none of. */
const balances = async () =>
  (await balancesOf(ways.desk.books)).filter((line) => !line.startsWith("remembered"));

// The answers are a pair: the first for purchases, the second for sales.
test.each([
  ["MENSUEL", "FRANCHISE", "open", "taxed_in_franchise", ["untax", "untax"]],
  ["MENSUEL", "FRANCHISE", "filed", "taxed_in_franchise", ["untax", "untax"]],
  ["FRANCHISE", "MENSUEL", "open", "booked_in_franchise", ["deduct", "included_20"]],
] as const)(
  "%s was wrong, %s is right, and months are %s: the books come to those of a company that chose rightly",
  async (wrong, right, months, code, [purchases, sales]) => {
    // What a return declared stays there, with what it rounded, until another one corrects it.
    const told = async () =>
      (await balances()).filter((line) => months === "open" || !/^(445|758)/.test(line));
    // The right books come first because the second `keepBooks` restarts: the expected lines have
    // to be read before that.
    await keepBooks(right);
    const expected = await told();
    await keepBooks(wrong);
    if (months === "filed") await fileMonths();
    await setRegime(right);
    expect(await planned(code)).toEqual(["11 achats", "1 vente"]);
    // Equipment whose price changes asks about its depreciation first, and a vehicle which kind it is.
    const first = right === "FRANCHISE" ? 1 : 2;
    // Of the eleven purchases, one still asks under FRANCHISE and ten can be approved; under
    // MENSUEL two ask and nine can be approved.
    const left = { to_approve: 11 - first, to_answer: first };
    expect(await answerAll(code, purchases, "FOURNISSEUR|FRAIS")).toMatchObject(left);
    expect(await answerAll(code, sales, "CLIENT")).toMatchObject({ to_approve: 1, to_answer: 0 });
    // Answers what the grouped resolution left open: the vehicle's questions as for the lease
    // itself, and depreciation that follows the new price.
    await ways.settle({ ...papers["car lease"].told, asset_outdated: "follow" });
    await ways.desk.approveAll();
    await depreciate();
    expect(await told()).toEqual(expected);
  },
  180_000,
);
