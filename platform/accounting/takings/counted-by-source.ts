import { json, type Reader, type Transaction } from "../core/database";
import { type Row, type RowChange, rowOf } from "../core/recorded";
import { inWork, type TiesOf } from "../core/ties";
import { answerSql } from "../pieces/answers";
import { dataWithout } from "../pieces/data";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { readFacts } from "../pieces/read-facts";
import { namedBy, saysPaidByCard, services } from "../records/bank-texts";
import { addDays, type Day, startOfMonth } from "../records/days";
import { type CountsInvoices, withAnswer } from "../records/sales-sources";
import { creditedInvoice } from "./credited-sales";

/** What adds up sales: its paper of some days. */
export interface Takings {
  readonly id: string;
  readonly name: string;
  readonly date: Day;
  readonly is_approved: boolean;
}

/** A till, a card service or a shop on the net, as an invoice sees it. */
export interface Source {
  /** Its third party. */
  readonly id: string;
  /** Which one it is, where several share "Clients de passage". */
  readonly says: string | null;
  /** It counts what was paid by card alone. */
  readonly is_of_cards: boolean;
  /** What its owner said for the day of the invoice. */
  readonly which: CountsInvoices["which"] | null;
  readonly papers: readonly Takings[];
}

/** What has to be done with an invoice because of one of them. */
export type Counted = { readonly source: Source } & (
  | { readonly is: "counted" | "unsaid"; readonly papers: readonly Takings[] }
  /** It counts this sale, but its paper isn't there yet. */
  | { readonly is: "awaited" }
  /** Nobody has said yet whether it counts invoices. */
  | { readonly is: "unknown" }
);

const serviceWords = services.source.replaceAll("\\b", "\\y");

/** In SQL: what tells a till from a card service or a shop on the net, and one from others that share its third party. */
export const toldOfSource = (paper: string, party: string) => `CROSS JOIN LATERAL (
    SELECT closing_says(${paper}) AS words OFFSET 0) AS said
  CROSS JOIN LATERAL (
    SELECT words ~ '\\y(lecteur|terminal|tpe|cartes?|cb|en ligne)\\y|${serviceWords}'
      AND words !~ '\\y(z\\d*|caisse|recettes?)\\y' AS is_of_cards OFFSET 0) AS kind
  CROSS JOIN LATERAL (
    SELECT CASE WHEN ${party}.name ~* '^client(s|[eè]le)?( de passage| divers)?$' THEN
      CASE WHEN is_of_cards THEN coalesce(substring(words FROM '${serviceWords}'), 'carte') ELSE 'caisse' END
    END AS says) AS told`;

/** In SQL: a paper that adds up sales, and was written by none of the company's own programs for invoices. */
export const addsUp = (paper: string) => `${paper}.nature = 'FACTURE_CLIENT' AND counts(${paper})
  AND NOT ${paper}.metadata ? 'sequence'`;

const isNamed = (piece: string) => `EXISTS (
  SELECT FROM third_party WHERE id = ${piece}.third_party_id AND NOT is_of_till(name))`;

/** In SQL: it was sold to a customer who has a name. */
export const isBilled = (piece: string) =>
  `${piece}.nature = 'FACTURE_CLIENT' AND ${isNamed(piece)}`;

/** The same, or it was given back. */
export const isBilledOrCredited = (piece: string) =>
  `${piece}.nature IN ('FACTURE_CLIENT', 'AVOIR_CLIENT') AND ${isNamed(piece)}`;

const isAround = (paper: string, invoice: string) =>
  `${paper}.doc_date BETWEEN ${invoice}.doc_date - 62 AND ${invoice}.doc_date + 45`;

const sourcesAround = (tx: Reader, invoice: string) =>
  tx.all<Source>(
    `SELECT source.id, says, counts_invoices(source, says, mine.doc_date) AS which, bool_or(is_of_cards) AS is_of_cards,
       jsonb_agg(jsonb_build_object('id', paper.id, 'date', paper.doc_date, 'is_approved', paper.stage = 'done',
         'name', coalesce(paper.metadata->>'invoice_number', source.name)) ORDER BY paper.doc_date, paper.id) AS papers
     FROM document mine JOIN third_party source ON is_of_till(source.name)
     JOIN document paper ON paper.third_party_id = source.id AND ${isAround("paper", "mine")} AND ${addsUp("paper")}
     ${toldOfSource("paper", "source")}
     WHERE mine.id = $1 AND ${isBilledOrCredited("mine")}
     GROUP BY mine.id, source.id, says
     -- What leaves this very invoice out counts the others.
     HAVING NOT bool_or(coalesce(paper.metadata #> '{answers,partly_told,about}' ? mine.id, false)) ORDER BY min(paper.created_at), source.id`,
    [invoice],
  );

/** A paper of the first days of a month mostly tells of the month before. */
const isOfDays = ({ date }: Takings, day: Day) =>
  [date, addDays(date, -3)].some((one) => startOfMonth(one) === startOfMonth(day));

/**
 * Who closes by the week or the month has a sale in the next one, which comes first here; the last one of a month may
 * lie some days before its end.
 */
function holding(papers: readonly Takings[], day: Day): readonly Takings[] {
  const last = papers.filter(({ date }) => date < day && date >= addDays(day, -6)).toReversed();
  const found = [...papers.filter(({ date }) => date >= day), ...last];
  return found.length > 0 ? found : papers;
}

const otherwisePaid = /\b(esp[eè]ces|ch[eè]que)\b/i;

/** Whether it was paid at the till or by card, by what it says itself; nothing where it doesn't. */
export function wasPaidThere(
  { label = "", date, dueDate, settlementChannel }: InvoiceFacts,
  { is_of_cards }: Pick<Source, "is_of_cards">,
  data: Piece["data"],
): boolean | undefined {
  if (saysPaidByCard(label)) return true;
  const isOtherwise = settlementChannel === "company_cash_530" || otherwisePaid.test(label);
  if (isOtherwise) return !is_of_cards;
  if (Object(data?.facture).is_paid === true) return true;
  return dueDate && date && dueDate > date ? false : undefined;
}

/** Whether the bank names its customer for just this sum, or for another one that told no term either. */
async function paysByTransfer(tx: Reader, { id }: Piece): Promise<boolean> {
  const paid = await tx.all<{ readonly label: string; readonly party: string }>(
    `SELECT moved.label, party.name AS party FROM document mine JOIN third_party party ON party.id = mine.third_party_id
     CROSS JOIN LATERAL (
       SELECT label FROM bank_transaction WHERE amount = mine.amount AND value_date BETWEEN mine.doc_date - 10 AND mine.doc_date + 90
       UNION SELECT txn.label FROM document other JOIN reconciliation_item ON doc_id = other.id
       JOIN reconciliation_group recon ON recon.id = group_id JOIN bank_transaction txn ON txn.id = txn_id AND txn.amount > 0
       JOIN source_file file ON file.id = other.source_file_id AND extract_json->>'date_echeance' IS NULL
       WHERE other.third_party_id = party.id AND other.nature = mine.nature) AS moved
     WHERE mine.id = $1`,
    [id],
  );
  return paid.some(({ label, party }) => namedBy(label, { thirdParty: party }) !== undefined);
}

/** What was said of the last invoice that doesn't tell how it was paid: most customers pay alike. */
async function wasLastPaidThere(tx: Reader, { id }: Piece): Promise<boolean> {
  const last = await tx.first<{ readonly answer: string }>(
    `SELECT ${answerSql("other", "sold_at_till")} AS answer FROM document mine JOIN document other ON other.id <> mine.id
       AND other.nature = mine.nature AND other.doc_date BETWEEN mine.doc_date - 400 AND mine.doc_date + 31
     WHERE mine.id = $1 AND other.metadata->'answers' ? 'sold_at_till' ORDER BY other.doc_date DESC, other.id LIMIT 1`,
    [id],
  );
  return last?.answer === "reject";
}

/** An earlier invoice of this customer was said to count by itself, once its money came: he doesn't buy at the till. */
const wasToldApart = (tx: Reader, { id }: Piece) =>
  tx.first(
    `SELECT FROM document mine JOIN document other USING (third_party_id)
     WHERE mine.id = $1 AND other.id <> mine.id AND other.doc_date <= mine.doc_date
       AND ${answerSql("other", "invoices_counted")} = 'apart' AND EXISTS (SELECT FROM reconciliation_item WHERE doc_id = other.id)`,
    [id],
  );

/** Whether a source counts the sale of an invoice too, by what its owner said; nothing where the invoice has to be asked about. */
export async function isCountedBy(
  tx: Reader,
  piece: Piece,
  source: Pick<Source, "which" | "is_of_cards">,
) {
  const { facts, answers, data } = piece;
  if (facts.kind !== "invoice" || !source.which || source.which === "none")
    return source.which === "all";
  if (source.which === "all" && !(await wasToldApart(tx, piece))) return true;
  if (answers.sold_at_till?.answer === "reject") return true;
  const told = wasPaidThere(facts, source, data);
  if (told !== undefined) return told;
  if (await paysByTransfer(tx, piece)) return false;
  return (await wasLastPaidThere(tx, piece)) || undefined;
}

const isPaid = (tx: Reader, invoice: string) =>
  tx.first("SELECT FROM reconciliation_item WHERE doc_id = $1", [invoice]);

/** What a till, a card service or a shop makes of a customer's invoice; nothing where none counts its sale. */
export async function findCounted(tx: Reader, piece: Piece): Promise<Counted | undefined> {
  const { id, nature, answers } = piece;
  const isForDeposit = answers.invoices_counted?.answer === "deposit";
  const facts = isForDeposit
    ? readFacts(nature, await dataWithout(tx, piece, "invoices_counted"))
    : piece.facts;
  if (facts.kind !== "invoice" || facts.side !== "sale") return undefined;
  if (facts.variant === "credit_note") return findCreditCounted(tx, piece, facts);
  // What its deposits paid as a whole never reached a till.
  if (facts.variant !== "invoice" || (facts.total ?? 0) <= 0) return undefined;
  const { date, lines } = facts;
  // What belonged to the company itself is in no till.
  if (!date || lines.some(({ category }) => category === "vente_immobilisation")) return undefined;
  if (answers.sold_at_till?.answer === "keep") return undefined;
  if (answers.invoices_counted?.answer === "apart" && (await isPaid(tx, id))) return undefined;
  const found: Counted[] = [];
  for (const source of await sourcesAround(tx, id)) {
    const { which, papers } = source;
    const own = papers.filter((paper) => isOfDays(paper, date));
    if (which === "none" || (!which && own.length === 0)) continue;
    if (!which) {
      found.push({ is: "unknown", source });
      continue;
    }
    const isIn = await isCountedBy(tx, piece, source);
    if (isIn === false) continue;
    if (own.length > 0) {
      found.push({ is: isIn ? "counted" : "unsaid", source, papers: holding(own, date) });
    } else if (isIn && papers.some((paper) => paper.date < date)) {
      found.push({ is: "awaited", source });
    }
  }
  const inOrder = ["counted", "awaited", "unsaid", "unknown"] as const;
  return inOrder.flatMap((is) => found.find((one) => one.is === is) ?? [])[0];
}

/** What was given back of a sale is off where that one is counted, in the papers of its own days. */
async function findCreditCounted(
  tx: Reader,
  piece: Piece,
  { date, label = "" }: InvoiceFacts,
): Promise<Counted | undefined> {
  const { answer = "keep" } = piece.answers.deposit_credited ?? {};
  const invoice = answer === "keep" ? await creditedInvoice(tx, piece) : undefined;
  const counted = invoice && (await findCounted(tx, invoice));
  if (!date || (counted?.is !== "counted" && counted?.is !== "awaited")) return undefined;
  const { id, says, is_of_cards } = counted.source;
  if (is_of_cards && otherwisePaid.test(label)) return undefined;
  const around = await sourcesAround(tx, piece.id);
  const source = around.find((one) => one.id === id && one.says === says);
  const own = source?.papers.filter((paper) => isOfDays(paper, date)) ?? [];
  if (source && own.length > 0) return { is: "counted", source, papers: holding(own, date) };
  return source && { is: "awaited", source };
}

/** In SQL: as `isOfDays` above. */
const isOfMonth = (paper: string, invoice: string) =>
  `date_trunc('month', ${invoice}.doc_date) IN (date_trunc('month', ${paper}.doc_date), date_trunc('month', ${paper}.doc_date - 3))`;

const asks = (piece: string, code = "invoices_counted") =>
  `coalesce(${piece}.blocking_reasons @> '[{"code": "${code}"}]', false)`;

/** One invoice asks for all, and the others go on: who asks already, else one that nobody has approved yet. */
export async function isFirstToAsk(tx: Reader, invoice: string, { id, says }: Source) {
  const first = await tx.first<{ readonly id: string }>(
    `WITH month AS MATERIALIZED (
       SELECT DISTINCT unnest(ARRAY[date_trunc('month', paper.doc_date), date_trunc('month', paper.doc_date - 3)]) AS start
       FROM document paper JOIN third_party source ON source.id = paper.third_party_id
       ${toldOfSource("paper", "source")}
       WHERE source.id = $1 AND says IS NOT DISTINCT FROM $2 AND ${addsUp("paper")}),
     left_out AS MATERIALIZED (
       SELECT jsonb_array_elements_text(metadata #> '{answers,partly_told,about}') AS id FROM document
       WHERE third_party_id = $1 AND metadata->'answers' ? 'partly_told')
     SELECT invoice.id FROM document invoice
     WHERE date_trunc('month', doc_date) IN (SELECT start FROM month) AND ${isBilled("invoice")} AND counts(invoice)
       AND invoice.id NOT IN (SELECT id FROM left_out)
       AND ${answerSql("invoice", "sold_at_till")} IS DISTINCT FROM 'keep'
       AND NOT coalesce(invoice.metadata->'skipped_blockings' @> '[{"code": "invoices_counted"}]', false)
     ORDER BY ${asks("invoice")} DESC, CASE WHEN invoice.stage = 'done' THEN invoice.doc_date END DESC NULLS FIRST,
       invoice.created_at, invoice.id LIMIT 1`,
    [id, says],
  );
  return first?.id === invoice;
}

/** Approved invoices around its papers, with what was given back of them. */
export async function approvedBeside(tx: Reader, source: string): Promise<readonly string[]> {
  const found = await tx.all<{ readonly id: string }>(
    `SELECT DISTINCT invoice.id FROM document paper JOIN document invoice ON ${isAround("paper", "invoice")}
       AND ${isBilledOrCredited("invoice")} AND invoice.stage = 'done'
     WHERE paper.third_party_id = $1 AND ${addsUp("paper")}`,
    [source],
  );
  return found.map(({ id }) => id);
}

const isAsking = ({ blocking_reasons }: Row) =>
  JSON.stringify(blocking_reasons ?? "").includes("invoices_counted");

const isToldPaid = (change: RowChange) =>
  "sold_at_till" in Object(Object(Object(rowOf(change).metadata).answers));

/** What nobody has read yet ties to none: papers are imported by the dozen. */
const isOfParty = (change: RowChange) =>
  rowOf(change).third_party_id != null ||
  (change.op === "update" && change.before.third_party_id != null);

/** Its papers and its owner's word may come before or after the invoices. */
export const countedTies: TiesOf = (changed) => [
  [
    changed
      .telling("document", "amount", "doc_date", "nature", "stage", "third_party_id")
      .where(isOfParty).ids,
    `SELECT document.id FROM document paper JOIN third_party source ON source.id = paper.third_party_id AND is_of_till(source.name)
     JOIN document ON ${isAround("paper", "document")} AND ${isBilledOrCredited("document")}
     WHERE paper.id = ANY ($) AND paper.nature = 'FACTURE_CLIENT' AND (${inWork}
       OR document.stage IN ('done', 'rejected') AND ${isOfMonth("paper", "document")}
       OR document.stage = 'rejected' AND document.id IN (SELECT doc_id FROM reconciliation_item))`,
  ],
  // Papers that came after the return of their month count what its invoices lack, one after the other.
  [
    changed.telling("document", "amount", "doc_date", "stage", "third_party_id").where(isOfParty)
      .ids,
    `SELECT document.id FROM document paper JOIN document ON document.third_party_id = paper.third_party_id
       AND document.id <> paper.id AND date_trunc('month', document.doc_date) = date_trunc('month', paper.doc_date)
     JOIN third_party source ON source.id = paper.third_party_id AND is_of_till(source.name)
     WHERE paper.id = ANY ($) AND (${inWork} OR document.stage = 'rejected')
       AND document.metadata->'answers' ?| '{partly_told,invoices_counted}'`,
  ],
  [
    changed.telling("third_party", "metadata").ids,
    `SELECT document.id FROM document JOIN third_party source ON source.id = third_party_id AND is_of_till(source.name)
     WHERE source.id = ANY ($) AND (${inWork} OR document.stage = 'rejected')`,
  ],
  [
    changed.telling("third_party", "metadata").ids,
    `SELECT document.id FROM third_party source JOIN document paper ON paper.third_party_id = source.id AND ${addsUp("paper")}
     JOIN document ON ${isAround("paper", "document")} AND ${isBilled("document")}
     WHERE source.id = ANY ($) AND is_of_till(source.name) AND document.stage IN ('rejected', 'done')
       OR source.id = ANY ($) AND is_of_till(source.name) AND ${inWork}`,
  ],
  // The bank may show that one was paid otherwise.
  [
    changed.in("bank_transaction").ids,
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = txn.amount AND ${isBilled("document")}
     WHERE txn.id = ANY ($) AND document.stage = 'rejected' AND document.metadata->'answers' ? 'invoices_counted'`,
  ],
  // And so may the answer to another one.
  [
    changed.telling("document", "metadata").where(isToldPaid).ids,
    `SELECT document.id FROM document other JOIN document ON document.doc_date BETWEEN other.doc_date - 31 AND other.doc_date + 400
     WHERE other.id = ANY ($) AND ${isBilled("document")} AND (${inWork} OR document.stage IN ('done', 'rejected'))
       AND (document.metadata->'answers' ? 'invoices_counted' OR ${asks("document", "sold_at_till")})`,
  ],
  // A customer whose invoice counts by itself may have later ones.
  [
    changed.in("reconciliation_item").values("doc_id"),
    `SELECT document.id FROM document other JOIN document USING (third_party_id)
     WHERE other.id = ANY ($) AND other.metadata->'answers' ? 'invoices_counted' AND document.id <> other.id
       AND document.doc_date >= other.doc_date AND ${isBilled("document")} AND (${inWork} OR document.stage = 'rejected')`,
  ],
  // One asks for all: whoever comes before it, or after it is gone, asks instead.
  [
    changed.telling("document", "doc_date", "stage", "third_party_id").where(isOfParty).ids,
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND blocking_reasons IS NOT NULL AND ${asks("document")}`,
  ],
  [
    changed.in("document").where((change) => change.op !== "insert" && isAsking(change.before)).ids,
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND ${isBilled("document")} AND (${inWork} OR stage = 'done')`,
  ],
];

/** Keeps which invoices a till, a card service or a shop counts too: all later papers follow it. */
export async function tellCounted(tx: Transaction, source: string, answer: CountsInvoices) {
  const stored = await tx.first<{ readonly told: readonly CountsInvoices[] | null }>(
    "SELECT metadata->'counts_invoices' AS told FROM third_party WHERE id = $1",
    [source],
  );
  const all = withAnswer(stored?.told ?? [], answer, ({ says }) => says === answer.says);
  await tx.run(
    "UPDATE third_party SET metadata = metadata || jsonb_build_object('counts_invoices', $2::jsonb) WHERE id = $1",
    [source, json(all)],
  );
}
