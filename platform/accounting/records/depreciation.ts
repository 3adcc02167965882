import { accountingDays, addDays, addMonths, type Day } from "./days";
import type { Span } from "./exercise";
import type { DepreciationMethod } from "./fixed-assets";
import { type Cents, noCents, subtract } from "./money";

export interface DepreciationTerms {
  readonly method: DepreciationMethod;
  /** What is written off in all: price less residual value. */
  readonly base: Cents;
  readonly acquired: Day;
  readonly months: number;
  /** Day on which the asset left the company. */
  readonly disposed: Day | undefined;
}

interface DepreciationPeriod extends Span {
  readonly amount: Cents;
}

/** What was written off already, up to its last day. */
export interface Posted {
  readonly amount: Cents;
  readonly end: Day;
}

/**
 * One amount for each exercise. Years count 360 days, so that the first and the last exercise
 * take their share by days. A declining plan begins with the month of the purchase, but that exercise
 * counts as a whole year of its life.
 */
export function depreciationPlan(
  terms: DepreciationTerms,
  exerciseAt: (day: Day) => Span,
  posted?: Posted,
): DepreciationPeriod[] {
  const declining = decliningRate(terms);
  const origin = declining ? exerciseAt(terms.acquired).start : terms.acquired;
  const skipped = declining ? accountingDays(origin, `${terms.acquired.slice(0, 8)}01`) - 1 : 0;
  const life = terms.months * 30;
  const lifeEnd = addDays(addMonths(origin, terms.months), -1);
  const plan: DepreciationPeriod[] = [];
  let start = posted ? addDays(posted.end, 1) : terms.acquired;
  let left = subtract(terms.base, posted?.amount ?? noCents);
  let elapsed = posted ? accountingDays(origin, posted.end) : Math.max(skipped, 0);
  while (left > 0 && elapsed < life && !(terms.disposed && start > terms.disposed)) {
    const { end } = exerciseAt(start);
    const gone = terms.disposed && terms.disposed < end ? terms.disposed : undefined;
    const days = Math.min(accountingDays(origin, gone ?? end), life) - elapsed;
    const amount = Math.min(
      left,
      Math.round(share(left, days, life - elapsed, declining)),
    ) as Cents;
    if (gone) {
      plan.push({ start, end: gone, amount });
      break;
    }
    elapsed += days;
    plan.push({ start, end: elapsed < life ? end : lifeEnd, amount });
    left = subtract(left, amount);
    start = addDays(end, 1);
  }
  return plan;
}

/** Of what is left, evenly over the rest of the life; more at first when declining. */
function share(left: Cents, days: number, rest: number, declining: number | undefined): number {
  const even = 1 / rest;
  return left * days * (declining ? Math.max(even, declining / 360) : even);
}

/** The legal coefficients; they make no sense for lives near one year. */
function decliningRate({ method, months }: DepreciationTerms): number | undefined {
  if (method !== "DECLINING" || months < 15) return undefined;
  const coefficient = months <= 48 ? 1.25 : months <= 72 ? 1.75 : 2.25;
  return (12 / months) * coefficient;
}
