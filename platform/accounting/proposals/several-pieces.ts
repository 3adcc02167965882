import {
  isDirectDebit,
  isNamedBy,
  isOfTreasury,
  saysCheques,
  saysCosts,
} from "../records/bank-texts";
import { groupBy } from "../records/group";
import { isRent } from "../records/invoice-mentions";
import { toCents } from "../records/money";
import { isOfTill } from "../records/settling";
import { inEuros, joined } from "../records/texts";
import { saysClaim } from "./category-words";
import type { Likely } from "./likely";
import { byAge, type LikelyPiece } from "./likely-piece";
import { type Proposal, roundingLine, stateBy, wholePieceLine } from "./proposal";

/** Of more pieces too many sums are possible to mean anything, unless it takes only a few of them. */
const MOST_TOGETHER = 12;
const MOST_FOR_FEW = 24;
const FEW = 4;

/** In days: who paid for the company gets it back with the next wages, or a month later. */
const COSTS = 62;

const isPayslip = ({ nature }: LikelyPiece) => nature === "BULLETIN_PAIE";

/**
 * Some of these pieces that come to exactly so many cents, less their credit notes: as few as can be, for many come to
 * any sum by chance.
 */
function summingUpTo(
  pieces: readonly LikelyPiece[],
  cents: number,
  sign: number,
): readonly LikelyPiece[] | undefined {
  const sums = pieces.map((piece) => piece.sign * sign * toCents(piece.open));
  /** The places of so many that come to the rest, from one place on. */
  const placesOf = (
    count: number,
    rest: number,
    from: number,
    end: number,
  ): number[] | undefined => {
    if (count === 0) return rest === 0 ? [] : undefined;
    for (let place = from; place <= end - count; place += 1) {
      const others = placesOf(count - 1, rest - (sums[place] ?? 0), place + 1, end);
      if (others) return [place, ...others];
    }
    return undefined;
  };
  for (let count = 0; count <= Math.min(pieces.length, MOST_TOGETHER); count += 1) {
    const end = Math.min(pieces.length, count > FEW ? MOST_TOGETHER : MOST_FOR_FEW);
    const places = placesOf(count, cents, 0, end);
    if (places) return places.flatMap((place) => pieces[place] ?? []);
  }
  return undefined;
}

/** A month's receipts, whose invoice rounds its VAT once: they may lack a cent each. */
function ofOneMonth(
  pieces: readonly LikelyPiece[],
  cents: number,
  sign: number,
): readonly LikelyPiece[] | undefined {
  const months = groupBy(pieces, ({ date }) => date?.slice(0, 7) ?? "");
  return [...months.values()].find(
    (own) => Math.abs(cents - sumOf(own, sign)) <= own.length && own.length > 1,
  );
}

const sumOf = (pieces: readonly LikelyPiece[], sign: number) =>
  pieces.reduce((sum, piece) => sum + piece.sign * sign * toCents(piece.open), 0);

/** No cheque was taken in after its deposit. */
const wasThere = ({ party, isBefore, isWritten }: LikelyPiece) =>
  isOfTill(party) ? isBefore : isWritten;

/** Several pieces in one sum, as they are, or as whoever manages a rent counts them. */
export function proposeTogether(likely: Likely): readonly Proposal[] {
  const sums = proposeSums(likely);
  return sums.length > 0 ? sums : proposeNetRents(likely);
}

/** Pieces of one party, cheques of a deposit or wages of a month that were paid in one sum. */
function proposeSums(likely: Likely): readonly Proposal[] {
  const { movement, moved, pieces, open, payable } = likely;
  // Who tells the number of a bill takes its credit note off all the same.
  const isTakenOff = (piece: LikelyPiece) =>
    !piece.isAlong &&
    pieces.some(({ isNamed, party }) => isNamed && party !== null && party === piece.party);
  // What an employee paid himself bears his name beside that of the shop, and often comes with his wages.
  const isOfPerson = (piece: LikelyPiece) =>
    piece.nature === "FRAIS" && isNamedBy(movement.label, piece.says);
  const ofOneParty = groupBy(
    open
      .filter((piece) => piece.isNamed || isTakenOff(piece) || isOfPerson(piece))
      .toSorted(byAge(movement)),
    (piece) => (isOfPerson(piece) ? piece.says : piece.party) ?? "",
  );
  // The bank tells a deposit of cheques in one sum, and nobody who wrote them, as of what a public accountant or the
  // insurer of customers pays: one invoice of 500 is likelier than 200 and 300 of others.
  const isOfSeveral =
    saysCheques(movement.label) || isOfTreasury(movement.label) || saysClaim(movement.label);
  // A supplier's credit note is mostly taken off his next bill.
  const isRefund = ({ nature }: LikelyPiece) => nature === "AVOIR_FOURNISSEUR";
  const customers =
    movement.amount > 0 && isOfSeveral && !payable.some(({ isExact }) => isExact)
      ? [
          [
            "",
            payable
              .filter(wasThere)
              .toSorted((one, other) => Number(isRefund(one)) - Number(isRefund(other))),
          ] as const,
        ]
      : [];
  // The wages of a month often leave in one transfer, which names nobody.
  const wages = isDirectDebit(movement.label)
    ? []
    : [["Salaires", payable.filter(isPayslip)] as const];
  // Others bear the names of shops alone.
  const isCost = (piece: LikelyPiece) =>
    piece.nature === "FRAIS" && !piece.says && piece.isBefore && piece.apart <= COSTS;
  const costs =
    saysCosts(movement.label) && !open.some(isOfPerson)
      ? [["Notes de frais", payable.filter(isCost)] as const]
      : [];
  /** Flat prices come to a sum in several ways. */
  const isOneOfSeveral = (own: readonly LikelyPiece[], found: readonly LikelyPiece[]) =>
    own === customers[0]?.[1] &&
    found.some((piece) => {
      const others = own.filter((one) => one !== piece);
      const another = summingUpTo(others, toCents(moved), Math.sign(movement.amount));
      return another !== undefined && another.length <= found.length;
    });
  const all = [...ofOneParty, ...customers, ...wages, ...costs];
  return all.flatMap(([party, own]): Proposal[] => {
    const [cents, sign] = [toCents(moved), Math.sign(movement.amount)];
    const found =
      summingUpTo(own, cents, sign) ?? (party ? ofOneMonth(own, cents, sign) : undefined) ?? [];
    if (found.length < 2) return [];
    const rounding = (cents - sumOf(found, sign)) / 100;
    return [
      {
        label: joined(party, `${found.length} pièces`),
        description: joined(
          ...found.map((piece) => {
            const sum = inEuros(piece.isAlong ? piece.open : -piece.open);
            // Two customers may owe the same.
            return piece.party && piece.party !== party ? `${piece.party} ${sum}` : sum;
          }),
          rounding === 0 ? "Somme exacte" : "À l’arrondi près",
        ),
        // All of each: what a credit note takes off an invoice is more than what moved.
        lines: [...found.map(wholePieceLine), ...roundingLine(rounding)],
        state: stateBy(party !== "" && own !== costs[0]?.[1], isOneOfSeveral(own, found)),
      },
    ];
  });
}

/** More of them come to many a sum by chance. */
const MOST_REPAIRS = 5;

/** A manager pays out rents less his own bill, and less those of others that he paid from them, as for a repair. */
function proposeNetRents(likely: Likely): readonly Proposal[] {
  const { movement, moved, open, payable, isTakings } = likely;
  if (movement.amount <= 0 || isTakings || payable.some((one) => one.isNamed && one.isExact)) {
    return [];
  }
  const bills = open.filter((one) => !one.isAlong && one.isBefore && !one.is_foreign);
  // Other customers who bill the company too pay a part of theirs, and get their own money apart.
  const paidOut = payable.filter((one) => isRent(one.category) && one.isNamed);
  return paidOut.flatMap((rents): readonly Proposal[] => {
    const own = bills.filter((one) => one.party !== null && one.party === rents.party);
    const kept = toCents(rents.open) - toCents(moved) - sumOf(own, -1);
    // What comes to it exactly has been proposed.
    if (rents.is_foreign || own.length === 0 || kept <= 0) return [];
    const others = bills.filter((one) => !own.includes(one)).slice(0, MOST_REPAIRS);
    const repairs = summingUpTo(others, kept, -1) ?? [];
    const taken = [...own, ...repairs];
    const left = repairs.length > 0 ? 0 : kept / 100;
    const line = { ...wholePieceLine(rents), amount: (toCents(rents.open) - toCents(left)) / 100 };
    return [
      {
        label: joined(rents.party, `${taken.length + 1} pièces`),
        description: joined(
          ...[inEuros(rents.open), ...taken.map((one) => inEuros(-one.open))],
          left > 0 ? `${inEuros(left)} resteront ouverts` : "Somme exacte",
        ),
        lines: [line, ...taken.map(wholePieceLine)],
        state: "likely",
      },
    ];
  });
}
