import { json, type Reader, type Transaction } from "../core/database";
import type { TiesOf } from "../core/ties";
import { remember, subjectOf } from "../pieces/answers";
import type { InvoiceFacts, Piece } from "../pieces/facts";
import { movementsTold } from "../pieces/movements";
import { loadSettlementState } from "../reconciliation/settlement";
import { meansOf } from "../records/bank-texts";
import { addDays, type Day, daysBetween, endOfMonth, startOfMonth } from "../records/days";
import { groupBy } from "../records/group";
import { add, type Cents, noCents, subtract, toCents, toEuros, total } from "../records/money";
import { plainWords } from "../records/names";
import { isUsualFee } from "../records/takings";
import { forPayer } from "../records/till-reports";
import {
  awaitedClosings,
  type Closing,
  type FeeBill,
  feeBillsAround,
  mayBeKept,
  ownersOf,
  type Payout,
  type PayoutsOf,
  payoutsAround,
} from "./payouts-around";

/** What was kept of a payout: a fee that somebody told, or what it left of a closing. */
export interface Kept extends Pick<Payout, "group_id" | "day" | "label" | "payer"> {
  /** Of the part that tells the fee, or of the closing. */
  readonly id: string;
  readonly closing: string | null;
  readonly amount: number;
}

/** What a bill tells once more. */
interface Told {
  readonly kept: readonly Kept[];
  /** Of the bill, what they pay. */
  readonly billed: Cents;
}

export interface KeptFees extends Told {
  /** First day of the bill's month. */
  readonly month: Day;
  /** A part of each payout of the month: nothing else tells what was kept from it. */
  readonly isShare: boolean;
  /** It needs no question: the bill says so itself, or the last one of the same party was paid so. */
  readonly isKnown: boolean;
  /** No fees: a manager of property paid another's bill from the rents, or a customer kept his own from an invoice. */
  readonly keeper?: "manager" | "customer";
}

/** Bills come when their month ends, or in the first days of the next one. */
const monthOf = (billed: Day): Day => startOfMonth(addDays(billed, -10));

/**
 * Which ones a bill tells once more. Weekly payouts of October come on the 12th, 19th and 26th, and on
 * 2 November: those that follow each other and add up to the bill are its own, the nearest to its month first.
 */
export function billedFees<One extends Pick<Kept, "amount" | "day" | "payer">>(
  kept: readonly One[],
  billed: Cents,
  month: Day,
): readonly One[] {
  // Who has two card services gets their payouts in turns.
  const series = [...groupBy(kept, ({ payer }) => payer).values(), kept];
  const runs = series.flatMap((one) => one.map((_, start) => runOf(one.slice(start), billed)));
  const away = (run: readonly One[]) =>
    Math.abs(daysBetween(month, run[0]?.day ?? "")) +
    Math.abs(daysBetween(endOfMonth(month), run.at(-1)?.day ?? ""));
  const [nearest = []] = runs
    .filter((run) => run.length > 0)
    .toSorted((one, other) => away(one) - away(other));
  return nearest;
}

/** The first ones, as far as they add up to just this amount. */
function runOf<One extends Pick<Kept, "amount">>(kept: readonly One[], billed: Cents) {
  let sum = noCents;
  const last = kept.findIndex(({ amount }) => {
    sum = add(sum, toCents(amount));
    return sum >= billed;
  });
  return sum === billed ? kept.slice(0, last + 1) : [];
}

/** Some services bill a subscription or a rounding besides, and a week's payout may be for two months. */
function nearlyBilled(fees: readonly Kept[], billed: Cents, month: Day): readonly Kept[] {
  const own = fees.filter(({ day }) => startOfMonth(day) === month);
  const next = fees.find(
    ({ day }) => day > endOfMonth(month) && day <= addDays(endOfMonth(month), 7),
  );
  const runs = next ? [own, [...own, next], [...own.slice(1), next]] : [own];
  const gap = (run: readonly Kept[]) =>
    Math.abs(subtract(total(run.map(({ amount }) => amount)), billed));
  const [nearest = []] = runs.toSorted((one, other) => gap(one) - gap(other));
  return gap(nearest) <= 0.15 * billed ? nearest : [];
}

/** The fees that were told, then what the last payout left of each closing. */
function keptOf({ payouts, isNamed }: PayoutsOf, billed: Day): readonly (readonly Kept[])[] {
  // Payouts may come some days after the takings, and bills before the last of them.
  const around = payouts.filter(({ day }) => day >= addDays(startOfMonth(monthOf(billed)), -10));
  const fees = around.flatMap(({ fees: told, ...payout }) =>
    told.map((fee): Kept => ({ ...payout, ...fee, closing: null })),
  );
  const rests = new Map<string, Kept>();
  for (const payout of around) {
    for (const { id, name, left, sold, means } of payout.closings) {
      const { open } = forPayer(payout.label, { open: toCents(left), means });
      const isKept = open > 0 && (isNamed || isUsualFee(open, toCents(sold)));
      rests.delete(id);
      if (isKept) rests.set(id, { ...payout, id, closing: name, amount: toEuros(open) });
    }
  }
  return [fees, [...fees, ...rests.values()].toSorted((a, b) => a.day.localeCompare(b.day))];
}

/**
 * Card services, platforms and issuers of vouchers keep their fees from what they pay out, and bill them once more:
 * as a whole, or beside the rental of a terminal, which is debited.
 */
export async function findKeptFees(tx: Reader, piece: Piece): Promise<KeptFees | undefined> {
  const { facts, id } = piece;
  if (facts.kind !== "invoice" || facts.side !== "purchase" || !facts.date) return undefined;
  if (facts.variant === "credit_note" || !(await mayBeKept(tx, id))) return undefined;
  const payouts = await payoutsAround(tx, id);
  if (payouts.length === 0) return undefined;
  const { due, settled, candidates } = await loadSettlementState(tx, piece);
  const open = subtract(due, settled);
  if (open <= 0 || candidates.length > 0) return undefined;
  const { date } = facts;
  const bills = await feeBillsAround(tx, id);
  const biller = facts.sender?.name;
  const ownedBy = ownersOf(payouts, [biller, ...bills.map(({ name }) => name)]);
  const own = ownedBy(biller);
  if (!own.isNamed && facts.category !== "services_bancaires") return undefined;

  const month = monthOf(date);
  const isKnown = isKnownKept(piece, bills, settled);
  const taken = toldBefore(date, bills, ownedBy);
  const [fees = [], all = []] = keptOf(own, date).map((kept) =>
    kept.filter((one) => !taken.has(one.id)),
  );
  const told = toldBy(facts, { fees, all, month, open, settled, isNamed: own.isNamed });
  if (told) {
    const isWhole = total(told.kept.map(({ amount }) => amount)) === told.billed;
    return { ...told, month, isShare: false, isKnown: isKnown && isWhole };
  }
  // Who takes the money for his bills keeps nothing.
  const isDebited = bills.some((bill) => bill.is_own && bill.is_debited && !bill.is_kept);
  if (!own.isNamed || isDebited) return undefined;
  const last = addDays(endOfMonth(month), 3);
  const isOver =
    payouts.some(({ day }) => day > last) &&
    own.payouts.every(({ day, group_id }) => group_id || day <= month || day > last);
  const ofMonth = own.payouts.filter((one) => one.day > month);
  const isBegun = settled > 0 && ofMonth.some((one) => one.has_paid_bill);
  // Payouts that are still to come will pay their part.
  if ((isKnown || isBegun) && !isOver) return undefined;
  const kept = await sharesOf(tx, ofMonth, { date, open, last });
  return kept.length > 0 ? { kept, billed: open, month, isShare: true, isKnown } : undefined;
}

/** October's last payout comes in November, when nobody may have said yet that its bill tells of it. */
function toldBefore(
  date: Day,
  bills: readonly FeeBill[],
  ownedBy: ReturnType<typeof ownersOf>,
): ReadonlySet<string> {
  const taken = new Set<string>();
  for (const other of bills) {
    const isBefore = other.date < date && other.date > addDays(date, -62);
    if (!isBefore || other.open <= 0 || other.answer) continue;
    const [fees = []] = keptOf(ownedBy(other.name), other.date);
    const free = fees.filter(({ id }) => !taken.has(id));
    for (const { id } of billedFees(free, toCents(other.open), monthOf(other.date))) taken.add(id);
  }
  return taken;
}

interface Bill {
  readonly fees: readonly Kept[];
  /** With what is left of closings. */
  readonly all: readonly Kept[];
  readonly month: Day;
  readonly open: Cents;
  readonly settled: Cents;
  readonly isNamed: boolean;
}

function toldBy(
  { lines }: InvoiceFacts,
  { fees, all, month, open, settled, isNamed }: Bill,
): Told | undefined {
  // Those of some days may come near to the whole, or to the price of the rental.
  const whenOver = (run: readonly Kept[]) =>
    (run.at(-1)?.day ?? "") > addDays(endOfMonth(month), -10) ? run : [];
  const parts =
    lines.length > 1 ? lines.map(({ net, vat }) => subtract(add(net, vat), settled)) : [];
  const likely = parts.filter((part) => part > 0);
  const left = isNamed && settled === 0 ? whenOver(nearlyBilled(all, open, month)) : [];
  const ways: readonly Told[] = [
    { billed: open, kept: billedFees(fees, open, month) },
    ...likely.map((billed) => ({ billed, kept: whenOver(billedFees(fees, billed, month)) })),
    { billed: open, kept: billedFees(all, open, month) },
    ...(settled > 0 ? [] : [open, ...likely]).map((billed) => ({
      billed,
      kept: whenOver(nearlyBilled(fees, billed, month)),
    })),
    // One alone may be still to come.
    { billed: open, kept: left.length > 1 ? left : [] },
  ];
  return ways.find(({ kept }) => kept.length > 0);
}

/** Who takes it back is asked; the last payout of the month may still pay its part. */
function isKnownKept(
  { answers, data, facts }: Piece,
  bills: readonly FeeBill[],
  settled: Cents,
): boolean {
  const told = answers.fees_withheld?.answer;
  if (told) return told === "paid" && settled > 0;
  const former = bills.findLast(({ is_own, date }) => is_own && date < (facts.date ?? ""));
  return former?.is_kept || saysKept.test(plainWords(String(data?.description ?? "")));
}

const saysKept =
  /\b(retenue?s?|prelevee?s?|deduite?s?) (sur|de) (vos|les|mes) (versements|ventes|paiements|encaissements)\b/;

/** Of card takings less is kept, but names don't tell all issuers of vouchers. */
const highestShare = 0.05;

/**
 * Where closings don't tell how they were paid, vouchers that are still to come hide the fees in what is left of them.
 * A card service keeps the same share of all its payouts: the bill tells which.
 */
async function sharesOf(
  tx: Reader,
  own: readonly Payout[],
  { date, open, last }: { readonly date: Day; readonly open: Cents; readonly last: Day },
): Promise<readonly Kept[]> {
  const free = own.filter((one) => one.closings.length > 0 && !one.has_paid_bill);
  const [first] = free;
  if (!first) return [];
  const isOfVouchers = meansOf(first.label) === "vouchers";
  // Their issuers bill each payout as it is made, or those of a month.
  const ofDay = free.filter(({ day }) => isOfVouchers && day === date);
  const paidBy = (payouts: readonly Payout[]) => total(payouts.map(({ amount }) => amount));
  // The last one may come a week later.
  const payouts = [
    ofDay,
    ...[last, addDays(last, 7)].map((until) => free.filter(({ day }) => day <= until)),
  ].find((some) => isUsualFee(open, add(paidBy(some), open), highestShare));
  if (!payouts) return [];

  const told = feesOf(payouts, open);
  const rest = subtract(open, total(told.map(({ amount }) => amount)));
  // Of a week that was closed at once, the last payout tells what was kept of them all.
  const telling = own.filter((one) => one.has_paid_bill || one.fees.length > 0);
  const done = new Set(telling.flatMap(({ closings }) => closings.map(({ id }) => id)));
  const others = payouts.filter(({ closings }) => closings.some(({ id }) => !done.has(id)));
  const paid = paidBy(others);
  // What is too much for them is for those that are still to come.
  if (!isUsualFee(rest, add(paid, rest), highestShare)) return told;

  // Payouts fill up the oldest closings: what was kept of one may seem to be still to come of another.
  const awaited = isOfVouchers
    ? await awaitedClosings(tx, date)
    : others.flatMap(({ closings }) => closings);
  const left = new Map<string, Cents>();
  const leftOf = ({ id, left: euros, means }: Closing) =>
    left.get(id) ??
    (isOfVouchers ? forPayer(first.label, { open: toCents(euros), means }).open : toCents(euros));
  let [before, shared] = [0, 0];
  const shares = others.flatMap((payout): Kept | readonly [] => {
    before += toCents(payout.amount);
    const part = (Math.round((rest * before) / paid) - shared) as Cents;
    shared += part;
    const closing = [...payout.closings, ...awaited].find((one) => leftOf(one) >= part);
    if (!closing) return [];
    left.set(closing.id, subtract(leftOf(closing), part));
    return { ...payout, id: closing.id, closing: closing.name, amount: toEuros(part) };
  });
  return shares.length === others.length ? [...told, ...shares] : told;
}

/** What somebody told as fees, as far as the bill tells it once more. */
function feesOf(payouts: readonly Payout[], billed: Cents): readonly Kept[] {
  let left = billed;
  return payouts.flatMap(({ fees, ...payout }) =>
    fees.flatMap((fee): Kept | readonly [] => {
      const amount = Math.min(left, toCents(fee.amount)) as Cents;
      left = subtract(left, amount);
      return amount > 0 ? { ...payout, id: fee.id, closing: null, amount: toEuros(amount) } : [];
    }),
  );
}

/** Each payout then was for as much more: what it costs, and the VAT that its buyer owes, follow from the bill alone. */
export async function payByKept(
  tx: Transaction,
  { id: bill, read }: Piece,
  { kept, billed, keeper }: KeptFees,
): Promise<void> {
  const about = subjectOf("fees_withheld", read);
  await remember(tx, bill, "fees_withheld", { answer: "paid", about });
  let left = billed;
  for (const { group_id, id, closing, amount } of kept) {
    const part = Math.min(left, toCents(amount)) as Cents;
    if (part === 0) return;
    left = subtract(left, part);
    const paid = toEuros(part);
    // Of a week that began in the former books: the closing has no more to give.
    const ofFormer = await tx.run(
      `UPDATE reconciliation_item SET amount = amount + $2
       WHERE group_id = $1 AND metadata->>'direct_category' = 'valeurs_encaissement' AND $3`,
      [group_id, paid, closing !== null],
    );
    const isTold =
      ofFormer ||
      (await tx.run(
        // A payout may pay two parts of one closing.
        `UPDATE reconciliation_item SET amount = amount + $3 WHERE id = (
           SELECT id FROM reconciliation_item WHERE group_id = $1 AND $2 IN (id, doc_id) ORDER BY item_no LIMIT 1)`,
        [group_id, id, paid],
      ));
    if (isTold === 0) await addPayment(tx, group_id, id, paid);
    if (!closing)
      await tx.run("DELETE FROM reconciliation_item WHERE id = $1 AND amount = 0", [id]);
    await addPayment(tx, group_id, bill, paid, keeper ? {} : { is_fee: true });
  }
}

const addPayment = (
  tx: Transaction,
  group_id: string,
  doc_id: string,
  amount: number,
  metadata: object = {},
) =>
  tx.run(
    `INSERT INTO reconciliation_item (group_id, item_no, role, doc_id, amount, metadata)
     SELECT $1, coalesce(max(item_no), 0) + 1, 'PAYMENT', $2, $3, $4 FROM reconciliation_item WHERE group_id = $1`,
    [group_id, doc_id, amount, json(metadata)],
  );

/** Also of bills that were approved: the last payout of a month often comes later. */
export const keptFeeTies: TiesOf = (changed) => {
  const fees = changed.in("reconciliation_item").rows.filter(({ role }) => role === "FEE");
  return [
    [
      fees.length > 0
        ? [
            ...fees.map(({ group_id }) => group_id),
            ...changed.in("reconciliation_group").values("txn_id"),
          ]
        : [],
      `SELECT document.id FROM bank_transaction txn
       JOIN document ON doc_date BETWEEN value_date - 40 AND value_date + 62 AND bills_fees(document)
       WHERE txn.amount > 0 AND txn.id IN ${movementsTold}`,
    ],
    [
      [
        ...changed.in("reconciliation_item").values("doc_id"),
        ...changed.telling("document", "amount", "stage").ids,
      ],
      `SELECT bill.id FROM document closing
       JOIN third_party party ON party.id = closing.third_party_id
       JOIN document bill ON bill.nature = 'FACTURE_FOURNISSEUR'
         AND (is_of_till(party.name) OR party.id = bill.third_party_id)
         AND bill.doc_date BETWEEN closing.doc_date - 10 AND closing.doc_date + 45
       WHERE closing.id = ANY ($) AND bills_fees(bill)`,
    ],
  ];
};
