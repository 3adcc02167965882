import { isOfTerminal, namedBy, saysPaidByCard } from "../records/bank-texts";
import { add, type Cents, noCents, subtract, toCents, toEuros, total } from "../records/money";
import { isUsualFee, meansBy, paysOutInvoices, usualFee } from "../records/takings";
import { inEuros, inFewWords, joined } from "../records/texts";
import { dayIn, isNear } from "../records/till-reports";
import { isHeldBack } from "./factored";
import { isBilled, type PayablePiece } from "./known";
import type { Likely } from "./likely";
import type { LikelyPiece } from "./likely-piece";
import { mayBeOwedBefore } from "./owed-before";
import {
  billedFee,
  feeLine,
  isItForThese,
  type Proposal,
  stateBy,
  wholePieceLine,
} from "./proposal";

/** In days: a card is paid out after a week and its weekend at most. */
const SLOWEST = 10;

/** In cents: services keep them of each payment, beside their share. */
const OF_EACH = 25;

interface Run<Order> {
  readonly orders: readonly Order[];
  readonly fee: Cents;
}

/**
 * A web shop's customers pay their invoices by card. Who pays that out names none of them: his money is for the oldest
 * ones that are open, less what he keeps and what he gave back to those who returned theirs.
 */
export function proposeOrders(likely: Likely): readonly Proposal[] {
  const orders = likely.payable.filter(isBilled);
  const inEuros = orders.filter((one) => !one.is_foreign);
  const found = ordersAmong(inEuros, likely);
  // What came of dollars differs from their invoice by the rate of its day, which counts as a fee.
  return found.length > 0 || inEuros.length === orders.length ? found : ordersAmong(orders, likely);
}

function ordersAmong(sales: readonly LikelyPiece[], likely: Likely): readonly Proposal[] {
  const { movement, movements, open, payer, isTakings } = likely;
  const { label, amount, operation_date: date } = movement;
  // Who paid out invoices before pays out no less than who pays out a till.
  const isKnown = isTakings || paysOutInvoices(label, payer);
  // He paid whole ones: what he keeps is billed.
  const isGross = !isTakings && payer.told === "other" && payer.kept === null;
  if (amount <= 0 || meansBy(label, payer) !== "card" || (!isKnown && payer.told)) return [];
  /** By a transfer of his own, or through a wallet whose statement waits too. */
  const isPaidOtherwise = ({ open, party, number }: PayablePiece) =>
    movements.some(
      (other) =>
        other.amount === open &&
        other.id !== movement.id &&
        namedBy(other.label, { thirdParty: party, number }),
    );
  const most = isGross ? 0 : usualFee(label, payer);
  const credits = open.filter(
    (one) => one.nature === "AVOIR_CLIENT" && one.sign < 0 && one.isBefore && one.apart <= 31,
  );
  const sold = add(toCents(amount), total(credits.map((one) => one.open)));
  /** "REMISE CB DU 04/09" pays none of the next day. */
  const day = date && isOfTerminal(label) ? dayIn(label, date) : undefined;
  const until = day ?? date;
  const waiting = sales
    // One that is larger waits for somebody else's payment, and the next ones were paid before.
    .filter((one) => toCents(one.open) * (1 - most) - OF_EACH <= sold)
    .filter((one) => one.isBefore && (one.date ?? "") <= (until ?? ""))
    .filter((one) => !one.isNamed && !isPaidOtherwise(one) && !isHeldBack(one))
    .toSorted((one, other) => (one.date ?? "").localeCompare(other.date ?? ""));
  /** Between them one may wait for a transfer. */
  const paidByCard = waiting.filter(({ says }) => saysPaidByCard(says ?? ""));
  const [first] = runsFor(toCents(amount), paidByCard, most);
  const invoices = first && first.orders[0] === paidByCard[0] ? paidByCard : waiting;
  const { delay, slowest } = payer;
  // Younger ones come with his next payout, and he paid older ones out before.
  const ofUsualDays = invoices.filter(
    ({ apart }) =>
      typeof delay === "number" && apart >= delay && apart <= (slowest ?? Number.POSITIVE_INFINITY),
  );
  const ofDay = invoices.filter((one) => one.date === day);
  // Who paid a part at the desk pays the rest there.
  const unpaid = isOfTerminal(label) ? [] : invoices.filter(({ paid }) => paid === 0);
  const orders =
    [ofDay, ofUsualDays, unpaid].find((some) => runsFor(toCents(amount), some, most).length > 0) ??
    invoices;
  const isUsual = orders === ofUsualDays;
  const runsLess = (returned: readonly LikelyPiece[]) => {
    const back = total(returned.map((one) => one.open));
    return runsFor(add(toCents(amount), back), orders, most).map((run) => ({
      ...run,
      returned,
      back,
    }));
  };
  const isFromOldest = (run: Run<LikelyPiece>) => run.orders[0] === orders[0];
  /** From what he usually keeps, in thousandths: of runs that come to the same, the oldest is likeliest. */
  const differs = ({ fee, orders: sold }: Run<LikelyPiece>) =>
    payer.kept === null
      ? 0
      : Math.round(1000 * Math.abs(fee / total(sold.map((one) => one.open)) - payer.kept));
  const whole = runsLess([]).toSorted(
    (one, other) =>
      differs(one) - differs(other) || Number(isFromOldest(other)) - Number(isFromOldest(one)),
  );
  const less = whole.some(isFromOldest)
    ? []
    : [...credits.map((one) => [one]), ...(credits.length > 1 ? [credits] : [])].flatMap(runsLess);
  const [run, another] = [...less.filter(isFromOldest), ...whole];
  const isOldest = run !== undefined && isFromOldest(run);
  const isLate = ({ apart }: LikelyPiece) => apart > (slowest ?? SLOWEST);
  const [next] = run?.orders ?? [];
  /** Those before it wait for somebody else's money. */
  const isNext = next !== undefined && orders.slice(0, orders.indexOf(next)).every(isLate);
  /** Any other one of his usual days is as likely, and one that is older may rather wait for a transfer. */
  const isUnsure = isUsual || (next !== undefined && isLate(next));
  if (!run || (!isKnown && (!isOldest || run.orders.length === 1))) return [];
  const fee = toEuros(run.fee);
  const billed = billedFee(run.fee, open);
  /** Nearly the price of one that waits for a transfer: nobody has said yet that he keeps a fee. */
  const isFirstFee = fee > 0 && billed.length === 0 && payer.kept === null;
  const isFirst = isFirstFee && payer.told === null;
  const isOfOtherDay = day !== undefined && run.orders.some((one) => one.date !== day);
  const isByChance = isChance(run, isOldest, likely) || (isOfOtherDay && mayBeOwedBefore(likely));
  const numbers = run.orders.map(({ number, party }) => number ?? party).join(", ");
  const days = [run.orders[0], run.orders.at(-1)].flatMap((one) => one?.date ?? []);
  return [
    {
      label: joined(run.orders.length > 1 && `${run.orders.length} factures`, numbers),
      description: joined(
        [...new Set(days.map(inFewWords))].join(" – "),
        inEuros(toEuros(add(run.fee, toCents(amount), run.back))),
        run.back > 0 && `Moins ${inEuros(toEuros(run.back))} d’avoirs`,
        fee > 0 && `Moins ${inEuros(fee)} de frais${billed.length > 0 ? " facturés" : "\u00a0?"}`,
        isFirst && isItForThese,
      ),
      lines: [
        ...[...run.orders, ...run.returned].map(wholePieceLine),
        ...billed,
        ...(fee > 0 && billed.length === 0 ? [feeLine(fee)] : []),
      ],
      state: stateBy(
        isKnown && isOldest && !another && !isFirstFee && !isByChance,
        !isKnown ||
          isByChance ||
          (isFirstFee && !isFirst) ||
          (another !== undefined && (!isNext || isUnsure)),
      ),
      isFirst,
    },
  ];
}

/**
 * Some come to a sum by chance: a terminal's day holds one day's cards, and who keeps a fee keeps it of each sale. Where
 * older ones are passed over, it has to be his usual one.
 */
function isChance(
  { orders, fee }: Run<LikelyPiece>,
  isOldest: boolean,
  { movement, payer: { kept } }: Likely,
): boolean {
  const { label, operation_date: date } = movement;
  const isOfDay = isOfTerminal(label) && date !== null && dayIn(label, date) !== undefined;
  const isOfSeveralDays = new Set(orders.map((one) => one.date)).size > 1;
  const isExact = orders.length === 1 && fee === 0;
  const share = fee / total(orders.map((one) => one.open));
  const isUsual =
    kept === null || isExact || (share >= kept / 2 && (isOldest || isNear(share, kept)));
  return (isOfDay && isOfSeveralDays) || !isUsual;
}

/** All invoices of some days in a row that come to this with a usual fee, the oldest first. */
export function runsFor<Order extends Pick<PayablePiece, "open">>(
  paid: Cents,
  orders: readonly Order[],
  most: number,
): readonly Run<Order>[] {
  return orders.flatMap((_, from) => {
    let sold = noCents;
    const to = orders.findIndex((order, place) => {
      if (place >= from) sold = (sold + toCents(order.open)) as Cents;
      return sold >= paid;
    });
    const fee = subtract(sold, paid);
    const run = orders.slice(from, to + 1);
    // Of small prices these cents are more than a share, which is smaller then.
    const share = (fee - OF_EACH * run.length) as Cents;
    const isUsual =
      isUsualFee(fee, sold, most) || (most > 0 && fee >= 0 && share <= (sold * most) / 2);
    return to >= 0 && isUsual ? [{ orders: run, fee }] : [];
  });
}
