import { accounts, billedAccounts, unbilledVat } from "../../core/accounts";
import { usualRates } from "../../pieces/amount-lines";
import { groupBy } from "../../records/group";
import { abs, add, type Cents, negate, noCents, share, subtract } from "../../records/money";
import { balanceOf, type Line, mergeLines } from "./entry";
import { releasedVat } from "./vat";

/** What an entry from before the books put on the account of a third party. */
export interface FormerLine {
  readonly account: string;
  readonly party: string | null;
  /** Debits count up. */
  readonly amount: Cents;
  /** VAT that falls due with its payment, as it will be booked then. */
  readonly due: readonly Line[];
  /** Account on which that VAT waits. */
  readonly waitsOn: string;
}

/** What was paid here of these debts. */
export interface FormerPayment {
  readonly item: string;
  readonly party: string | null;
  /** None while no entry tells which debt it was. */
  readonly account: string | null;
  /** Above zero for money that came in. */
  readonly moved: Cents;
}

/** In the order of their days; payments in that of their approval. */
export interface FormerBooks {
  readonly lines: readonly FormerLine[];
  readonly payments: readonly FormerPayment[];
}

export const noFormerBooks: FormerBooks = { lines: [], payments: [] };

type Side = "owed to us" | "owed";

interface Bill {
  readonly line: FormerLine;
  readonly total: Cents;
  paid: Cents;
}

/** VAT on services that falls due with a payment of what a third party owed before the books began. */
export function vatOfFormerDebt(
  { lines, payments }: FormerBooks,
  { item, party, account, moved }: FormerPayment,
): Line[] {
  const place = payments.findIndex((payment) => payment.item === item);
  const debt = lines.filter((line) => line.account === account && line.party === party);
  const side = sideOf(debt, moved);
  const earlier = payments
    .slice(0, Math.max(place, 0))
    .filter((payment) => pays(payment, { party, account }) && sideOf(debt, payment.moved) === side);
  const bills = openBills(debt, earlier, side);
  return mergeLines(
    settle(bills, moved, side).flatMap(({ bill, before }) => released(bill, before, bill.paid)),
  );
}

/** Of the bills that it is about: money that goes back the way it came opens again what it had paid. */
const sideOf = (debt: readonly FormerLine[], moved: Cents): Side =>
  debt.some(({ amount }) => amount > 0 === moved > 0) === moved > 0 ? "owed to us" : "owed";

const pays = (
  { party, account }: FormerPayment,
  debt: Pick<FormerPayment, "party" | "account"> | undefined,
) => party === debt?.party && (account ?? debt?.account) === debt?.account;

/** VAT on services, by the side that it is on once it falls due. */
export interface WaitingVat {
  readonly owed: Cents;
  readonly deductible: Cents;
}

/** VAT on 4458 that falls due once these bills are paid. */
export function vatOfOpenBills({ lines, payments }: FormerBooks): WaitingVat {
  const debts = [...groupBy(lines, ({ account, party }) => `${account} ${party}`).values()];
  const due = debts.flatMap((debt) => {
    const side = balanceOf(debt) > 0 ? "owed to us" : "owed";
    const paid = payments.filter(
      (payment) => pays(payment, debt[0]) && sideOf(debt, payment.moved) === side,
    );
    const bills = openBills(debt, paid, side).filter(({ line }) => waitsAsOurs(line));
    return bills.flatMap((bill) => released(bill, bill.paid, bill.total));
  });
  const on = (account: string) => balanceOf(due.filter((line) => line.account === account));
  return { owed: negate(on(accounts.vatCollected)), deductible: on(accounts.vatOnPurchases) };
}

const waitsAsOurs = ({ waitsOn }: FormerLine) => waitsOn === accounts.vatWaiting;

/** Without the VAT of a side of which those books held less in the end: some of it was declared there. */
export function withoutDeclared<Own extends FormerLine>(
  lines: readonly Own[],
  held: WaitingVat,
): Own[] {
  const open = vatOfOpenBills({ lines, payments: [] });
  const isHeld = (line: Own) => {
    const side = isSale(line.account) ? "owed" : "deductible";
    return !waitsAsOurs(line) || open[side] - held[side] < 100;
  };
  return lines.map((line) => (isHeld(line) ? line : { ...line, due: [] }));
}

const isSale = (account: string) => account.startsWith("41");

/** Bills on one side of an account, less what was settled there and by these payments. */
function openBills(
  lines: readonly FormerLine[],
  payments: readonly FormerPayment[],
  side: Side,
): Bill[] {
  const isBill = ({ amount }: FormerLine) => amount > 0 === (side === "owed to us");
  const bills = lines
    .filter(isBill)
    .map((line): Bill => ({ line, total: abs(line.amount), paid: noCents }));
  for (const line of lines) if (!isBill(line)) settle(bills, negate(line.amount), side);
  for (const { moved } of payments) settle(bills, moved, side);
  return bills;
}

/** A payment settles the bill that comes to its amount, else the oldest ones. What goes back was paid last. */
function settle(bills: readonly Bill[], moved: Cents, side: Side) {
  let left = abs(moved);
  const isBack = moved > 0 !== (side === "owed to us");
  const roomOf = ({ total, paid }: Bill) => (isBack ? paid : subtract(total, paid));
  const exact = bills.find((bill) => roomOf(bill) === left);
  const settled: { readonly bill: Bill; readonly before: Cents }[] = [];
  for (const bill of exact ? [exact] : isBack ? bills.toReversed() : bills) {
    const before = bill.paid;
    const part = Math.min(left, roomOf(bill)) as Cents;
    if (part === 0) continue;
    bill.paid = isBack ? subtract(before, part) : add(before, part);
    left = subtract(left, part);
    settled.push({ bill, before });
  }
  return settled;
}

function released({ line, total }: Bill, before: Cents, after: Cents): Line[] {
  return releasedVat(line.due, { before, after, total }).map((one) =>
    one.account === accounts.vatWaiting ? { ...one, account: line.waitsOn } : one,
  );
}

/** What a third party owes of an entry, whose VAT waits for the payment. */
export interface Owed {
  readonly account: string;
  readonly amount: Cents;
  /** What all owe of this entry, and how many they are. */
  readonly total: Cents;
  readonly debtors: number;
  readonly waiting: readonly { readonly amount: Cents; readonly rate: number | null }[];
}

/**
 * How its VAT will fall due. Where several share it, as in opening balances, whose it is is certain only
 * when it is the usual VAT on all that these owe.
 */
export function dueLater({ account, amount, total, debtors, waiting }: Owed): Line[] {
  const sum = add(...waiting.map((vat) => vat.amount));
  const rate = debtors > 1 ? usualRate(total, sum, debtors) : undefined;
  if (debtors > 1 && !rate) return [];
  const own = rate ? [{ amount: negate(vatWithin(amount, rate)), rate }] : waiting;
  return own.map((vat) =>
    isSale(account)
      ? {
          account: accounts.vatCollected,
          amount: vat.amount,
          ...(vat.rate && {
            vatBase: { rate: vat.rate, net: share(vat.amount, -10_000 / vat.rate) },
          }),
        }
      : { account: accounts.vatOnPurchases, amount: vat.amount },
  );
}

/** Debts of opening balances: those of an entries file name the invoices whose VAT waits. */
export function openingDebts(written: readonly Line[]): FormerLine[] {
  const isBilled = new RegExp(billedAccounts);
  const debts = written.filter(({ account }) => isBilled.test(account));
  const sides = groupBy(debts, ({ account, amount }) => `${isSale(account)} ${amount > 0}`);
  // Some programs keep it with that of what isn't billed yet: beside such bills it is theirs.
  const holdsVat = new Set<string>([
    accounts.vatWaiting,
    ...Object.entries(unbilledVat).flatMap(([unbilled, vat]) =>
      written.some(({ account }) => account.startsWith(unbilled)) ? [] : vat,
    ),
  ]);
  return [...sides.values()].flatMap((side) => {
    const isOwed = balanceOf(side) > 0;
    const waiting = written.filter(
      ({ account, amount }) => holdsVat.has(account) && amount < 0 === isOwed,
    );
    const waitsOn = waiting[0]?.account ?? accounts.vatWaiting;
    // A text that all lines share, such as that of the entry, names none.
    const labels = groupBy(side, ({ label }) => label);
    const isNamed = waiting.some(({ label }) => label && labels.get(label)?.length === 1);
    const whole = balanceOf(waiting);
    const taxed = isNamed ? side : taxedAmong(side, whole);
    return side.map((line) => {
      const { account, amount, label, thirdPartyId: party = null } = line;
      const named = isNamed ? waiting.filter((one) => one.label === label) : [];
      const [vat, total, debtors] =
        isNamed || !taxed.includes(line)
          ? [balanceOf(named), amount, 1]
          : [whole, balanceOf(taxed), taxed.length];
      const rate = usualRate(total, vat, debtors) ?? null;
      const owed = { account, amount, total, debtors, waiting: [{ amount: vat, rate }] };
      const due = vat === 0 ? [] : dueLater(owed);
      return { account, party, amount, due, waitsOn };
    });
  });
}

/** Most debts of which some are looked for that hold the VAT. */
const mostParted = 10;

/** Of debts for goods and for services, those that hold this VAT at a usual rate, where no others do. */
function taxedAmong(debts: readonly Line[], vat: Cents): readonly Line[] {
  const holds = (some: readonly Line[]) => usualRate(balanceOf(some), vat, some.length);
  if (debts.length > mostParted || holds(debts)) return debts;
  const parts: (readonly Line[])[] = [[]];
  for (const debt of debts) parts.push(...parts.map((some) => [...some, debt]));
  const [found, other] = parts.filter((some) => some.length > 0 && holds(some));
  return found && !other ? found : debts;
}

/** Tax that a sum holds. */
const vatWithin = (sum: Cents, rate: number) => share(sum, (100 * rate) / (100 + rate));

/** The rate at which all of these debts hold this VAT, but for the cents of each. */
function usualRate(total: Cents, vat: Cents, debts: number): number | undefined {
  if (vat === 0) return undefined;
  return usualRates.find(
    (rate) => Math.abs(subtract(abs(vat), vatWithin(abs(total), rate))) <= debts,
  );
}
