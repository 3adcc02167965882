import {
  collectedCount,
  isNamedBy,
  isOfTreasury,
  isRemittance,
  meansOf,
  saysCheques,
  saysCollected,
} from "../records/bank-texts";
import { daysBetween } from "../records/days";
import { groupBy } from "../records/group";
import { toCents } from "../records/money";
import { plainWords } from "../records/names";
import { isOfTill } from "../records/settling";
import { runsFor } from "./card-orders";
import { saysClaim, saysTaxBack } from "./category-words";
import { isBilled } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { byDate, type ProposalState, stateBy } from "./proposal";
import { MOST_FOR_FEW, summingUpTo, sumOf } from "./summing-up";

/** Pieces that come to a movement. */
export interface Together {
  /** Whose they are; none where they are of several. */
  readonly party: string;
  readonly found: readonly LikelyPiece[];
  readonly state: ProposalState;
}

/** Invoices of several customers in one sum, of whom the bank names none, or only who pays for them. */
export function ofSeveralCustomers(likely: Likely): readonly Together[] {
  const { movement, payable } = likely;
  const { amount, label } = movement;
  if (amount <= 0) return [];
  const isCollected = saysCollected(label);
  const collected = isCollected ? dueTogether(likely) : undefined;
  if (collected) return [collected];
  // One invoice of 500 is likelier than 200 and 300 of others, unless the bank tells of several.
  const isOne =
    payable.some((one) => one.isExact && wasThere(one)) &&
    !(isCollected && (collectedCount(label) ?? 1) > 1);
  const found = isOne ? undefined : (ofNobody(likely) ?? ofOnePayer(likely) ?? ofInsurer(likely));
  return found ? [found] : [];
}

/** In days: banks collect on the day on which they are due, or on the next one that isn't a Sunday. */
const COLLECTED = { before: 1, after: 5 };

/** Direct debits and bills of exchange are collected for all who owe something on that day, but for a few. */
function dueTogether(likely: Likely): Together | undefined {
  const { movement, moved, payable } = likely;
  const day = movement.operation_date;
  const due = payable.filter((piece) => {
    const late = day && piece.due && isBilled(piece) ? daysBetween(piece.due, day) : Infinity;
    return late >= -COLLECTED.before && late <= COLLECTED.after;
  });
  const count = collectedCount(movement.label) ?? 0;
  const left = summingUpTo(due, sumOf(due, 1) - toCents(moved), 1);
  const found =
    left && due.length - left.length >= count
      ? due.filter((piece) => !left.includes(piece))
      : lessCredits(due, likely, count);
  return found && found.length > 1 ? { party: "", found, state: "likely" } : undefined;
}

/** More of many open ones come to a sum by chance. */
const FEW = 3;

/** No cheque was taken in after its deposit. */
const wasThere = ({ party, isBefore, isWritten }: LikelyPiece) =>
  isOfTill(party) ? isBefore : isWritten;

const isSameDebt = (one: LikelyPiece, other: LikelyPiece) =>
  one.party !== null && one.party === other.party && one.open === other.open;

/** Who owes the same sum several times pays the oldest first. */
const oldestOf = (found: readonly LikelyPiece[], own: readonly LikelyPiece[]) =>
  found.map((piece) => {
    const same = own
      .filter((one) => isSameDebt(one, piece))
      .toSorted((one, other) => (one.date ?? "").localeCompare(other.date ?? ""));
    return same[found.filter((one) => isSameDebt(one, piece)).indexOf(piece)] ?? piece;
  });

/** The bank names none of those whom a public accountant or an insurer pays for, who wrote cheques or were debited. */
function ofNobody(likely: Likely): Together | undefined {
  const { movement, moved, payable } = likely;
  const { label } = movement;
  const namesNobody = [saysCheques, saysCollected, isOfTreasury, saysClaim];
  if (saysTaxBack(label) || !namesNobody.some((says) => says(label))) {
    return undefined;
  }
  // A supplier's credit note is mostly taken off his next bill.
  const isRefund = ({ nature }: LikelyPiece) => nature === "AVOIR_FOURNISSEUR";
  // Public funds pay after weeks, what waits the longest first.
  const there = isOfTreasury(label)
    ? payable.filter(({ isBefore }) => isBefore).toSorted(byDate)
    : payable.filter(wasThere);
  const own = there.toSorted((one, other) => Number(isRefund(one)) - Number(isRefund(other)));
  const least = collectedCount(label);
  const found = oldestOf(lessCredits(own, likely, least) ?? [], own);
  if (found.length < 2) return undefined;
  /** Flat prices come to a sum in several ways. */
  const isOneOfSeveral = found.some((piece) => {
    const others = own.filter(
      (one) => one !== piece && (found.includes(one) || !isSameDebt(one, piece)),
    );
    const another = summingUpTo(others, toCents(moved), 1, least);
    return another !== undefined && another.length <= found.length;
  });
  // An insurer seldom pays more than two customers' claims at once, and the company's own one as often.
  const isChance =
    (saysClaim(label) && found.length > 2) || (own.length > MOST_FOR_FEW && found.length > FEW);
  return { party: "", found, state: stateBy(false, isOneOfSeveral || isChance) };
}

/** "SDC Les Tilleuls" and "SDC 12 rue Pasteur" have one manager, whose name may be on both. */
function ofOnePayer({ movement, moved, payable, isTakings }: Likely): Together | undefined {
  if (isTakings || isRemittance(movement.label)) return undefined;
  const billed = payable.filter((piece) => isBilled(piece) && piece.isWritten && piece.party);
  const alike = groupBy(billed, ({ party }) => plainWords(party ?? "").split(" ")[0] ?? "");
  const groups = [billed.filter(({ isNamed }) => isNamed), ...alike.values()];
  const [found] = groups
    .filter((own) => new Set(own.map(({ party }) => party)).size > 1)
    .flatMap((own) => ofWholeMonths(own, toCents(moved)));
  return found && { party: "", found, state: "likely" };
}

/**
 * He pays his part of some weeks at once, when customers have paid theirs: of invoices that name him ("Part mutuelle 300 €
 * (Ligeria)"), or of which a part is left.
 */
function ofInsurer({ movement, moved, payable, isTakings, company }: Likely): Together | undefined {
  const { label } = movement;
  if (isTakings || meansOf(label) !== "insurer") return undefined;
  const billed = payable.filter((piece) => isBilled(piece) && piece.isBefore).toSorted(byDate);
  const named = billed.filter(({ says }) => isNamedBy(label, says, company));
  const [run] = [named, billed.filter(({ paid }) => paid > 0)]
    .flatMap((insured) => runsFor(toCents(moved), insured, 0))
    .filter(({ orders }) => orders.length > 1);
  return run && { party: "", found: run.orders, state: "likely" };
}

/** He pays a month's invoices, with what is left of those before, but for one that he looks at again. */
function ofWholeMonths(own: readonly LikelyPiece[], cents: number) {
  const monthOf = ({ date }: LikelyPiece) => date?.slice(0, 7) ?? "";
  const months = [...new Set(own.map(monthOf))].toSorted();
  const sets = [
    ...months.map((month) => own.filter((piece) => monthOf(piece) <= month)),
    ...months.map((month) => own.filter((piece) => monthOf(piece) === month)),
  ];
  return sets.flatMap((all) => {
    const youngest = all.toSorted((one, other) => monthOf(other).localeCompare(monthOf(one)));
    const left = summingUpTo(youngest, sumOf(all, 1) - cents, 1) ?? all;
    const pieces = all.filter((piece) => !left.includes(piece));
    return left.length <= 1 && pieces.length > 1 ? [pieces] : [];
  });
}

/** As few as can be, and at least as many as the bank tells; else less a credit note of one of them. */
function lessCredits(
  own: readonly LikelyPiece[],
  { moved, open }: Likely,
  least = 0,
): readonly LikelyPiece[] | undefined {
  const cents = toCents(moved);
  const whole = summingUpTo(own, cents, 1, least);
  if (whole) return whole;
  const credits = open.filter(({ nature, isBefore }) => nature === "AVOIR_CLIENT" && isBefore);
  const pairs = credits.flatMap((credit) =>
    own
      .filter((one) => one.party === credit.party && one.open > credit.open)
      .map((invoice) => [invoice, credit]),
  );
  const found = pairs.flatMap((pair) => {
    const others = own.filter((one) => !pair.includes(one));
    const rest = summingUpTo(others, cents - sumOf(pair, 1), 1, Math.max(0, least - 1));
    return rest ? [[...pair, ...rest]] : [];
  });
  return found.toSorted((one, other) => one.length - other.length)[0];
}
