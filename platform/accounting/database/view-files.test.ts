/// <reference types="vite/client" />
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { FACTORY_REPORTS, FACTORY_VIEWS } from "../../../renderer/analytics/factory/documents";
import { parseMdxBadgeSpec } from "../../../renderer/analytics/sources/badges";
import {
  toWorkContextOptions,
  type WorkContextOption,
} from "../../../renderer/data/work-context/options";
import { companies } from "../../../scripts/company/companies";
import { fillBooks } from "../../../scripts/company/index";
import { Database } from "../core/database";
import { addDays, startOfMonth, todayIso } from "../records/days";
import { toCents, toEuros, total } from "../records/money";
import { type SourceContext, sourceRequest } from "../records/source-request";
import { attributesOf, isElement, type MdxNode, parseMdx } from "../records/view-file";
import { openBookkeeping } from "../testing/bookkeeper";
import { openTestBooks, type TestBooks } from "../testing/books";
import { book, enter } from "./testing/ledger";

// Each company gets these files. No type check sees their SQL, nor the columns that their tables,
// figures and charts name.
const files = [...FACTORY_VIEWS, ...FACTORY_REPORTS].map((file) => ({
  name: file.name,
  ...parseMdx(file.content),
}));
/**
 * Parsed once for all tests. The name is the key, so a view and a report must not share one: the
 * later would replace the earlier.
 */
const documents = new Map(files.map(({ name, ast }) => [name, tagsIn(ast.children)]));

interface Tag {
  readonly name: string;
  readonly attributes: Readonly<Record<string, string>>;
  readonly inner: readonly Tag[];
}

/**
 * Reduces a parsed file to its elements. A node that is no element disappears, but the elements
 * inside it move up to its place, so nothing nested in a paragraph is lost.
 */
function tagsIn(nodes: readonly MdxNode[]): Tag[] {
  return nodes.flatMap((node): Tag[] => {
    const inner = "children" in node ? tagsIn(node.children) : [];
    if (!isElement(node)) return inner;
    return [{ name: node.name ?? "", attributes: attributesOf(node), inner }];
  });
}
/**
 * A flat list of the tags at every depth, each parent before what it holds.
 */
const withInner = (tags: readonly Tag[]): Tag[] =>
  tags.flatMap((tag) => [tag, ...withInner(tag.inner)]);

type Row = Readonly<Record<string, unknown>>;
/**
 * Columns are kept apart from rows because a query without rows still tells its columns, and those
 * can be checked in empty books.
 */
interface Answered {
  readonly source: Tag;
  readonly columns: readonly string[];
  readonly rows: readonly Row[];
}

/**
 * Shared by all tests here: read and figures take whatever books and periods were set last. A test
 * that opens books of its own therefore also calls readPeriods before it reads, and closes them
 * before the next ones are opened.
 */
let books: TestBooks;
let periods: WorkContextOption[];
const open = async () => {
  books = await openTestBooks(companies[0].siren);
};
const close = () => books.close();

/**
 * Has to run again after periods are added, or requests are still built from the old list. Closed
 * periods are included because tests also look at years that are over.
 */
async function readPeriods() {
  const { contexts } = await books.done("work_contexts", { include_closed: true });
  periods = toWorkContextOptions(contexts as unknown[]);
}

/** Everything that a file shows to a session which works on this. */
async function read(name: string, context: SourceContext): Promise<Answered[]> {
  // An unknown name gives no sources and so an empty answer, not an error. The expectations on
  // figures then fail for want of a column.
  const sources = withInner(documents.get(name) ?? []).filter((tag) => tag.name === "Source");
  const filters = { form_code: "2033B" };
  // Answers keep the order of the sources in the file, though they run at the same time. Callers
  // rely on it when they take the first, the last or the last two.
  return Promise.all(
    sources.map(async (source): Promise<Answered> => {
      const request = sourceRequest(source.attributes, { context, periods, filters });
      switch (request.kind) {
        case "query": {
          const { columns, rows } = await books.done("query", { sql: request.sql, limit: 0 });
          return { source, columns: columns as string[], rows: rows as Row[] };
        }
        case "view": {
          const { columns, rows } = await books.done("view", { ...request, limit: 0 });
          return { source, columns: columns as string[], rows: rows as Row[] };
        }
        case "tool": {
          const { action, params } = request;
          const answer: unknown = await books.done(request.tool, { action, params });
          // A path such as "a.b" is followed key by key into the answer. Without a path the whole
          // answer is taken.
          const path = source.attributes.resultPath?.split(".") ?? [];
          const found = path.reduce((part, key) => (part as Row)[key], answer);
          // A single object becomes one row and a list becomes its rows. The columns are read from
          // the first row alone.
          const rows = [found].flat() as Row[];
          return { source, columns: Object.keys(rows[0] ?? {}), rows };
        }
        // A request that can't be sent, for whatever reason, fails the test under the name of its
        // file.
        default:
          throw new Error(`${name}: ${JSON.stringify(request)}`);
      }
    }),
  );
}

/** Attributes that name columns, by tag. */
const reading: Readonly<Record<string, readonly string[]>> = {
  Metric: ["value", "compareValue"],
  Alert: ["value"],
  Progress: ["value", "max"],
  Timeline: ["date", "title", "value", "status"],
  PivotTable: ["rows", "columns", "values"],
  BarChart: ["x", "y"],
  LineChart: ["x", "y"],
  PieChart: ["x", "y"],
  Table: ["columns", "childColumns", "sort", "groupBy", "groupAgg", "footer"],
};

/**
 * Takes the column names out of the small notations of the attributes. In
 * "code:Compte,solde:Solde" the names are code and solde, the part before the first colon. A link
 * gives what stands in braces, so "{id}" names id, and a rule gives what stands before its
 * comparison, so "solde<0" names solde.
 */
function columnsNamedIn({ name, attributes }: Tag): string[] {
  const { link = "", rules = "", footer = "" } = attributes;
  // A leading "sum:" or "prefix:" is cut off first, or it would itself be taken for a column. An
  // attribute that is absent yields an empty name, which the filter at the end removes.
  const lists = (reading[name] ?? []).flatMap((key) =>
    (attributes[key] ?? "").replace(/^(sum|prefix):/, "").split(/[,+]/),
  );
  return [
    ...lists.map((one) => one.split(":")[0]?.trim() ?? ""),
    // Whose totals leave out what another row holds.
    ...footer.split(",").flatMap((one) => one.replace(/^sum:/, "").split(":")[1] ?? []),
    ...Array.from(link.matchAll(/\{(\w+)\}/g), ([, column = ""]) => column),
    ...rules.split(";").map((rule) => rule.split(/[<>=!]/)[0]?.trim() ?? ""),
  ].filter(Boolean);
}

/** Columns that a file shows and its books don't have, and codes that no badge gives a name. */
function faultsOf({ source, columns, rows }: Answered): string[] {
  // What a tool answers has columns only with its rows.
  if (columns.length === 0) return [];
  // All tags inside the source are checked against its columns, however deep they are.
  return withInner(source.inner).flatMap((tag) => {
    const badges = parseMdxBadgeSpec(tag.attributes.badges ?? "");
    const { columns: shown = "", childColumns = "" } = tag.attributes;
    // Finds columns whose third part is badge: "statut:État:badge" gives statut.
    const coded = Array.from(`${shown},${childColumns}`.matchAll(/(\w+):[^:,+]*:badge/g));
    return [
      ...columnsNamedIn(tag).filter((column) => !columns.includes(column)),
      ...coded.flatMap(([, column = ""]) => {
        // Each code counts once, and null becomes the empty string that is then removed: an empty
        // cell needs no badge.
        const codes = new Set(rows.map((row) => String(row[column] ?? "")));
        codes.delete("");
        // A badge column without any badges of its own reports all its codes, since the lookup
        // then yields undefined.
        return [...codes].filter((code) => !badges.get(column)?.has(code));
      }),
    ];
  });
}

/**
 * Collects the faults of all files before it compares, so that one failure lists everything that
 * is wrong and not just the first.
 */
async function checkAll(context: SourceContext) {
  const found: string[] = [];
  for (const name of documents.keys()) {
    // Templates are filled for a period.
    if (context.kind === "global" && name.endsWith(".template")) continue;
    for (const answered of await read(name, context)) {
      found.push(...faultsOf(answered).map((fault) => `${name}: ${fault}`));
    }
  }
  expect(found).toEqual([]);
}

const everything: SourceContext = { kind: "global" };
/**
 * Stops at a missing period, since a test would otherwise go on with a context that names none.
 * The kind comes after the spread so that nothing in the period can replace it.
 */
const contextOf = (period: WorkContextOption | undefined): SourceContext => {
  if (!period) throw new Error("There is no such period.");
  return { ...period, kind: "period" };
};

/** The statements behind the choices of a form. */
const choicesIn = (form: unknown): string[] =>
  typeof form !== "object" || form === null
    ? []
    : Object.entries(form).flatMap(([key, part]) =>
        key === "source" ? [String(part)] : choicesIn(part),
      );

/** The first row of the first source that has this column. */
async function figures(name: string, column: string, context: SourceContext): Promise<Row> {
  // The whole file is read even for one column. If that source has no row, the caller gets an
  // empty object, which no expected figure matches.
  const answers = await read(name, context);
  return answers.find(({ columns }) => columns.includes(column))?.rows[0] ?? {};
}

// These tests share one set of books and depend on their order: the first two need them as they
// were opened, and the third fills them.
describe("in the books that the tools keep", () => {
  beforeAll(open);
  afterAll(close);

  test("every file opens before anything is there", async () => {
    await readPeriods();
    await checkAll(everything);
  });

  test("forms and filters find their choices", async () => {
    const filters = [...documents.values()]
      .flatMap(withInner)
      .filter(({ name }) => name === "Filter");
    const statements = [
      ...filters.map(({ attributes }) => attributes.sql),
      ...files.flatMap(({ frontmatter }) => choicesIn(frontmatter.crud)),
    ];
    // The fixed count keeps the loop below from passing just because no statement was found. It
    // changes whenever a file gains or loses a filter or a choice.
    expect(statements).toHaveLength(15);
    for (const sql of statements) {
      // Order matters too: the value comes first and its label second.
      expect((await books.done("query", { sql })).columns).toEqual(["value", "label"]);
    }
  });

  test("every file finds its columns, names its codes and agrees with the balance", async () => {
    // Of last month, in the exercise that today is in: this month may just have begun.
    const today = addDays(startOfMonth(todayIso()), -1);
    // The closing month is chosen so that last month and this one fall in the same exercise. In
    // January the year closes on 30 June, so 31 December lies in it as well. In July it closes on
    // 31 December, and 30 June is still inside. A fixed calendar year would split the two each
    // January.
    const closing_month = Number(todayIso().slice(5, 7)) > 6 ? 12 : 6;
    const closing = { closing_month, closing_day: closing_month === 12 ? 31 : 30 };
    // Passes each call on as it is, but puts the chosen closing date over the one that fillBooks
    // gives to the fiscal settings.
    const call: TestBooks["call"] = (tool, args, options) =>
      books.call(tool, tool === "init_fiscal_config" ? { ...args, ...closing } : args, options);
    await fillBooks(call, { company: companies[0], pieces: 14, today });
    const context = { reason: "Essai" };
    // Puts income on 752, outside the accounts in 70, so that a view which counts only the latter
    // as turnover gives another figure than sold below.
    const rent = {
      type_od: "autre",
      date_piece: today,
      libelle: "Loyer reçu",
      justification: "Bail",
      lignes: [
        { compte: "512", debit: 650 },
        { compte: "752", credit: 650 },
      ],
    };
    const { id: document_id } = await books.done("od_manual_action", {
      action: "CREATE",
      params: rent,
      context,
    });
    // The new piece is held by this code. It is resolved here so that the rent counts in the
    // figures compared below.
    const code = "accounting_validation_pending";
    await books.done("document_action", {
      action: "RESOLVE_BLOCKING",
      params: { document_id, code },
      context,
    });
    // The list read by the first test is from before the books were filled.
    await readPeriods();
    const exercise = contextOf(periods.find(({ periodType }) => periodType === "EXERCICE"));
    const month = contextOf(periods.find(({ periodType }) => periodType === "TVA"));
    for (const context of [everything, exercise, month]) await checkAll(context);

    // An entry is told by its first line, which seldom is that of the third party.
    const [journal] = await read("journal", exercise);
    const purchases = journal?.rows.filter((row) => row.journal_code === "AC") ?? [];
    // Without this, the next expectation would also hold for a journal that has no purchases at
    // all.
    expect(purchases.length).toBeGreaterThan(0);
    expect(purchases.filter((row) => !row.third_party_name)).toEqual([]);

    const balance = (await read("balance", exercise)).at(-1);
    // Adds up the balances of the accounts whose code matches. The sum is made in cents and turned
    // back into euros at the end, so decimals don't drift. Debits are positive here and credits
    // negative.
    const held = (accounts: RegExp) =>
      toEuros(
        total(
          balance?.rows.map(({ code, solde }) =>
            accounts.test(String(code)) ? Number(solde) : 0,
          ) ?? [],
        ),
      );
    // Income is a credit and so negative: sales of 100 and costs of 50 add up to -50, which gives
    // 50 earned. Subtracting from 0 also keeps an empty sum at 0, where a minus sign would make it
    // -0, which toBe tells apart from 0.
    const earned = 0 - held(/^[67]/);
    // Books without a result would let views that answer 0 pass.
    expect(earned).not.toBe(0);
    // With the rents of who lets.
    const sold = 0 - held(/^(70|752)/);
    // What the bank tells counts before it is explained, as one movement still has to be.
    const [bank] = await books.rows<{ held: number }>(
      "SELECT sum(amount) AS held FROM bank_transaction",
    );
    const tresorerie = bank?.held;
    // The two have to differ, or the expectations below couldn't tell a view that reads the bank's
    // movements from one that reads account 512.
    expect(tresorerie).not.toBe(held(/^512/));
    // The answers stand in the same order as the rows expected below.
    const told = await Promise.all([
      figures("sante-entreprise", "ca", exercise),
      figures("rentabilite-marge", "marge_brute", exercise),
      figures("remuneration-dirigeant", "compte_courant", exercise),
      figures("is-resultat-fiscal", "dette_is", exercise),
      figures("prevision-impots-charges", "dette_sociale", exercise),
      figures("situation.template", "tresorerie", exercise),
      figures("cash-runway", "opening_balance", everything),
    ]);
    // Each figure is derived from the balance, not written down, so it follows whatever fillBooks
    // enters. Debts are credits and change sign like income does. Only the named columns are
    // compared.
    expect(told).toMatchObject([
      { ca: sold, charges: held(/^6/), resultat: earned, tresorerie },
      { ventes: sold, achats_directs: held(/^60/), resultat: earned },
      { tresorerie, remuneration_versee: held(/^64[14]/), resultat: earned },
      { produits: 0 - held(/^7/), charges: held(/^6/), dette_is: 0 - held(/^444/) },
      { dette_fiscale: 0 - held(/^44/), dette_sociale: 0 - held(/^43/) },
      { ca: sold, resultat: earned, tresorerie },
      { opening_balance: tresorerie },
    ]);
  });
});

test("what is owed has one figure in all views, and it is the true one", async () => {
  const keeper = await openBookkeeping();
  books = keeper.books;
  const { bring, done, approveAll, movement, year } = keeper;
  await readPeriods();
  // A net amount of 1000 makes a piece of 1200 with its tax of 20 percent, and the expected sums
  // below count with tax.
  const sale = (number: string, net: number, client: string, nature = "FACTURE_CLIENT") =>
    bring(nature, {
      numero_facture: number,
      date_facture: `${year}-03-05`,
      accounting_category: "prestation_services",
      montants: {
        ttc: net * 1.2,
        has_taxes: true,
        detail_ht: [{ montant_ht: net, taux_tva: "20.00" }],
      },
      sender: { nom: "Atelier Lumen" },
      receiver: { nom: client },
    });
  // The movement is assigned to the piece in full. Approval follows at once, so that the payment's
  // entry is approved before the views are read.
  async function pay(doc_id: string, month: string, amount: number) {
    const { txn_id } = await movement(month, amount);
    const lignes = [{ type: "TXN", txn_id, amount }];
    await done("reconciliation_action", "RECONCILE_DOC", { doc_id, lignes });
    await approveAll();
  }
  // Adds up one column of one source. The place picks among the sources of the file that have this
  // column, counted from 0, and null counts as 0.
  const sum = async ([name, column, place = 0]: readonly [string, string, number?]) => {
    const found = (await read(name, everything)).filter(({ columns }) => columns.includes(column));
    return toEuros(total(found[place]?.rows.map((row) => Number(row[column] ?? 0)) ?? []));
  };
  // A set holds equal figures once, so views that agree leave a single member and one that differs
  // adds a second. The lists of views stand further down, which works because this runs only after
  // the module has loaded.
  const told = async () => ({
    toReceive: new Set(await Promise.all(toReceive.map(sum))),
    toPay: new Set(await Promise.all(toPay.map(sum))),
  });

  const large = await sale("V-1", 1000, "Librairie Ancre");
  const small = await sale("V-2", 200, "Ville de Cassis");
  await keeper.invoice();
  await approveAll();
  // 1200 and 240 are still to receive, which makes 1440.
  expect(await told()).toEqual({ toReceive: new Set([1440]), toPay: new Set([120]) });
  await pay(large, "05", 500);
  await sale("AV-1", 100, "Librairie Ancre", "AVOIR_CLIENT");
  // 1440 less the 500 paid and less the credit note of 120 leaves 820.
  expect(await told()).toEqual({ toReceive: new Set([820]), toPay: new Set([120]) });
  // Whose invoice is taken back after he paid it gets his money back: the others owe no less.
  await pay(small, "06", 240);
  // Before the reversal 820 less 240 leaves 580 to receive. The reversal must not touch that: the
  // 240 go to the other side, where 120 becomes 360.
  const taken = { document_id: small, date_piece: `${year}-07-01` };
  await done("accounting_action", "REVERSE_DOCUMENT_ENTRIES", taken);
  expect(await told()).toEqual({ toReceive: new Set([580]), toPay: new Set([360]) });
  // Nor do copies that were put aside count among what was sold.
  await done("document_action", "RESOLVE_BLOCKING", {
    document_id: await sale("V-1", 1000, "Librairie Ancre"),
    code: "duplicate_suspect",
    resolution: { action: "reject" },
  });
  // The second V-1 would raise this sum if it still counted.
  expect(await sum(["factures", "amount"])).toBe(1200);
  await checkAll(everything);
  // These books belong to this test alone and no afterAll covers them.
  await close();
});

test("an invoice opens in its form as it was written, whatever its customer's record says by now", async () => {
  const keeper = await openBookkeeping();
  books = keeper.books;
  await readPeriods();
  const written = {
    buyer_name: "Musée des Forges",
    buyer_siret: "802144774",
    buyer_city: "Lyon",
    buyer_address: "8 montée Neuve",
    buyer_postal_code: "69001",
    buyer_country_code: "FR",
  };
  const lines = [{ description: "Reliure", unit_price: 300 }];
  await keeper.done("invoice_action", "CREATE", {
    ...written,
    issue_date: `${keeper.year}-03-05`,
    lines,
  });
  // Written past the tools and without a condition, so every third party gets the new name, number
  // and address.
  await books.prepare(
    `UPDATE third_party SET name = 'Musées réunis', registration_number = '552100554',
       address = '{"line1": "1 quai Bas", "city": "Givors"}'`,
  );
  const [row] = (await read("factures", everything)).flatMap(({ columns, rows }) =>
    columns.includes("buyer_name") ? rows : [],
  );
  // Both names come in the same row: the buyer fields keep what was written on the invoice, while
  // customer_name follows the record.
  expect(row).toMatchObject({ ...written, customer_name: "Musées réunis" });
  await close();
});

test("the VAT to pay is what is left of all returns, and for a month what its own return asks", async () => {
  await open();
  const now = new Date().getFullYear();
  const database = new Database(books.address);
  // The two returns lie on either side of New Year, so the first is paid in another exercise than
  // the one it belongs to.
  const months = [
    ["tva_12", `${now - 1}-12-01`, `${now - 1}-12-31`],
    ["tva_01", `${now}-01-01`, `${now}-01-31`],
  ];
  await database.write(async (tx) => {
    for (const year of [now - 1, now]) {
      await tx.run(
        `INSERT INTO period (id, type, start_date, end_date) VALUES ($1, 'EXERCICE', $2, $3)`,
        [`per_${year}`, `${year}-01-01`, `${year}-12-31`],
      );
    }
    for (const month of months) {
      await tx.run(
        `INSERT INTO period (id, type, start_date, end_date) VALUES ($1, 'TVA', $2, $3)`,
        month,
      );
    }
  });
  await readPeriods();
  // Enters a return: its entry hangs on a document marked tva_liquidation, which a payment doesn't
  // have. The exercise is taken from the year of the day.
  const declare = (day: string, lines: string) =>
    database.write(async (tx) => {
      const metadata = { type_od: "tva_liquidation" };
      const document = await tx.insert("document", { nature: "OD", stage: "done", metadata });
      await book(tx, { day, lines, exercise: `per_${day.slice(0, 4)}`, document });
    });
  const pay = (day: string, lines: string) =>
    database.write((tx) => book(tx, { day, lines, exercise: `per_${now}` }));
  // The order of the three figures in each expectation: all periods, December, January.
  const contexts = [
    everything,
    ...["tva_12", "tva_01"].map((id) => contextOf(periods.find((one) => one.periodId === id))),
  ];
  const told = () =>
    Promise.all(
      contexts.map(async (context) => (await figures("tva", "a_decaisser", context)).a_decaisser),
    );

  // The debit clears the collected tax and the credit on 44551 is what remains to pay.
  await declare(`${now - 1}-12-31`, "44571 2333, 44551 -2333");
  expect(await told()).toEqual([2333, 2333, 0]);
  await pay(`${now}-01-21`, "44551 2333, 512 -2333");
  // The payment brings the overall debt to 0, but December still shows the 2333 that its return
  // asked.
  expect(await told()).toEqual([0, 2333, 0]);
  await declare(`${now}-01-31`, "44571 784, 44551 -784");
  // Overall only January's 784 are open, since December's were paid.
  expect(await told()).toEqual([784, 2333, 784]);
  await pay(`${now}-02-21`, "44551 784, 512 -784");
  expect(await told()).toEqual([0, 2333, 784]);
  await database.close();
  await close();
});

/** Views with the column that tells it, and its place where several sources have one. */
const toReceive = [
  ["suivi-paiements", "creances"],
  ["suivi-paiements", "open_balance"],
  ["encours", "creances"],
  ["balance-agee", "total_du"],
  ["cash-a-encaisser-payer", "a_encaisser"],
  ["clients-risque-ca", "reste_du", 1],
  ["factures", "reste_du"],
  ["sante-entreprise", "creances"],
  ["tiers", "to_receive"],
] as const;
/**
 * Where a file has the same column in two sources, the first tells what customers owe and the one
 * at place 1 what is owed to suppliers.
 */
const toPay = [
  ["suivi-paiements", "dettes"],
  ["suivi-paiements", "open_balance", 1],
  ["encours", "dettes"],
  ["balance-agee", "total_du", 1],
  ["cash-a-encaisser-payer", "a_payer"],
  ["sante-entreprise", "dettes"],
  ["tiers", "to_pay"],
] as const;

describe("in books of ten years", () => {
  const now = new Date().getFullYear();
  // Ends with the current year: in 2026 these are 2017 to 2026.
  const years = Array.from({ length: 10 }, (_, index) => now - 9 + index);

  beforeAll(async () => {
    await open();
    const database = new Database(books.address);
    await database.write(async (tx) => {
      for (const year of years) {
        const exercise = `per_${year}`;
        // The year is passed as text because the statement joins it to the day and the month.
        await tx.run(
          `INSERT INTO period (id, type, start_date, end_date) VALUES
             ($1, 'EXERCICE', ($2 || '-01-01')::date, ($2 || '-12-31')::date),
             ('tva_' || $2, 'TVA', ($2 || '-03-01')::date, ($2 || '-03-31')::date)`,
          [exercise, `${year}`],
        );
        // Carries the entries that settle the VAT of this year, as its metadata tells.
        const document = await tx.insert("document", {
          nature: "OD",
          stage: "done",
          metadata: { type_od: "tva_liquidation" },
        });
        // Hides the imported enter inside this loop and books the entry, so all of these are
        // approved.
        const enter = (day: string, lines: string, more: object = {}) =>
          book(tx, { day: `${year}-${day}`, lines, exercise, ...more });
        // Each year leaves 50 in the bank and 50 of profit, so the year at place 3 opens with 150.
        // The first opens with 0 and needs no opening entry.
        const before = 50 * years.indexOf(year);
        // The last exercise has begun, and the one before it isn't closed yet.
        if (before && year < now) {
          // Repeats what the earlier years already hold. A view that simply adds up all entries
          // would count that money again.
          await enter("01-01", `512 ${before}, 120 -${before}`, { journal: "AN" });
        }
        // The year sells 100 and buys for 50, which leaves 50 of profit, and its VAT of 20 less 10
        // leaves 10 to pay.
        await enter("03-10", "411 120, 706 -100, 44571 -20");
        await enter("03-12", "606 50, 44566 10, 401 -60");
        await enter("03-31", "44571 20, 44566 -10, 44551 -10", { document });
        // The customer's 120 less the supplier's 60 bring 60 into the bank.
        await enter("04-02", "401 60, 512 60, 411 -120");
        // The tax of last year was paid in this one, which has a second return, of nothing.
        if (year < now - 1) await enter("04-20", "44551 10, 512 -10");
        // What follows is for the current year alone.
        if (year < now) continue;
        await enter("01-20", "44551 10, 512 -10");
        await enter("04-30", "44571 1, 44571 -1", { document });
      }
      // Has neither a document nor an entry. The expected balances below leave its -15 out.
      await tx.insert("bank_transaction", { label: "Taken off its statement", amount: -15 });
    });
    await database.close();
    await readPeriods();
  });
  afterAll(close);

  const period = (id: string) => contextOf(periods.find(({ periodId }) => periodId === id));

  test("every file opens", async () => {
    await checkAll(everything);
    await checkAll(period(`per_${now - 1}`));
  });

  test("balances count once, whatever was closed", async () => {
    // The year before is compared up to the same day.
    const isSold = new Date() >= new Date(now, 2, 10);
    const told = await Promise.all([
      figures("sante-entreprise", "tresorerie", everything),
      figures("remuneration-dirigeant", "tresorerie", everything),
      figures("remuneration-dirigeant", "tresorerie", period(`per_${now - 1}`)),
      figures("prevision-impots-charges", "dette_fiscale", everything),
      figures("situation.template", "tresorerie", period(`tva_${now - 1}`)),
    ]);
    // Last year ends with 400 carried forward and 60 received, so 460. This year adds 60 and pays
    // 10 of tax, which gives 510. At the end of last March nothing had been received yet, hence
    // 400. Only this year's tax of 10 is still owed.
    expect(told).toMatchObject([
      { ca: 100, tresorerie: 510, ca_n_1: isSold ? 100 : null, tresorerie_n_1: 460 },
      { tresorerie: 510, resultat: 50 },
      { tresorerie: 460, resultat: 50 },
      { dette_fiscale: 10, tva_a_decaisser: 10 },
      { ca: 100, tresorerie: 400 },
    ]);
  });

  test("a year that is over has its months on show", async () => {
    const month = await figures("sante-entreprise", "Ventes", period(`per_${now - 1}`));
    expect(month).toMatchObject({ mois: `${now - 1}-03`, Ventes: 100 });
  });

  test("a bank line that was taken off its statement needs no entry", async () => {
    const told = await figures("cockpit-cloture", "mouvements", everything);
    expect(told).toMatchObject({ mouvements: 0 });
  });

  test("the tax of a month stays on show once it was settled", async () => {
    const month = await figures("tva", "a_decaisser", period(`tva_${now}`));
    // The entry of 31 March clears both VAT accounts, so their plain balance would be 0. The view
    // has to show 20 and 10 all the same.
    expect(month).toEqual({ collectee: 20, deductible: 10, nette: 10, a_decaisser: 10 });
    // That of the years before is paid.
    const all = await figures("tva", "a_decaisser", everything);
    expect(all).toMatchObject({ a_decaisser: 10 });
  });

  test("a prepared return tells its tax until an approved entry does", async () => {
    const told = async () => [
      (await figures("tva", "a_decaisser", period(`tva_${now}`))).a_decaisser,
      (await figures("prevision-impots-charges", "dette_fiscale", everything)).tva_a_decaisser,
    ];
    const database = new Database(books.address);
    // Each statement takes the id of this year's VAT period as its only value.
    const change = (sql: string) => database.write((tx) => tx.run(sql, [`tva_${now}`]));
    await change(
      "INSERT INTO fiscal_declaration (period_id, form_code, state, payable) VALUES ($1, 'CA3', 'PREPARED', 7)",
    );
    // The prepared 7 comes on top of the 10 that the entries already hold.
    expect(await told()).toEqual([17, 17]);
    // Ties the documents behind the entries to the period, so the prepared 7 no longer adds to the
    // 10. The cast is needed because Postgres can't tell the type of a bare parameter in
    // jsonb_build_object.
    await change(
      `UPDATE document SET metadata = metadata || jsonb_build_object('settles', $1::text)
       WHERE id IN (SELECT source_doc_id FROM journal_entry_header)`,
    );
    expect(await told()).toEqual([10, 10]);
    await database.close();
  });

  test.each([
    [now - 1, 460],
    // The year before it isn't closed yet, and left 460.
    [now, 510],
  ])("both sides of the balance sheet of %d hold all that there is", async (year, held) => {
    // The last two sources of this file are the two sides of the balance sheet.
    const answers = await read("bilan-cr.template", period(`per_${year}`));
    const sides = answers
      .slice(-2)
      .map(({ rows }) => total(rows.map(({ solde }) => Number(solde))));
    // Last year's 460 in the bank face 400 carried forward, a result of 50 and a tax debt of 10.
    // This year's 510 face the same 400, two results of 50 and again 10.
    expect(sides).toEqual([toCents(held), toCents(held)]);
    // Of the years before, what was closed is no result any more.
    const results = answers.at(-1)?.rows.filter(({ code }) => /^1[12]$/.test(String(code)));
    expect(results?.map(({ solde }) => Number(solde))).toEqual(year === now ? [50, 50] : [50]);
  });

  test("a customer also owes what he did before the books came here", async () => {
    const database = new Database(books.address);
    await database.write(async (tx) => {
      const party = await tx.insert("third_party", { name: "Halles", role: "CLIENT" });
      const document = await tx.insert("document", { nature: "OPENING_BALANCES", stage: "done" });
      const place = { day: `${now}-01-01`, exercise: `per_${now}`, document };
      // Here enter is the imported one, so the entry isn't approved, and the view still has to
      // tell the 30.
      const entry = await enter(tx, { ...place, lines: "411 30, 101 -30" });
      // The customer is added afterwards, since enter writes no third party on its lines.
      await tx.run(
        "UPDATE journal_entry_line SET third_party_id = $1 WHERE account_code = '411' AND header_id = $2",
        [party, entry],
      );
    });
    await database.close();
    const told = await figures("tiers", "to_receive", everything);
    expect(told).toMatchObject({ name: "Halles", to_receive: 30, to_pay: null });
  });

  test("a movement whose entry still has to be approved isn't called booked", async () => {
    const database = new Database(books.address);
    await database.write(async (tx) => {
      const document_id = await tx.insert("document", {
        nature: "RELEVE_BANCAIRE",
        stage: "posted",
      });
      // Uses enter and not book: the movement points to an entry that exists but waits for
      // approval, which is what PENDING has to tell.
      const entry = { day: `${now}-01-01`, exercise: `per_${now}`, lines: "627 5, 512 -5" };
      const movement = { label: "Frais", amount: -5, value_date: entry.day };
      await tx.insert("bank_transaction", {
        ...movement,
        document_id,
        header_id: await enter(tx, entry),
      });
    });
    await database.close();
    const told = await figures("transactions", "label", everything);
    expect(told).toMatchObject({ label: "Frais", accounting_status: "PENDING" });
  });
});
