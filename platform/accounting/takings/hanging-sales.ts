import type { Reader } from "../core/database";
import type { Changed, TiesOf } from "../core/ties";
import { advanceLines } from "../pieces/amount-lines";
import type { Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { findBilledPayouts } from "./billed-payouts";
import { type Counted, findCounted } from "./counted-by-source";
import { addsUp, isAround, isOfCustomer, tellsOfMonth } from "./sources-around";

/** A customer's invoice or deposit that may be among the sales of a till, a card service or a shop: nobody has said so yet. */
export type Hanging = Extract<Counted, { readonly is: "unknown" | "unknown deposits" }> & {
  readonly invoice: Piece;
  readonly name: string;
};

/** In SQL: a deposit, or an invoice that takes one off. */
const hasDeposit = (invoice: string) => `(${invoice}.nature = 'ACOMPTE_CLIENT' OR EXISTS (
  SELECT FROM source_file WHERE id = ${invoice}.source_file_id
    AND extract_json @? '${advanceLines}'))`;

/** In SQL: a paper and a sale of its days of which its source may have to be asked. Most have answered long ago. */
const besides = (
  paper: string,
  invoice: string,
) => `${addsUp(paper)} AND ${isAround(paper, invoice)}
  AND ${invoice}.nature <> 'AVOIR_CLIENT' AND ${isOfCustomer(invoice)} AND ${tellsOfMonth(paper, invoice)}
  AND (counts(${invoice}) OR ${invoice}.stage = 'rejected' AND ${invoice}.metadata #>> '{answers,invoices_counted,answer}' = 'reject')
  AND (source_says(source, 'invoices', ${invoice}.doc_date) IS NULL
    OR source_says(source, 'deposits', ${invoice}.doc_date) IS NULL AND ${hasDeposit(invoice)})
  -- Former versions asked each invoice, and some were left so.
  AND NOT coalesce(${invoice}.metadata->'skipped_blockings' @> '[{"code": "invoices_counted"}]', false)`;

/** What was billed for a payout asks itself whether a closing has these sales. */
const isForPayout = async (tx: Reader, invoice: Piece) =>
  invoice.answers.payout_billed?.answer !== "keep" &&
  (await findBilledPayouts(tx, invoice)) !== undefined;

/**
 * The first sale of its days that hangs on what nobody has said of its source. Each paper looks for itself, by the rule
 * that counts these sales later: what that one leaves alone silences nobody.
 */
export async function findHanging(tx: Reader, paper: string): Promise<Hanging | undefined> {
  const beside = await tx.all<{ readonly id: string; readonly name: string; readonly own: string }>(
    `SELECT invoice.id, piece_name(invoice) AS name, source.id AS own
     FROM document paper JOIN sales_source source ON source.id = paper.sales_source_id
     JOIN document invoice ON ${besides("paper", "invoice")}
     WHERE paper.id = $1 ORDER BY invoice.nature = 'ACOMPTE_CLIENT', invoice.doc_date, invoice.id`,
    [paper],
  );
  for (const { id, name, own } of beside) {
    const [invoice] = await loadPieces(tx, [id]);
    const counted = invoice && (await findCounted(tx, invoice));
    if (!invoice || counted?.source.id !== own) continue;
    const isOpen = counted.is === "unknown" || counted.is === "unknown deposits";
    if (isOpen && !(await isForPayout(tx, invoice))) return { ...counted, invoice, name };
  }
  return undefined;
}

const asked = (paper: string, field: string) =>
  `${paper}.blocking_reasons #>> '{0,details,context,${field}}'`;

/** Of which source they are, and of which day, also those that are gone. */
const papersIn = (changed: Changed) =>
  changed
    .telling(
      "document",
      ...["doc_date", "nature", "stage", "sales_source_id", "sold_from", "sold_until"],
    )
    .rows.flatMap(({ sales_source_id: source, doc_date }) =>
      source && doc_date ? `${source} ${doc_date}` : [],
    );

export const hangingTies: TiesOf = (changed) => [
  // A sale of its days came, or says something else. Who asks about an earlier one goes on.
  [
    [
      ...changed.telling(
        "document",
        ...["amount", "doc_date", "nature", "stage", "third_party_id", "metadata"],
      ).ids,
      ...changed.in("reconciliation_item").values("doc_id"),
    ],
    `SELECT document.id FROM document invoice JOIN (document JOIN sales_source source ON source.id = sales_source_id)
       ON ${besides("document", "invoice")}
     WHERE invoice.id = ANY ($) AND (${asked("document", "sold_on")} < to_char(invoice.doc_date, 'YYYY-MM-DD')
       AND document.blocking_reasons #>> '{0,code}' = 'invoices_counted') IS NOT TRUE`,
  ],
  [
    changed.in("document").ids,
    `SELECT id FROM document WHERE blocking_reasons IS NOT NULL AND sales_source_id IS NOT NULL
       AND ${asked("document", "other_document_id")} = ANY ($)`,
  ],
  // An invoice is asked about by one of them after the other: the till comes first.
  [
    papersIn(changed),
    `SELECT document.id FROM unnest($::text[]) AS told
     CROSS JOIN LATERAL (SELECT split_part(told, ' ', 1) AS own, split_part(told, ' ', 2)::date AS day) AS paper
     JOIN document invoice ON invoice.doc_date BETWEEN paper.day - 45 AND paper.day + 62
     JOIN (document JOIN sales_source source ON source.id = sales_source_id) ON ${besides("document", "invoice")}
     -- The next one of its own goes on from it.
     WHERE source.id <> paper.own OR document.sold_until BETWEEN paper.day AND paper.day + 3`,
  ],
  [
    changed.telling("sales_source", "answers", "kind").ids,
    `SELECT document.id FROM document WHERE sales_source_id = ANY ($) AND blocking_reasons IS NOT NULL
     UNION SELECT document.id FROM document JOIN sales_source source ON source.id = sales_source_id
       JOIN document invoice ON ${besides("document", "invoice")} WHERE cardinality($::text[]) > 0`,
  ],
];
