/*
 * Tells whether work on a company's books stays in proportion as they grow. One temporary set of
 * books is filled and measured, then multiplied in place and measured again with the same list of
 * tasks. Each task runs through the agent server or a dump; its figure in large books is divided
 * by that of a bare equivalent there or, where none is given, by its own figure in small books.
 * The ratios are held against a limit for each task. Everything shares one database, so small
 * books must be measured before they are multiplied.
 */
import { mkdtemp, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import pg from "pg";
import { wholeCompany } from "../../platform/accounting/periods/scope";
import { statementsFor } from "../../platform/accounting/proposals/facts-sql";
import type { Movement } from "../../platform/accounting/proposals/known";
import { openTestBooks } from "../../platform/accounting/testing/books";
import { generalLedger } from "../../platform/accounting/views/ledger";
import { makePlaces, openServer } from "../../platform/agent-server/testing/open-server";
import { testTools } from "../../tests/support/postgres";
import { companies } from "../company/companies";
import { fillBooks } from "../company/index";
import { BookKeeper } from "../company/keep-books";
import { multiplyBooks } from "../company/multiply";
import { out } from "../lib/project.mjs";
import { isWithin } from "./within.mjs";

const written = 120;
const secondAccount = "FR7610107001011234567890129";
const copies = 80;

/**
 * One task and its yardstick. The unit depends on written: with it both figures are megabytes,
 * without it milliseconds, so the ratio always compares like with like.
 */
interface Measure {
  readonly name: string;
  /** How many times as long as the bare part it may take in large books. */
  readonly most: number;
  whole(): Promise<unknown>;
  /** The least that any program would need; absent, the work's own time in small books counts. */
  bare?(): Promise<unknown>;
  /** Megabytes of what it wrote: where they are told, they are compared, and not the time. */
  written?(): Promise<number>;
}

/**
 * Runs both through the server and directly on the database, so the difference is what the server
 * adds.
 */
const ledger = `SELECT line_id, header_id, journal_code, entry_date, account_code, account_label,
  label, debit, credit FROM v_ecritures ORDER BY entry_date, line_id`;

/**
 * Stands in parentheses so that other statements can use it as a value. Ordering by id settles
 * ties, which keeps the server's form and the bare sum on the same month.
 */
const busiestMonth = `(SELECT id FROM period WHERE type = 'TVA' ORDER BY (SELECT count(*)
  FROM journal_entry_header WHERE entry_date BETWEEN start_date AND end_date) DESC, id LIMIT 1)`;

const sumOfEachAccount = `SELECT exercise_id, account_code, sum(debit - credit) FROM journal_entry_line
  JOIN journal_entry_header header ON header.id = header_id GROUP BY exercise_id, account_code`;

/**
 * The left joins keep pieces that have no party or no payment; paid is then null.
 */
const paidOfEachPiece = `SELECT document.id, document.amount, doc_date, party.name, sum(item.amount) AS paid
  FROM document LEFT JOIN third_party party ON party.id = third_party_id
  LEFT JOIN reconciliation_item item ON doc_id = document.id GROUP BY document.id, party.id`;

/** The last payments of 20 kinds, which another account of the company made once more. */
const repeated = `SELECT label AS libelle, abs(amount)::float8 AS montant,
    CASE WHEN amount < 0 THEN 'DEBIT' ELSE 'CREDIT' END AS sens, day AS date_operation, 'MOUVEMENT' AS type
  FROM (SELECT DISTINCT ON (amount) *, value_date::text AS day FROM bank_transaction ORDER BY amount, value_date DESC)
  ORDER BY day DESC, label LIMIT 20`;

/** What a return says is worked out when somebody looks: nobody who tells a payment waits for it. */
const openReturns = `UPDATE fiscal_declaration SET state = 'PREPARED', submitted_at = NULL WHERE id IN (
  SELECT declaration.id FROM fiscal_declaration declaration JOIN period ON period.id = period_id
  WHERE form_code = 'CA3' AND state = 'SUBMITTED' ORDER BY end_date DESC LIMIT 8)`;

/**
 * The open payment with the lowest amount, so the largest debit if there is one. Without the IS
 * NOT NULL filter a single group without a payment would make NOT IN true for no row, and nothing
 * would be found.
 */
const openMovement = `SELECT id, label, amount::float8, value_date::text AS operation_date FROM bank_transaction
  WHERE header_id IS NULL AND id NOT IN (SELECT txn_id FROM reconciliation_group WHERE txn_id IS NOT NULL)
  ORDER BY amount LIMIT 1`;

/** What reads, forms, imports and dumps take in books of 120 pieces, and of 80 times as many. */
export async function measureGrowth(): Promise<boolean> {
  const [company] = companies;
  const books = await openTestBooks(company.siren, { isJudged: false });
  const home = await mkdtemp(join(tmpdir(), "tolvo-growth-"));
  const places = makePlaces({ VOR_EVOVUZ_BIN: join(out, "resources/vor-evovuz/index.mjs") });
  const server = await openServer({ ...places, directory: books.folder });
  const client = new pg.Client(books.address);
  await client.connect();
  // A refused call throws and ends the benchmark; otherwise a quick error would count as a fast
  // run.
  const call = async (tool: string, args: object) => {
    const { status, body } = await server.fetch("/database/mcp-call", { tool, args });
    if (status !== 200 || body.status !== "OK") throw new Error(JSON.stringify(body));
    return body;
  };
  let files = 0;
  // Writes a new number into the same file each time, so no import gets the same content as an
  // earlier one. The path can be reused because each import is awaited before the next scan.
  const scan = async () => {
    files += 1;
    const path = join(home, "scan.pdf");
    await writeFile(path, `${files}`);
    return path;
  };
  // Takes the connection apart for pg_dump; slice drops the slash before the database name. Every
  // dump overwrites the same file, so its size must be read before the next one starts.
  const dump = (...args: string[]) => {
    const { username, password, port, pathname } = new URL(books.address);
    const target = ["-h", "localhost", "-p", port, "-U", username, "-d", pathname.slice(1)];
    return testTools.run("pg_dump", [...target, ...args, "-f", join(home, "dump.sql")], {
      password,
      timeLimit: 600_000,
    });
  };
  const { sql, order, values = [] } = generalLedger.prepare({})(wholeCompany);
  const measures: readonly Measure[] = [
    {
      name: "whole ledger",
      most: 5,
      whole: () => call("query", { sql: ledger, limit: 0 }),
      // Turning the rows into JSON and back adds the cost of carrying them as text, which the
      // server's answer has too.
      bare: async () => JSON.parse(JSON.stringify((await client.query(ledger)).rows)),
    },
    {
      name: "page of it",
      most: 5,
      whole: () => call("view", { name: "grand_livre", limit: 50, period_mode: "all" }),
      // A page needs two statements: the count of all lines and the 50 lines themselves. They run
      // one after the other, so their times add up.
      bare: async () => {
        const page = `${sql} ORDER BY ${order} LIMIT 50`;
        for (const text of [`SELECT count(*) FROM (${sql}) AS line`, page]) {
          await client.query(text, [...values]);
        }
      },
    },
    {
      name: "month's VAT",
      most: 10,
      whole: () => call("query", { sql: `SELECT * FROM form_values(${busiestMonth}, '{CA3}')` }),
      bare: () =>
        client.query(`SELECT account_code, sum(debit), sum(credit) FROM period
          JOIN journal_entry_header h ON entry_date BETWEEN start_date AND end_date
          JOIN journal_entry_line ON header_id = h.id
          WHERE period.id = ${busiestMonth} GROUP BY account_code`),
    },
    {
      name: "import",
      most: 2,
      // Has no bare part, so large books are compared with small ones: 40 ms in small and 70 ms in
      // large books give 1.75, within the 2 allowed. Writing the little file is timed as well.
      whole: async () =>
        call("document_action", { action: "IMPORT", params: { path: await scan() } }),
    },
    {
      name: "state of work",
      most: 10,
      whole: () => call("workflow_status", { read_only: true, scope: "global" }),
      bare: async () => {
        for (const sql of [sumOfEachAccount, paidOfEachPiece]) await client.query(sql);
      },
    },
    {
      name: "proposals",
      most: 10,
      whole: () => call("reconciliation_action", { action: "LIST_OPEN_MOVEMENTS" }),
      bare: async () => {
        const movements = "SELECT id, label, amount, value_date FROM bank_transaction";
        for (const sql of [movements, paidOfEachPiece]) await client.query(sql);
      },
    },
    {
      name: "payment form",
      most: 5,
      // Looking up the payment is part of the time, as are all the statements the form needs.
      // Those are sent together, so the slowest counts rather than their sum.
      whole: async () => {
        const [movement] = (await client.query<Movement>(openMovement)).rows;
        if (!movement) throw new Error("No payment is open.");
        const statements = Object.values<string>(statementsFor([movement]));
        await Promise.all(statements.map((sql) => call("query", { sql, limit: 0 })));
      },
    },
    {
      name: "payment told",
      most: 5,
      // Looks for an open payment anew in every run, since telling one changes the books; the
      // lookup is timed with it.
      whole: async () => {
        const [movement] = (await client.query<Movement>(openMovement)).rows;
        const told = { category: "charges_exceptionnelles", justification: "Relevé" };
        const params = { txn_id: movement?.id, ...told };
        await call("reconciliation_action", { action: "MATCH_DIRECT", params });
      },
    },
    { name: "opening", most: 5, whole: () => call("set_database", { dsn: books.address }) },
    {
      name: "dump",
      // What the history weighs beside the books: the time that it takes told the same, but differed from run to run.
      most: 4,
      whole: () => dump(),
      // Leaves out the tables whose names begin with audit_, so the ratio shows how much they add
      // to the size.
      bare: () => dump("-T", "audit_*"),
      written: async () => (await stat(join(home, "dump.sql"))).size / 1e6,
    },
  ];

  try {
    await fillBooks(books.call, { company, pieces: written });
    await call("set_database", { dsn: books.address });
    // Brings 20 payments of the first account again as a statement of a second one, so that the
    // same amounts stand in both. They are read from the books, which must therefore be filled
    // first.
    await new BookKeeper(books.call).bring({
      name: "Relevé du second compte",
      nature: "RELEVE_BANCAIRE",
      day: new Date().toISOString().slice(0, 10),
      paper: "csv",
      data: { iban: secondAccount, operations: (await client.query(repeated)).rows },
    });
    await client.query(openReturns);
    // As the server does by itself within a minute; without it small books take longer than large ones.
    await client.query("ANALYZE");
    // These runs also write: imports and told payments stay in the books and are there when they
    // are multiplied.
    const small = await times(measures);
    // The books already there are the first copy, so 79 more make 80.
    await multiplyBooks(books.address, books.folder, copies - 1);
    const large = await times(measures);
    // Both lists of figures follow the order of measures, so the index joins a task to its
    // results.
    const results = measures.map(({ name, most, written }, index) => {
      const few = small[index] ?? unmeasured;
      const many = large[index] ?? unmeasured;
      // A bare figure from the large books comes first: 400 ms against 100 ms there gives 4.0,
      // however quick the small books were. Without one the small books' own figure takes its
      // place.
      const bare = many.bare ?? few.whole;
      const told = [few.whole, many.whole, bare].map(
        (time) => `${time.toFixed(0)} ${written ? "MB" : "ms"}`,
      );
      const label = `${name.padEnd(14)}${told[0]}; large books ${told[1]}, `;
      return isWithin(label, many.whole / bare, most, { digits: 1, unit: ` times ${told[2]}` });
    });
    // Looks at the results only after all tasks have been judged, so an early failure doesn't hide
    // the later figures.
    return results.every(Boolean);
  } finally {
    // Both users of the database, the client and the server, let go before the books are closed.
    await client.end();
    await server.close();
    await books.close();
    await rm(home, { recursive: true });
  }
}

/**
 * Figures of one task in one size of books, in milliseconds or megabytes. An undefined bare means
 * that the task has none, and not that it took no time.
 */
interface Times {
  readonly whole: number;
  readonly bare: number | undefined;
}

/**
 * Stands in where an index has no figures; NaN carries through the division, so no ratio can come
 * out of it by chance.
 */
const unmeasured: Times = { whole: Number.NaN, bare: undefined };

/**
 * Runs the tasks strictly one after another, so none slows another, and returns their figures in
 * the same order.
 */
async function times(measures: readonly Measure[]): Promise<Times[]> {
  const found: Times[] = [];
  for (const { whole, bare, written } of measures) {
    // A size is taken from a single run and read as soon as that run ends, before the bare dump
    // replaces the file. Times come from repeated runs.
    const figure = (work: () => Promise<unknown>) =>
      written ? work().then(written) : shortest(work);
    // The && keeps a missing bare part undefined, which lets measureGrowth fall back on the small
    // books.
    found.push({ whole: await figure(whole), bare: bare && (await figure(bare)) });
  }
  return found;
}

/** The machine's other work only ever adds: the shortest time tells the cost. */
async function shortest(work: () => Promise<unknown>): Promise<number> {
  // Work that changes the books does so in all five runs: the import, for one, brings in five
  // files for each size of books.
  const runs: number[] = [];
  for (let run = 0; run < 5; run += 1) {
    const start = performance.now();
    await work();
    runs.push(performance.now() - start);
  }
  // Runs of 42, 40 and 55 ms would count as 40. The first run, often slowed by cold caches, thus
  // needs no special treatment.
  return Math.min(...runs);
}
