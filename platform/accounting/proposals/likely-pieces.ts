import {
  isByCard,
  isDirectDebit,
  isNamedBy,
  isOfTerminal,
  isRemittance,
  namedAmong,
  namedBy,
  tellsAnother,
} from "../records/bank-texts";
import { addDays } from "../records/days";
import { groupBy } from "../records/group";
import { noCents, toCents, total } from "../records/money";
import { isOfTill, isRepeated } from "../records/settling";
import { paysOutTakings } from "../records/takings";
import { isSamePayer, seriesFor } from "../records/till-reports";
import { distance, isFormerDebt, type Known, type Movement, type PayablePiece } from "./known";
import { seenByPayer } from "./seen-by-payer";

/** The pieces that there are, by what the label and the amount of a movement say of them. */
export function likelyPieces(known: Known, movement: Movement) {
  const { payer, pieces } = seenByPayer(known, movement);
  const moved = Math.abs(movement.amount);
  const nameOf = ({ party, number }: PayablePiece) => ({ thirdParty: party, number });
  const toldOf = namedAmong(movement.label, pieces.map(nameOf), known.company);
  const byText = groupBy(pieces, (piece) => toldOf(nameOf(piece)));
  // Whoever tells a number means no other piece of the same party.
  const numbered = new Set(byText.get("number"));
  const byName = byText.get("name")?.filter(({ number }) => !tellsAnother(movement.label, number));
  const isAlong = ({ sign }: PayablePiece) => sign * movement.amount > 0;
  const isExact = ({ open }: PayablePiece) => open === moved;
  /** Who paid for the company gets back just that: his receipt bears his name beside that of the shop. */
  const isGivenBack = (piece: PayablePiece) =>
    piece.nature === "FRAIS" &&
    isAlong(piece) &&
    isExact(piece) &&
    isNamedBy(movement.label, piece.says);
  const named =
    numbered.size > 0 ? numbered : new Set([...(byName ?? []), ...pieces.filter(isGivenBack)]);
  const isBefore = ({ date }: PayablePiece) => (date ?? "") <= (movement.operation_date ?? "");
  const daysTo = ({ date }: PayablePiece) => distance(date, movement.operation_date);
  // Some bill their subscription a day or two after they took its price.
  const isWritten = ({ date }: PayablePiece) =>
    (date ?? "") <= addDays(movement.operation_date ?? "9999-01-01", 3);
  // Who takes the money himself may bill it a week later: more than a month before, he took another one.
  const isTaken = isDirectDebit(movement.label) || isByCard(movement.label);
  const lateness = (piece: PayablePiece) => {
    if (isTaken && daysTo(piece) > 31) return 2;
    return isWritten(piece) ? 0 : 1;
  };
  const open = pieces
    .filter(({ open }) => open > 0)
    .toSorted((one, other) => lateness(one) - lateness(other) || daysTo(one) - daysTo(other));
  const along = open.filter(isAlong);
  const closings = along.filter(({ party, is_foreign }) => isOfTill(party) && !is_foreign);
  const likeliest = new Set(
    seriesFor(movement.label, payer, closings)
      .filter(({ isOthers }) => !isOthers)
      .flatMap((one) => one.closings),
  );
  const payable = along.filter((piece) => likeliest.has(piece) || !closings.includes(piece));
  const isExpected = payable.some((piece) => isExact(piece) && named.has(piece));
  /**
   * "PRLV URSSAF" 412,00 once more, of a schedule of 1 648,00: its piece got as much before. Insurers bill a year and
   * take a twelfth of it each month, from the first on.
   */
  const isInstalment = (piece: PayablePiece) =>
    !isExpected &&
    named.has(piece) &&
    piece.open > moved &&
    [piece.paid, piece.category === "assurance" ? piece.open : 0].some((sum) =>
      isRepeated(toCents(moved), toCents(sum)),
    );
  /** A half, a third or a quarter of it, as instalments are. */
  const isShare = ({ open, paid }: PayablePiece) =>
    [2, 3, 4].some((times) => Math.abs(toCents(open + paid) - times * toCents(moved)) <= times);
  return {
    movement,
    /** In euros, whichever way. */
    moved,
    pieces,
    /** The likeliest day first. */
    open,
    /** Of these, what is paid in the direction of the movement. */
    payable,
    /** Of a till, a web shop or a platform, also those that others pay out. */
    closings,
    payer,
    /** The day's closing has deducted what the terminal takes back by itself: its payout is so much more. */
    refunded: isOfTerminal(movement.label)
      ? total(
          known.movements
            .filter(
              ({ amount, label, date }) =>
                amount < 0 && isOfTerminal(label) && date === movement.operation_date,
            )
            .map(({ amount }) => -amount),
        )
      : noCents,
    /** What he paid out besides on that day, and nothing explains yet. */
    beside: known.movements
      .filter(
        ({ id, date, amount }) =>
          id !== movement.id && date === movement.operation_date && amount > 0,
      )
      .filter(({ label }) => isSamePayer(movement.label, label))
      .map(({ amount }) => toCents(amount)),
    /** A platform whose orders a till adds up with those of others. */
    isOfSharedOrders: known.pieces.some(
      ({ orders }) => orders?.is_shared && isNamedBy(movement.label, orders.says),
    ),
    instalments: payable.filter(isInstalment),
    named,
    /** Told by their number, and not only by a name. */
    isNumbered: (piece: PayablePiece) => numbered.has(piece),
    /** It was sold at the till or on a platform: whoever sends the money is no customer. */
    isTakings:
      movement.amount > 0 &&
      (isRemittance(movement.label) ||
        paysOutTakings(movement.label, payer) ||
        // Who is billed for what he bought at the till.
        known.pieces.some(({ orders }) => isNamedBy(movement.label, orders?.says))),
    /** One that is named has exactly this amount. */
    isExpected,
    isTaken,
    isAlong,
    isExact,
    /** "VIR LINA MARTIN" may pay what Claire Martin owes, rather than a part of what Martin SAS does. */
    isOfFamily: (piece: PayablePiece) =>
      isExact(piece) && namedBy(movement.label, { thirdParty: piece.party }) !== undefined,
    isShare,
    isBefore,
    isWritten,
    /** Customers who owe several invoices pay the oldest first. */
    byAge: (one: PayablePiece, other: PayablePiece) =>
      movement.amount > 0 &&
      [one, other].every((piece) => isWritten(piece) && !isOfTill(piece.party))
        ? (one.date ?? "").localeCompare(other.date ?? "") ||
          // Balances bear the first day, as that month's invoice does.
          Number(isFormerDebt(other)) - Number(isFormerDebt(one))
        : 0,
    isPaidAgain: (piece: PayablePiece) => piece.open === 0 && isAlong(piece) && !piece.is_given_up,
  };
}

export type LikelyPieces = ReturnType<typeof likelyPieces>;
