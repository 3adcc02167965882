import type { Reader } from "../core/database";
import { type RowChange, rowOf } from "../core/recorded";
import { inWork, type TiesOf } from "../core/ties";
import { advanceLines, takesOff } from "../pieces/amount-lines";
import { answerSql } from "../pieces/answers";
import { dataWithout } from "../pieces/data";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { loadPiecesOf } from "../pieces/load";
import { readFacts } from "../pieces/read-facts";
import { namedBy } from "../records/bank-texts";
import type { Day } from "../records/days";
import { add, negate, toEuros } from "../records/money";
import { isCompanyName } from "../records/names";
import { isDesk } from "../records/sales-sources";
import { creditedInvoice } from "./credited-sales";
import {
  addsUp,
  holding,
  isAround,
  isBilled,
  isOfCustomer,
  isOfMonth,
  mayBeHeld,
  otherwisePaid,
  type Source,
  sourcesAround,
  type Takings,
  tellsOfMonth,
  wasPaidThere,
} from "./sources-around";

/** What has to be done with an invoice because of one of them. */
export type Counted = { readonly source: Source } & (
  | { readonly is: "counted" | "unsaid"; readonly papers: readonly Takings[] }
  /** It counts this sale, but its paper isn't there yet. */
  | { readonly is: "awaited" }
  /** Nobody has said yet whether it counts invoices, or deposits on the day they are paid. */
  | { readonly is: "unknown" | "unknown deposits" }
);

interface Transfer {
  readonly label: string;
  readonly party: string;
}

const namesItsParty = ({ label, party }: Transfer) =>
  namedBy(label, { thirdParty: party }) !== undefined;

/** Whether the bank names its customer for just this sum, or for another one that told no term either. */
async function paysByTransfer(tx: Reader, { id }: Piece): Promise<boolean> {
  const paid = await tx.all<Transfer>(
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
  return paid.some(namesItsParty);
}

const isOfFirm = ({ facts }: Piece) => {
  const {
    name = "",
    registrationNumber,
    vatNumber,
  } = (facts.kind === "invoice" ? facts.receiver : undefined) ?? {};
  return Boolean(registrationNumber || vatNumber) || isCompanyName(name);
};

/**
 * What was said of the last invoice that doesn't tell how it was paid, his own before those of others: most guests pay at
 * the desk, or most firms do. Others were only taken back for the till, by an answer of the same code.
 */
async function wasLastPaidThere(
  tx: Reader,
  piece: Piece,
  source: Pick<Source, "kind" | "says">,
): Promise<boolean | undefined> {
  const told = await tx.all<{ readonly id: string }>(
    `SELECT other.id FROM document mine JOIN document other ON other.id <> mine.id
       AND other.nature = mine.nature AND other.doc_date BETWEEN mine.doc_date - 400 AND mine.doc_date + 31
     WHERE mine.id = $1 AND other.metadata->'answers' ? 'sold_at_till'
     ORDER BY other.third_party_id IS NOT DISTINCT FROM mine.third_party_id DESC, other.doc_date DESC, other.id LIMIT 12`,
    [piece.id],
  );
  const invoices = await loadPiecesOf(tx, told);
  const last = told
    .flatMap((one) => invoices.find((invoice) => invoice.id === one.id) ?? [])
    .filter((invoice) => isOfFirm(invoice) === isOfFirm(piece))
    .find(
      ({ facts, data }) =>
        facts.kind === "invoice" && wasPaidThere(facts, source, data) === undefined,
    );
  if (last?.answers.sold_at_till?.answer === "reject") return true;
  return last?.thirdPartyId === piece.thirdPartyId ? false : undefined;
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
  source: Pick<Source, "which" | "kind" | "says">,
) {
  const { facts, answers, data } = piece;
  if (facts.kind !== "invoice" || !source.which || source.which === "none")
    return source.which === "all";
  if (source.which === "all" && !(await wasToldApart(tx, piece))) return true;
  if (answers.sold_at_till?.answer === "reject") return true;
  const told = wasPaidThere(facts, source, data);
  if (told !== undefined) return told;
  if (await paysByTransfer(tx, piece)) return false;
  return wasLastPaidThere(tx, piece, source);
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
  if (facts.variant === "advance") return findDepositCounted(tx, piece, facts.date);
  // What its deposits paid as a whole never reached a till.
  if (facts.variant !== "invoice" || (facts.total ?? 0) <= 0) return undefined;
  const { date, lines } = facts;
  // What belonged to the company itself is in no till.
  if (!date || lines.some(({ category }) => category === "vente_immobilisation")) return undefined;
  if (answers.sold_at_till?.answer === "keep") return undefined;
  if (answers.invoices_counted?.answer === "apart" && (await isPaid(tx, id))) return undefined;
  const found: Counted[] = [];
  const around = await sourcesAround(tx, id);
  for (const source of around) {
    const { which, papers } = source;
    const own = papers.filter((paper) => isOfMonth(paper, date));
    // Through whom a guest paid stands on his invoice.
    const isToldThere =
      !which && source.kind === "platform" ? wasPaidThere(facts, source, piece.data) : undefined;
    if (which === "none" || (!which && own.length === 0 && !isToldThere)) continue;
    if (!which && isToldThere === undefined) {
      if (!mayBeHeld(source, around)) found.push({ is: "unknown", source });
      continue;
    }
    const isIn = isToldThere ?? (await isCountedBy(tx, piece, source));
    if (isIn === false) continue;
    const isAsked = isIn && own.length > 0 && isDesk(source.kind) && !source.deposits;
    if (
      isAsked &&
      lines.some(takesOff) &&
      !(await isDepositTold(tx, id)) &&
      !(await takesDepositsOff(tx, source))
    ) {
      found.push({ is: "unknown deposits", source });
    } else if (own.length > 0) {
      found.push({ is: isIn ? "counted" : "unsaid", source, papers: holding(own, date) });
    } else if (isIn && papers.some(({ until }) => until < date)) {
      found.push({ is: "awaited", source });
    }
  }
  return first(found);
}

const inOrder = ["counted", "awaited", "unknown deposits", "unsaid"] as const;
/** A till that counts all invoices leaves nothing to ask about card terminals and shops on the net. */
const first = (found: readonly Counted[]) =>
  inOrder.flatMap((is) => found.find((one) => one.is === is) ?? [])[0] ??
  found.find(({ source }) => isDesk(source.kind)) ??
  found[0];

/** A deposit's own invoice was here before: whether the till has it was asked of that one. */
const isDepositTold = (tx: Reader, invoice: string) =>
  tx.first(
    `SELECT FROM document mine JOIN document deposit USING (third_party_id)
     WHERE mine.id = $1 AND deposit.nature = 'ACOMPTE_CLIENT' AND deposit.doc_date <= mine.doc_date`,
    [invoice],
  );

/** Hotels' tills may count a whole stay on its day, and print what was paid ahead among its payments. */
const takesDepositsOff = (tx: Reader, { papers }: Source) =>
  tx.first(
    `SELECT FROM document JOIN source_file file ON file.id = source_file_id
     WHERE document.id = ANY ($1) AND extract_json @? '${advanceLines}
       ? (@.montant_ttc < 0 || @.montant_ht < 0)'`,
    [papers.map(({ id }) => id)],
  );

/** The bank names its customer for just this deposit: that never passed the desk. */
async function wasTransferred(tx: Reader, { id, read }: Piece): Promise<boolean> {
  const lines = read.kind === "invoice" ? read.lines.filter(takesOff) : [];
  const paid = await tx.all<Transfer>(
    `SELECT txn.label, party.name AS party FROM document mine JOIN third_party party ON party.id = mine.third_party_id
     JOIN bank_transaction txn ON txn.amount = ANY ($2) AND value_date BETWEEN mine.doc_date - 366 AND mine.doc_date
     WHERE mine.id = $1`,
    [id, lines.map(({ net, vat }) => toEuros(negate(add(net, vat))))],
  );
  return paid.some(namesItsParty);
}

/** The till tells of its deposits, so that an invoice that takes them off needn't stay for them. */
export async function hasDeposits(tx: Reader, piece: Piece, source: Source): Promise<boolean> {
  if (await takesDepositsOff(tx, source)) return true;
  if (source.deposits !== "counted" || (await wasTransferred(tx, piece))) return false;
  const billed = await tx.all<{ readonly id: string }>(
    `SELECT deposit.id FROM document mine JOIN document deposit USING (third_party_id)
     WHERE mine.id = $1 AND deposit.nature = 'ACOMPTE_CLIENT' AND counts(deposit)`,
    [piece.id],
  );
  for (const deposit of await loadPiecesOf(tx, billed)) {
    if ((await findCounted(tx, deposit))?.is !== "counted") return false;
  }
  return true;
}

/** What was paid ahead at the desk may be in the till on that day; hotels never see it there. */
async function findDepositCounted(
  tx: Reader,
  piece: Piece,
  date: Day | undefined,
): Promise<Counted | undefined> {
  if (!date || piece.facts.kind !== "invoice") return undefined;
  const found: Counted[] = [];
  for (const source of await sourcesAround(tx, piece.id)) {
    const { which, deposits, kind, papers } = source;
    if (!isDesk(kind) || which === "none" || deposits === "apart") continue;
    const isThere = wasPaidThere(piece.facts, source, piece.data);
    if (isThere === false || (!isThere && (await paysByTransfer(tx, piece)))) continue;
    const own = papers.filter((paper) => isOfMonth(paper, date));
    if (!deposits && own.length > 0) found.push({ is: "unknown deposits", source });
    else if (own.length > 0) found.push({ is: "counted", source, papers: holding(own, date) });
    else if (deposits) found.push({ is: "awaited", source });
  }
  return first(found);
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
  const { id, kind } = counted.source;
  if (!isDesk(kind) && otherwisePaid.test(label)) return undefined;
  const around = await sourcesAround(tx, piece.id);
  const source = around.find((one) => one.id === id);
  const own = source?.papers.filter((paper) => isOfMonth(paper, date)) ?? [];
  if (source && own.length > 0) return { is: "counted", source, papers: holding(own, date) };
  return source && { is: "awaited", source };
}

/** Approved invoices around its papers, with what was given back of them. */
export async function approvedBeside(tx: Reader, source: string): Promise<readonly string[]> {
  const found = await tx.all<{ readonly id: string }>(
    `SELECT DISTINCT invoice.id FROM document paper JOIN document invoice ON ${isAround("paper", "invoice")}
       AND ${isOfCustomer("invoice")} AND invoice.stage = 'done'
     WHERE paper.sales_source_id = $1 AND ${addsUp("paper")}`,
    [source],
  );
  return found.map(({ id }) => id);
}

const isToldPaid = (change: RowChange) =>
  "sold_at_till" in Object(Object(Object(rowOf(change).metadata).answers));

/** What nobody has read yet ties to none: papers are imported by the dozen. */
const isOfParty = (change: RowChange) =>
  rowOf(change).third_party_id != null ||
  (change.op === "update" && change.before.third_party_id != null);

/** What tells of other days or sales now. */
const ofPaper = [
  "amount",
  "doc_date",
  "nature",
  "stage",
  "sales_source_id",
  "sold_from",
  "sold_until",
];

/** Its papers and its owner's word may come before or after the invoices. */
export const countedTies: TiesOf = (changed) => [
  [
    changed.telling("document", ...ofPaper, "third_party_id").where(isOfParty).ids,
    `SELECT document.id FROM document paper
     JOIN document ON ${isAround("paper", "document")} AND ${isOfCustomer("document")}
     WHERE paper.id = ANY ($) AND paper.sales_source_id IS NOT NULL
       -- While nobody was asked, only guests' invoices tell whether a platform counts them.
       AND EXISTS (SELECT FROM sales_source WHERE answers <> '[]' OR kind = 'platform') AND (${inWork}
       OR document.stage IN ('done', 'rejected') AND ${tellsOfMonth("paper", "document")}
       OR document.stage = 'rejected' AND document.id IN (SELECT doc_id FROM reconciliation_item))`,
  ],
  // Papers that came after the return of their month count what its invoices lack, one after the other.
  [
    changed.telling("document", ...ofPaper).where(isOfParty).ids,
    `SELECT document.id FROM document paper JOIN document ON document.sales_source_id = paper.sales_source_id
       AND document.id <> paper.id AND date_trunc('month', document.doc_date) = date_trunc('month', paper.doc_date)
     WHERE paper.id = ANY ($) AND (${inWork} OR document.stage = 'rejected')
       AND document.metadata->'answers' ?| '{partly_told,invoices_counted}'`,
  ],
  [
    changed.telling("sales_source", "answers", "kind").ids,
    `SELECT document.id FROM document WHERE sales_source_id = ANY ($) AND (${inWork} OR document.stage = 'rejected')`,
  ],
  [
    changed.telling("sales_source", "answers", "kind").ids,
    `SELECT document.id FROM document paper
     JOIN document ON ${isAround("paper", "document")} AND ${isOfCustomer("document")}
     WHERE paper.sales_source_id = ANY ($) AND ${addsUp("paper")}
       AND (document.stage IN ('rejected', 'done') OR ${inWork})`,
  ],
  // The bank may show that one was paid otherwise.
  [
    changed.in("bank_transaction").ids,
    `SELECT document.id FROM bank_transaction txn JOIN document ON document.amount = txn.amount AND ${isBilled("document")}
     WHERE txn.id = ANY ($) AND document.stage = 'rejected' AND document.metadata->'answers' ? 'invoices_counted'`,
  ],
  // Or that the deposit was which it takes off.
  [
    changed.in("bank_transaction").ids,
    `SELECT document.id FROM document JOIN source_file file ON file.id = source_file_id
     WHERE ${isBilled("document")} AND document.stage = 'rejected' AND document.metadata->'answers' ? 'invoices_counted'
       AND document.doc_date >= (SELECT min(value_date) FROM bank_transaction WHERE id = ANY ($))
       AND extract_json @? '${advanceLines}'`,
  ],
  // And so may the answer to another one.
  [
    changed.telling("document", "metadata").where(isToldPaid).ids,
    `SELECT document.id FROM document other JOIN document ON document.doc_date BETWEEN other.doc_date - 31 AND other.doc_date + 400
     WHERE other.id = ANY ($) AND ${isBilled("document")} AND (${inWork} OR document.stage IN ('done', 'rejected'))
       AND (document.metadata->'answers' ? 'invoices_counted'
         OR document.blocking_reasons @> '[{"code": "sold_at_till"}]')`,
  ],
  // Papers leave out what was declared before and paid there.
  [
    changed.telling("document", "metadata").where(isToldPaid).ids,
    `SELECT document.id FROM document invoice JOIN document ON ${isAround("document", "invoice")}
       AND document.sales_source_id IS NOT NULL AND ${tellsOfMonth("document", "invoice")}
     WHERE invoice.id = ANY ($) AND invoice.stage = 'done' AND (${inWork} OR document.stage = 'rejected')`,
  ],
  // A customer whose invoice counts by itself may have later ones.
  [
    changed.in("reconciliation_item").values("doc_id"),
    `SELECT document.id FROM document other JOIN document USING (third_party_id)
     WHERE other.id = ANY ($) AND other.metadata->'answers' ? 'invoices_counted' AND document.id <> other.id
       AND document.doc_date >= other.doc_date AND ${isBilled("document")} AND (${inWork} OR document.stage = 'rejected')`,
  ],
];
