import { isDeepStrictEqual } from "node:util";
import { asStored, type Reader, type Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import { forget, piecesIn, remember, subjectOf } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import { dataWithout } from "../pieces/data";
import type { Data, InvoiceFacts, Piece } from "../pieces/facts";
import { lessSales } from "../pieces/less-sales";
import { loadPieces } from "../pieces/load";
import { readFacts } from "../pieces/read-facts";
import { groupBy } from "../records/group";
import { add, type Cents, formatAmount, noCents, subtract, toCents } from "../records/money";
import { isEnded } from "../records/stages";

/** What a statement says without the sales that invoices of these customers count; nothing once none does. */
async function restOf(tx: Reader, read: InvoiceFacts, ids: readonly string[]) {
  const invoices = (await loadPieces(tx, ids)).filter(({ stage }) => !isEnded(stage));
  const lines = invoices.flatMap(({ facts }) => (facts.kind === "invoice" ? facts.lines : []));
  // Taken off one by one, each of many would leave a cent.
  const parts = [...groupBy(lines, ({ vatRate }) => vatRate)].map(([vatRate, own]) => ({
    amount: add(...own.flatMap(({ net, vat }) => [net, vat])),
    vatRate,
  }));
  return invoices.length > 0 ? asStored(lessSales(read, parts)) : undefined;
}

const invoicesOf = ({ answers }: Piece) =>
  answers.partly_told?.answer === "invoiced" ? piecesIn(answers.partly_told) : [];

/** What members' banks sent back is no sale, though a till's closing had counted it: all that was, each time. */
export async function takeOffSentBack(tx: Transaction, piece: Piece, sum: Cents) {
  const { id, nature, read } = piece;
  const own = readFacts(nature, await dataWithout(tx, piece, "partly_told"));
  if (own.kind !== "invoice") return;
  const data = lessSales(own, [{ amount: sum }]);
  const about = subjectOf("partly_told", read);
  await remember(tx, id, "partly_told", { answer: "sent_back", about, data });
}

export const alreadySentBack = ({ answers, read, facts }: Piece): Cents =>
  answers.partly_told?.answer === "sent_back" && read.kind === "invoice" && facts.kind === "invoice"
    ? subtract(read.total ?? noCents, facts.total ?? noCents)
    : noCents;

async function changedRest(tx: Reader, piece: Piece): Promise<Data | "whole" | undefined> {
  const ids = invoicesOf(piece);
  if (ids.length === 0 || piece.read.kind !== "invoice") return undefined;
  const data = await restOf(tx, piece.read, ids);
  if (!data) return "whole";
  return isDeepStrictEqual(data, piece.answers.partly_told?.data) ? undefined : data;
}

/** Its invoices may be put right, or go. Tells whether something changed. */
export async function followInvoicedSales(tx: Transaction, piece: Piece): Promise<boolean> {
  const rest = await changedRest(tx, piece);
  if (!rest) return false;
  if (rest === "whole") await forget(tx, piece.id, "partly_told");
  else {
    const told = { ...piece.answers.partly_told, answer: "invoiced", data: rest };
    await remember(tx, piece.id, "partly_told", told);
  }
  return true;
}

/** Of a statement that was approved, its owner is asked to book it anew. */
export async function changedRestQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const rest = await changedRest(tx, piece);
  if (!rest || piece.read.kind !== "invoice") return [];
  const left = rest === "whole" ? piece.read.total : toCents(Object(rest.montants).ttc);
  const sum = formatAmount(left ?? noCents);
  return [
    raise(
      "part_changed",
      `Des factures qui comptaient une partie de ces ventes ont changé\u00a0: il en reste ${sum} à compter ici. Comptabiliser cette pièce à nouveau\u00a0?`,
      {
        about: [...invoicesOf(piece), String(left)],
        ...choices(
          { value: "again", label: `Oui, pour ${sum}` },
          { value: "keep", label: "Non, la laisser ainsi" },
        ),
      },
    ),
  ];
}

/** Also of statements that were approved. */
export const restOfSalesTies: TiesOf = (changed) => [
  [
    changed.telling("document", "amount", "stage").ids,
    `SELECT document.id FROM document invoice JOIN document
       ON document.doc_date BETWEEN invoice.doc_date - 31 AND invoice.doc_date + 80
       AND document.metadata #> '{answers,partly_told,about}' ? invoice.id
     WHERE invoice.id = ANY ($) AND invoice.nature = 'FACTURE_CLIENT'`,
  ],
];
