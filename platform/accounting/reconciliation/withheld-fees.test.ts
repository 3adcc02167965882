/*
 * Checks how fees that were kept from card payouts are set against the bill that tells them once
 * more, so that a cost is booked once. The first test calls `billedFees` directly on a list made
 * by hand. The other two go through the desk, in two orders of events: a bill still unapproved
 * when the payouts come, and a bill approved unpaid before its last payout. There the question
 * moves from the bill to the statement, and the books are summed after the answer.
 */
import { expect, test } from "vitest";
import { toCents } from "../records/money";
import { openBookkeeping } from "../testing/bookkeeper";
import { taxed } from "../testing/monthly-papers";
import { billedFees, type WithheldFee } from "./withheld-fees";

const kept = (label: string, ...fees: readonly (readonly [day: string, amount: number])[]) =>
  fees.map(
    ([day, amount]): WithheldFee => ({
      id: `${label} ${day}`,
      group_id: "",
      amount,
      day: `2026-${day}`,
      label: `${label} ${day}`,
      statement: "",
    }),
  );
const weekly = kept(
  "CARTE PLUS",
  ["10-12", 14.2],
  ["10-19", 18.1],
  ["10-26", 19.05],
  ["11-02", 17.05],
  ["11-09", 20.4],
  ["11-16", 19.6],
  ["11-23", 21],
  ["11-30", 20],
);
const shop = kept("PLACE DU MARCHE", ["10-20", 9], ["11-20", 7]);
/**
 * `billedFees` adds up neighbours as they stand in the list, so the fees have to come by day.
 */
const byDay = [...weekly, ...shop].toSorted((one, other) => one.day.localeCompare(other.day));

// The bill's amount, the first day of its month, and the days of the first and last fee expected.
// The 81 of November, for instance, is 20.4 + 19.6 + 21 + 20.
test.each<[string, number, string, readonly string[]]>([
  ["weekly payouts, the last of which comes after the month", 68.4, "10-01", ["10-12", "11-02"]],
  ["those of the next month", 81, "11-01", ["11-09", "11-30"]],
  ["one payout a month, in the next one", 7, "10-01", ["11-20", "11-20"]],
  ["another sum", 70, "10-01", []],
])("a bill tells once more the fees of %s", (_, billed, month, ends) => {
  const found = billedFees(byDay, toCents(billed), `2026-${month}`);
  // A run of one fee gives its day twice, and no run at all gives an empty list, as an undefined
  // fee is flattened away.
  expect([found[0], found.at(-1)].flatMap((fee) => fee?.day.slice(5) ?? [])).toEqual(ends);
});

test("a bill of fees that were kept from card takings is paid by them, and counts once", async () => {
  const desk = await openBookkeeping();
  const bill = (numero_facture: string, date_facture: string, ttc: number) =>
    desk.invoice({
      numero_facture,
      date_facture,
      accounting_category: "services_bancaires",
      sender: { nom: "Carte Plus", country_code: "IE" },
      intra_eu: true,
      reverse_charge: true,
      montants: { ttc, has_taxes: false },
    });
  const codes = async (id: string) => (await desk.questionsOf(id)).map(({ code }) => code);
  // Ten days before 2 December is 22 November, so this counts as November's bill. No payout is
  // there yet, hence no question.
  const fees = await bill("C-11", `${desk.year}-12-02`, 10);
  expect(await codes(fees)).not.toContain("fees_withheld");
  const takings = async (on: string, amount: number, fee: number) => {
    const sale = await desk.bring("FACTURE_CLIENT", {
      numero_facture: `Z-${on}`,
      date_facture: `${desk.year}-${on}`,
      accounting_category: "vente_marchandises",
      montants: taxed(amount / 1.2),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    });
    // The bank shows what is left after the fee, while the group below settles the sale in full
    // and holds the fee as an item of its own.
    const { txn_id } = await desk.movement(on, amount - fee, undefined, `${desk.year}-${on}`);
    const items = [
      { role: "PAYMENT", document_id: sale, amount_eur: amount },
      { role: "FEE", amount_eur: fee },
    ];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
  };
  await takings("10-28", 150, 3);
  await takings("11-12", 200, 4);
  await takings("11-26", 350, 7);
  // No run adds up to just 10, but November's 4 + 7 = 11 is off by 1, within the 15 % that
  // `nearlyBilled` allows.
  expect(await codes(fees)).toEqual(["fees_withheld"]);
  // Against 30 the same 11 is 19 short, far more than 4.50.
  expect(await codes(await bill("B-11", `${desk.year}-11-30`, 30))).not.toContain("fees_withheld");
  const [first] = await desk.books.rows<{ id: string }>(
    "SELECT id FROM document WHERE nature = 'RELEVE_BANCAIRE' ORDER BY created_at LIMIT 1",
  );
  // October's statement is approved ahead of the answer. Its fee of 3 isn't November's and stays a
  // cost of its own.
  await desk.approve(first?.id ?? "");
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: fees,
    code: "fees_withheld",
    resolution: { action: "paid" },
  });
  await desk.approveAll();
  const held = await desk.books.rows(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     WHERE account_code IN ('627', '401', '4452', '512') GROUP BY account_code ORDER BY account_code`,
  );
  // One euro more was kept than the bill tells, October's has not come yet, and the other bill is open.
  expect(held).toEqual([
    { account: "401", amount: -30 },
    { account: "4452", amount: -8 },
    { account: "512", amount: 686 },
    { account: "627", amount: 44 },
  ]);
  const left = await desk.books.rows(
    `SELECT to_char(value_date, 'MM-DD') AS day, item.amount::int AS fee
     FROM reconciliation_item item JOIN reconciliation_group recon ON recon.id = group_id
     JOIN bank_transaction txn ON txn.id = txn_id WHERE role = 'FEE' ORDER BY day`,
  );
  // The bill took the whole 4 and then 6 of the 7. `spendFees` puts the remaining 1 back as a new
  // fee item, with a negative sign.
  expect(left).toEqual([
    { day: "10-28", fee: -3 },
    { day: "11-26", fee: -1 },
  ]);
  await desk.books.close();
});

test("a payout that comes once its bill was approved unpaid asks whether its fee pays it", async () => {
  const desk = await openBookkeeping();
  const takings = async (on: string, amount: number, fee: number) => {
    const sale = await desk.bring("FACTURE_CLIENT", {
      numero_facture: `Z-${on}`,
      date_facture: `${desk.year}-${on}`,
      accounting_category: "vente_marchandises",
      montants: taxed(amount / 1.2),
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Clients de passage" },
    });
    const { statement, txn_id } = await desk.movement(
      on,
      amount - fee,
      undefined,
      `${desk.year}-${on}`,
    );
    const items = [
      { role: "PAYMENT", document_id: sale, amount_eur: amount },
      { role: "FEE", amount_eur: fee },
    ];
    const group = { txn_id, items, justification: "Relevé" };
    await desk.done("reconciliation_action", "CREATE_GROUP", group);
    return statement;
  };
  await takings("10-19", 1000, 18);
  const bill = await desk.invoice({
    date_facture: `${desk.year}-10-31`,
    accounting_category: "services_bancaires",
    sender: { nom: "Carte Plus", country_code: "IE" },
    intra_eu: true,
    reverse_charge: true,
    montants: { ttc: 35, has_taxes: false },
  });
  // Only 18 was kept so far, too far from 35 to be proposed, so the bill is approved as unpaid.
  await desk.approveAll();
  const statement = await takings("11-02", 900, 17);
  const asked = async () =>
    (await desk.questionsOf(statement)).filter(({ code }) => code === "charge_counted_twice");
  // With this payout 18 + 17 make just 35. The question stands on the statement that brought the
  // last fee.
  expect(await asked()).toMatchObject([{ description: expect.stringContaining("35,00") }]);
  // November's bill is nearly as much, but that fee is October's.
  const next = await desk.invoice({
    date_facture: `${desk.year}-11-30`,
    accounting_category: "services_bancaires",
    sender: { nom: "Carte Plus", country_code: "IE" },
    intra_eu: true,
    reverse_charge: true,
    montants: { ttc: 18, has_taxes: false },
  });
  // Has to be checked before October's bill is answered: 17 is near enough to 18, but
  // `feesOfOthers` still reserves it for the earlier bill that is open.
  expect(await desk.questionsOf(next)).not.toContainEqual(
    expect.objectContaining({ code: "fees_withheld" }),
  );
  await desk.done("document_action", "RESOLVE_BLOCKING", {
    document_id: statement,
    code: "charge_counted_twice",
    resolution: { action: "paid" },
  });
  expect(await asked()).toEqual([]);
  await desk.approveAll();
  // The two bills alone make up the costs, 35 and November's 18. Had the kept fees of 18 and 17
  // stayed beside them, the sum would be 88.
  expect(
    await desk.books.rows(
      `SELECT (SELECT left_to_pay FROM v_open_doc_balance WHERE id = $1) AS left,
         (SELECT sum(debit - credit) FROM journal_entry_line WHERE account_code = '627') AS fees`,
      [bill],
    ),
  ).toEqual([{ left: 0, fees: 35 + 18 }]);
  await desk.books.close();
});
