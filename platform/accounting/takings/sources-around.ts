import type { Reader } from "../core/database";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { isNamedBy, saysPaidByCard } from "../records/bank-texts";
import { addDays, type Day, endOfMonth, startOfMonth } from "../records/days";
import {
  type DepositsCounted,
  heldBy,
  type InvoicesCounted,
  isDesk,
  type SourceKind,
} from "../records/sales-sources";

/** What adds up sales: its paper of some days. */
export interface Takings {
  readonly id: string;
  readonly name: string;
  readonly date: Day;
  readonly since: Day;
  readonly until: Day;
  readonly amount: number;
  readonly is_approved: boolean;
  /** Nobody wanted to say whether another one has the same sales. */
  readonly is_left: boolean;
}

/** A till, a card service or a shop on the net, as an invoice sees it. */
export interface Source {
  readonly id: string;
  readonly kind: SourceKind;
  readonly name: string;
  /** What its papers call it. */
  readonly says: string;
  /** What its owner said for the day of the invoice. */
  readonly which: InvoicesCounted | null;
  readonly deposits: DepositsCounted | null;
  /** Others of which he said whether they have the same sales. */
  readonly compared: readonly string[];
  readonly papers: readonly Takings[];
}

/** In SQL: a paper that adds up sales, and counts them. */
export const addsUp = (paper: string) =>
  `${paper}.sales_source_id IS NOT NULL AND counts(${paper})`;

/** In SQL: what its file says was paid in cash, if that is a sum. */
export const cashTold = `jsonb_path_query_first(extract_json, '$.paid_in_cash ? (@.type() == "number")')::numeric`;

const isNamed = (piece: string) => `EXISTS (
  SELECT FROM third_party WHERE id = ${piece}.third_party_id AND NOT is_of_till(name))`;

/** In SQL: it was sold to a customer who has a name. */
export const isBilled = (piece: string) =>
  `${piece}.nature = 'FACTURE_CLIENT' AND ${isNamed(piece)}`;

/** The same, or it was given back. */
export const isBilledOrCredited = (piece: string) =>
  `${piece}.nature IN ('FACTURE_CLIENT', 'AVOIR_CLIENT') AND ${isNamed(piece)}`;

/** The same, or it was paid ahead: all that tells of sales to customers with a name. */
export const isOfCustomer = (piece: string) =>
  `${piece}.nature IN ('FACTURE_CLIENT', 'AVOIR_CLIENT', 'ACOMPTE_CLIENT') AND ${isNamed(piece)}`;

export const isAround = (paper: string, invoice: string) =>
  `${paper}.doc_date BETWEEN ${invoice}.doc_date - 62 AND ${invoice}.doc_date + 45`;

/** In SQL: what is known of one without its owner's word. */
export const sourceColumns =
  "source.kind, source.name, concat_ws(' ', source.name, array_to_string(source.known_as, ' ')) AS says";

export const sourcesAround = (tx: Reader, invoice: string) =>
  tx.all<Source>(
    `SELECT source.id, ${sourceColumns},
       source_says(source, 'invoices', mine.doc_date) AS which,
       source_says(source, 'deposits', mine.doc_date) AS deposits,
       jsonb_path_query_array(source.answers, '$[*].about') AS compared,
       jsonb_agg(jsonb_build_object('id', paper.id, 'amount', paper.amount, 'date', paper.doc_date, 'since', sold_since(paper), 'until', paper.sold_until,
         'is_approved', paper.stage = 'done', 'is_left', coalesce(paper.metadata->'skipped_blockings' @> '[{"code": "sales_told_twice"}]', false), 'name', coalesce(paper.metadata->>'invoice_number', party.name))
         ORDER BY paper.sold_until, paper.id) AS papers
     FROM document mine JOIN document paper ON ${isAround("paper", "mine")} AND ${addsUp("paper")}
     JOIN sales_source source ON source.id = paper.sales_source_id
     JOIN third_party party ON party.id = paper.third_party_id
     WHERE mine.id = $1 AND ${isOfCustomer("mine")}
     GROUP BY mine.id, source.id
     -- What leaves this very invoice out counts the others.
     HAVING NOT bool_or(coalesce(paper.metadata #> '{answers,partly_told,about}' ? mine.id, false)) ORDER BY min(paper.created_at), source.id`,
    [invoice],
  );

/** Whether a till has all of it is asked first: then nobody has to tell whose invoices it counts. */
export const mayBeHeld = (own: Source, around: readonly Source[]) =>
  around.some(
    (other) =>
      heldBy[own.kind].includes(other.kind) &&
      !own.compared.includes(other.id) &&
      other.papers.some(({ since, until }) =>
        own.papers.some((paper) => !paper.is_left && since <= paper.until && until >= paper.since),
      ),
  );

/** It tells of days of this month. */
export const isOfMonth = ({ since, until }: Takings, day: Day) =>
  since <= endOfMonth(day) && until >= startOfMonth(day);

/** In SQL: the same. */
export const tellsOfMonth = (paper: string, invoice: string) =>
  `${paper}.sold_until >= date_trunc('month', ${invoice}.doc_date)
   AND sold_since(${paper}) < date_trunc('month', ${invoice}.doc_date) + interval '1 month'`;

/**
 * The papers that may have a sale of this day, the likeliest first: the next one, for who closes by the week or the month,
 * or that of the days before, as the last one of a month may end before the month does.
 */
export function holding(papers: readonly Takings[], day: Day): readonly Takings[] {
  const last = papers.filter(({ until }) => until < day && until >= addDays(day, -6)).toReversed();
  const found = [...papers.filter(({ until }) => until >= day), ...last];
  return found.length > 0 ? found : papers;
}

export const otherwisePaid = /\b(esp[eè]ces|ch[eè]que)\b/i;
/** "Séjour, réglé via Booking.com" */
export const paidThrough = /\b(pay|r[eé]gl)[eé]e?s? (via|par l.interm[eé]diaire)\b/i;

/** Whether it was paid there, by what it says itself; nothing where it doesn't. */
export function wasPaidThere(
  { label = "", date, dueDate, settlementChannel }: InvoiceFacts,
  { kind, says }: Pick<Source, "kind" | "says">,
  data: Piece["data"],
): boolean | undefined {
  const isPlatform = kind === "platform";
  if (isPlatform && isNamedBy(label, says)) return true;
  if (saysPaidByCard(label)) return !isPlatform;
  if (paidThrough.test(label)) return false;
  const isOtherwise = settlementChannel === "company_cash_530" || otherwisePaid.test(label);
  if (isOtherwise) return isDesk(kind);
  if (Object(data?.facture).is_paid === true) return !isPlatform;
  return dueDate && date && dueDate > date ? false : undefined;
}
