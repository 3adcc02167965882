import { isDeepStrictEqual } from "node:util";
import { asStored, type Reader, type Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import { advanceCategory, lineData } from "../pieces/amount-lines";
import { forget, remember, subjectOf, withAnswers } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import { findPiece } from "../pieces/data";
import type { AmountLine, Data, Piece } from "../pieces/facts";
import { loadPieces } from "../pieces/load";
import { readFacts } from "../pieces/read-facts";
import { groupBy } from "../records/group";
import {
  add,
  type Cents,
  formatAmount,
  negate,
  noCents,
  subtract,
  toEuros,
} from "../records/money";
import { depositsLeft, isNamedIn, rounding } from "./open-deposits";

/** Most pieces that a cumulated invoice adds up. */
const mostFormer = 60;

interface Former {
  readonly id: string;
  readonly number: string | undefined;
  readonly isDeposit: boolean;
  /** What it was the first to bill, without VAT. */
  readonly net: Cents;
  readonly total: Cents;
}

interface Billed {
  /** Invoices that count as sales or purchases of their own. */
  readonly invoices: readonly Former[];
  /** What the invoice says without them. */
  readonly data: Data;
  /** Its paper bears their numbers. */
  readonly isNamed: boolean;
}

const netOf = (lines: readonly AmountLine[]) => add(...lines.map(({ net }) => net));

/** What was billed to this third party, or by it, until then; the last one first. */
async function formerPieces(tx: Reader, { id, read, thirdPartyId }: Piece): Promise<Former[]> {
  const side = read.kind === "invoice" && read.side === "sale" ? "CLIENT" : "FOURNISSEUR";
  const rows = await tx.all<{ id: string }>(
    `SELECT id FROM document WHERE third_party_id = $1 AND nature = ANY ($2) AND counts(document)
       AND doc_date <= $3 AND id <> $4 ORDER BY doc_date DESC, id DESC LIMIT ${mostFormer}`,
    [thirdPartyId, [`FACTURE_${side}`, `ACOMPTE_${side}`], read.date, id],
  );
  const pieces = new Map(
    (
      await loadPieces(
        tx,
        rows.map((row) => row.id),
      )
    ).map((one) => [one.id, one]),
  );
  return rows.flatMap((row) => {
    const facts = pieces.get(row.id)?.facts;
    if (facts?.kind !== "invoice" || facts.total === undefined) return [];
    const isDeposit = facts.variant === "advance";
    return {
      id: row.id,
      number: facts.number,
      isDeposit,
      net: netOf(facts.lines),
      total: facts.total,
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
  const { id, nature, read, thirdPartyId, answers } = piece;
  if (read.kind !== "invoice" || read.variant !== "invoice" || read.foreign) return undefined;
  if (!thirdPartyId || !read.date || !read.lines.some(takesOff)) return undefined;
  const { extract_json } = await findPiece(tx, id);
  const { deposit_invoiced: _, ...others } = answers;
  const own = withAnswers(extract_json ?? {}, others);
  const printed = readFacts(nature, own);
  if (printed.kind !== "invoice" || printed.total === undefined) return undefined;

  const { has_taxes } = Object(own.montants);
  const open = await depositsLeft(tx, piece);
  let spare = add(...open.values());
  let lines = printed.lines.filter((line) => !takesOff(line));
  // Instalments of energy are payments of the bill that adds them up.
  if (printed.side === "purchase" && printed.category === "energie" && spare === 0) {
    return { invoices: [], data: invoiceData(lines, has_taxes), isNamed: true };
  }
  const former = await formerPieces(tx, piece);
  const invoices = new Set<Former>();
  let isNamed = true;
  const deposits = printed.lines.filter(takesOff).map((line) => {
    const sum = negate(line.net);
    const named = former.filter(
      ({ number }) => number && isNamedIn(line.description ?? "", number),
    );
    if (named.length === 0 && spare >= sum - rounding) {
      spare = subtract(spare, sum);
      return line;
    }
    const meant = named.length > 0 ? named : comingTo(former, sum);
    const billed = meant.filter(({ isDeposit }) => !isDeposit);
    if (billed.length === 0) return line;
    for (const one of billed) invoices.add(one);
    isNamed &&= named.length > 0;
    const ahead = add(...meant.map((one) => open.get(one.id) ?? noCents));
    const { left, rest } = lessSold(lines, line, subtract(sum, ahead));
    lines = left;
    return { ...line, net: negate(add(ahead, rest)) };
  });
  if (invoices.size === 0) return undefined;
  const left = [...lines, ...deposits].filter(({ net }) => net !== 0);
  return { invoices: [...invoices], data: invoiceData(left, has_taxes, printed.total), isNamed };
}

const invoiceData = (
  lines: readonly AmountLine[],
  has_taxes: unknown,
  total = add(...lines.flatMap(({ net, vat }) => [net, vat])),
): Data =>
  asStored({
    montants: {
      ttc: toEuros(total),
      has_taxes,
      detail_ht: [...groupBy(lines, ({ vatRate }) => vatRate)].map(([rate, alike]) => ({
        montant_ht: toEuros(netOf(alike)),
        taux_tva: rate.toFixed(2),
      })),
    },
    lignes_economiques: lines.map(lineData),
  });

const takesOff = ({ category, net }: AmountLine) => category === advanceCategory && net < 0;

const aboutOf = (piece: Piece, { invoices }: Billed) => [
  ...subjectOf("deposit_invoiced", piece.read),
  ...invoices.map(({ id }) => id),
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
  if (!found) {
    if (told) await forget(tx, piece.id, "deposit_invoiced");
    return told !== undefined;
  }
  if (told ? isDeepStrictEqual(told.data, found.data) : !found.isNamed) return false;
  const about = aboutOf(piece, found);
  await remember(tx, piece.id, "deposit_invoiced", { answer: "billed", about, data: found.data });
  return true;
}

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
       AND extract_json @? '$.lignes_economiques[*].accounting_category ? (@ == "${advanceCategory}")'`,
  ],
];

export async function invoicedDepositQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const found = piece.answers.deposit_invoiced ? undefined : await billedBefore(tx, piece);
  if (!found) return [];
  const { invoices } = found;
  const sum = formatAmount(add(...invoices.map(({ total }) => total)));
  const [only, ...others] = invoices;
  return [
    raise(
      "deposit_invoiced",
      others.length === 0
        ? `Cette facture déduit-elle la facture ${only?.number ?? ""} de ${sum}, déjà comptée\u00a0?`
        : `Cette facture déduit-elle les ${invoices.length} factures d’avant, déjà comptées (${sum})\u00a0?`,
      {
        about: invoices.map(({ id }) => id),
        ...choices(
          { value: "billed", label: "Oui, n’en compter que le reste" },
          { value: "keep", label: "Non, elle déduit un autre acompte" },
        ),
      },
    ),
  ];
}
