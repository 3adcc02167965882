import { accounts, unbilledAccounts } from "../../core/accounts";
import { namedBy } from "../../records/bank-texts";
import type { Cents } from "../../records/money";
import type { Line } from "./entry";
import type { FormerPayment } from "./former-debts";
import type { Books } from "./piece";

interface PaidPart {
  /** Above zero for money that came in. */
  readonly moved: Cents;
  readonly amount: Cents;
  /** As the bank wrote it. */
  readonly text: string;
  /** Whose debt it was, if somebody said so. */
  readonly party: string | null;
  /** On which he had it, where he had several. */
  readonly account: string | null;
  /** Told as money that went back. */
  readonly givesBack: boolean;
  /** What else was paid of these debts. */
  readonly payments: readonly FormerPayment[];
}

const isUnbilled = new RegExp(unbilledAccounts);

/**
 * Opening balances hold what many clients and suppliers owe: the likeliest line is the one paid. Money that comes back
 * makes the debt stand again that had been paid with it.
 */
export function debtPaid(
  lines: readonly Line[],
  { moved, amount, text, party, account, givesBack, payments }: PaidPart,
  { nameOf }: Pick<Books, "nameOf">,
): Line | undefined {
  const isAwaited = (line: Line) => isUnbilled.test(line.account) && line.account !== account;
  const likelihood = (line: Line) =>
    (isAwaited(line) ? -16 : 0) +
    (party && line.thirdPartyId === party ? 8 : 0) +
    (account && line.account === account ? 4 : 0) +
    (namedBy(text, { thirdParty: nameOf(line.thirdPartyId ?? null) }) ? 2 : 0) +
    (Math.abs(line.amount) === amount ? 1 : 0);
  const isOwn = (line: Line) => line.amount > 0 === moved > 0;
  const wasPaid = (line: Line) =>
    payments.some(
      (paid) =>
        paid.moved > 0 !== moved > 0 &&
        Math.abs(paid.moved) >= amount &&
        (paid.party === null || paid.party === line.thirdPartyId) &&
        (paid.account === null || paid.account === line.account),
    );
  const debts = lines.filter(
    ({ account }) => account.startsWith("4") && account !== accounts.vatWaiting,
  );
  const paidBack = debts.filter((line) => !isOwn(line) && wasPaid(line));
  const isBack = givesBack && paidBack.length > 0;
  return [...(isBack ? [] : debts.filter(isOwn)), ...paidBack].toSorted(
    (one, other) => likelihood(other) - likelihood(one),
  )[0];
}
