/*
 * Measures whether two tasks stay in proportion when about four times as much is concerned:
 * opening books where supplier invoices wait, and giving one answer that applies to all invoices.
 * Each task gets books of its own from inBooks, which closes them afterwards. The functions
 * opening and counting prepare those books and hand back a function that times one size.
 * measureMany calls it with the small size first, then the large one, and judges the ratio of the
 * two times.
 */
import {
  addDays,
  addMonths,
  endOfMonth,
  startOfMonth,
} from "../../platform/accounting/records/days";
import { openTestBooks, type TestBooks } from "../../platform/accounting/testing/books";
import { companies } from "../company/companies";
import { BookKeeper } from "../company/keep-books";
import { multiplyBooks } from "../company/multiply";
import { bankName, PieceWriter } from "../company/pieces";
import { type Movement, statementOf } from "../company/story";
import type { Trade } from "../company/trades";
import { isWithin } from "./within.mjs";

const times = 4;
/**
 * The highest ratio that passes. Work in proportion to four times the pieces gives about 4, work
 * that grows with their square about 16.
 */
const most = 5;
const months = 4;
/** The machine's other work only ever adds: the shortest time tells the cost. */
const runs = 2;

const [company] = companies;
/**
 * In June this is 1 February, so the four months filled from here, February to May, are all over.
 */
const first = addMonths(startOfMonth(new Date().toISOString().slice(0, 10)), -months);

/** Each is told apart by its amount, and two fifths are one party's. */
function trade(index: number, side: Pick<Trade, "nature" | "category" | "what">): Trade {
  const party = `Atelier ${["Roux", "Roux", "Bleu", "Vert", "Gris"][index % 5]}`;
  return { ...side, party, from: 0, to: 0, vat: "20.00", paidAfter: [0, 0], by: "VIR" };
}
const purchase = {
  nature: "FACTURE_FOURNISSEUR",
  category: "sous_traitance",
  what: "Pose",
} as const;
const sale = { nature: "FACTURE_CLIENT", category: "prestation_services", what: "Pose" } as const;

/**
 * The gross is the net plus the 20 % VAT that trade states: index 10 gives 150 and 180. Change
 * both formulas together.
 */
const worth = (index: number) => ({ net: 100 + 5 * index, gross: 120 + 6 * index });
/**
 * At most 26 days are added to the first of a month, so the day stays within it, even in February.
 */
const dayOf = (index: number, month = first) => addDays(month, index % 27);

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The first opening after an update, while papers wait. */
async function opening(books: TestBooks, keeper: BookKeeper) {
  const writer = new PieceWriter(company);
  // Kept between calls: asking for 100 and then 400 writes 300 more, so sizes must be asked in
  // ascending order.
  let written = 0;
  return async (pieces: number) => {
    for (; written < pieces; written += 1) {
      const day = dayOf(written, addMonths(first, written % months));
      await keeper.bring(writer.invoice(trade(written, purchase), day, worth(written)));
    }
    const found: number[] = [];
    for (let run = 0; run < runs; run += 1) {
      // Done before every run and outside the timed part, since an opening may leave its marks in
      // the books.
      await books.prepare("COMMENT ON TABLE schema_migrations IS 'updated'");
      await books.prepare("UPDATE fiscal_settings SET metadata = metadata - 'examined_by'");
      found.push(await timed(() => books.done("set_database", { dsn: books.address })));
    }
    return Math.min(...found);
  };
}

/** The answer that a till counts invoices too, where these were approved and paid. */
async function counting(books: TestBooks, keeper: BookKeeper, pieces: number) {
  const writer = new PieceWriter(company);
  let balance = 0;
  for (let month = 0; month < months; month += 1) {
    const start = addMonths(first, month);
    const invoices = Array.from({ length: pieces / months }, (_, place) => {
      // Unique over all months: place 2 of month 1 is 9. The movements below work out the same
      // index again, so that each payment equals its invoice's gross.
      const index = place * months + month;
      return writer.invoice(trade(index, sale), dayOf(index, start), worth(index));
    });
    const movements = invoices.map((pays, place): Movement => {
      const { gross } = worth(place * months + month);
      const { numero_facture } = pays.data;
      return {
        day: pays.day,
        label: `VIR ${bankName(String(numero_facture))}`,
        amount: gross,
        pays,
      };
    });
    const told = { first: start, movements, opening: balance };
    const statement = statementOf(company, told, endOfMonth(start));
    await keeper.keep({ ...told, pieces: [...invoices, statement] }, "approved");
    // The next statement opens where this one ends: the first month's ten invoices bring 2,280,
    // which is the second month's opening balance.
    balance += movements.reduce((sum, { amount }) => sum + amount, 0);
  }
  // Taken once the paid invoices are in and before any till entry, so each run starts from the
  // same books.
  const restore = await books.keep();
  const answer = async (): Promise<number> => {
    const till = { ...trade(0, sale), party: "Clients de passage", what: "Recettes de caisse" };
    for (let month = 0; month < months; month += 1) {
      const day = endOfMonth(addMonths(first, month));
      await keeper.bring(writer.invoice(till, day, { net: 50_000, gross: 60_000 }));
    }
    const code = "invoices_counted";
    const [asked] = await books.rows<{ document_id: string }>(
      `SELECT id AS document_id FROM document WHERE blocking_reasons @> '[{"code": "${code}"}]'`,
    );
    const params = { ...asked, code, resolution: { action: "all" } };
    // The till entries and the search for the question stay outside the measured time, which
    // covers the answer alone.
    return timed(() => books.done("document_action", { action: "RESOLVE_BLOCKING", params }));
  };
  return async (copies: number) => {
    const found: number[] = [];
    for (let run = 0; run < runs; run += 1) {
      await restore();
      // The copies come on top of the books themselves: 3 copies make four times the invoices, 0
      // leaves them as they are.
      if (copies > 0) await multiplyBooks(books.address, books.folder, copies);
      found.push(await answer());
    }
    return Math.min(...found);
  };
}

async function inBooks<Result>(
  work: (books: TestBooks, keeper: BookKeeper) => Promise<Result>,
): Promise<Result> {
  const books = await openTestBooks(company.siren, { isJudged: false });
  try {
    const keeper = new BookKeeper(books.call);
    await keeper.open(company, first);
    // Awaited here, as otherwise the books would be closed while the work still runs.
    return await work(books, keeper);
  } finally {
    await books.close();
  }
}

/** How much longer it takes when four times as many pieces are concerned at once. */
export async function measureMany(): Promise<boolean> {
  // 200 ms for few and 900 ms for many give 4.5, which passes.
  const tell = (name: string, few: number, many: number) =>
    isWithin(`${name.padEnd(14)}${many.toFixed(0)} ms, `, many / few, most, {
      digits: 1,
      unit: ` times ${few.toFixed(0)} ms`,
    });
  const isOpened = await inBooks(async (books, keeper) => {
    const open = await opening(books, keeper);
    return tell("opening", await open(100), await open(100 * times));
  });
  const isCounted = await inBooks(async (books, keeper) => {
    const count = await counting(books, keeper, 40);
    return tell("oui, toutes", await count(0), await count(times - 1));
  });
  return isOpened && isCounted;
}
