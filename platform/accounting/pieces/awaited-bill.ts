import type { Cents } from "../records/money";
import type { Answers } from "./facts";

/** What taken-over books count of a bill that they awaited (408, 418), with the VAT in it; all above zero. */
export interface AwaitedBill {
  readonly account: string;
  readonly amount: Cents;
  readonly thirdPartyId: string | null;
  readonly vatAccount: string;
  readonly vat: Cents;
}

const told = "set_aside";

/** As an answer keeps it: the books that tell of it may be replaced by others. */
export const awaitedAnswer = ({ account, amount, thirdPartyId, vatAccount, vat }: AwaitedBill) =>
  [told, account, amount, vatAccount, vat, thirdPartyId ?? ""].join(" ");

export function awaitedFor({ bill_expected }: Answers): AwaitedBill | undefined {
  const [kind, account = "", amount, vatAccount = "", vat, party] =
    bill_expected?.answer.split(" ") ?? [];
  if (kind !== told) return undefined;
  return {
    account,
    amount: Number(amount) as Cents,
    thirdPartyId: party || null,
    vatAccount,
    vat: Number(vat) as Cents,
  };
}
