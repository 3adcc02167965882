import { isDeepStrictEqual } from "node:util";
import { accounts } from "../core/accounts";
import { anyOf, type Reader, type Transaction } from "../core/database";
import { isReversed } from "../core/reversed";
import { inWork, type TiesOf } from "../core/ties";
import { advanceCategory, advanceLines, lineData, takesOff } from "../pieces/amount-lines";
import { forget, remember, subjectOf } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { AmountLine, Piece } from "../pieces/facts";
import { loadPiecesOf } from "../pieces/load";
import { changesMovement } from "../pieces/movements";
import { readFacts } from "../pieces/read-facts";
import type { Day } from "../records/days";
import {
  add,
  type Cents,
  formatAmount,
  negate,
  noCents,
  subtract,
  toCents,
} from "../records/money";
import { atRatesOf, byDeposit, netOf, priceOf } from "./billed-rates";
import { takenOffAbroad } from "./foreign";
import { depositsLeft, isNamedIn, paidAhead, rounding } from "./open";
import { countedDepositQuestions, findEarlyPayments, paymentsOf } from "./paid";
import { keptOf } from "./paid-by-card";
import { invoiceData, onlyPaid, ownData, type TakenOff } from "./taken-off";

/** Most pieces that a cumulated invoice adds up. */
const mostFormer = 60;

interface Former {
  readonly id: string;
  readonly number: string | undefined;
  readonly isDeposit: boolean;
  readonly isApproved: boolean;
  readonly isPaid: boolean;
  /** What it was the first to bill, without VAT. */
  readonly net: Cents;
  readonly total: Cents;
  readonly lines: readonly AmountLine[];
}

interface Billed extends TakenOff {
  /** Invoices that count as sales or purchases of their own. */
  readonly invoices: readonly Former[];
  /** Its paper bears their numbers. */
  readonly isNamed: boolean;
  /** Theirs took it off before it came. */
  readonly isLate?: true;
}

/** What was billed to this third party, or by it, until then; the last one first. */
async function formerPieces(tx: Reader, { id, read, thirdPartyId }: Piece): Promise<Former[]> {
  const side = read.kind === "invoice" && read.side === "sale" ? "CLIENT" : "FOURNISSEUR";
  const rows = await tx.all<{ readonly id: string; readonly is_paid: boolean }>(
    `SELECT id, id IN (SELECT doc_id FROM reconciliation_item) AS is_paid
     FROM document WHERE third_party_id = $1 AND nature = ANY ($2) AND counts(document)
       AND doc_date <= $3 AND id <> $4 ORDER BY doc_date DESC, id DESC LIMIT ${mostFormer}`,
    [thirdPartyId, [`FACTURE_${side}`, `ACOMPTE_${side}`], read.date, id],
  );
  const pieces = new Map((await loadPiecesOf(tx, rows)).map((one) => [one.id, one]));
  return rows.flatMap((row) => {
    const { facts, stage } = pieces.get(row.id) ?? {};
    if (facts?.kind !== "invoice" || facts.total === undefined) return [];
    const isDeposit =
      facts.variant === "advance" ||
      facts.lines.every(({ category }) => category === advanceCategory);
    return {
      id: row.id,
      number: facts.number,
      isDeposit,
      isApproved: stage === "done",
      isPaid: row.is_paid,
      net: netOf(facts.lines),
      total: facts.total,
      lines: facts.lines,
    };
  });
}

const isNear = (one: Cents, other: Cents) => Math.abs(subtract(one, other)) <= rounding;

/** One piece of that sum, or all of the last ones that come to it. */
function comingTo(former: readonly Former[], sum: Cents): readonly Former[] {
  const same = former.find(({ net }) => isNear(net, sum));
  if (same) return [same];
  const ends = former.findIndex((_, place) =>
    isNear(add(...former.slice(0, place + 1).map(({ net }) => net)), sum),
  );
  return former.slice(0, ends + 1);
}

/** The bills of a deposit that names none: one of its price, or all that no invoice took off yet. */
function billsOf(
  price: Cents,
  former: readonly Former[],
  open: ReadonlyMap<string, Cents>,
): readonly Former[] {
  const waiting = former.filter(({ id }) => open.has(id));
  const same = [...waiting, ...former].find(({ total }) => isNear(total, price));
  if (same) return [same];
  return isNear(add(...waiting.map(({ total }) => total)), price) ? waiting : [];
}

/** Lines less a sum that was sold before, from the first one on; tells what it exceeds them by. */
function lessSold(lines: readonly AmountLine[], sold: AmountLine, sum: Cents) {
  let rest = sum;
  const left = lines.map((line) => {
    if (line.vatRate !== sold.vatRate || line.net <= 0) return line;
    const taken = Math.min(rest, line.net) as Cents;
    rest = subtract(rest, taken);
    return { ...line, net: subtract(line.net, taken) };
  });
  return { left, rest };
}

/**
 * Progress invoices are cumulated, and deposits are often billed as any invoice. What such a one sold is no deposit on
 * 4191 or 4091: whoever takes it off sells only what is new.
 */
async function billedBefore(tx: Reader, piece: Piece): Promise<Billed | undefined> {
  const { nature, read, thirdPartyId, answers } = piece;
  if (read.kind !== "invoice" || read.variant !== "invoice") return undefined;
  if (!thirdPartyId || !read.date) return undefined;
  if (read.foreign) {
    const found = await takenOffAbroad(tx, piece, read.foreign.currency);
    return found && { ...found, invoices: [], isNamed: true };
  }
  if (!read.lines.some(takesOff)) return billedLate(tx, piece);
  const own = await ownData(tx, piece);
  const printed = readFacts(nature, own);
  if (printed.kind !== "invoice" || printed.total === undefined) return undefined;

  const { has_taxes } = Object(own.montants);
  const open = await depositsLeft(tx, piece);
  let spare = add(...open.values());
  const takingOff = printed.lines.filter(takesOff);
  let lines = printed.lines.filter((line) => !takesOff(line));
  // Instalments of energy are payments of the bill that adds them up.
  if (printed.side === "purchase" && printed.category === "energie" && spare === 0) {
    const data = invoiceData(lines, has_taxes);
    return { answer: onlyPaid, payments: [], invoices: [], data, isNamed: true };
  }
  const former = await formerPieces(tx, piece);
  const isToldPaid = answers.deposit_invoiced?.answer === onlyPaid;
  const payments = await findEarlyPayments(tx, piece);
  const taken = new Set<string>();
  const kept: Record<string, number> = {};
  const invoices = new Set<Former>();
  let isNamed = true;
  let paid = noCents;
  const deposits = byDeposit(takingOff).flatMap((read) => {
    const price = negate(priceOf(read));
    const named = former.filter(
      ({ number }) => number && isNamedIn(read[0]?.description ?? "", number),
    );
    const bills = named.length > 0 ? named : billsOf(price, former, open);
    const deposit = atRatesOf(
      bills.flatMap((bill) => bill.lines),
      read,
    );
    const sum = negate(netOf(deposit));
    const found = paymentsOf(
      price,
      payments.filter((one) => !taken.has(one.id)),
    );
    const leaveToPayments = () => {
      for (const one of found) taken.add(one.id);
      Object.assign(kept, keptOf(price, found));
      paid = add(paid, price);
      return [];
    };
    // Its bill may come after it was told so: that one is asked about.
    if (isToldPaid && found.some(({ isOwn }) => isOwn)) return leaveToPayments();
    if (named.length === 0 && spare >= sum - rounding) {
      spare = subtract(spare, sum);
      return deposit;
    }
    const meant = named.length > 0 ? named : comingTo(former, sum);
    // Another invoice took off the deposit of this sum: this one had no bill.
    const isUsed = meant.every(
      ({ isDeposit, isApproved, id }) => isDeposit && isApproved && !open.has(id),
    );
    /** His monthly bills may cost as much: each has a payment of its own, and one is left. */
    const isPaidApart =
      payments.filter((one) => one.isNamed && !taken.has(one.id) && isNear(one.amount, price))
        .length > former.filter(({ isPaid, total }) => !isPaid && isNear(total, price)).length;
    if (named.length === 0 && found.length > 0 && (isUsed || isPaidApart)) return leaveToPayments();
    const billed = meant.filter(({ isDeposit }) => !isDeposit);
    if (billed.length === 0) return deposit;
    for (const one of billed) invoices.add(one);
    isNamed &&= named.length > 0;
    let ahead = add(...meant.map((one) => open.get(one.id) ?? noCents));
    return deposit.map((line) => {
      const before = Math.min(ahead, -line.net) as Cents;
      ahead = subtract(ahead, before);
      const { left, rest } = lessSold(lines, line, subtract(negate(line.net), before));
      lines = left;
      return { ...line, net: negate(add(before, rest)) };
    });
  });
  if (invoices.size === 0 && isDeepStrictEqual(deposits, takingOff)) return undefined;
  const left = [...lines, ...deposits].filter(({ net }) => net !== 0);
  const data = invoiceData(left, has_taxes, add(printed.total, paid));
  const answer = invoices.size === 0 && paid > 0 ? onlyPaid : "billed";
  return { answer, payments: [...taken], kept, invoices: [...invoices], data, isNamed };
}

interface TakingOff {
  readonly id: string;
  readonly number: string | undefined;
  readonly day: Day;
  /** On the accounts of deposits, without VAT; below zero for what takes off. */
  readonly net: number;
  readonly is_approved: boolean;
  readonly printed: readonly string[];
}

/** The bill of a deposit that an approved invoice took off before it came: it sells nothing of its own. */
async function billedLate(tx: Reader, piece: Piece): Promise<Billed | undefined> {
  const { id, read, thirdPartyId } = piece;
  if (read.kind !== "invoice" || !read.date) return undefined;
  const { date, number, lines } = read;
  const isSale = read.side === "sale";
  const moved = await tx.all<TakingOff>(
    `SELECT document.id, document.metadata->>'invoice_number' AS number, doc_date AS day,
       sum(credit - debit) * CASE WHEN $3 THEN 1 ELSE -1 END AS net, bool_or(decision = 'APPROVED') AS is_approved,
       ARRAY(SELECT line->>'description' FROM jsonb_path_query((array_agg(extract_json))[1], '${advanceLines}') AS line
         WHERE line ? 'description') AS printed
     FROM document LEFT JOIN source_file file ON file.id = source_file_id
     JOIN journal_entry_header header ON source_doc_id = document.id AND decision <> 'REJECTED'
       AND NOT ${isReversed("header.id")}
     JOIN journal_entry_line ON header_id = header.id AND account_code = ${anyOf("$2")}
     WHERE document.third_party_id = $1 AND document.id <> $4 AND counts(document)
     GROUP BY document.id ORDER BY doc_date, document.id`,
    [thirdPartyId, isSale ? [accounts.clientAdvance] : paidAhead, isSale, id],
  );
  const sum = netOf(lines);
  const missing = negate(add(...moved.map(({ net }) => toCents(net))));
  if (sum <= 0 || missing < sum - rounding) return undefined;
  const later = moved.filter(({ net, day, is_approved }) => net < 0 && is_approved && day >= date);
  const named = later.find(
    ({ printed }) => number && printed.some((text) => isNamedIn(text, number)),
  );
  const taking = named ?? later.find(({ net }) => isNear(negate(toCents(net)), sum));
  if (!taking) return undefined;
  const data = {
    lignes_economiques: lines.map((line) =>
      lineData({ ...line, category: advanceCategory, ordered: line.category }),
    ),
  };
  const invoice = {
    ...taking,
    isDeposit: false,
    isApproved: true,
    isPaid: false,
    net: sum,
    total: read.total ?? noCents,
    lines,
  };
  const isNamed = named !== undefined;
  return { answer: "billed", payments: [], invoices: [invoice], data, isNamed, isLate: true };
}

const aboutOf = (piece: Piece, { invoices, payments }: Billed) => [
  ...subjectOf("deposit_invoiced", piece.read),
  ...invoices.map(({ id }) => id),
  ...payments,
];

/**
 * A paper that bears the numbers of these invoices needs no question, and what was answered follows them. Tells whether
 * something changed.
 */
export async function followInvoiced(tx: Transaction, piece: Piece): Promise<boolean> {
  const { deposit_invoiced: told, advance_to_deduct: late } = piece.answers;
  // A deposit that came after all was said comes off what that left.
  if (told?.answer === "keep" || late) return false;
  const found = await billedBefore(tx, piece);
  // The payment that a deposit seemed to be may have its bill after all.
  const isKnown = found && (found.isNamed || told?.answer === "billed");
  if (!isKnown) {
    if (told) await forget(tx, piece.id, "deposit_invoiced");
    return told !== undefined;
  }
  const { answer, data, kept } = found;
  const about = aboutOf(piece, found);
  const isSame = isDeepStrictEqual(told?.data, data);
  if (isSame && found.payments.every((id) => told?.about?.includes(id))) return false;
  await remember(tx, piece.id, "deposit_invoiced", { answer, about, data, kept });
  return true;
}

/** In SQL: the invoice's `file` has a line that takes a deposit off. */
const namesDeposit = `extract_json @? '${advanceLines}'`;

/** An invoice that waits may take off what came, or was put right, since. */
export const invoicedDepositTies: TiesOf = (changed) => [
  [
    changed
      .telling("document", "amount", "doc_date", "nature", "third_party_id")
      .rows.flatMap(({ nature, third_party_id }) =>
        String(nature).startsWith("FACTURE_") ? (third_party_id ?? []) : [],
      ),
    `SELECT document.id FROM document JOIN source_file file ON file.id = source_file_id
     WHERE ${inWork} AND nature LIKE 'FACTURE_%' AND third_party_id = ANY ($)
       AND ${namesDeposit}`,
  ],
  // A payment that nothing else explains may be its deposit, also where it was approved before its statement came.
  [
    [...changed.where(changesMovement).ids, ...changed.in("reconciliation_group").values("txn_id")],
    `SELECT document.id FROM document JOIN source_file file ON file.id = source_file_id
     WHERE ${inWork} AND nature LIKE 'FACTURE_%' AND ${namesDeposit}
     UNION SELECT source_doc_id FROM bank_transaction txn
       JOIN journal_entry_line line ON account_code IN ('${[...paidAhead, accounts.clientAdvance].join("', '")}')
         AND sign(txn.amount) = sign(debit - credit)
         AND abs(txn.amount) BETWEEN (debit + credit) * 0.8 AND (debit + credit) * 1.2 + 1
       JOIN journal_entry_header header ON header.id = line.header_id
       WHERE txn.id = ANY ($)`,
  ],
];

/** Of an approved invoice whose deposit was taken for one with a bill: a statement that came since tells otherwise. */
export async function paidDepositQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const { facts, answers } = piece;
  const told = answers.deposit_invoiced;
  if (facts.kind !== "invoice" || !facts.lines.some(takesOff)) return [];
  if (told && told.answer !== onlyPaid) return [];
  const found = await billedBefore(tx, piece);
  if (found?.answer !== onlyPaid) return [];
  // Of several deposits some were known as paid before.
  if (told && found.payments.every((id) => told.about?.includes(id))) return [];
  const deposits = facts.lines
    .filter(takesOff)
    .flatMap(({ net, vat }) => [negate(net), negate(vat)]);
  return [
    raise(
      "deposit_changed",
      `L’acompte de ${formatAmount(add(...deposits))} que déduit cette facture a été payé sans facture d’acompte. Comptabiliser celle-ci à nouveau, avec toute sa TVA\u00a0?`,
      {
        about: deposits.map(String),
        ...choices(
          { value: "again", label: "Oui" },
          { value: "keep", label: "Non, cet acompte a sa facture" },
        ),
      },
    ),
  ];
}

export async function invoicedDepositQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  if (piece.answers.deposit_invoiced) return [];
  const found = await billedBefore(tx, piece);
  if (!found) return countedDepositQuestions(tx, piece);
  const { question, yes, no } = wordsFor(found);
  return [
    raise("deposit_invoiced", question, {
      about: found.invoices.map(({ id }) => id),
      ...choices({ value: "billed", label: yes }, { value: "keep", label: no }),
    }),
  ];
}

function wordsFor({ invoices, isLate }: Billed) {
  const sum = formatAmount(add(...invoices.map(({ total }) => total)));
  const number = invoices[0]?.number ?? "";
  if (isLate) {
    return {
      question: `Est-ce l’acompte que déduit la facture ${number}, déjà validée\u00a0?`,
      yes: "Oui, il y est déjà compté",
      no: "Non, c’est une autre facture",
    };
  }
  return {
    question:
      invoices.length === 1
        ? `Cette facture déduit-elle la facture ${number} de ${sum}, déjà comptée\u00a0?`
        : `Cette facture déduit-elle les ${invoices.length} factures d’avant, déjà comptées (${sum})\u00a0?`,
    yes: "Oui, n’en compter que le reste",
    no: "Non, elle déduit un autre acompte",
  };
}
