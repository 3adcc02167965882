import type { StatementFacts } from "../pieces/facts";
import { isOfService } from "../records/bank-texts";
import { isIban } from "../records/check-digits";
import { plainName } from "../records/names";

/** An account of the company, beside a statement that may be about it. */
export interface PossibleAccount {
  readonly id: string;
  readonly name: string;
  readonly bank_name: string | null;
  readonly iban: string | null;
  /** How many movements of the statement its other statements tell too. */
  readonly shared: number;
  /** How many others lie amid days that these tell. */
  readonly added: number;
  /** Whom and what its movements name that those of no other account do. */
  readonly familiar: number;
  /** Its last statement ended with what this one begins with. */
  readonly goes_on: boolean;
  /** The whole statement is one of its debits, as that of a card which is paid once a month. */
  readonly pays_all: boolean;
}

/** Answers for a statement whose account isn't clear: one that isn't known yet, or none any more. */
export const newAccount = "new";
export const toBeChosen = "ask";

/** Somebody has to say which account a statement is about. */
export interface AccountDoubt {
  /**
   * "new_iban": it may be that of an account without one. "alike": an account with another IBAN, or none, tells the same.
   * "other_movements": the account that it names has other ones on these days. "several": it may be any of these.
   */
  readonly because: "new_iban" | "alike" | "other_movements" | "several" | "unknown";
  /** The account in question. */
  readonly name?: string | undefined;
  /** The likeliest answer. */
  readonly likely?: string | undefined;
}

/** Two alike may be chance; most of a statement, or what an account holds to the cent, isn't. */
const isProven = ({ shared, added, goes_on }: PossibleAccount) =>
  goes_on || (shared > 1 && shared > added);

const isUnlikely = (account: PossibleAccount) =>
  account.added > account.shared && !account.goes_on && !account.pays_all;

/** "Crédit Marin Pro" is "Crédit Marin". */
function isOneBank(one: string, other: string): boolean {
  const [longer = "", shorter = ""] = [plainName(one), plainName(other)].sort(
    (a, b) => b.length - a.length,
  );
  return ` ${longer} `.includes(` ${shorter} `);
}

/** The account that a statement is about, `newAccount` for one that opens with it, or why nobody can tell. */
export function whichAccount(
  facts: Pick<StatementFacts, "bank" | "iban">,
  accounts: readonly PossibleAccount[],
  chosen: string | undefined,
): string | AccountDoubt {
  const { bank, iban } = facts;
  if (chosen === toBeChosen) return { because: "several" };
  const known = accounts.find((account) => iban && account.iban === iban);
  const answered = accounts.find(({ id }) => id === chosen);
  if (answered) return answered.id;
  const proven = accounts.filter((account) => account !== known && isProven(account));
  // A slip of a key must not open an account.
  if (iban && isIban(iban)) return ofNewIban(bank, accounts, proven, known);
  const meant = accounts.filter((account) => iban && account.iban && isSlip(iban, account.iban));
  if (meant.length === 1 && meant[0]) return meant[0].id;
  const named = accounts.filter(({ bank_name }) => bank && bank_name && isOneBank(bank_name, bank));
  // Files that banks export often tell neither.
  const unnamed = !iban && accounts.length === 1 && !(bank && accounts[0]?.bank_name);
  const unsaid = bank || iban ? [] : accounts;
  const guesses = [meant, proven, unnamed ? accounts : named].find(({ length }) => length > 0);
  const [only, ...others] = guesses ?? unsaid;
  if (!only) {
    // A wallet has no IBAN, and is none of the bank's accounts.
    const isNew = accounts.length === 0 || isOfService(bank ?? "");
    return { because: "unknown", likely: isNew ? newAccount : undefined };
  }
  if (others.length > 0) return amongSeveral([only, ...others]);
  return isUnlikely(only)
    ? { because: "other_movements", name: only.name, likely: newAccount }
    : only.id;
}

/** Who has two accounts at one bank tells them apart by what each month brings: the rent, the bank's own fees. */
function amongSeveral(accounts: readonly PossibleAccount[]): string | AccountDoubt {
  const left = accounts.filter((account) => !isUnlikely(account));
  const [usual, next] = accounts.toSorted((one, other) => other.familiar - one.familiar);
  const isUsual = usual && usual.familiar > (next?.familiar ?? 0) && left.includes(usual);
  if (isUsual && (usual.familiar > 1 || left.length === 1)) return usual.id;
  const likely = isUsual ? usual : left.length === 1 ? left[0] : undefined;
  return { because: "several", likely: likely?.id };
}

/** An account that was known by exports alone prints its IBAN one day. */
function ofNewIban(
  bank: string | undefined,
  accounts: readonly PossibleAccount[],
  proven: readonly PossibleAccount[],
  known: PossibleAccount | undefined,
): string | AccountDoubt {
  const unnumbered = accounts.filter((account) => !account.iban);
  const ofBank = unnumbered.filter(({ bank_name }) =>
    bank_name && bank ? isOneBank(bank_name, bank) : !isOfService(bank_name ?? ""),
  );
  const [first, ...others] = proven.length > 0 ? proven : known ? [] : ofBank;
  if (!first) return known?.id ?? newAccount;
  if (!known && !first.iban && others.length === 0 && proven.length > 0) return first.id;
  const likely = isUnlikely(first) ? newAccount : first.id;
  const because = proven.length > 0 ? "alike" : "new_iban";
  return { because, name: first.name, likely: others.length > 0 ? undefined : likely };
}

/** One key wrong, missing or too many, or two exchanged: accounts of one bank differ by more. */
function isSlip(typed: string, meant: string): boolean {
  let [first, last] = [0, -1];
  while (first < typed.length && typed[first] === meant[first]) first += 1;
  const most = Math.min(typed.length, meant.length) - first;
  while (-last <= most && typed.at(last) === meant.at(last)) last -= 1;
  const between = (text: string) => text.slice(first, text.length + last + 1);
  const [wrong, right] = [between(typed), between(meant)];
  const isExchanged = wrong.length === 2 && wrong === [...right].reverse().join("");
  return isExchanged || Math.max(wrong.length, right.length) <= 1;
}
