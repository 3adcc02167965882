import type { Movement } from "../../platform/accounting/testing/tellings";
import type { Told } from "./papers";

export interface Pair {
  readonly name: string;
  readonly kind: string;
  readonly papers: readonly Told[];
  /** Those that the books should hold. */
  readonly counted: readonly Told[];
  /** What the bank moved for them. */
  readonly moved: readonly Movement[];
}

const paidFor = (papers: readonly Told[]) => papers.flatMap(({ moved }) => (moved ? [moved] : []));

/** All of them count, and each one was paid. */
export const apart = (kind: string, name: string, ...papers: readonly Told[]): Pair => ({
  name,
  kind,
  papers,
  counted: papers,
  moved: paidFor(papers),
});

/** They tell of one thing, which `counted` tells best. */
export const double = (
  kind: string,
  name: string,
  counted: readonly Told[],
  others: readonly Told[],
  moved = paidFor(counted),
): Pair => ({ name, kind, papers: [...counted, ...others], counted, moved });
