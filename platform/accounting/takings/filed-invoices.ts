/*
 * Works out which part of a till's, card service's or shop's paper is already declared through
 * invoices of a filed month, and keeps the remainder as the paper's `partly_told` answer.
 * `findFiled` reads and calculates without writing; `followFiled` compares its result with the
 * stored answer, then remembers, forgets or leaves it. Papers of one source and month are taken in
 * a fixed order, so that a later one leaves out just what earlier ones have not.
 */
import { isDeepStrictEqual } from "node:util";
import { asStored, type Reader, type Transaction } from "../core/database";
import { isVatDeclared } from "../periods/locks";
import { answerSql, forget, remember, subjectOf } from "../pieces/answers";
import type { Data, InvoiceFacts, Piece } from "../pieces/facts";
import { lessSales } from "../pieces/less-sales";
import { loadPieces, loadPiecesOf } from "../pieces/load";
import type { Day } from "../records/days";
import { groupBy } from "../records/group";
import { add, type Cents, noCents, subtract } from "../records/money";
import { isCountedBy } from "./counted-by-source";
import { creditedInvoice, soldLines } from "./credited-sales";
import {
  isBilledOrCredited,
  type Source,
  sourceColumns,
  type Takings,
  tellsOfMonth,
} from "./sources-around";

interface Filed {
  readonly invoices: readonly string[];
  /** What the paper tells without them; none where they hold all of it. */
  readonly rest: Data | undefined;
}

/**
 * A row holds the invoice together with the columns of its source, so it can be handed to
 * `isCountedBy` as that source.
 */
interface Invoice extends Pick<Source, "which" | "kind" | "says"> {
  readonly id: string;
  readonly date: Day;
}

/** Whether an invoice stays as it was declared: papers that nobody has approved yet leave it out. */
export const staysAsFiled = async (
  tx: Reader,
  { facts }: Pick<Piece, "facts">,
  papers: readonly Pick<Takings, "is_approved">[],
) =>
  !papers.some((one) => one.is_approved) &&
  (await isVatDeclared(tx, ("date" in facts && facts.date) || ""));

const grossOf = ({ lines }: InvoiceFacts) => add(...lines.flatMap(({ net, vat }) => [net, vat]));

/**
 * What was read of a paper less what its facts count is what it left out: 1200 read and 900
 * counted gives 300. A rejected paper counts nothing, so its whole total is left out.
 */
const totalOf = ({ read }: Piece) => (read.kind === "invoice" && read.total) || noCents;
const countedOf = ({ facts, stage }: Piece) =>
  facts.kind === "invoice" && stage !== "rejected" ? grossOf(facts) : noCents;

/**
 * What a till, a card service or a shop tells of a month whose return is filed: its invoices stay as they were declared,
 * and a paper that comes later counts what they lack. Who buys on account is billed on the month's last day.
 */
export async function findFiled(tx: Reader, piece: Piece): Promise<Filed | undefined> {
  const { id, read, answers } = piece;
  if (read.kind !== "invoice" || read.variant !== "invoice" || read.side !== "sale")
    return undefined;
  // An owner's answer "invoiced" goes before this calculation, and a paper without a date or with
  // a total of zero has nothing to divide.
  if (!read.date || !read.total || answers.partly_told?.answer === "invoiced") return undefined;
  const around = await tx.all<Invoice>(
    `SELECT invoice.id, invoice.doc_date AS date, ${sourceColumns}, source_says(source, 'invoices', invoice.doc_date) AS which
     FROM document paper JOIN sales_source source ON source.id = paper.sales_source_id
     JOIN document invoice ON ${isBilledOrCredited("invoice")} AND invoice.stage = 'done'
       AND invoice.doc_date BETWEEN paper.doc_date - 62 AND paper.doc_date + 31 AND ${tellsOfMonth("paper", "invoice")}
     WHERE paper.id = $1 ORDER BY invoice.doc_date, invoice.id`,
    [id],
  );
  // The loaded pieces come without their source, so the map finds it again by the invoice's id.
  const sources = new Map(around.map((one) => [one.id, one]));
  const invoices: Piece[] = [];
  for (const invoice of await loadPieces(tx, [...sources.keys()])) {
    const source = sources.get(invoice.id);
    if (!source || !(await isVatDeclared(tx, source.date))) continue;
    if (!(await isCountedBy(tx, invoice, source))) continue;
    // A credit note is taken along only if the invoice that it credits is found.
    if (invoice.nature === "FACTURE_CLIENT" || (await creditedInvoice(tx, invoice))) {
      invoices.push(invoice);
    }
  }
  if (invoices.length === 0) return undefined;
  // Earlier papers of the month have left out theirs.
  const before = await tx.all<{ readonly id: string }>(
    `SELECT paper.id FROM document mine JOIN document paper USING (sales_source_id)
     WHERE mine.id = $1 AND date_trunc('month', paper.sold_until) = date_trunc('month', mine.sold_until)
       AND (paper.sold_until, paper.created_at, paper.id) < (mine.sold_until, mine.created_at, mine.id)
       -- Its copy has left out nothing.
       AND (counts(paper) OR ${answerSql("paper", "invoices_counted")} = 'reject')`,
    [id],
  );
  const leftOut = (await loadPiecesOf(tx, before)).map((one) =>
    subtract(totalOf(one), countedOf(one)),
  );
  const lines = invoices.flatMap(({ facts }) => (facts.kind === "invoice" ? soldLines(facts) : []));
  const all = add(...lines.flatMap(({ net, vat }) => [net, vat]));
  // Say the invoices hold 500 and earlier papers left out 300: 200 remain for this one. If its own
  // total is 150, it leaves out 150, and the other 50 wait for a later paper.
  const own = Math.min(read.total, subtract(all, add(...leftOut))) as Cents;
  if (own <= 0) return undefined;
  const about = invoices.map((one) => one.id);
  if (own === read.total) return { invoices: about, rest: undefined };
  // The part left out is spread over the VAT rates by their weight in the invoices. With 300 to
  // leave out of 500, of which 400 are at 20 % and 100 at 10 %, the shares are 240 and 60, each
  // rounded to a cent.
  const parts = [...groupBy(lines, ({ vatRate }) => vatRate)].map(([vatRate, alike]) => ({
    vatRate,
    amount: Math.round((own * add(...alike.flatMap(({ net, vat }) => [net, vat]))) / all) as Cents,
  }));
  return { invoices: about, rest: asStored(lessSales(read, parts)) };
}

/** Tells whether something changed. */
export async function followFiled(tx: Transaction, piece: Piece): Promise<boolean> {
  const { id, answers, read } = piece;
  const told = answers.partly_told;
  const filed = await findFiled(tx, piece);
  // No rest means that no filed invoice matters here, or that the invoices hold the whole paper.
  // Only an answer "filed" is withdrawn then; one with another value stays.
  if (!filed?.rest) {
    if (told?.answer === "filed") await forget(tx, id, "partly_told");
    return told?.answer === "filed";
  }
  // An equal remainder is not written again, so a second run over unchanged papers tells that
  // nothing changed.
  if (isDeepStrictEqual(told?.data, filed.rest)) return false;
  const about = [...subjectOf("partly_told", read), ...filed.invoices];
  await remember(tx, id, "partly_told", { answer: "filed", about, data: filed.rest });
  return true;
}
