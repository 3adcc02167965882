/*
 * Checks that a company which comes here during a year ends it with the same figures as a twin
 * whose books were here all along. Each case restarts one shared desk, brings along the past in
 * one of several ways, trades through December and compares bank, VAT returns, sales and taxed
 * profit. Where months are lacking, only the bank must agree, and the annual return must be
 * refused with those months named. Twins are kept and used again by cases with the same company
 * and VAT regime.
 */
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { addDays } from "./records/days";
import { type Bookkeeping, openBookkeeping } from "./testing/bookkeeper";
import { openFreshBookkeeping } from "./testing/fresh-bookkeeping";
import {
  bringBalances,
  comeInJuly,
  declaredElsewhere,
  iban,
  lastYear,
  planOf,
  prepare,
} from "./testing/newcomer";

const desk = await openFreshBookkeeping();

/**
 * Pads both parts, so that `place(7, 1)` gives `07-01` and fits behind a year in an ISO date.
 */
const place = (month: number, day: number) =>
  [month, day].map((part) => `${part}`.padStart(2, "0")).join("-");

/** Sells goods for 1,000 euros more each month, and is paid: papers and statement of these months. */
async function trade(desk: Bookkeeping, months: readonly number[], held: number): Promise<void> {
  // The months are expected in ascending order, as the first and the last of them date the opening
  // and closing balances.
  const [first = 1, last = 1] = [months[0], months.at(-1)];
  const line = (type: string, day: string, libelle: string, montant: number) => ({
    type,
    date_operation: `${desk.year}-${day}`,
    libelle,
    sens: "CREDIT",
    montant,
  });
  // Each month brings 1,000 times its number plus 20 % VAT: January and February make 1,200 +
  // 2,400 = 3,600. The closing balance adds this to `held`, so that the statement agrees with its
  // movements.
  const paid = months.reduce((sum, month) => sum + 1200 * month, 0);
  await desk.bring("RELEVE_BANCAIRE", {
    iban,
    operations: [
      line("SOLDE", place(first, 2), "Ancien solde", held),
      ...months.map((month) => line("MOUVEMENT", place(month, 20), `VIR ${month}`, 1200 * month)),
      line("SOLDE", place(last, 28), "Nouveau solde", held + paid),
    ],
  });
  // The statement has to come before the invoices, because each invoice looks up its bank
  // transaction by label to be reconciled with it.
  for (const month of months) {
    const doc_id = await desk.bring("FACTURE_CLIENT", {
      numero_facture: `V-${month}`,
      date_facture: `${desk.year}-${place(month, 10)}`,
      accounting_category: "vente_marchandises",
      montants: {
        ttc: 1200 * month,
        has_taxes: true,
        detail_ht: [{ montant_ht: 1000 * month, taux_tva: "20.00" }],
      },
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: "Hôtel Bellevue" },
    });
    // The label carries the month; should it occur more than once, the latest transaction is
    // taken.
    const [txn] = await desk.books.rows<{ id: string }>(
      "SELECT id FROM bank_transaction WHERE label = $1 ORDER BY created_at DESC LIMIT 1",
      [`VIR ${month}`],
    );
    const lignes = [{ type: "TXN", txn_id: txn?.id, amount: 1200 * month }];
    await desk.done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
  }
  await desk.approveAll();
}

/** What the bank holds, the VAT returns since the first day here, and the year's sales and taxed profit. */
async function resultOf({ books, year }: Bookkeeping, first: number) {
  // Returns for periods that end before the first day here are left out for both companies, as
  // only the twin has the books for them.
  const vat = await books.rows(
    `SELECT metadata->>'label' AS label, form_payable_amount(period.id, form_code)::int AS due
     FROM period JOIN fiscal_obligation ON period_id = period.id AND form_code IN ('CA3', 'CA12')
     WHERE end_date BETWEEN $1 AND $2 ORDER BY end_date`,
    [`${year}-${place(first, 1)}`, `${year}-12-31`],
  );
  const [figures] = await books.rows<{ held: number; sales: number; taxed: number }>(
    `SELECT bank_balance($2)::int AS held,
       (SELECT sum(amount)::int FROM form_cell_values(exercise.id, '2033B') WHERE cell_ref IN ('209', '210')) AS sales,
       (SELECT sum(amount)::int FROM form_cell_values(tax.id, '2572') WHERE cell_ref IN ('103', 'base_25')) AS taxed
     FROM period exercise JOIN period tax ON tax.type = 'IS_SOLDE' AND tax.end_date = exercise.end_date
     WHERE exercise.type = 'EXERCICE' AND exercise.end_date = $1`,
    [`${year}-12-31`, `${year}-12-31`],
  );
  // Without a matching exercise `figures` is undefined and spreads to nothing, leaving the returns
  // alone.
  return { vat, ...figures };
}

/** VAT on all sales of the year, as the annual return tells it. */
async function vatOfYear({ books, year }: Bookkeeping) {
  const [box] = await books.rows<{ amount: number }>(
    `SELECT amount::int FROM period, form_cell_values(period.id, '2033D')
     WHERE type = 'EXERCICE' AND end_date = $1 AND cell_ref = '374'`,
    [`${year}-12-31`],
  );
  return box?.amount;
}

/**
 * `opens` is the first month with sales, and `held` what the bank has before them. The company
 * founded in March starts from nothing.
 */
const companies = {
  "founded long ago": { created: "2015-05-04", opens: 1, held: 8000 },
  "founded in March": { created: `${lastYear}-03-02`, opens: 3, held: 0 },
};
/**
 * Both ends are included: 7 and 12 give the six months from July to December.
 */
const monthsFrom = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index);

type Company = (typeof companies)[keyof typeof companies];
/**
 * Holds promises and not finished books, so a twin that is still being opened is found as well.
 */
const twins = new Map<string, Promise<Bookkeeping>>();
afterAll(async () => {
  for (const twin of twins.values()) await (await twin).books.close();
});

/** The same company, whose books were here from its first day on. */
function twinOf(company: Company, regime: object): Promise<Bookkeeping> {
  // The key is the content as JSON, since the regime is a new object in each case and would never
  // be found by identity.
  const key = JSON.stringify([company, regime]);
  const known = twins.get(key) ?? openTwin(company, regime);
  twins.set(key, known);
  return known;
}

async function openTwin({ created, opens, held }: Company, regime: object) {
  const twin = await openBookkeeping();
  await comeInJuly(twin, created, regime);
  // Opening balances are entered before any trade, with debits positive: 8,000 in the bank against
  // -8,000 of capital. With nothing held there is nothing to bring.
  if (held > 0) await bringBalances(twin, "01-01", { 512: held, 101: -held });
  await trade(twin, monthsFrom(opens, 12), held);
  return twin;
}

/** The ways to bring along what happened before a day. */
const ways = {
  async typed(desk: Bookkeeping, twin: Bookkeeping, day: string) {
    // AND binds before OR here: entries before the day all count, but of the day itself only those
    // in journal AN. The balances are thus those at the start of that day.
    const balances = await twin.books.rows<{ account: string; amount: number }>(
      `SELECT account_code AS account, sum(debit - credit)::int AS amount
       FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
       WHERE entry_date < $1 OR entry_date = $1 AND journal_code = 'AN' GROUP BY account_code`,
      [day],
    );
    // Accounts that have evened out are not typed in.
    const told = balances.filter(({ amount }) => amount !== 0);
    const lines = told.map(({ account, amount }) => [account, amount] as const);
    await bringBalances(desk, day.slice(5), Object.fromEntries(lines));
  },
  "typed in June": (desk: Bookkeeping, twin: Bookkeeping) =>
    ways.typed(desk, twin, `${lastYear}-07-01`),
  async imported(desk: Bookkeeping, twin: Bookkeeping, day: string) {
    const path = join(desk.books.folder, "..", "former.txt");
    // The export stops on the day before the change, 30 June for 1 July, so that no entry is both
    // imported and made here again.
    const span = { start_date: `${desk.year}-01-01`, end_date: addDays(day, -1) };
    const file = { ...span, output_path: path };
    await twin.done("fec_action", "EXPORT", file);
    await desk.done("fec_action", "IMPORT", { path, mode: "FULL" });
  },
  async dropped(desk: Bookkeeping, _twin: Bookkeeping, day: string, { opens, held }: Company) {
    // Brings the papers themselves for the months before the day: with `12-01` and a company that
    // opens in January, months 1 to 11.
    await trade(desk, monthsFrom(opens, Number(day.slice(5, 7)) - 1), held);
  },
  async "left out"() {},
};

// `asked` is the day for which the plan should want opening balances, absent when it should want
// none. `missing` is the span of months that the refusal has to name; a case without it must go
// through.
test.each<
  [
    age: keyof typeof companies,
    regime: string,
    first: number,
    way: keyof typeof ways,
    asked?: string,
    missing?: string,
  ]
>([
  ["founded long ago", "MENSUEL", 1, "typed", "01-01"],
  ["founded long ago", "MENSUEL", 7, "typed", "07-01"],
  ["founded long ago", "MENSUEL", 7, "imported", "07-01"],
  ["founded long ago", "MENSUEL", 12, "dropped", "12-01"],
  ["founded long ago", "MENSUEL", 12, "left out", "12-01", "janvier à novembre"],
  ["founded in March", "TRIMESTRIEL", 7, "typed", "07-01"],
  ["founded in March", "TRIMESTRIEL", 7, "left out", "07-01", "mars à juin"],
  // No return tells who kept which month: the bank does, unless the balance is of June.
  ["founded long ago", "SIMPLIFIE", 7, "typed in June", "01-01"],
  ["founded long ago", "SIMPLIFIE", 7, "typed", "01-01", "janvier à juin"],
  ["founded in March", "FRANCHISE", 7, "imported"],
  ["founded in March", "FRANCHISE", 7, "left out", undefined, "mars à juin"],
])(
  "a company %s, with VAT %s, here since month %i and what was before %s, files what its twin does or waits",
  async (age, regime_tva, first, way, asked, lacking) => {
    const company = companies[age];
    const regime = { regime_tva, assujetti_tva: regime_tva !== "FRANCHISE" };
    const twin = await twinOf(company, regime);
    // The desk still holds the company of the previous case.
    await desk.restart();
    await comeInJuly(desk, company.created, regime);
    await declaredElsewhere(desk, place(first, 1));
    const { start } = await planOf(desk);
    // With no day asked for, both sides are undefined.
    expect(start?.date_piece).toBe(asked && `${lastYear}-${asked}`);
    // The day of the plan goes before the first month here, and the two can differ: under
    // SIMPLIFIE, a company here since July is asked for balances of 1 January.
    const day = start?.date_piece ?? `${lastYear}-${place(first, 1)}`;
    await ways[way](desk, twin, day, company);
    // The twin tells what the bank held on the eve of the first month here, which becomes the
    // opening balance of the desk's first statement. From January on, the company's own starting
    // amount serves instead.
    const [before] = await twin.books.rows<{ held: number }>(
      "SELECT bank_balance($1)::int AS held",
      [addDays(`${lastYear}-${place(first, 1)}`, -1)],
    );
    await trade(desk, monthsFrom(first, 12), first === 1 ? company.held : (before?.held ?? 0));
    const [own, its] = [await resultOf(desk, first), await resultOf(twin, first)];
    // The bank must agree in every case, since the statement states its balance. The other figures
    // are compared only if no month is lacking.
    expect([own.held, lacking ? [] : own]).toEqual([its.held, lacking ? [] : its]);
    const refusal = await prepare(desk, "LIASSE_RSI");
    if (lacking) return expect(refusal).toContain(`${lacking} ${lastYear}`);
    expect(refusal).toBeUndefined();
    const { to_tell } = await desk.remarksOf("LIASSE_RSI");
    // The remark on this cell has to appear exactly when the desk's VAT for the year differs from
    // the twin's, as it can when balances were brought without the sales behind them.
    const asksVat = to_tell.some(({ cell_ref }) => cell_ref === "374");
    expect(asksVat).toBe((await vatOfYear(desk)) !== (await vatOfYear(twin)));
  },
);
