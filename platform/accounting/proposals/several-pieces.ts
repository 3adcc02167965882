import { isByCard, isDirectDebit, isNamedBy, saysCosts } from "../records/bank-texts";
import { groupBy } from "../records/group";
import { isRent } from "../records/invoice-mentions";
import { toCents } from "../records/money";
import { inEuros, joined } from "../records/texts";
import { saysCash, saysPay } from "./category-words";
import { ofDaysInARow } from "./days-in-a-row";
import { paidByNumbers } from "./kept-abroad";
import type { Likely } from "./likely";
import { byAge, type LikelyPiece } from "./likely-piece";
import { feeLine, type Proposal, roundingLine, stateBy, wholePieceLine } from "./proposal";
import { ofPurchasingGroup } from "./purchasing-group";
import { ofSeveralCustomers, type Together } from "./several-customers";
import { FEW, summingUpTo, sumOf } from "./summing-up";

/** In days: who paid for the company gets it back with the next wages, or a month later. */
const COSTS = 62;

const isPayslip = ({ nature }: LikelyPiece) => nature === "BULLETIN_PAIE";

/** Small employers have a service that pays their staff, and debits them: "PRLV URSSAF TESE SALAIRES". */
const mayPayStaff = (label: string) =>
  isDirectDebit(label) ? saysPay(label) : !isByCard(label) && !saysCash(label);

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

/** Several pieces in one sum, as they are, or as whoever manages a rent counts them. */
export function proposeTogether(likely: Likely): readonly Proposal[] {
  const sums = proposeSums(likely);
  return sums.length > 0 ? sums : proposeNetRents(likely);
}

/** Pieces of one party, of several customers, or wages of a month that were paid in one sum. */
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
  // The wages of a month often leave in one transfer, which names nobody.
  const wages = mayPayStaff(movement.label)
    ? [["Salaires", payable.filter(isPayslip)] as const]
    : [];
  // Others bear the names of shops alone.
  const isCost = (piece: LikelyPiece) =>
    piece.nature === "FRAIS" && !piece.says && piece.isBefore && piece.apart <= COSTS;
  const costs =
    saysCosts(movement.label) && !open.some(isOfPerson)
      ? [["Notes de frais", payable.filter(isCost)] as const]
      : [];
  const [cents, sign] = [toCents(moved), Math.sign(movement.amount)];
  const all = [...ofOneParty, ...wages, ...costs].flatMap(([party, own]): readonly Together[] => {
    const byDays = party
      ? (ofDaysInARow(own, cents, sign) ?? ofOneMonth(own, cents, sign))
      : undefined;
    const any = summingUpTo(own, cents, sign);
    // Bread costs the same each day: of many the next days in a row are meant, not just any.
    const found = (any && any.length <= FEW ? any : (byDays ?? any)) ?? [];
    const isSure = party !== "" && own !== costs[0]?.[1];
    return found.length > 1 ? [{ party, found, state: stateBy(isSure, false) }] : [];
  });
  const told = all.length > 0 ? all : paidByNumbers(likely);
  const ofSeveral =
    told.length > 0 ? [] : [...ofSeveralCustomers(likely), ...ofPurchasingGroup(likely)];
  return [...told, ...ofSeveral].map((one) => proposalOf(one, cents, sign));
}

function proposalOf({ party, found, state }: Together, cents: number, sign: number): Proposal {
  const rounding = (cents - sumOf(found, sign)) / 100;
  // Some cents are nobody's.
  const isFee = rounding <= -1;
  return {
    label: joined(party, `${found.length} pièces`),
    description: joined(
      ...found.map((piece) => {
        const sum = inEuros(piece.isAlong ? piece.open : -piece.open);
        // Two customers may owe the same.
        return piece.party && piece.party !== party ? `${piece.party} ${sum}` : sum;
      }),
      isFee && `Moins ${inEuros(-rounding)} de frais\u00a0?`,
      !isFee && (rounding === 0 ? "Somme exacte" : "À l’arrondi près"),
    ),
    // All of each: what a credit note takes off an invoice is more than what moved.
    lines: [
      ...found.map(wholePieceLine),
      ...(isFee ? [feeLine(-rounding)] : roundingLine(rounding)),
    ],
    state,
  };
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
