import { accounts } from "../../core/accounts";
import { add, type Cents, noCents, subtract } from "../../records/money";
import { toldBy } from "../../records/settling";
import { credit, debit, type Line } from "./entry";
import { usualRate } from "./former-debts";
import type { Books } from "./piece";
import { releasedVat } from "./vat";

interface PaidPart {
  /** Above zero for money that came in. */
  readonly moved: Cents;
  readonly amount: Cents;
  /** As the bank wrote it. */
  readonly text: string;
  /** Whose debt it was, if somebody said so. */
  readonly party: string | null;
}

/** Opening balances hold what many clients and suppliers owe: the likeliest line is the one paid. */
export function debtPaid(
  lines: readonly Line[],
  { moved, amount, text, party }: PaidPart,
  { nameOf }: Pick<Books, "nameOf">,
): Line | undefined {
  const likelihood = (line: Line) =>
    (party && line.thirdPartyId === party ? 4 : 0) +
    (toldBy(text, { thirdParty: nameOf(line.thirdPartyId ?? null) }) ? 2 : 0) +
    (Math.abs(line.amount) === amount ? 1 : 0);
  return lines
    .filter(({ account }) => account.startsWith("4") && account !== accounts.vatWaiting)
    .filter((line) => line.amount > 0 === moved > 0)
    .toSorted((one, other) => likelihood(other) - likelihood(one))[0];
}

/**
 * VAT on services billed before the books began waits among their balances, in one sum. What a payment
 * brings due is certain only where that sum is the usual VAT on all debts of its side.
 */
export function vatOfDebt(
  lines: readonly Line[],
  { moved, amount }: Pick<PaidPart, "moved" | "amount">,
): Line[] {
  const sold = moved > 0;
  const owed = lines.filter(
    ({ account, amount }) =>
      account === (sold ? accounts.client : accounts.supplier) && amount > 0 === sold,
  );
  const total = sizeOf(owed);
  const vat = sizeOf(
    lines.filter(({ account, amount }) => account === accounts.vatWaiting && amount < 0 === sold),
  );
  const rate = usualRate(total, vat, owed.length);
  if (!rate) return [];
  const vatBase = { rate, net: subtract(total, vat) };
  const waiting = sold
    ? credit(accounts.vatCollected, vat, { vatBase })
    : debit(accounts.vatOnPurchases, vat);
  return releasedVat([waiting], { before: noCents, after: amount, total });
}

const sizeOf = (lines: readonly Line[]) =>
  Math.abs(add(...lines.map(({ amount }) => amount))) as Cents;
