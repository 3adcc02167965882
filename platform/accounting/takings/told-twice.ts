import type { Reader } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { Piece } from "../pieces/facts";
import { groupBy } from "../records/group";
import { add, type Cents, toCents } from "../records/money";
import { heldBy, type SalesShared, type SourceKind } from "../records/sales-sources";
import { type HoldingPiece, lessSentBack } from "./less-sent-back";
import { cashTold } from "./sources-around";

/** Another one whose papers tell of the same days: its owner says once whether these are the same sales. */
export interface ToldTwice {
  readonly own: string;
  readonly holder: { readonly id: string; readonly kind: SourceKind };
  readonly is: "same" | "unknown";
  readonly pieces: readonly HoldingPiece[];
  /** The holder's papers have such sales: by how they were paid, or by their sum where no till tells that. */
  readonly isLikely: boolean;
}

interface Beside {
  readonly id: string;
  readonly name: string;
  readonly own: string;
  readonly own_kind: SourceKind;
  readonly holder: string;
  readonly kind: SourceKind;
  readonly told: SalesShared | null;
  readonly is_approved: boolean;
  readonly amount: number;
  /** What was taken off it since members' banks sent that back. */
  readonly sent_back: number;
  /** As it prints them; of others all that was paid neither in cash nor by voucher or cheque. */
  readonly by_card: number;
  readonly tells_cards: boolean;
  /** What a till that tells its cards leaves untold: orders of a platform, or members' debits. */
  readonly by_others: number;
}

/** In SQL: both tell of the same days. A month's report repeats its own payouts. */
const isBeside = (paper: string, mine: string) => `${paper}.id <> ${mine}.id
  AND ${paper}.doc_date BETWEEN ${mine}.doc_date - 100 AND ${mine}.doc_date + 100
  AND CASE WHEN ${paper}.sales_source_id = ${mine}.sales_source_id
    THEN ${paper}.sold_until BETWEEN ${mine}.sold_from AND ${mine}.sold_until
      AND (${paper}.sold_until < ${mine}.sold_until OR ${paper}.sold_from > ${mine}.sold_from)
    ELSE ${paper}.sold_until >= sold_since(${mine}) AND sold_since(${paper}) <= ${mine}.sold_until END`;

/** What counts the sales of a paper already, by its owner's word; else what he has to be asked about. */
export async function findToldTwice(tx: Reader, piece: Piece): Promise<ToldTwice | undefined> {
  const { facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "sale" || facts.variant !== "invoice")
    return undefined;
  const sold = facts.total;
  if (!sold || sold < 0) return undefined;
  const beside = await tx.all<Beside>(
    `SELECT paper.id, coalesce(paper.metadata->>'invoice_number', party.name) AS name, own.id AS own, own.kind AS own_kind,
       holder.id AS holder, holder.kind, source_says(own, holder.id, mine.sold_until) AS told, paper.amount,
       paper.stage = 'done' AS is_approved,
       CASE paper.metadata #>> '{answers,partly_told,answer}' WHEN 'sent_back' THEN (
         SELECT (extract_json #>> '{montants,ttc}')::numeric FROM source_file WHERE id = paper.source_file_id) - paper.amount
         ELSE 0 END AS sent_back,
       means->>'card' IS NOT NULL AS tells_cards, untold_sales(paper) AS by_others,
       coalesce((means->>'card')::numeric, paper.amount - coalesce((
         SELECT CASE extract_json->>'settlement_channel' WHEN 'company_cash_530'
           THEN ${cashTold} END
         FROM source_file WHERE id = paper.source_file_id), 0)
         - coalesce((means->>'vouchers')::numeric, 0) - coalesce((means->>'cheque')::numeric, 0)) AS by_card
     FROM document mine JOIN sales_source own ON own.id = mine.sales_source_id
     JOIN document paper ON paper.sales_source_id IS NOT NULL AND counts(paper) AND ${isBeside("paper", "mine")}
     JOIN sales_source holder ON holder.id = paper.sales_source_id
     JOIN third_party party ON party.id = paper.third_party_id
     CROSS JOIN LATERAL closing_means(paper) AS means
     WHERE mine.id = $1 ORDER BY paper.sold_until, paper.id`,
    [piece.id],
  );
  const found = [...groupBy(beside, ({ holder }) => holder).values()]
    .flatMap((papers) => asHolder(papers, sold) ?? [])
    .toSorted(
      (one, other) => inOrder.indexOf(one.holder.kind) - inOrder.indexOf(other.holder.kind),
    );
  return found.find(({ is }) => is === "same") ?? found[0];
}

const inOrder: readonly SourceKind[] = ["shop", "till", "receipts"];

function asHolder(papers: readonly Beside[], sold: Cents): ToldTwice | undefined {
  const [one] = papers;
  if (!one || one.told === "other") return undefined;
  const { own, own_kind, holder, kind, told } = one;
  if (own !== holder && !heldBy[own_kind].includes(kind)) return undefined;
  const parts = papers.map(partOf);
  const isOfDebits = own_kind === "debits" && papers.every((paper) => paper.tells_cards);
  const collected = isOfDebits ? lessSentBack(sold, parts) : undefined;
  const held = add(...parts.map(({ part }) => part));
  // What a till leaves untold may be instalments as well, and a shop on the net mostly sells by itself.
  const tellsOrders = own_kind !== "shop" && papers.some((paper) => paper.tells_cards);
  return {
    own,
    holder: { id: holder, kind },
    is: told === "same" ? "same" : "unknown",
    pieces: collected?.map((piece) => takenOff(piece, papers)) ?? parts,
    isLikely:
      kind === "shop" || (tellsOrders ? held > 0.1 * sold : Math.abs(held - sold) <= 0.1 * sold),
  };
}

/** Of a till that prints its cards, platforms and collectors brought what it leaves untold. */
function partOf(paper: Beside): HoldingPiece {
  const { id, name, is_approved, own_kind, amount, sent_back, by_card, by_others, tells_cards } =
    paper;
  const part = own_kind === "cards" ? by_card : (tells_cards ? by_others : amount) + sent_back;
  return { id, name, is_approved, part: toCents(part) };
}

/** What was sent back and came off already needs nobody's word. */
function takenOff({ sentBack, ...piece }: HoldingPiece, papers: readonly Beside[]): HoldingPiece {
  const before = toCents(papers.find(({ id }) => id === piece.id)?.sent_back ?? 0);
  return sentBack === undefined || sentBack === before ? piece : { ...piece, sentBack };
}

/** The last paper of who counts these sales, where the one of these days isn't there yet. */
export const findAwaitedHolder = (tx: Reader, { id }: Piece) =>
  tx.first<{ readonly name: string }>(
    `SELECT coalesce(paper.metadata->>'invoice_number', party.name) AS name
     FROM document mine JOIN sales_source own ON own.id = mine.sales_source_id
     JOIN sales_source holder ON holder.id <> own.id AND source_says(own, holder.id, mine.sold_until) = 'same'
     JOIN document paper ON paper.sales_source_id = holder.id AND counts(paper)
       AND paper.sold_until BETWEEN mine.sold_until - 100 AND sold_since(mine) - 1
     JOIN third_party party ON party.id = paper.third_party_id
     WHERE mine.id = $1 ORDER BY paper.sold_until DESC, paper.id LIMIT 1`,
    [id],
  );

/** Whichever comes first, its owner's word, or what the other one turns out to tell. */
export const toldTwiceTies: TiesOf = (changed) => [
  [
    changed.telling(
      "document",
      ...["amount", "doc_date", "nature", "stage", "sales_source_id", "sold_from", "sold_until"],
    ).ids,
    `SELECT document.id FROM document paper JOIN document ON document.sales_source_id IS NOT NULL
       AND document.doc_date BETWEEN paper.doc_date - 100 AND paper.doc_date + 100 AND ${isBeside("paper", "document")}
     WHERE paper.id = ANY ($) AND paper.sales_source_id IS NOT NULL AND document.stage <> 'reversed'`,
  ],
  [
    changed.telling("sales_source", "answers", "kind").ids,
    `SELECT id FROM document WHERE sales_source_id = ANY ($) AND (${inWork} OR document.stage IN ('done', 'rejected'))`,
  ],
];
