import {
  isNamedBy,
  isOfHealthInsurance,
  isOfService,
  isOfTerminal,
  isRemittance,
  meansOf,
  namedBy,
  saysPaidByCard,
  withoutTerminal,
} from "../records/bank-texts";
import { daysBetween, earlier } from "../records/days";
import { add, type Cents, noCents, subtract, toCents, toEuros, total } from "../records/money";
import { isOfTill } from "../records/settling";
import { isUsualFee, meansBy, usualFee } from "../records/takings";
import { inEuros, inFewWords, joined } from "../records/texts";
import { dayIn, isSamePayer, waysToCount } from "../records/till-reports";
import { runsFor } from "./card-orders";
import { isFormerDebt, pieceName } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import {
  billedFee,
  feeLine,
  isItForThese,
  type Proposal,
  stateBy,
  wholeLine,
  wholePieceLine,
} from "./proposal";
import { isTakenByTerminal } from "./says-given-back";
import { isBesideTakenBack } from "./taken-back";
import { countsItsDay, isOfSameTill, takenByThen } from "./taken-by-then";

/** "REMISE CB 24/11" */
export const saysDay = (text: string, date: string | null) =>
  date !== null &&
  new RegExp(`\\b${date.slice(8)}[/.-]?${date.slice(5, 7)}`).test(withoutTerminal(text));

/** In days: a shop's terminal pays out on the next working day. */
const OF_TERMINAL = 4;

/**
 * Closings of the day that is told apart. Card services write the day on which they pay. Where the bank names none, a
 * shop's terminal pays out the day that comes to just this sum.
 */
export function closingsOfDay(likely: Likely) {
  const { movement, payable, isTakings } = likely;
  const { label, operation_date: date } = movement;
  if (!isTakings || !isRemittance(label) || isOfOtherTerminal(likely)) return [];
  const closings = payable.filter(({ party }) => isOfTill(party));
  return isOfTerminal(label) && date && !dayIn(label, date)
    ? closings.filter((one) => one.isExact && one.isBefore && one.apart <= OF_TERMINAL)
    : closings.filter((one) => saysDay(label, one.date));
}

/**
 * "REMISE CB TPE 02 DU 02/05": what the till counts of that day, or counted next, is paid out by another terminal, and
 * can't hold both. Here customers paid what they were billed.
 */
function isOfOtherTerminal({ movement, movements, payable }: Likely): boolean {
  const { id, label, amount, operation_date: date } = movement;
  const day = isOfTerminal(label) && date && dayIn(label, date);
  if (!day) return false;
  const closings = payable.filter((one) => isOfTill(one.party) && (one.date ?? "") >= day);
  const next = closings.reduce((first, one) => earlier(first, one.date ?? first), "9999-12-31");
  const isTaken = ({ open }: LikelyPiece) =>
    movements
      .filter((one) => one.id !== id && isOfTerminal(one.label) && saysDay(one.label, next))
      .some((one) =>
        next === day
          ? one.amount === open && amount !== open
          : total([one.amount, amount]) > toCents(open),
      );
  const counted = closings.filter((one) => one.date === next);
  return counted.length > 0 && counted.every(isTaken);
}

type Ways = ReturnType<typeof waysToCount<PayableClosing>>;
type PayableClosing = Omit<LikelyPiece, "open"> & {
  readonly piece: LikelyPiece;
  readonly open: Cents;
};

const isWhole = ([way]: Ways) =>
  way?.shares.every(({ closing, amount }) => closing.open === amount) === true;

/**
 * The day's closing has deducted what the terminal takes back by itself, on the day of its payout or soon after: that
 * one is so much more.
 */
const refundedThatDay = ({ movement, movements }: Likely, ofDay: readonly LikelyPiece[]) =>
  isOfTerminal(movement.label)
    ? total(
        movements
          .filter(isTakenByTerminal)
          .filter(
            (one) =>
              one.date === movement.operation_date ||
              ofDay.some(({ date }) => saysDay(one.label, date)),
          )
          .map(({ amount }) => -amount),
      )
    : noCents;

/** What he paid out besides on that day, and nothing explains yet. */
const paidBeside = ({ movement, movements }: Likely) =>
  movements
    .filter(({ id, date }) => id !== movement.id && date === movement.operation_date)
    .filter(({ label, amount }) => amount > 0 && isSamePayer(movement.label, label))
    .map(({ amount }) => toCents(amount));

/** What a customer got back was paid out first, though the closing no longer tells it. */
function withRefund(ways: Ways, refunded: Cents): Ways | undefined {
  const [way] = ways;
  const [first, ...others] = way?.shares ?? [];
  return way && first && isWhole(ways)
    ? [{ ...way, shares: [{ ...first, amount: add(first.amount, refunded) }, ...others] }]
    : undefined;
}

/** A terminal pays out each day as a whole: what another deposit comes to is for that one. */
const isOfAnother = ({ date, open, isExact }: LikelyPiece, { movement, movements }: Likely) =>
  isOfTerminal(movement.label) &&
  !isExact &&
  movements.some((one) => {
    const days = date && one.date ? daysBetween(date, one.date) : -1;
    const isOther = one.id !== movement.id && isOfTerminal(one.label);
    return isOther && one.amount === open && days >= 0 && days <= OF_TERMINAL;
  });

/** The closing of a till or a platform that counts what was paid out, or those of several days, for each of them. */
export function proposeClosings(
  likely: Likely,
  ofDay: readonly LikelyPiece[] = [],
): readonly Proposal[] {
  const { movement, open, payable, payer, isTakings } = likely;
  const { amount, label, operation_date: date } = movement;
  const closings = takenByThen(likely).filter((one) => !isOfAnother(one, likely));
  if (amount <= 0 || !date || isOfOtherTerminal(likely)) return [];
  const paid = toCents(amount);
  const refunded = refundedThatDay(likely, ofDay);
  const kept = billedShare(likely);
  const told = open
    .filter((one) => one.sign < 0 && one.isNamed && one.apart <= 31)
    .map((one) => toCents(one.open));
  const paidHere = invoicedHere(likely);
  if (isForInvoices(likely, paidHere)) return [];
  const share = payer.billed.find(({ name }) => namedBy(label, { thirdParty: name }))?.share ?? 0;
  const grossBeside = (invoices: readonly LikelyPiece[]) => {
    const invoiced = total(invoices.map((one) => one.open));
    // What was kept of them isn't what is kept of the closings.
    const ofInvoices = Math.round(invoiced * (1 - share)) as Cents;
    return subtract(add(paid, kept?.fee ?? noCents), kept ? invoiced : ofInvoices);
  };
  const isGross =
    kept !== undefined ||
    payer.debits ||
    closings.some((one) => one.isRestated) ||
    isBesideTakenBack(likely, movement);
  const waysFor = (amount: Cents) =>
    waysToCount(
      {
        amount,
        date,
        label,
        payer,
        isGross,
        // A week whose commission was more than its sales is taken off the next one.
        billed: isGross ? [] : [...told, ...(told.length > 1 ? [total(told)] : [])],
        beside: paidBeside(likely),
      },
      (ofDay.length > 0 ? ofDay : closings).map((piece) => ({
        ...piece,
        piece,
        open: toCents(piece.open),
        isOfDay: countsItsDay(piece, likely),
      })),
    );
  const beside = (some: readonly LikelyPiece[]) => besideClosings(likely, some);
  // What closings alone come to, or with one of them, tells more than days.
  const fits = (some: readonly LikelyPiece[]) => {
    const found = waysFor(grossBeside(beside(some)));
    return isWhole(found) && found[0]?.isPart === false;
  };
  const fitting = isOfTerminal(label)
    ? [[], ...paidHere.map((one) => [one])].find(fits)
    : undefined;
  const invoices = beside(fitting ?? paidHere.filter((one) => isPaidOutBy(one, likely)));
  const invoiced = total(invoices.map((one) => one.open));
  const gross = grossBeside(invoices);
  const usual = waysFor(gross);
  const ways =
    isWhole(usual) || refunded === 0
      ? usual
      : (withRefund(waysFor(subtract(gross, refunded)), refunded) ?? usual);
  return ways.flatMap(({ shares: held, isOthers, isPart }): readonly Proposal[] => {
    const [first, ...others] = held.map(({ closing }) => closing.piece);
    if (!first) return [];
    const beyond = isPart ? paidBeyond(gross, held, likely) : undefined;
    const shares = beyond?.shares ?? held;
    // What was lent or granted is more than a shop sells.
    const isTooLittle = !isTakings && 2 * add(...shares.map((one) => one.amount)) < paid;
    if (isTooLittle) return [];
    const isDoubted = isOthers || isAfterUntold(first, likely);
    const fee = subtract(add(invoiced, ...shares.map((one) => one.amount)), paid);
    const days = shares.flatMap(({ closing }) => closing.date ?? []).toSorted();
    const sold = add(...shares.map(({ closing }) => closing.open));
    const isAll = sold === paid;
    const isForOther = isDoubted || (!isAll && isPaidForNights(likely));
    // Customers with an invoice of their own pay by card too, but on another day.
    const isAlone = ofDay.length > 0 || payable.every((one) => !one.isExact || one === first);
    const isSure = isTakings && isAll && !isForOther && isAlone;
    // His next payouts go by this one.
    const isFirst = payer.told === null && !isSure;
    const billed = billedFee(fee, kept ? [kept.bill] : open);
    return [
      {
        label: [
          others.length > 0 ? joined(first.party, `${shares.length} pièces`) : pieceName(first),
          ...invoices.map(pieceName),
        ].join(" et "),
        description: joined(
          days.map(inFewWords).join(", "),
          inEuros(toEuros(sold)),
          invoiced > 0 &&
            `${inEuros(toEuros(invoiced))} ${invoices.every(isFormerDebt) ? "d’avant" : "de factures"}`,
          isAll && "Montant exact",
          beyond?.reason ?? (isPart && "Une partie de ce versement"),
          fee > 0 &&
            `Moins ${inEuros(toEuros(fee))} de frais${billed.length > 0 ? " facturés" : "\u00a0?"}`,
          isFirst && isItForThese,
        ),
        lines: [
          ...invoices.map(wholePieceLine),
          ...shares.map((one) => ({
            kind: "PIECE" as const,
            choice: one.closing.id,
            amount: toEuros(one.amount),
          })),
          ...billed,
          ...(fee > 0 && billed.length === 0 ? [feeLine(toEuros(fee))] : []),
        ],
        state: stateBy(isSure, isForOther || (isPart && !beyond && isBeforeAll(movement, shares))),
        isFirst,
      },
    ];
  });
}

/** Money that is more than closings which still run has one of its own, and that one is missing. */
const isBeforeAll = ({ operation_date }: Likely["movement"], shares: Ways[number]["shares"]) =>
  shares.every(({ closing }) => (closing.piece.date ?? "") > (operation_date ?? ""));

/** In cents: what prescriptions come to is hardly ever round, unlike what hearing aids do. */
const ROUND = 1000;
const isRound = ({ amount }: { readonly amount: number }) => toCents(amount) % ROUND === 0;

/** Chemists are paid for their nights on call in the words of all its transfers. */
function isPaidForNights({ movement, movements, closings }: Likely): boolean {
  const { id, label } = movement;
  if (!isOfHealthInsurance(label) || !isRound(movement)) return false;
  const others = [
    ...movements.filter((one) => one.id !== id && one.amount > 0),
    ...closings.flatMap(({ means }) => means?.payouts ?? []),
  ].filter((one) => isSamePayer(label, one.label));
  return 2 * others.filter(isRound).length < others.length;
}

/** Nothing is open of what his customers bought: they booked, and their closing is still to come. */
export function proposeBooked({ movement, pieces }: Likely): readonly Proposal[] {
  const [last] = pieces
    .filter(({ isAhead }) => isAhead)
    .toSorted((one, other) => (other.date ?? "").localeCompare(one.date ?? ""));
  if (!last) return [];
  return [
    {
      label: pieceName(last),
      description: joined(last.date && inFewWords(last.date), "Payé d’avance"),
      lines: wholeLine("PIECE", last.id, movement),
      state: "likely",
    },
  ];
}

/** The closing of its day prints fewer cards: some were typed into the till as cash. */
export const proposeMore = ({ movement, moved, pieces, payer }: Likely): readonly Proposal[] =>
  pieces
    .filter(({ isOfDay, open }) => isOfDay && open < moved)
    // A service may have sales of its own, whose paper is missing.
    .filter(
      (piece) =>
        isOfTerminal(movement.label) ||
        (payer.told === "takings" && isOfSameTill(piece, { says: payer.last_closing })),
    )
    .map((piece) => ({
      label: pieceName(piece),
      description: joined(
        piece.date && inFewWords(piece.date),
        moreThanCards(toEuros(subtract(toCents(moved), toCents(piece.open)))),
      ),
      lines: wholeLine("PIECE", piece.id, movement),
      state: "doubtful",
    }));

const moreThanCards = (more: number) => `${inEuros(more)} de plus que ses cartes\u00a0?`;

/**
 * What is more than a closing can hold goes there all the same, where no other one counts it: customers booked and paid
 * ahead, or their cards were typed into the till as cash.
 */
function paidBeyond(gross: Cents, held: Ways[number]["shares"], likely: Likely) {
  const last = held.at(-1);
  if (!last) return undefined;
  const { isAhead } = last.closing.piece;
  if (!isAhead && !countsItsDay(last.closing.piece, likely)) return undefined;
  const more = subtract(gross, add(...held.map(({ amount }) => amount)));
  const sum = toEuros(more);
  return {
    shares: [...held.slice(0, -1), { ...last, amount: add(last.amount, more) }],
    reason: isAhead ? `${inEuros(sum)} payés d’avance` : moreThanCards(sum),
  };
}

/** Insurers pay what waits the longest: while an earlier payment isn't explained, it may have been for this closing. */
const isAfterUntold = ({ date }: LikelyPiece, { movement, movements, payer }: Likely) =>
  meansBy(movement.label, payer) === "insurer" &&
  movements.some(
    (one) =>
      one.amount > 0 &&
      meansOf(one.label) === "insurer" &&
      (one.date ?? "") < (movement.operation_date ?? "") &&
      (one.date ?? "") >= (date ?? ""),
  );

/** In days, of a service that isn't known yet: a card that was used since comes with the next payout. */
const QUICKEST = 3;

/** Invoices that were paid through this service, or that its own statement tells among its sales, by the time of this payout. */
function invoicedHere({ movement, movements, payable, payer, company }: Likely) {
  const isCardService = meansBy(movement.label, payer) === "card";
  /** Few invoices name the service: "payé par carte". Of several nobody knows which one it was. */
  const isPaidHere = (says: string) =>
    // "OPTIQUE BELVAIRE" sells "Équipement optique".
    isNamedBy(movement.label, says, company) ||
    (isCardService &&
      saysPaidByCard(says) &&
      !isOfService(says) &&
      !payer.others.some((label) => isOfService(label) || isNamedBy(label, says)));
  return payable.filter(
    (one) =>
      !isOfTill(one.party) &&
      one.isBefore &&
      isPaidHere(one.says ?? "") &&
      (isOfTerminal(movement.label) || isPaidOutBy(one, { movement, payer, movements })),
  );
}

/** By its day: that of "REMISE CB DU 16/12", unless another terminal pays it out too, or one that is long enough ago. */
function isPaidOutBy(
  { date, apart }: LikelyPiece,
  { movement, movements, payer }: Pick<Likely, "movement" | "movements" | "payer">,
): boolean {
  const { id, label, operation_date: paidOn } = movement;
  const day = isOfTerminal(label) && paidOn ? dayIn(label, paidOn) : undefined;
  if (day) {
    const isShared = movements.some(
      (one) => one.id !== id && isOfTerminal(one.label) && saysDay(one.label, day),
    );
    return date === day && !isShared;
  }
  // None sends the cards of yesterday: so short a delay says that little of him is known.
  return apart >= (payer.delay && payer.delay > 1 ? payer.delay : QUICKEST);
}

/** All of these come to a payout with a usual fee: nothing is left of it for a closing. */
function isForInvoices({ movement, payer }: Likely, invoices: readonly LikelyPiece[]): boolean {
  const most = usualFee(movement.label, payer);
  const [run] = runsFor(toCents(movement.amount), invoices, most);
  return run !== undefined && run.orders.length === invoices.length;
}

/** Those that this payout can hold, beside what its service owed by the former books. */
function besideClosings({ movement, payable }: Likely, invoices: readonly LikelyPiece[]) {
  let left = movement.amount;
  return payable.filter((piece) => {
    const isOwed =
      invoices.includes(piece) ||
      (isFormerDebt(piece) && piece.isNamed && piece.isBefore && !isOfTill(piece.party));
    const isHeld = isOwed && piece.open < left;
    if (isHeld) left -= piece.open;
    return isHeld;
  });
}

/**
 * What an issuer of vouchers kept of them, or a platform of its orders, by the bill. Closings don't show it where several
 * have a part of each day's, and what one kept would be awaited from the next.
 */
function billedShare({ movement, pieces, open, payer }: Likely) {
  const { label, amount } = movement;
  /** A platform whose orders a till adds up with those of others. */
  const isOfSharedOrders = pieces.some(
    ({ orders }) => orders?.is_shared && isNamedBy(label, orders.says),
  );
  const isShared = isOfSharedOrders || meansBy(label, payer) === "vouchers";
  if (!isShared || payer.debits) return undefined;
  const paid = toCents(amount);
  const most = usualFee(label, payer);
  const bills = open
    .filter((one) => one.sign < 0 && one.isNamed && one.apart <= 31)
    // That of the running week may be nearer than its own.
    .toSorted((one, other) => Number(other.isBefore) - Number(one.isBefore));
  const isKept = (fee: Cents) => isUsualFee(fee, add(paid, fee), most);
  const whole = bills.find((one) => isKept(toCents(one.open)));
  if (whole) return { bill: whole, fee: toCents(whole.open) };
  // A month's bill is for several payouts, by their share.
  const [bill] = bills;
  const share = payer.billed.find(({ name }) => name === bill?.party)?.share;
  if (!bill || share === undefined) return undefined;
  const fee = Math.round((paid * share) / (1 - share)) as Cents;
  return isKept(fee) ? { bill, fee } : undefined;
}
