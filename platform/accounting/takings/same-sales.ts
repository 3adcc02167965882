import { anyOf, json, type Reader, type Transaction } from "../core/database";
import { type RowChange, rowOf } from "../core/recorded";
import { wasTakenBack } from "../core/reversed";
import type { TiesOf } from "../core/ties";
import { answerSql, forget, toldApart } from "../pieces/answers";
import type { Piece } from "../pieces/facts";
import { isNamedBy } from "../records/bank-texts";
import { add, type Cents, noCents, subtract, toCents, toEuros } from "../records/money";
import { type InTill, withAnswer } from "../records/sales-sources";
import { isCardStatement, monthOf } from "./card-statements";
import { findMisplacedPayouts, type MisplacedPayout } from "./misplaced-payouts";
import { findNetRefund } from "./net-refunds";
import type { CountingPiece } from "./sale-part";
import { type OtherStatement, type Statement, type ToldSales, toldSales } from "./told-sales";

/** What counts sales already that the statement of a card service or a platform tells once more. */
export interface SameSales extends Omit<ToldSales, "parts"> {
  readonly pieces: readonly {
    readonly id: string;
    readonly name: string;
    /** What the statement's sales are of it, where that is known. */
    readonly part?: Cents;
    readonly sentBack?: Cents;
  }[];
  /** Payouts that were told to these, and may pay the statement. */
  readonly payouts: readonly MisplacedPayout[];
  /** Its owner said of an earlier statement that his till counts these sales. */
  readonly isKnown?: boolean;
}

interface Counting extends CountingPiece, Omit<Statement, "sold" | "answer" | "says"> {
  readonly own_says: string;
  /** Nothing is left to pay of it, nor of the statement. */
  readonly is_settled: boolean;
}

/** In SQL: whether a piece asks already, or was asked, if this one lists it and others. */
const asksForList = (piece: string, list: string) =>
  `strpos(concat(${piece}.metadata #> '{answers,list_booked}', jsonb_path_query_array(
    ${piece}.blocking_reasons, '$[*] ? (@.code == "list_booked")')), ${list}.id) > 0`;

/** In SQL: whether the closing of a till or a platform may tell sales of a statement. */
const isAround = (sale: string, statement: string) => `${sale}.id <> ${statement}.id
  AND ${sale}.nature = 'FACTURE_CLIENT'
  AND ${sale}.doc_date >= ${monthOf(statement)} - 45
  AND ${sale}.doc_date < ${monthOf(statement)} + interval '1 month'`;

/**
 * The sales on a card service's statement stand in a till's closings as well, unless it alone tells of them. Their sums
 * say so, or its payouts, where these were told to other pieces. Whether it counts invoices too its owner says once.
 */
export async function findSameSales(tx: Reader, piece: Piece): Promise<SameSales | undefined> {
  const { facts } = piece;
  if (facts.kind !== "invoice" || facts.side !== "sale") return undefined;
  if (facts.variant === "credit_note") {
    const closing = await findNetRefund(tx, piece);
    return closing && { pieces: [closing], payouts: [], isOnlySum: false };
  }
  // What a deposit was too high goes back: those are no sales.
  if (!facts.total || facts.total < 0) return undefined;
  const others = toldApart(piece, "payment_counted");
  const around = await tx.all<Counting>(
    `SELECT sale.id, coalesce(sale.metadata->>'invoice_number', party.name) AS name, sale.amount, means->>'card' IS NOT NULL AS tells_cards,
       coalesce((means->>'card')::numeric, sale.amount - coalesce(in_cash, 0)
         - coalesce((means->>'vouchers')::numeric, 0) - coalesce((means->>'cheque')::numeric, 0)) AS by_card,
       untold_sales(sale) AS by_others, closing_says(sale) AS says,
       sale.doc_date >= ${monthOf("mine")} AS is_of_month, mine.doc_date - sale.doc_date AS days,
       -- Of two statements one asks.
       NOT is_statement OR stands_before(sale, mine) AS may_be_one, NOT is_statement AS is_till,
       balance.left_to_pay <= 0 AND own_balance.left_to_pay <= 0 AS is_settled,
       own_says, own_says ~ '\\y(lecteur|terminal|tpe)\\y' AS is_of_reader,
       own_says ~ '\\y(lecteur|terminal|tpe|cartes?|cb|paiements?)\\y' AS is_of_cards,
       own_says ~ '\\ypr[eé]l[eè]vements?\\y' AS is_of_debits
     FROM document mine JOIN third_party own ON own.id = mine.third_party_id AND is_of_till(own.name)
     CROSS JOIN LATERAL (SELECT closing_says(mine) AS own_says) AS told
     LEFT JOIN v_open_doc_balance own_balance ON own_balance.id = mine.id
     JOIN document sale ON ${isAround("sale", "mine")} AND counts(sale)
     JOIN third_party party ON party.id = sale.third_party_id AND is_of_till(party.name)
     LEFT JOIN v_open_doc_balance balance ON balance.id = sale.id
     CROSS JOIN LATERAL closing_means(sale) AS means
     CROSS JOIN LATERAL (
       SELECT sum(item.amount) AS in_cash FROM reconciliation_item item
       JOIN reconciliation_group recon ON recon.id = group_id AND txn_id IS NULL WHERE doc_id = sale.id) AS paid
     CROSS JOIN LATERAL (SELECT ${isCardStatement("sale")} AS is_statement) AS paper
     WHERE mine.id = $1 AND ${isCardStatement("mine")} AND sale.id <> ALL ($2)
       AND NOT ${asksForList("sale", "mine")}
     ORDER BY abs(sale.doc_date - mine.doc_date), sale.id`,
    [piece.id, others],
  );
  const [statement] = around;
  const before =
    others.length === 0 && statement ? await lastAnswer(tx, piece, statement.own_says) : undefined;
  const settled = new Set(around.filter((one) => one.is_settled).map(({ id }) => id));
  const found =
    statement &&
    toldSales(
      {
        ...statement,
        beside: around.some(({ by_others }) => by_others > 0) ? await toldBeside(tx, piece) : [],
        says: statement.own_says,
        sold: facts.total,
        answer:
          others.length === 0
            ? before?.answer
            : piece.answers.payment_counted?.answer === "same"
              ? "same"
              : "keep",
      },
      // He knows better than any sum.
      before?.isSure && before.answer === "keep" ? around.filter((one) => !one.is_till) : around,
    );
  if (found && !found.parts.every(({ piece }) => settled.has(piece.id))) {
    const isKnown =
      before?.isSure && before.answer === "same" && found.parts.every((one) => one.piece.is_till);
    return { ...namedParts(found), payouts: [], isKnown };
  }
  const payouts = await findMisplacedPayouts(tx, piece);
  if (payouts.length === 0) return undefined;
  const told = new Map(payouts.map(({ closing, toldAs }) => [closing, toldAs]));
  return { pieces: [...told].map(([id, name]) => ({ id, name })), isOnlySum: false, payouts };
}

const namedParts = ({ parts, ...how }: ToldSales) => ({
  ...how,
  pieces: parts.map(({ piece: { id, name }, amount: part, ...more }) => ({
    id,
    name,
    part,
    ...more,
  })),
});

/** Statements of other platforms for the same days, also those whose sales the till counts. */
async function toldBeside(tx: Reader, { id }: Piece): Promise<readonly OtherStatement[]> {
  const told = await tx.all<{ name: string; amount: number; says: string; own_says: string }>(
    `SELECT coalesce(other.metadata->>'invoice_number', party.name) AS name, other.amount,
       closing_says(other) AS says, closing_says(mine) AS own_says
     FROM document mine JOIN document other ON other.id <> mine.id
       AND other.doc_date BETWEEN mine.doc_date - 6 AND mine.doc_date + 6
     JOIN third_party party ON party.id = other.third_party_id AND is_of_till(party.name)
     WHERE mine.id = $1 AND ${isCardStatement("other")}
       AND (counts(other) OR ${answerSql("other", "payment_counted")} = 'reject')
     ORDER BY other.doc_date, other.id`,
    [id],
  );
  return told
    .filter(({ says, own_says }) => !isNamedBy(says, own_says))
    .map(({ name, amount }) => ({ name, sold: toCents(amount) }));
}

/**
 * Whether a till counts what a service tells follows from its owner's programs: what he said once holds for all of its
 * statements, unless he has taken one back to be asked. Of former versions only the pieces themselves know it.
 */
async function lastAnswer(tx: Reader, { id }: Piece, says: string) {
  const told = await tx.all<InTill & { readonly is_sure: boolean }>(
    `SELECT says, answer, day IS NULL AS is_sure FROM document mine CROSS JOIN LATERAL (
       SELECT told->>'says' AS says, told->>'answer' AS answer, NULL::date AS day, place
       FROM third_party own, jsonb_array_elements(own.metadata->'in_till') WITH ORDINALITY AS each (told, place)
       WHERE own.id = mine.third_party_id AND coalesce(told->>'since', '') <= to_char(mine.doc_date, 'YYYY-MM-DD')
       UNION ALL SELECT closing_says(former), ${answerSql("former", "payment_counted")}, former.doc_date, 0
       FROM document former WHERE former.id <> mine.id AND former.third_party_id = mine.third_party_id
         AND former.doc_date BETWEEN mine.doc_date - 62 AND mine.doc_date + 31
         AND former.metadata->'answers' ? 'payment_counted') AS told
     WHERE mine.id = $1 AND NOT ${wasTakenBack("mine")}
     ORDER BY day DESC NULLS FIRST, place DESC`,
    [id],
  );
  const last = told.find((one) => isNamedBy(says, one.says));
  // A "no" of former versions was about the closings that were named, and no habit.
  if (!last || (!last.is_sure && last.answer === "keep")) return undefined;
  return { answer: last.answer === "keep" ? "keep" : "same", isSure: last.is_sure } as const;
}

/**
 * Keeps for all statements of a service what was said of this one beside a till, and tells whether it did: of other
 * statements it says nothing.
 */
export async function answerInTill(
  tx: Transaction,
  statement: string,
  beside: readonly string[],
  answer: InTill["answer"],
): Promise<boolean> {
  const own = await tx.first<{ readonly id: string; readonly says: string }>(
    `SELECT own.id, closing_says(mine) AS says
     FROM document mine JOIN third_party own ON own.id = mine.third_party_id AND is_of_till(own.name)
     WHERE mine.id = $1 AND ${isCardStatement("mine")}
       AND NOT EXISTS (SELECT FROM document sale WHERE sale.id = ANY ($2) AND ${isCardStatement("sale")})`,
    [statement, beside],
  );
  if (own) await tellInTill(tx, own.id, { says: own.says, answer });
  return own !== undefined;
}

async function tellInTill(tx: Transaction, service: string, answer: InTill): Promise<void> {
  const stored = await tx.first<{ readonly told: readonly InTill[] | null }>(
    "SELECT metadata->'in_till' AS told FROM third_party WHERE id = $1",
    [service],
  );
  const all = withAnswer(stored?.told ?? [], answer, ({ says }) => isNamedBy(answer.says, says));
  await tx.run(
    "UPDATE third_party SET metadata = metadata || jsonb_build_object('in_till', $2::jsonb) WHERE id = $1",
    [service, json(all)],
  );
}

/** What was said of it before was a mistake, or no longer holds: its statements are looked at anew. */
export async function correctInTill(tx: Transaction, service: string, answer: InTill) {
  await tellInTill(tx, service, answer);
  const kept = await tx.all<{ readonly id: string; readonly says: string }>(
    `SELECT id, closing_says(document) AS says FROM document
     WHERE third_party_id = $1 AND ${answerSql("document", "payment_counted")} = 'keep'
       AND doc_date >= coalesce($2::date, '-infinity')`,
    [service, answer.since],
  );
  for (const { id, says } of kept) {
    if (isNamedBy(says, answer.says)) await forget(tx, id, "payment_counted");
  }
}

/** Its payouts, with the fees that were kept from them, pay what counts its sales. */
export async function passPayoutsOn(
  tx: Transaction,
  statement: string,
  to: SameSales["pieces"],
  most = Number.POSITIVE_INFINITY,
) {
  const payments = await tx.all<{ id: string; group_id: string; amount: number }>(
    `SELECT item.id, group_id, item.amount FROM reconciliation_item item
     JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction txn ON txn.id = txn_id
     WHERE doc_id = $1 ORDER BY value_date, txn.id`,
    [statement],
  );
  const owed = await tx.all<{ id: string; left: number }>(
    `SELECT id, left_to_pay AS left FROM v_open_doc_balance JOIN document USING (id)
     WHERE id = ${anyOf("$1")} AND left_to_pay > 0 ORDER BY doc_date, id`,
    [to.map(({ id }) => id)],
  );
  const parts = new Map(to.map(({ id, part }) => [id, part]));
  const open = owed.map(({ id, left }) => {
    const all = toCents(left);
    return { id, left: Math.min(all, parts.get(id) ?? all) as Cents };
  });
  let passed = noCents;
  for (const { id, group_id, amount } of payments) {
    let rest = toCents(amount);
    for (const piece of open) {
      const part = Math.min(rest, piece.left, most - passed) as Cents;
      if (part === 0) continue;
      passed = add(passed, part);
      piece.left = subtract(piece.left, part);
      rest = subtract(rest, part);
      await tx.run(
        `INSERT INTO reconciliation_item (group_id, item_no, role, doc_id, amount)
         SELECT group_id, max(item_no) + 1, 'PAYMENT', $2, $3 FROM reconciliation_item WHERE group_id = $1
         GROUP BY group_id`,
        [group_id, piece.id, toEuros(part)],
      );
    }
    // What nobody owes stays with the statement, whose end opens it again.
    if (rest > 0)
      await tx.run("UPDATE reconciliation_item SET amount = $2 WHERE id = $1", [id, toEuros(rest)]);
    else await tx.run("DELETE FROM reconciliation_item WHERE id = $1", [id]);
  }
}

export const isAnswered = (change: RowChange) =>
  "payment_counted" in Object(Object(Object(rowOf(change).metadata).answers));

/** Whichever of both comes first, and also once the statement was approved. */
export const sameSalesTies: TiesOf = (changed) => [
  // What was said of a service may be put right.
  [
    changed.telling("third_party", "metadata").ids,
    `SELECT document.id FROM third_party own JOIN document ON document.third_party_id = own.id
     WHERE own.id = ANY ($) AND own.metadata ? 'in_till' AND document.nature = 'FACTURE_CLIENT'`,
  ],
  [
    [
      ...changed.telling("document", "amount", "doc_date", "nature", "stage", "third_party_id").ids,
      ...changed.in("reconciliation_item").values("doc_id"),
      ...changed.telling("document", "metadata").where(isAnswered).ids,
    ],
    `SELECT document.id FROM document sale JOIN document ON ${isAround("sale", "document")} AND counts(document)
       -- The same in other words, for the index.
       AND document.doc_date BETWEEN sale.doc_date - 31 AND sale.doc_date + 80
     JOIN third_party party ON party.id = document.third_party_id
     -- Few are, and what a paper says takes longest to find out.
     WHERE sale.id = ANY ($) AND CASE WHEN is_of_till(party.name) THEN ${isCardStatement("document")} END`,
  ],
];
