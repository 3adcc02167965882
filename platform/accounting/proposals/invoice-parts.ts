import {
  isOfTerminal,
  isRemittance,
  saysCheques,
  saysCollected,
  saysPaidByCard,
  tellsSum,
} from "../records/bank-texts";
import { toCents } from "../records/money";
import { meansBy } from "../records/takings";
import { saysClaim } from "./category-words";
import { isOfInsurer } from "./insurers-money";
import { isBilled, type Movement, type PayablePiece } from "./known";
import type { Likely } from "./likely";

/** In days: a cheque or a card is there soon after the work. */
const SOON = 14;
/** Of more invoices nothing tells the right one. */
const MOST = 3;
/** In cents: an excess is a round sum. */
const ROUND = 1000;
/** In euros: damage of the company's own is paid as well, which may be half of anybody's invoice. */
const MOST_EXCESS = 1000;

/** "Reste à charge 180,00 € payé par carte": who paid this part by card is named nowhere else. */
export const tellsPart = ({ says }: Pick<PayablePiece, "says">, { label, amount }: Movement) =>
  amount > 0 &&
  isOfTerminal(label) &&
  saysPaidByCard(says ?? "") &&
  tellsSum(says ?? "", toCents(amount), "EUR");

/** Customers' invoices of which a movement is likely a part, though neither their name nor their amount tells it. */
export function partlyPaid(likely: Likely) {
  const { movement, moved, payable, payer } = likely;
  const { label, amount } = movement;
  const larger = payable.filter(
    (piece) =>
      amount > 0 && isBilled(piece) && !piece.is_foreign && piece.open > moved && piece.isWritten,
  );
  const isLessExcess = ({ open }: (typeof larger)[number]) =>
    open <= Math.min(2 * moved, moved + MOST_EXCESS) &&
    (toCents(open) - toCents(moved)) % ROUND === 0;
  const insured =
    saysClaim(label) || isOfInsurer(movement, likely) ? larger.filter(isLessExcess) : [];
  const ofNamed = insured.filter((piece) => piece.isNamed);
  const recent = larger.filter((piece) => piece.apart <= SOON);
  const isOfCustomer =
    // A debit or a bill of exchange is for all of it.
    !saysCollected(label) &&
    (saysCheques(label) || isRemittance(label)) &&
    meansBy(label, payer) !== "vouchers" &&
    payer.told !== "takings";
  const few = (pieces: typeof larger) => (pieces.length <= MOST ? pieces : []);
  return {
    /** As its own text tells. */
    byText: larger.filter((piece) => piece.isBefore && tellsPart(piece, movement)),
    /** By his insurer, without the excess that he pays himself. */
    byInsurer: few(ofNamed.length > 0 ? ofNamed : insured),
    /** By a cheque or a card, which name nobody: his excess, or a first part. */
    byCustomer: few(isOfCustomer ? recent : []),
  };
}
