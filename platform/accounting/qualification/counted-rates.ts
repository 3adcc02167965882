import { isDeepStrictEqual } from "node:util";
import { asStored, type Reader, type Transaction } from "../core/database";
import type { Row } from "../core/recorded";
import { inWork, type TiesOf } from "../core/ties";
import { remember, subjectOf } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Answer, Facts, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { readFacts } from "../pieces/read-facts";
import { groupBy } from "../records/group";
import { abs, add, formatAmount, noCents, subtract } from "../records/money";
import { rateWithin, withVatInside } from "./vat-inside";

/** In SQL: what counts the sale of an invoice that was put aside for it; others beside it hold the rest of its month. */
const isCountedIn = (invoice: string, paper: string) =>
  `(${invoice}.metadata #>> '{answers,invoices_counted,about,0}' = ${paper}
    OR coalesce(${invoice}.metadata #> '{answers,sold_at_till,about}' ? ${paper}, false))`;

/** The invoices that were put aside because this paper counts them. */
export const countedBy = async (tx: Reader, paper: string): Promise<readonly Piece[]> => {
  const found = await tx.all<{ readonly id: string }>(
    `SELECT invoice.id FROM document paper JOIN document invoice
       ON invoice.doc_date BETWEEN paper.doc_date - 45 AND paper.doc_date + 62 AND ${isCountedIn("invoice", "paper.id")}
     WHERE paper.id = $1 AND invoice.nature = 'FACTURE_CLIENT' AND invoice.stage = 'rejected'`,
    [paper],
  );
  return loadPieces(
    tx,
    found.map(({ id }) => id),
  );
};

const isId = (subject: string) => !subject.includes(" ");

/**
 * The answer to a paper without VAT that adds up sales, at the rates of the invoices that it counts: the one that was
 * told is for the rest. Nothing where it says so already.
 */
async function changedRates(tx: Reader, piece: Piece): Promise<Answer | undefined> {
  const { id, nature, read, data, answers } = piece;
  const told = answers.untaxed_sale;
  const vatRate = rateWithin(told?.answer);
  if (!told || Number.isNaN(vatRate) || read.kind !== "invoice") return undefined;
  const invoices = await countedBy(tx, id);
  if (invoices.length === 0 && !told.about?.some(isId)) return undefined;
  // Others may count a part of it by themselves.
  const left = answers.partly_told?.data;
  const untaxed = left ? readFacts(nature, { ...data, ...left }) : read;
  if (untaxed.kind !== "invoice") return undefined;
  const lines = invoices.flatMap(({ facts }) => (facts.kind === "invoice" ? facts.lines : []));
  const sold = lines.map((line) => ({ vatRate: line.vatRate, size: add(line.net, line.vat) }));
  const sum = sold.reduce((all, { size }) => all + size, 0);
  const rest = { vatRate, size: Math.max(0, (untaxed.total ?? 0) - sum) };
  const parts = [...groupBy([rest, ...sold], (part) => part.vatRate)].map(([rate, alike]) => ({
    vatRate: rate,
    size: alike.reduce((all, { size }) => all + size, 0),
  }));
  const taxed = parts.filter(({ size }) => size > 0);
  const renewed = asStored(withVatInside(untaxed, taxed));
  if (isDeepStrictEqual(renewed, told.data)) return undefined;
  const about = [...subjectOf("untaxed_sale", read), ...invoices.map((invoice) => invoice.id)];
  return { ...told, about, data: renewed };
}

/** Its invoices come before it or after, and may be put right. Tells whether something changed. */
export async function followCountedRates(tx: Transaction, piece: Piece): Promise<boolean> {
  const answer = await changedRates(tx, piece);
  if (answer) await remember(tx, piece.id, "untaxed_sale", answer);
  return answer !== undefined;
}

const vatOf = (facts: Facts) =>
  facts.kind === "invoice" ? add(...facts.lines.map(({ vat }) => vat)) : noCents;

/** The same of a paper that was approved. */
export async function changedRatesQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const answer = await changedRates(tx, piece);
  if (!answer) return [];
  const vat = vatOf(readFacts(piece.nature, { ...piece.data, ...answer.data }));
  const difference = subtract(vat, vatOf(piece.facts));
  if (difference === 0) return [];
  const sum = `${formatAmount(abs(difference))} de TVA`;
  const wrong = difference > 0 ? `il manque ${sum}` : `${sum} sont en trop`;
  return [
    raise(
      "payment_counted",
      `Cette pièce sans TVA comprend des factures à d’autres taux que le reste de ses ventes\u00a0: ${wrong}. La comptabiliser à nouveau\u00a0?`,
      {
        about: [String(vat)],
        ...choices(
          { value: "again", label: "Oui, aux taux de ces factures" },
          { value: "keep", label: "Non, la laisser ainsi" },
        ),
      },
    ),
  ];
}

const countingOf = ({ metadata }: Row): unknown[] => {
  const { invoices_counted, sold_at_till } = Object(Object(metadata).answers);
  return [invoices_counted, sold_at_till].flatMap((answer) => Object(answer).about ?? []);
};

export const countedRatesTies: TiesOf = (changed) => [
  [
    changed.telling("document", "metadata", "amount", "stage").rows.flatMap(countingOf),
    `SELECT id FROM document WHERE id = ANY ($) AND (${inWork} OR stage = 'done') AND metadata->'answers' ? 'untaxed_sale'`,
  ],
];
