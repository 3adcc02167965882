import { isNamedBy, isOfService, isOfTerminal, isRemittance, namedBy } from "../records/bank-texts";
import { type Cents, subtract, toCents, toEuros, total } from "../records/money";
import { isOfTill } from "../records/settling";
import { meansBy, type Payer } from "../records/takings";
import { forPayer } from "../records/till-reports";
import type { Known, Movement, PayablePiece } from "./known";
import { owedByPayer } from "./owed-by-payer";
import { withTakenBack } from "./taken-back";

/** An issuer of vouchers that no list has is known by his bills: what he pays out, the bank doesn't say. */
const byIssuer = (label: string, issuers: readonly string[]): Pick<Payer, "means"> =>
  !isRemittance(label) && issuers.some((thirdParty) => namedBy(label, { thirdParty }))
    ? { means: "vouchers" }
    : {};

/**
 * A bill rarely says what its fees are for. Where a bank's terminal pays out the cards and the till takes vouchers too,
 * whoever else pays out and bills fees is their issuer, unless sales bear his name.
 */
function issuersAmong({ issuers, payer, pieces, movements }: Known): readonly string[] {
  const payouts = pieces.flatMap(({ means }) => means?.payouts ?? []);
  const isLikely =
    pieces.some(({ means }) => (means?.vouchers ?? 0) > 0) &&
    [...movements, ...payouts].some(({ label }) => isOfTerminal(label));
  if (!isLikely) return issuers;
  const sales = [payer.last_closing, ...pieces.map(({ says }) => says)];
  const others = payer.billers.filter(
    (name) => !isOfService(name) && !sales.some((says) => isNamedBy(name, says)),
  );
  return [...issuers, ...others];
}

/** Of a till's closing only what this money can be for is open: its cards, its vouchers or its cheques. */
function asSeenBy(
  { label, amount }: Movement,
  piece: PayablePiece,
  payer: Payer,
  issuers: readonly string[],
): PayablePiece {
  const { means, orders } = piece;
  const isOrders = orders != null && isNamedBy(label, orders.says);
  const mayBeAhead = orders?.is_ahead === true;
  if (amount < 0 || (!mayBeAhead && (!means || piece.is_overpaid))) return piece;
  const payouts = (means?.payouts ?? []).map((one) => ({
    ...one,
    ...byIssuer(one.label, issuers),
  }));
  // What a platform brought is paid by the platform alone, as if it were on a closing of its own.
  const [ofPlatform, others] = [true, false].map((isOwn) =>
    payouts.filter((one) => isNamedBy(one.label, orders?.says) === isOwn),
  );
  const came = total((ofPlatform ?? []).map((one) => one.amount));
  const leftOfOrders = subtract(toCents(orders?.sold ?? 0), came);
  const ordered = Math.max(0, leftOfOrders) as Cents;
  // What was paid ahead doesn't have to come back, and is none of what the others owe.
  const seenPiece = mayBeAhead ? { ...piece, is_overpaid: false, sign: 1 } : piece;
  if (isOrders) {
    const open = toEuros(ordered);
    return { ...seenPiece, says: orders.says, means: null, open, isAhead: mayBeAhead };
  }
  if (!means) return piece;
  const owed = toCents(piece.is_overpaid ? -piece.open : piece.open);
  const open = Math.max(0, subtract(owed, mayBeAhead ? leftOfOrders : ordered)) as Cents;
  const toldMeans = { ...means, payouts: others ?? [] };
  const seen = forPayer(label, { open, means: toldMeans }, payer.means);
  // No platform pays by cheque: this is who buys on account.
  const isOrdered = seen.open === 0 && meansBy(label, payer) === "cheque";
  const left = { ...seenPiece, ...seen, open: toEuros(isOrdered ? ordered : seen.open) };
  // A till that doesn't print its cards can't tell what was booked online, and paid before the customer came.
  const says = piece.platforms?.counted;
  return !orders && means.card === null && isNamedBy(label, says)
    ? { ...left, says, isAhead: true }
    : left;
}

/** A till that prints cheques took none on days without: what else it leaves open was paid online. */
function withoutCheques(pieces: readonly PayablePiece[]): readonly PayablePiece[] {
  if (!pieces.some(({ means }) => (means?.cheque ?? 0) > 0)) return pieces;
  return pieces.map((piece) => {
    const { means } = piece;
    const isPrinted = means && means.card !== null && means.cheque === null;
    return isPrinted ? { ...piece, means: { ...means, cheque: 0 } } : piece;
  });
}

/** All that is open of a till's papers, whoever pays it. */
export const papersOfTill = (pieces: readonly PayablePiece[]) =>
  pieces
    .filter(({ party, open, is_overpaid }) => isOfTill(party) && open > 0 && !is_overpaid)
    .map(({ id, date, source, is_of_payments, open, means }) => ({
      id,
      date,
      source,
      is_of_payments,
      open: toCents(open),
      means,
    }));

/** The payer of a movement as far as his bills tell of him, and the pieces with what of each his money can be for. */
export function seenByPayer(known: Known, movement: Movement) {
  const issuers = issuersAmong(known);
  const payer = { ...known.payer, ...(movement.amount > 0 && byIssuer(movement.label, issuers)) };
  // Who has an invoice of what a till counted bought on account: cards and cheques paid the rest.
  const owed = owedByPayer(known.counted, movement, known.company);
  const seen = owed.length > 0 ? { ...payer, means: "insurer" as const } : payer;
  // While a platform's own statement is missing, its money waits for it.
  const isApart = ({ platforms }: PayablePiece) =>
    movement.amount > 0 && isNamedBy(movement.label, platforms?.apart);
  const pieces = withoutCheques(known.pieces.filter((one) => !isApart(one)));
  const own = pieces.map((piece) => asSeenBy(movement, piece, seen, issuers));
  return {
    payer,
    pieces: [...withTakenBack({ ...known, pieces: own }, movement), ...owed],
    papers: papersOfTill(known.pieces),
  };
}
