import { accounts, accruedAccounts, resultAccount } from "../core/accounts";
import { groupBy } from "../records/group";
import { type Cents, toEuros } from "../records/money";
import { isOpening, sumOf } from "./group-entries";
import type { FileLine } from "./read-entries";

interface OpeningLine {
  readonly account: string;
  readonly accountLabel: string;
  readonly party: string;
  /** Of an open invoice. */
  readonly reference?: string;
  readonly label: string;
  readonly amount: Cents;
}

/** Accounts whose open invoices are kept one by one: payments have to find them. */
const byItem = /^(40|41|42|455|467)/;

/** What a year leaves to the next one: its balance sheet, with the result on 120 or 129. */
export function closingBalances(lines: readonly FileLine[]): OpeningLine[] {
  const settled = new Set(
    [
      ...groupBy(
        lines.filter(({ lettering }) => lettering),
        letteredAs,
      ),
    ]
      .filter(([, group]) => sumOf(group) === 0)
      .map(([key]) => key),
  );
  const kept = lines.filter(
    (line) => /^[1-5]/.test(line.account) && !(line.lettering && settled.has(letteredAs(line))),
  );
  const result = sumOf(lines.filter(({ account }) => /^[67]/.test(account)));
  const balances = withNamedVat(summedUp(kept), kept);
  const account = resultAccount(result);
  return result === 0
    ? balances
    : [
        ...balances,
        { account, accountLabel: "Résultat", party: "", label: "Résultat reporté", amount: result },
      ];
}

/** VAT that waits for payments is parted by their invoices where these account for all of it. */
function withNamedVat(balances: OpeningLine[], lines: readonly FileLine[]): OpeningLine[] {
  const whole = balances.find(({ account }) => account === accounts.vatWaiting);
  if (!whole) return balances;
  const waiting = groupBy(
    lines.filter(({ account }) => account === accounts.vatWaiting),
    ({ reference }) => reference,
  );
  const parts = balances.flatMap(({ reference = "", label, amount }) => {
    const vat = sumOf(waiting.get(reference) ?? []);
    return vat !== 0 && vat < 0 === amount > 0 ? [{ ...whole, label, amount: vat }] : [];
  });
  if (sumOf(parts) !== whole.amount) return balances;
  return balances.flatMap((balance) => (balance === whole ? parts : balance));
}

const letteredAs = ({ account, party, lettering }: FileLine) =>
  `${account}\n${party}\n${lettering}`;

/** What a year began with. VAT that waits for clients' payments and for those of suppliers stays apart. */
export function openingBalances(lines: readonly FileLine[]): OpeningLine[] {
  const sides = groupBy(lines, ({ account, amount }) =>
    account === accounts.vatWaiting ? Math.sign(amount) : 0,
  );
  return [...sides.values()].flatMap(summedUp);
}

/** One line for each account, on accounts of third parties for each open piece. */
function summedUp(lines: readonly FileLine[]): OpeningLine[] {
  const groups = groupBy(lines, ({ account, party, reference }) =>
    byItem.test(account) ? `${account}\n${party}\n${reference}` : account,
  );
  return [...groups.values()].flatMap((group) => {
    const [first] = group;
    const amount = sumOf(group);
    if (!first || amount === 0) return [];
    const isItem = byItem.test(first.account);
    return [
      {
        account: first.account,
        accountLabel: first.accountLabel,
        party: isItem ? first.party : "",
        ...(isItem && { reference: first.reference }),
        label: isItem ? `${first.reference} ${first.party}`.trim() : first.accountLabel,
        amount,
      },
    ];
  });
}

/** Debits less credits in euros. */
type Sums = readonly { readonly account: string; readonly amount: number }[];

/** By account of accruals the charges, income and VAT that they were taken from: the next year takes them back there. */
export function accruedFrom(lines: readonly FileLine[]): Readonly<Record<string, Sums>> {
  const written = lines.filter((line) => !isOpening(line));
  const entries = [...groupBy(written, entryOf).values()];
  const left = groupBy(lines, ({ account }) => account);
  return Object.fromEntries(
    [...left].flatMap(([accrued, own]) => {
      const side = Math.sign(sumOf(own));
      const isAccrued = accruedAccounts.some((account) => accrued.startsWith(account));
      if (!isAccrued || side === 0) return [];
      const taken = entries
        .filter((entry) =>
          entry.some(({ account, amount }) => account === accrued && Math.sign(amount) === side),
        )
        .flatMap((entry) => entry.filter(({ account }) => /^([67]|4458)/.test(account)));
      const sums = [...groupBy(taken, ({ account }) => account)]
        .map(([account, parts]) => ({ account, amount: toEuros(sumOf(parts)) }))
        .toSorted((one, other) => (one.account < other.account ? -1 : 1));
      return [[accrued, sums]];
    }),
  );
}

const entryOf = ({ journal, number, date }: FileLine) => `${journal}\n${number}\n${date}`;
