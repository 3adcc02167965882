import { isNamedBy, isRemittance, namedAmong, tellsAnother } from "../records/bank-texts";
import { groupBy } from "../records/group";
import { toCents } from "../records/money";
import { isOfTill, isRepeated } from "../records/settling";
import { meansBy, paysOutTakings } from "../records/takings";
import { seriesFor } from "../records/till-reports";
import { whoseAmong } from "../records/whose-payment";
import {
  isBilled,
  isFormerDebt,
  isInsured,
  type Known,
  type Movement,
  type PayablePiece,
} from "./known";
import { asLikely, isTakenBy, type LikelyPiece } from "./likely-piece";
import { seenByPayer } from "./seen-by-payer";

/** All that a rule goes by: what the books hold, by what one movement says of it. */
export interface Likely extends Known {
  readonly movement: Movement;
  /** In euros, whichever way. */
  readonly moved: number;
  readonly pieces: readonly LikelyPiece[];
  /** The likeliest day first. */
  readonly open: readonly LikelyPiece[];
  /** Of these, what is paid in the direction of the movement. */
  readonly payable: readonly LikelyPiece[];
  /** Of a till, a web shop or a platform, also those that others pay out. */
  readonly closings: readonly LikelyPiece[];
  /** The same, with all that is open of them. */
  readonly papers: ReturnType<typeof seenByPayer>["papers"];
  /** Of which this is the next part. */
  readonly instalments: readonly LikelyPiece[];
  /** One that is named has exactly this amount. */
  readonly isExpected: boolean;
  /** Whoever gets the money took it himself. */
  readonly isTaken: boolean;
  /** Whose piece it pays, by what the bank says. */
  readonly whose: ReturnType<typeof whoseAmong>;
  /** It was sold at the till or on a platform: whoever sends the money is no customer. */
  readonly isTakings: boolean;
}

export function likelyFor(known: Known, movement: Movement): Likely {
  const { amount, label } = movement;
  const { payer, pieces: seen, papers } = seenByPayer(known, movement);
  const moved = Math.abs(amount);
  const pieces = withoutInsured(withNames(seen, movement, known.company));
  const isTaken = isTakenBy(movement);
  // Who takes the money himself may bill it a week later: more than a month before, he took another one.
  const lateness = ({ apart, isWritten, isBefore, nature }: LikelyPiece) => {
    if (isTaken && apart > 31) return 2;
    // A receipt bears the day on which it was paid.
    return isBefore || (isWritten && nature !== "FRAIS") ? 0 : 1;
  };
  const open = pieces
    .filter((piece) => piece.open > 0)
    .toSorted((one, other) => lateness(one) - lateness(other) || one.apart - other.apart);
  const along = open.filter(({ isAlong }) => isAlong);
  const closings = along.filter(({ party, is_foreign }) => isOfTill(party) && !is_foreign);
  const likeliest = new Set(
    seriesFor(label, payer, closings)
      .filter(({ isOthers }) => !isOthers)
      .flatMap((one) => one.closings),
  );
  const payable = along.filter((piece) => likeliest.has(piece) || !closings.includes(piece));
  /** No list has all services: "VIR ENCAISSEO SAS" is for "Encaisseo, ventes par carte", whatever it paid last. */
  const isOfClosing =
    pieces.some(({ party, says }) => isOfTill(party) && isNamedBy(label, says)) &&
    !pieces.some((piece) => piece.isNamed && isBilled(piece));
  /** What he owed when the books began was sold at the till, as what he pays next. */
  const isInsurersDebt =
    payer.told === null &&
    closings.length > 0 &&
    meansBy(label, payer) === "insurer" &&
    pieces.some((piece) => isFormerDebt(piece) && piece.isNamed);
  const isExpected = payable.some(({ isExact, isNamed }) => isExact && isNamed);
  return {
    ...known,
    movement,
    moved,
    payer,
    pieces,
    open,
    payable,
    closings,
    papers,
    instalments: isExpected ? [] : payable.filter((piece) => isInstalment(piece, moved)),
    isExpected,
    isTaken,
    whose: whoseAmong({ text: label, payee: known.payee }, known.parties),
    isTakings:
      amount > 0 &&
      (isRemittance(label) ||
        paysOutTakings(label, payer) ||
        isOfClosing ||
        isInsurersDebt ||
        // Who is billed for what he bought at the till.
        pieces.some(({ orders }) => isNamedBy(label, orders?.says))),
  };
}

/** The pieces, and which of them the bank's text names. */
function withNames(
  pieces: readonly PayablePiece[],
  movement: Movement,
  company: string,
): readonly LikelyPiece[] {
  const { amount, label } = movement;
  const nameOf = ({ party, number }: PayablePiece) => ({ thirdParty: party, number });
  const toldOf = namedAmong(label, pieces.map(nameOf), company);
  const byText = groupBy(pieces, (piece) => toldOf(nameOf(piece)));
  const numbered = new Set(byText.get("number"));
  const byName = new Set(byText.get("name")?.filter(({ number }) => !tellsAnother(label, number)));
  /** Who paid for the company gets back just that: his receipt bears his name beside that of the shop. */
  const isGivenBack = ({ nature, open, sign, says }: PayablePiece) =>
    nature === "FRAIS" && open * sign === amount && isNamedBy(label, says);
  return pieces.flatMap((piece) => {
    const isNumbered = numbered.has(piece);
    // Whoever tells a number means no other piece of the same party.
    const isNamed = numbered.size > 0 ? isNumbered : byName.has(piece) || isGivenBack(piece);
    return isNamed || !isLargerPaid(piece, amount)
      ? asLikely(piece, movement, { isNamed, isNumbered })
      : [];
  });
}

/** Who pays a garage pays what is open there, rather than what an insurer was said to have paid. */
function withoutInsured(pieces: readonly LikelyPiece[]): readonly LikelyPiece[] {
  const isOwed = pieces.some((one) => one.isAlong && one.isExact && one.isNamed && !isInsured(one));
  return pieces.filter((one) => !isInsured(one) || (one.isNamed && !isOwed));
}

/**
 * Some of it may come back, but nobody tells of which: large books have thousands. What a till's closing was paid by
 * tells of itself whether money has to go back.
 */
const isLargerPaid = ({ open, paid, sign, means }: PayablePiece, amount: number) =>
  open === 0 && sign * amount <= 0 && paid > Math.abs(amount) && !means;

/**
 * "PRLV URSSAF" 412,00 once more, of a schedule of 1 648,00: its piece got as much before. Insurers bill a year and take
 * a twelfth of it each month, from the first on.
 */
const isInstalment = ({ isNamed, open, paid, category }: LikelyPiece, moved: number) =>
  isNamed &&
  open > moved &&
  [paid, category === "assurance" ? open : 0].some((sum) =>
    isRepeated(toCents(moved), toCents(sum)),
  );
