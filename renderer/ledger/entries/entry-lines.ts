import type { EntryLine } from "../../../platform/accounting/records/entries";
import { groupBy } from "../../foundation/values";

/** Accounts in the order in which people read an entry: what it is about first, the bank last. */
function rankOf(account: string): number {
  if (account.startsWith("2")) return 0;
  if (/^[67]/.test(account)) return 1;
  if (account.startsWith("445")) return 2;
  if (account.startsWith("4")) return 3;
  return account.startsWith("5") ? 9 : 5;
}

const inOrder = (a: string, b: string) => rankOf(a) - rankOf(b) || a.localeCompare(b, "fr");

/** Debits before credits. */
export const sortLinesForDisplay = <Line extends Pick<EntryLine, "account_code" | "debit">>(
  lines: readonly Line[],
): readonly Line[] =>
  lines.toSorted(
    (a, b) => Number(b.debit > 0) - Number(a.debit > 0) || inOrder(a.account_code, b.account_code),
  );

interface AccountGroup {
  readonly code: string;
  readonly label: string;
  readonly debits: readonly number[];
  readonly credits: readonly number[];
}

/** An entry by its accounts, for those who think in T. */
export function groupLinesByAccount(lines: readonly EntryLine[]): readonly AccountGroup[] {
  const groups = groupBy(lines, ({ account_code }) => account_code);
  return [...groups.keys()].toSorted(inOrder).map((code) => {
    const own = groups.get(code) ?? [];
    const amounts = (side: "debit" | "credit") =>
      own.map((line) => line[side]).filter((amount) => amount > 0);
    return {
      code,
      label: own[0]?.account_label ?? "",
      debits: amounts("debit"),
      credits: amounts("credit"),
    };
  });
}
