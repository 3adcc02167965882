import { accounts, unbilledAccounts } from "../../core/accounts";
import { namedBy } from "../../records/bank-texts";
import type { Cents } from "../../records/money";
import type { Line } from "./entry";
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
}

const isUnbilled = new RegExp(unbilledAccounts);

/** Opening balances hold what many clients and suppliers owe: the likeliest line is the one paid. */
export function debtPaid(
  lines: readonly Line[],
  { moved, amount, text, party, account }: PaidPart,
  { nameOf }: Pick<Books, "nameOf">,
): Line | undefined {
  const isAwaited = (line: Line) => isUnbilled.test(line.account) && line.account !== account;
  const likelihood = (line: Line) =>
    (isAwaited(line) ? -16 : 0) +
    (party && line.thirdPartyId === party ? 8 : 0) +
    (account && line.account === account ? 4 : 0) +
    (namedBy(text, { thirdParty: nameOf(line.thirdPartyId ?? null) }) ? 2 : 0) +
    (Math.abs(line.amount) === amount ? 1 : 0);
  return lines
    .filter(({ account }) => account.startsWith("4") && account !== accounts.vatWaiting)
    .filter((line) => line.amount > 0 === moved > 0)
    .toSorted((one, other) => likelihood(other) - likelihood(one))[0];
}
