import type { Reader } from "../core/database";
import { paidOnAccount } from "../proposals/counted-invoices";
import { type Facts, knownFrom, OPEN_MOVEMENTS_SQL, statementsFor } from "../proposals/facts-sql";
import { itemsOf } from "../proposals/items";
import {
  type CountedInvoice,
  isBilled,
  type Known,
  type Movement,
  type OpenMovement,
  type PayablePiece,
} from "../proposals/known";
import { closingsBeside } from "../proposals/paid-out";
import { mayBeAgain } from "../proposals/payable-pieces";
import { isDoubtful, type Proposal, type ProposedLine } from "../proposals/proposal";
import { proposalsFor } from "../proposals/proposals";
import { papersOfTill } from "../proposals/seen-by-payer";
import { unfinishedFor, unfinishedPiecesSql } from "../proposals/unfinished-pieces";
import { meansOf, signsOf } from "../records/bank-texts";
import { add, noCents, subtract, toCents, toEuros, total } from "../records/money";
import { isOfTill } from "../records/settling";
import type { Payer } from "../records/takings";
import { joined } from "../records/texts";
import { listDirectCategories } from "./direct-categories";

/** Each takes some reads of the books: who has more explains these first. */
const MOST = 20;

/** Movements that nothing explains yet, the oldest first, with what the window would propose for each. */
export async function proposePayments(tx: Reader, statement: string | undefined) {
  const all = await tx.kept.all<OpenMovement>(OPEN_MOVEMENTS_SQL);
  const own = statement && (await movementsOf(tx, statement));
  const open = all.filter(({ id }) => !own || own.has(id)).toReversed();
  const asked = open
    .slice(0, MOST)
    .map(({ id, date, label, amount }) => ({ id, label, amount, operation_date: date }));
  if (asked.length === 0) return { movements: [] };
  const categories = await listDirectCategories(tx.kept);
  const facts = await readFacts(tx, asked, all);
  const listed = [];
  const paid: Payments = new Map();
  const payers = new Map<string, Payer>();
  /** A cheque that is told as an invoice's payment can't be told as taken back as well. */
  const explained = new Set<string>();
  for (const movement of asked) {
    const { id, label, amount, operation_date: date } = movement;
    const known = knownFrom(movement, facts, categories);
    const pieces = known.pieces
      .map((piece) => afterPayments(piece, paid.get(piece.id)))
      .filter(
        (one) =>
          !paid.has(one.id) || one.open > 0 || isOfTill(one.party) || mayBeAgain(one, movement),
      );
    const name = [meansOf(label), ...signsOf(label)].join(" ");
    const payer = known.payer.told ? known.payer : (payers.get(name) ?? known.payer);
    const movements = known.movements.filter((one) => !explained.has(one.id));
    const counted = known.counted.map((one) => lessPayments(one, paid.get(one.id)));
    const told = { ...known, movements, pieces, payer, counted };
    const proposals = proposedFor(told, movement);
    const [first] = proposals;
    if (first?.isFirst) payers.set(name, payerAfter(payer, first, pieces));
    const lines = first && !isDoubtful(first) ? first.lines : [];
    // The till's papers get what is paid of invoices that they count.
    const { shares } = paidOnAccount({ ...told, movement, papers: papersOfTill(pieces) }, lines);
    for (const { closing, amount: part } of shares) {
      const payment = { label, amount: toEuros(part), means: "insurer" as const };
      paid.set(closing.id, [...(paid.get(closing.id) ?? []), payment]);
    }
    for (const line of lines) {
      const piece = pieces.find(({ id }) => id === line.choice);
      // What a customer got back is still to come.
      const isRefund = first?.lines.length === 1 && (piece?.sign ?? 0) * amount < 0;
      const payment = { label, amount: isRefund ? -line.amount : line.amount };
      paid.set(line.choice, [...(paid.get(line.choice) ?? []), payment]);
    }
    if (first && !isDoubtful(first) && first.lines.every(({ kind }) => kind !== "TXN_TO_TXN")) {
      explained.add(id);
    }
    const likely = proposals.map((proposal) => asTold(proposal, pieces));
    const unfinished = first ? undefined : await readUnfinished(tx, movement);
    listed.push({ txn_id: id, date, label, amount_eur: amount, likely, ...unfinished });
  }
  return { movements: listed, ...(open.length > MOST && { more: open.length - MOST }) };
}

/** What has to be completed first, as the window says it where nothing explains a movement. */
async function readUnfinished(tx: Reader, movement: Movement) {
  const found = unfinishedFor(movement, await tx.all(unfinishedPiecesSql(movement)));
  if (!found) return undefined;
  const { id: document_id, name, currency, rate } = found;
  return { unfinished: { document_id, name, ...(rate && { currency, booking_rate: rate }) } };
}

async function movementsOf(tx: Reader, statement: string): Promise<ReadonlySet<string>> {
  const rows = await tx.all<{ id: string }>(
    "SELECT id FROM bank_transaction WHERE document_id = $1",
    [statement],
  );
  return new Set(rows.map(({ id }) => id));
}

async function readFacts(
  tx: Reader,
  asked: readonly Movement[],
  movements: readonly OpenMovement[],
): Promise<Facts> {
  const { open, movements: _, ...others } = statementsFor(asked);
  const facts: [string, readonly object[]][] = [
    ["movements", movements],
    ["open", await tx.kept.all(open)],
  ];
  for (const [name, sql] of Object.entries<string>(others)) facts.push([name, await tx.all(sql)]);
  return Object.fromEntries(facts) as unknown as Facts;
}

/** By the id of what they are for. */
type Payments = Map<
  string,
  readonly (Pick<Payer, "means"> & { readonly label: string; readonly amount: number })[]
>;

const lessPayments = (
  invoice: CountedInvoice,
  payments: ReturnType<Payments["get"]>,
): CountedInvoice => ({
  ...invoice,
  unpaid: toEuros(
    subtract(toCents(invoice.unpaid), total((payments ?? []).map(({ amount }) => amount))),
  ),
});

/**
 * The agent takes the first proposal of each movement from one list: the next ones go by what these leave, as a
 * payout does by which a month's fees come to light.
 */
export function afterPayments(
  piece: PayablePiece,
  payments: ReturnType<Payments["get"]>,
): PayablePiece {
  if (!payments) return piece;
  const sum = total(payments.map(({ amount }) => amount));
  // What a foreign one comes to is what was paid of it.
  const left = piece.is_foreign ? noCents : subtract(toCents(piece.open), sum);
  const { means } = piece;
  return {
    ...piece,
    open: Math.max(0, toEuros(left)),
    paid: toEuros(add(toCents(piece.paid), sum)),
    ...(means && { means: { ...means, payouts: [...means.payouts, ...payments] } }),
  };
}

/** His next payouts go by the first one, which the agent asks about. */
function payerAfter(payer: Payer, { lines }: Proposal, pieces: readonly PayablePiece[]): Payer {
  const sales = pieces.filter(({ id, sign }) => sign > 0 && lines.some((one) => one.choice === id));
  // Beside a closing he may pay out an invoice too.
  const closing = sales.find((one) => !isBilled(one));
  if (sales.length > 0 && !closing) {
    const sumOf = (kind: ProposedLine["kind"]) =>
      total(lines.filter((one) => one.kind === kind).map(({ amount }) => amount));
    return { ...payer, told: "other", kept: -sumOf("FEE") / sumOf("PIECE") };
  }
  return { ...payer, told: "takings", last_closing: closing?.says ?? null };
}

export function proposedFor(known: Known, movement: Movement): readonly Proposal[] {
  const proposed = proposalsFor(known, movement);
  const closings = closingsBeside(known, movement, proposed);
  const isExplained = closings === "above" || proposed.some((one) => !isDoubtful(one));
  // The window asks where such money comes from.
  const beside = isExplained ? [] : closings.map((one) => ({ ...one, state: "doubtful" as const }));
  return [...proposed, ...beside];
}

function asTold(proposal: Proposal, pieces: readonly PayablePiece[]) {
  const items = itemsOf(proposal, pieces);
  return {
    for: joined(proposal.label, proposal.description),
    ...(isDoubtful(proposal) && { doubtful: true }),
    ...(proposal.isFirst && !isDoubtful(proposal) && { first_time: true }),
    ...(items.length > 0 && { items }),
  };
}
