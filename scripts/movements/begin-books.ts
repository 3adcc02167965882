/*
 * Opens a test company's books in the state that its story presupposes. After the company and its
 * fiscal settings are made, the story's movements are searched for what must have been open before
 * the first month: debts, takings on their way and last year's tax. Depending on
 * `company.balances`, this is entered as a document of opening balances, as entries of another
 * program, or not at all. The debts are then read back, because later payments need the ids that
 * the database gave them. A positive debt is owed to the company, a negative one by it.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { addDays, type Day } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { monthlyRegime, type TestBooks } from "../../platform/accounting/testing/books";
import { type FormerEntry, takeOver } from "../../platform/accounting/testing/former-books";
import { cent, onTheirWay } from "./papers";
import type { Story } from "./story";
import type { Debt } from "./told";

/** By the party's name: how a payment names the debt. */
export type Debts = ReadonlyMap<
  string,
  { readonly document_id: string; readonly metadata: { readonly third_party_id: string } }
>;

export interface Begun {
  readonly exercise: string;
  readonly debts: Debts;
}

const context = { reason: "Reprise des comptes" };
/**
 * What the bank account holds at the opening, the same for typed balances and imported entries.
 */
const held = 12_000;

/** A company comes here in its first month, with what it brings along. */
export async function beginBooks(books: TestBooks, { company, movements }: Story): Promise<Begun> {
  const [first] = company.months;
  // Sets the founding date only. "none yet" also matches neither branch further down, so no
  // opening figures are written for such a company.
  const isNew = company.balances === "none yet";
  await books.done("init_company", {
    siren: monthlyRegime.siren,
    name: company.name,
    dirigeant: company.manager,
    forme_juridique: company.isManagerSelfEmployed ? "SARL" : "SAS",
    date_creation: isNew ? first : "2015-05-04",
  });
  const { exercises } = await books.done("init_fiscal_config", {
    ...monthlyRegime,
    ...(company.isManagerSelfEmployed && { caisse_retraite: "SSI" }),
  });
  // Puts the sign-up into the story's time: with a first day of 1 April, the company was created
  // on 6 April.
  await books.prepare("UPDATE company SET created_at = $1", [addDays(first, 5)]);
  // Only VAT periods that ended before the first day count as declared elsewhere. With a first day
  // of 1 April, one that ends on 31 March is marked, and one that ends on 30 April stays to be
  // declared here.
  const declaredElsewhere = await books.rows<{ id: string }>(
    "SELECT id FROM period WHERE type = 'TVA' AND end_date < $1",
    [first],
  );
  for (const { id: period_id } of declaredElsewhere) {
    const params = { period_id, value: true };
    await books.done("period_action", { action: "SET_MANAGED_EXTERNALLY", params, context });
  }
  // Money counts as on its way in two cases: the whole movement is marked so, or a payment says
  // which part came from before.
  const takings = movements.flatMap(({ amount, purpose }) => {
    if ("is" in purpose) return purpose.is === onTheirWay ? amount : [];
    return "pays" in purpose && purpose.before ? purpose.before.amount : [];
  });
  // A debt named by the payment itself comes first, whatever the movement's kind. Otherwise only
  // "Debts of before" count, without those already among the takings; one that settles nothing
  // known gets an empty party.
  const owed = movements.flatMap(({ kind, amount, purpose }): readonly Debt[] => {
    if ("pays" in purpose && purpose.owed) return [purpose.owed];
    if (kind !== "Debts of before" || ("is" in purpose && purpose.is === onTheirWay)) return [];
    return ["settles" in purpose ? purpose.settles : { party: "", amount }];
  });
  // A balance has one line for each party.
  const debts = [...groupBy(owed, ({ party, amount }) => `${party}|${amount > 0}`).values()].map(
    (own): Debt => ({
      party: own[0]?.party ?? "",
      amount: cent(own.reduce((sum, { amount }) => sum + amount, 0)),
    }),
  );
  // The payment leaves the bank as a negative amount; -300 is kept as a tax of 300.
  const taxes = movements.flatMap(({ kind, amount }) =>
    kind === "Tax of last year" ? -amount : [],
  );
  const left = {
    debts,
    takings: cent(takings.reduce((sum, amount) => sum + amount, 0)),
    tax: cent(taxes.reduce((sum, amount) => sum + amount, 0)),
  };
  if (company.balances === "with names" || company.balances === "in sums") {
    // What all customers owed, or all suppliers were owed, stands there without a name.
    const hasNames = company.balances === "with names";
    // Only the names go: there are as many lines as before, with the same amounts.
    const owed = hasNames ? debts : debts.map(({ amount }) => ({ party: "", amount }));
    await typeBalances(books, first, { ...left, debts: owed });
  }
  if (company.balances === "imported") await importEntries(books, first, left);
  // Read last, since the documents that carry the debts exist only once the balances or entries
  // are in.
  return {
    exercise: (exercises as { period_id: string }[])[0]?.period_id ?? "",
    debts: await readDebts(books),
  };
}

interface Left {
  readonly debts: readonly Debt[];
  /** On their way to the bank. */
  readonly takings: number;
  /** On the profit of the year before. */
  readonly tax: number;
}

async function typeBalances(
  books: TestBooks,
  day: Day,
  { debts, takings, tax }: Left,
): Promise<void> {
  // The sign chooses the side: 1200 becomes a debit, -400 a credit of 400. An empty name leaves
  // `tiers_name` out altogether.
  const line = (compte: string, amount: number, tiers_name = "") => ({
    compte,
    debit: Math.max(amount, 0),
    credit: Math.max(-amount, 0),
    ...(tiers_name && { tiers_name }),
  });
  // The file holds a mere word; the figures come with the annotation below.
  const path = join(books.folder, "..", "Soldes.pdf");
  await writeFile(path, "Soldes");
  const act = (action: string, params: object) =>
    books.done("document_action", { action, params, context });
  const { id: document_id } = await act("IMPORT", { path });
  // Account 101 takes the difference, so that both sides agree. With takings of 500, tax of 300, a
  // customer's 1200 and a supplier's -400, it gets a credit of 13000, and each side sums to 13700.
  const lignes = [
    line("512", held),
    ...debts.map(({ party, amount }) => line(amount > 0 ? "411" : "401", amount, party)),
    ...(takings > 0 ? [line("511", takings)] : []),
    ...(tax > 0 ? [line("444", -tax)] : []),
    line("101", -cent(held + takings - tax + debts.reduce((sum, { amount }) => sum + amount, 0))),
  ];
  const extract_json = { date_piece: day, lignes };
  await act("ANNOTATE", { document_id, nature: "OPENING_BALANCES", extract_json });
  await act("RESOLVE_BLOCKING", { document_id, code: "accounting_validation_pending" });
}

/** The running year's entries of another program. */
async function importEntries(books: TestBooks, first: Day, { debts, takings }: Left) {
  // Splits a debt into net and 20 % VAT: a customer's 120 gives 411 120, 706 -100 and 44571 -20. A
  // supplier's -120 turns the signs round on 401, 607 and 44566.
  const entries = debts.map(({ party, amount }): FormerEntry => {
    const [debt, other, vat] = amount > 0 ? ["411", "706", "44571"] : ["401", "607", "44566"];
    const net = cent(amount / 1.2);
    // Taken as the remainder, not computed from the rate, so rounding can't unbalance the entry.
    const rest = cent(amount - net);
    const lines = [`${debt} ${party} ${amount}`, `${other} ${-net}`, `${vat} ${-rest}`];
    return [`${addDays(first, -9).slice(5).replace("-", "")} OD`, ...lines];
  });
  const done = (tool: string, action: string, params: object) =>
    books.done(tool, { action, params, context });
  const opening: FormerEntry = ["0101 AN", `512 ${held}`, `101 ${-held}`];
  const eve = addDays(first, -1).slice(5).replace("-", "");
  // Up to its last day, as the bank's fees show.
  const fees: FormerEntry = [`${eve} BQ`, "627 14", "512 -14"];
  const sold: FormerEntry = [`${eve} VE`, `511 ${takings}`, `707 ${-takings}`];
  const all = [opening, ...entries, fees, ...(takings > 0 ? [sold] : [])];
  // The entries carry only month and day, such as "0331", so the year is handed over beside them.
  await takeOver({ books, done, year: first.slice(0, 4) }, all);
}

async function readDebts(books: TestBooks): Promise<Debts> {
  // Finds debts both in opening balances and in `v_former_debt`; UNION merges equal rows. Lines
  // without a third party drop out in the join, so balances typed without names yield no debts
  // here.
  const debts = await books.rows<{ party: string; document_id: string; third_party_id: string }>(
    `SELECT name AS party, debt.* FROM third_party JOIN (
       SELECT source_doc_id AS document_id, line.third_party_id
       FROM journal_entry_line line JOIN journal_entry_header header ON header.id = header_id
       JOIN document ON document.id = source_doc_id AND nature = 'OPENING_BALANCES'
       UNION SELECT document_id, third_party_id FROM v_former_debt) debt ON debt.third_party_id = third_party.id`,
  );
  // The name is the key: if a party has debts in several documents, the last row read wins.
  return new Map(
    debts.map(({ party, document_id, third_party_id }) => [
      party,
      { document_id, metadata: { third_party_id } },
    ]),
  );
}
