import { addMonths, type Day, startOfMonth } from "../records/days";
import { add, type Cents, noCents, subtract, toCents, toEuros, total } from "../records/money";

/** An amount that is expected to come in or go out; amounts have no sign. */
export interface Expected {
  readonly due_date: Day;
  readonly direction: "in" | "out";
  readonly amount: number;
}

/** An instalment of a lease, a loan or another commitment. */
export interface Instalment {
  readonly due_date: Day;
  readonly label: string;
  readonly type: string;
  readonly third_party_name: string | null;
  readonly amount: number;
}

export interface Prospects {
  readonly today: Day;
  readonly balance: number;
  readonly expected: readonly Expected[];
  readonly instalments: readonly Instalment[];
}

interface ProjectionOptions {
  readonly months: number;
  /** Whether late instalments are told apart, or paid in the first month. */
  readonly arrears: "separate" | "first_month";
}

/** Months of committed payments that a company should be able to make from what it has. */
const bufferMonths = 3;

/** What the bank accounts will hold at the end of each month, as far as anybody knows. */
export function projectTreasury(
  { today, balance, expected, instalments }: Prospects,
  { months, arrears }: ProjectionOptions,
) {
  const first = startOfMonth(today);
  const late = arrears === "separate" ? instalments.filter((one) => one.due_date < today) : [];
  const committed = instalments
    .filter((one) => !late.includes(one))
    .map((one): Expected => ({ ...one, direction: "out" }));
  // Whatever is late is settled first.
  const inMonth = (month: Day) => (one: Expected) =>
    one.due_date < first ? month === first : startOfMonth(one.due_date) === month;
  const sum = (all: readonly Expected[], direction: Expected["direction"]) =>
    total(all.flatMap((one) => (one.direction === direction ? one.amount : [])));

  let opening = toCents(balance);
  const buckets = Array.from({ length: months }, (_, index) => {
    const month = addMonths(first, index);
    const due = [...expected, ...committed].filter(inMonth(month));
    const inflows = sum(due, "in");
    const outflows = sum(due, "out");
    const closing = subtract(add(opening, inflows), outflows);
    const bucket = { month: month.slice(0, 7), opening, inflows, outflows, closing };
    opening = closing;
    return bucket;
  });
  const last = addMonths(first, months);
  const ahead = sum(
    committed.filter(({ due_date }) => due_date < last),
    "out",
  );
  const average = Math.round(ahead / months) as Cents;
  const lowest = Math.min(...buckets.map(({ closing }) => closing)) as Cents;
  return {
    annual_summary: {
      opening_balance: balance,
      total_inflows: toEuros(add(...buckets.map(({ inflows }) => inflows))),
      total_outflows: toEuros(add(...buckets.map(({ outflows }) => outflows))),
      closing_balance: toEuros(opening),
    },
    buffer_analysis: {
      effective_minimum_cash_buffer: toEuros(lowest > 0 ? lowest : noCents),
      recommended_minimum_cash_buffer: toEuros((bufferMonths * average) as Cents),
      average_monthly_committed_outflows: toEuros(average),
    },
    buckets: buckets.map(({ month, opening, inflows, outflows, closing }) => ({
      month,
      opening_balance: toEuros(opening),
      total_inflows: toEuros(inflows),
      total_outflows: toEuros(outflows),
      closing_balance: toEuros(closing),
    })),
    arrears_summary: { items: late },
  };
}
