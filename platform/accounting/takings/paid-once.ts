import { addDays, type Day, daysBetween } from "../records/days";
import { add, type Cents, subtract } from "../records/money";

/** What a card service's statements tell as sold, and what its payouts paid of these and of invoices. */
export interface ServiceAccount {
  /** By the last day of the month that each is about. */
  readonly statements: readonly { readonly until: Day; readonly sold: Cents }[];
  readonly payments: readonly {
    readonly day: Day;
    readonly amount: Cents;
    /** The day of the invoice that it paid. */
    readonly invoiced?: Day | undefined;
  }[];
  /** The last month that was put right. */
  readonly since?: Day | undefined;
}

/** What a service keeps at the most, where nobody told it. */
const highestFee = 0.035;

/** Customers buy more on some days: so many days' sales may be paid out sooner or later than it seems. */
const unsureDays = 3;

/**
 * Whether the statements count these invoices too: then what the service owes grows by them, month after month. What
 * it always owes (the last days' sales, a first payout that it held back, vouchers) doesn't grow.
 */
export function arePaidOnce({ statements, payments, since = "" }: ServiceAccount): boolean {
  const sumOf = (which: (one: ServiceAccount["payments"][number]) => boolean) =>
    add(...payments.flatMap((one) => (which(one) ? one.amount : [])));
  const waits = payments.flatMap(({ day, invoiced }) =>
    invoiced ? Math.max(0, daysBetween(invoiced, day)) : [],
  );
  const payouts = [...new Set(payments.map(({ day }) => day))].sort();
  const ends = waits.length > 0 ? [...new Set(statements.map(({ until }) => until))].sort() : [];
  const months = ends.flatMap((end) => {
    if (end < since) return [];
    // The payout that brings the month's last sales brings some of the next month, too.
    const paidBy = addDays(end, Math.min(...waits));
    const place = payouts.findIndex((day) => day >= paidBy);
    const [before, last] = [payouts[place - 1], payouts[place]];
    if (!before || !last) return [];
    const ofNext = Math.min(1, daysBetween(paidBy, last) / daysBetween(before, last));
    const sold = add(...statements.flatMap((one) => (one.until <= end ? one.sold : [])));
    const paid = sumOf(({ day, invoiced }) => !invoiced && day <= last);
    const invoiced = sumOf(
      (one) => one.day <= last && one.invoiced !== undefined && one.invoiced <= end,
    );
    return [{ end, sold, invoiced, owed: sold - paid + ofNext * sumOf(({ day }) => day === last) }];
  });
  const [first, last] = [months[0], months.at(-1)];
  if (!first || !last || first === last) return false;
  const growth = last.owed - first.owed;
  const invoiced = subtract(last.invoiced, first.invoiced);
  const sold = subtract(last.sold, first.sold);
  const fees = highestFee * add(sold, invoiced);
  const unsure = (unsureDays * sold) / daysBetween(first.end, last.end);
  return growth > fees + unsure && growth > 0.9 * invoiced && growth < 1.25 * invoiced + fees;
}
