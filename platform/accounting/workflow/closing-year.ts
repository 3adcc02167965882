import type { PeriodRecord } from "../periods/load";
import { abs, type Cents, formatAmount, total } from "../records/money";
import type { Draft } from "./draft";
import type { AccountBalance, WorkFacts } from "./facts";

/** An exercise as its closing looks at it. */
export interface Year {
  readonly exercise: PeriodRecord;
  readonly ended: boolean;
  readonly facts: WorkFacts;
  /** Euros by account: debits less credits. */
  readonly balances: readonly AccountBalance[];
  /** Kinds of entries written by hand in it. */
  readonly written: ReadonlySet<string>;
}

/** What the closing asks for: its stage and its period are those of the year. */
export type Operation = Omit<Draft, "stage" | "period">;

export const sum = ({ balances }: Year, accounts: RegExp) =>
  total(balances.flatMap(({ account, amount }) => (accounts.test(account) ? amount : [])));

export const sizeOf = (amount: Cents) => formatAmount(abs(amount));

/** In cents: a smaller change of the profit changes its tax by less than a euro. */
export const LEAST_TAXED = 400;
