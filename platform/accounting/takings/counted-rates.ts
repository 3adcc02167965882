import { isDeepStrictEqual } from "node:util";
import { asStored, type Reader, type Transaction } from "../core/database";
import type { Row } from "../core/recorded";
import { inWork, type TiesOf } from "../core/ties";
import { answerSql, remember, subjectOf } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import { type CompanyFacts, companyOn } from "../pieces/company-facts";
import { dataWithout } from "../pieces/data";
import type { Answer, Data, Facts, InvoiceFacts, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { readFacts } from "../pieces/read-facts";
import { untaxed, withOperation } from "../qualification/known-treatment";
import { partsOnMargin, secondHand } from "../qualification/second-hand";
import { isUntaxedSale } from "../qualification/untaxed-sales";
import { rateWithin, type TaxedPart, withVatInside } from "../qualification/vat-inside";
import { groupBy } from "../records/group";
import { abs, add, type Cents, formatAmount, noCents, subtract, toCents } from "../records/money";
import { isOfTill } from "../records/settling";
import { soldLines } from "./credited-sales";

/**
 * In SQL: what counts the sale of an invoice, or its rest beside a deposit. Of several papers the first is of its own
 * days.
 */
const countedIn = (invoice: string) =>
  `coalesce(${invoice}.metadata #>> '{answers,invoices_counted,about,0}', (
    SELECT subject FROM jsonb_array_elements_text(${invoice}.metadata #> '{answers,sold_at_till,about}') AS subject
    WHERE subject NOT LIKE '% %' LIMIT 1))`;

interface CountedSale {
  readonly id: string;
  readonly parts: readonly TaxedPart[];
}

/** What the invoices and credit notes tell that this paper counts, each once. */
async function countedSales(tx: Reader, paper: string): Promise<readonly CountedSale[]> {
  const found = await tx.all<{ readonly id: string }>(
    `SELECT min(invoice.id) AS id
     FROM document paper JOIN document invoice ON invoice.doc_date BETWEEN paper.doc_date - 45 AND paper.doc_date + 62
     WHERE paper.id = $1 AND invoice.nature IN ('FACTURE_CLIENT', 'AVOIR_CLIENT') AND ${countedIn("invoice")} = paper.id
       -- What was sold since is likely on the next paper, once that is there.
       AND (invoice.doc_date <= paper.sold_until OR EXISTS (
         SELECT FROM document later WHERE later.sales_source_id = paper.sales_source_id AND later.sold_until > paper.sold_until AND counts(later)))
       AND (invoice.stage IN ('rejected', 'reversed') OR ${answerSql("invoice", "invoices_counted")} = 'deposit' AND counts(invoice))
     GROUP BY invoice.third_party_id, coalesce(invoice.metadata->>'invoice_number', invoice.id), invoice.amount`,
    [paper],
  );
  const ids = found.map(({ id }) => id);
  const sales: CountedSale[] = [];
  for (const invoice of await loadPieces(tx, ids)) {
    const facts = readFacts(invoice.nature, await dataWithout(tx, invoice, "invoices_counted"));
    if (facts.kind !== "invoice") continue;
    const parts = soldLines(facts).map(({ vatRate, net, vat }) => ({
      vatRate,
      size: add(net, vat),
    }));
    sales.push({ id: invoice.id, parts });
  }
  return sales;
}

export const countsInvoices = async (tx: Reader, paper: string): Promise<boolean> =>
  (await countedSales(tx, paper)).length > 0;

/** What the answer tells of the sales that have no invoice; nothing where it tells no rate. */
function restParts({ answer, margin }: Answer, rest: Cents): readonly TaxedPart[] | undefined {
  if (margin) return partsOnMargin(rest, toCents(margin.cost), margin.vatRate);
  const vatRate = answer === "exempt" ? 0 : rateWithin(answer);
  return Number.isNaN(vatRate) ? undefined : [{ vatRate, size: rest }];
}

/** The whole at the rates of these sales, and what they leave of it at its own. */
function taxedParts({ total = noCents }: InvoiceFacts, told: Answer, sold: readonly TaxedPart[]) {
  const sum = sold.reduce((all, { size }) => all + size, 0);
  const rest = restParts(told, Math.max(0, total - sum) as Cents) ?? [];
  return [...groupBy([...rest, ...sold], (part) => part.vatRate)].flatMap(([rate, alike]) => {
    const size = alike.reduce((all, part) => all + part.size, 0);
    return size === 0 ? [] : { vatRate: rate, size };
  });
}

/**
 * The answer to a paper without VAT that adds up sales, at the rates of the invoices that it counts: what was told is
 * for the rest, also where some are left to invoices of their own. Nothing where it says so already.
 */
async function renewed(tx: Reader, piece: Piece, told: Answer): Promise<Answer | undefined> {
  const { id, nature, read } = piece;
  if (!restParts(told, noCents)) return undefined;
  const sales = await countedSales(tx, id);
  const own = await dataWithout(tx, piece, "untaxed_sale");
  const facts = readFacts(nature, own);
  if (facts.kind !== "invoice") return undefined;
  const parts = taxedParts(
    facts,
    told,
    sales.flatMap((one) => one.parts),
  );
  const isExempt = parts.every((part) => part.vatRate === 0);
  const data: Data = asStored(isExempt ? withOperation(own, untaxed) : withVatInside(facts, parts));
  if (isDeepStrictEqual(data, told.data)) return undefined;
  const about = [...subjectOf("untaxed_sale", read), ...sales.map((one) => one.id)];
  return { ...told, about, data };
}

const isUntaxedPaper = ({ read }: Piece) =>
  read.kind === "invoice" && isUntaxedSale(read) && isOfTill(read.receiver?.name);

/**
 * What was told of the paper before it of the same till or service: its owner is asked once, or each time where he sells
 * second-hand goods.
 */
async function toldBefore(
  tx: Reader,
  piece: Piece,
  company: CompanyFacts | undefined,
): Promise<Answer | undefined> {
  const { id, facts } = piece;
  const last = await tx.first<{ readonly answer: string }>(
    `SELECT answer FROM document mine JOIN document other USING (sales_source_id)
     CROSS JOIN LATERAL (SELECT ${answerSql("other", "untaxed_sale")} AS answer) AS told
     WHERE mine.id = $1 AND other.id <> mine.id AND counts(other) AND other.metadata->'answers' ? 'untaxed_sale'
       AND (answer IN ('exempt', '${secondHand}') OR answer LIKE 'included%')
     ORDER BY answer = '${secondHand}' DESC, abs(other.doc_date - mine.doc_date) LIMIT 1`,
    [id],
  );
  if (last) return last.answer === secondHand ? undefined : last;
  // Its own sales need no reason, and those of its invoices may bear VAT.
  const isExempt = companyOn(company, facts.date)?.sellsExempt && (await countsInvoices(tx, id));
  return isExempt ? { answer: "exempt" } : undefined;
}

/** Its invoices come before it or after, and may be put right. Tells whether something changed. */
export async function followCountedRates(
  tx: Transaction,
  piece: Piece,
  company: CompanyFacts | undefined,
): Promise<boolean> {
  if (!isUntaxedPaper(piece)) return false;
  const told = piece.answers.untaxed_sale ?? (await toldBefore(tx, piece, company));
  const answer = told && (await renewed(tx, piece, told));
  if (answer) await remember(tx, piece.id, "untaxed_sale", answer);
  return answer !== undefined;
}

const vatOf = (facts: Facts) =>
  facts.kind === "invoice" ? add(...facts.lines.map(({ vat }) => vat)) : noCents;

/** Rates that changed since the paper was approved; without an answer it was without VAT for good. */
export async function changedRatesQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  if (!isUntaxedPaper(piece)) return [];
  const told = piece.answers.untaxed_sale ?? { answer: "exempt" };
  const answer = await renewed(tx, piece, told);
  if (!answer) return [];
  const own = await dataWithout(tx, piece, "untaxed_sale");
  const vat = vatOf(readFacts(piece.nature, { ...own, ...answer.data }));
  const difference = subtract(vat, vatOf(piece.facts));
  if (difference === 0) return [];
  const sum = `${formatAmount(abs(difference))} de TVA`;
  const wrong = difference > 0 ? `il manque ${sum}` : `${sum} sont en trop`;
  return [
    raise(
      "part_changed",
      `Les factures que comprend cette pièce sans TVA ont changé\u00a0: ${wrong}. La comptabiliser à nouveau\u00a0?`,
      {
        about: [String(vat)],
        ...choices(
          { value: "again", label: "Oui, corriger la TVA" },
          { value: "keep", label: "Non, laisser la TVA ainsi" },
        ),
      },
    ),
  ];
}

const countingOf = ({ metadata }: Row): unknown[] => {
  const { invoices_counted, sold_at_till } = Object(Object(metadata).answers);
  return [invoices_counted, sold_at_till].flatMap((answer) => Object(answer).about ?? []);
};

const tellsVat = ({ metadata }: Row) => "untaxed_sale" in Object(Object(metadata).answers);

export const countedRatesTies: TiesOf = (changed) => [
  // It may take what the paper before had until then.
  [
    changed.telling("document", "amount", "stage", "sales_source_id", "sold_until").ids,
    `SELECT document.id FROM document later JOIN document USING (sales_source_id)
     WHERE later.id = ANY ($) AND document.sold_until BETWEEN later.sold_until - 45 AND later.sold_until - 1
       AND document.metadata->'answers' ? 'untaxed_sale' AND (${inWork} OR document.stage = 'done')`,
  ],
  [
    changed.telling("document", "metadata", "amount", "stage").rows.flatMap(countingOf),
    `SELECT document.id FROM document WHERE id = ANY ($) AND (${inWork} OR stage = 'done')`,
  ],
  // Nothing else changes of an invoice that is put right while it is aside.
  [
    changed.telling("source_file", "extract_json").ids,
    `SELECT document.id FROM document invoice JOIN document ON document.id = ${countedIn("invoice")}
     WHERE invoice.source_file_id = ANY ($) AND (${inWork} OR document.stage = 'done')`,
  ],
  // One answer does for all that wait.
  [
    changed
      .telling("document", "metadata")
      .rows.flatMap((row) => (tellsVat(row) ? (row.sales_source_id ?? []) : [])),
    `SELECT document.id FROM document WHERE sales_source_id = ANY ($) AND ${inWork}`,
  ],
];
