import { accounts } from "../../core/accounts";
import { groupBy } from "../../records/group";
import { add, type Cents, negate, noCents, share, subtract } from "../../records/money";
import { balanceOf, type Line } from "./entry";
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
  /** Above zero for money that came in. */
  readonly moved: Cents;
}

/** In the order of their days; payments in that of their approval. */
export interface FormerBooks {
  readonly lines: readonly FormerLine[];
  readonly payments: readonly FormerPayment[];
}

interface Bill {
  readonly line: FormerLine;
  readonly total: Cents;
  readonly paid: Cents;
}

/** VAT on services that falls due with a payment of what a third party owed before the books began. */
export function vatOfFormerDebt(
  { lines, payments }: FormerBooks,
  account: string,
  { item, party, moved }: FormerPayment,
): Line[] {
  const place = payments.findIndex((payment) => payment.item === item);
  const earlier = payments.slice(0, Math.max(place, 0));
  const bills = openBills(
    lines.filter((line) => line.account === account && line.party === party),
    earlier.filter((payment) => payment.party === party && payment.moved > 0 === moved > 0),
    moved,
  );
  return settle(bills, moved).flatMap((bill, index) => released(bill, bills[index]?.paid));
}

/** VAT on services, by the side that it is on once it falls due. */
export interface WaitingVat {
  readonly owed: Cents;
  readonly deductible: Cents;
}

/** What waits on 4458 for bills that nobody has paid yet. */
export function vatOfOpenBills({ lines, payments }: FormerBooks): WaitingVat {
  const debts = [...groupBy(lines, ({ account, party }) => `${account} ${party}`).values()];
  const due = debts.flatMap((debt) => {
    const owed = balanceOf(debt);
    const paid = payments.filter(
      ({ party, moved }) => party === debt[0]?.party && moved > 0 === owed > 0,
    );
    const bills = openBills(debt, paid, owed).filter(({ line }) => waitsAsOurs(line));
    return bills.flatMap((bill) => released({ ...bill, paid: bill.total }, bill.paid));
  });
  const on = (account: string) => balanceOf(due.filter((line) => line.account === account));
  return { owed: negate(on(accounts.vatCollected)), deductible: on(accounts.vatOnPurchases) };
}

const waitsAsOurs = ({ waitsOn }: FormerLine) => waitsOn === accounts.vatWaiting;

/** Without the VAT of a side of which those books held less in the end: some of it was declared there. */
export function withoutDeclared(lines: readonly FormerLine[], held: WaitingVat): FormerLine[] {
  const open = vatOfOpenBills({ lines, payments: [] });
  const isHeld = (line: FormerLine) => {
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
  side: Cents,
): Bill[] {
  const isBill = ({ amount }: FormerLine) => amount > 0 === side > 0;
  const bills = lines
    .filter(isBill)
    .map((line): Bill => ({ line, total: sizeOf(line.amount), paid: noCents }));
  return [
    ...lines.flatMap((line) => (isBill(line) ? [] : line.amount)),
    ...payments.map(({ moved }) => moved),
  ].reduce(settle, bills);
}

/** A payment settles the bill that comes to its amount, else the oldest ones. */
function settle(bills: readonly Bill[], amount: Cents): Bill[] {
  let left = sizeOf(amount);
  const exact = bills.find(({ total, paid }) => subtract(total, paid) === left);
  return bills.map((bill) => {
    if (exact && bill !== exact) return bill;
    const part = Math.min(left, subtract(bill.total, bill.paid)) as Cents;
    left = subtract(left, part);
    return { ...bill, paid: add(bill.paid, part) };
  });
}

function released({ line, total, paid }: Bill, before: Cents = noCents): Line[] {
  return releasedVat(line.due, { before, after: paid, total }).map((one) =>
    one.account === accounts.vatWaiting ? { ...one, account: line.waitsOn } : one,
  );
}

const sizeOf = (amount: Cents) => Math.abs(amount) as Cents;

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
 * when it is the usual VAT on all that they owe.
 */
export function dueLater({ account, amount, total, debtors, waiting }: Owed): Line[] {
  const sum = add(...waiting.map((vat) => vat.amount));
  const rate = debtors > 1 ? usualRate(total, sum, debtors) : undefined;
  const own = rate ? [{ amount: negate(vatWithin(amount, rate)), rate }] : waiting;
  if (debtors > 1 && !rate) return [];
  return own.map((vat) =>
    isSale(account)
      ? {
          ...{ account: accounts.vatCollected, amount: vat.amount },
          ...(vat.rate && {
            vatBase: { rate: vat.rate, net: share(vat.amount, -10_000 / vat.rate) },
          }),
        }
      : { account: accounts.vatOnPurchases, amount: vat.amount },
  );
}

/** Debts of opening balances: those of an entries file name the invoice whose VAT waits. */
export function openingDebts(written: readonly Line[]): FormerLine[] {
  const debts = written.filter(({ account }) => /^4[01]($|[^89])/.test(account));
  const waiting = written.filter(({ account }) => account === accounts.vatWaiting);
  return debts.map((debt) => {
    const { account, amount, label, thirdPartyId: party = null } = debt;
    const isBeside = (one: Line) =>
      one.amount > 0 === amount > 0 && isSale(one.account) === isSale(account);
    const onSide = waiting.filter((vat) => vat.amount < 0 === amount > 0);
    const isNamed = onSide.some((vat) => debts.some((one) => one.label && one.label === vat.label));
    const sharers = isNamed ? [debt] : debts.filter(isBeside);
    const total = balanceOf(sharers);
    const own = onSide.filter((vat) => !isNamed || vat.label === label);
    const sum = balanceOf(own);
    const rate = usualRate(total, sum, sharers.length) ?? null;
    const owed = { account, amount, total, debtors: sharers.length };
    const due = sum === 0 ? [] : dueLater({ ...owed, waiting: [{ amount: sum, rate }] });
    return { account, party, amount, due, waitsOn: accounts.vatWaiting };
  });
}

const rates = [20, 10, 5.5, 8.5, 2.1];

/** Tax that a sum holds. */
const vatWithin = (sum: Cents, rate: number) => share(sum, (100 * rate) / (100 + rate));

/** The rate at which all of these debts hold this VAT, but for the cents of each. */
export function usualRate(total: Cents, vat: Cents, debts: number): number | undefined {
  if (vat === 0) return undefined;
  return rates.find(
    (rate) => Math.abs(subtract(sizeOf(vat), vatWithin(sizeOf(total), rate))) <= debts,
  );
}
