import { addDays, type Day, endOfMonth, later } from "../../platform/accounting/records/days";
import type { Chance } from "../company/chance";

/** Sales that are paid out together, and when they reach the bank. */
export interface Lot {
  readonly id: string;
  readonly arrives: Day;
}

/** For each day of sales the lot that it is paid out with. */
export type Rhythm = (day: Day) => Lot;

const holidays = new Set(
  `01-01 05-01 05-08 07-14 08-15 11-01 11-11 12-25`
    .split(" ")
    .flatMap((day) => [`2025-${day}`, `2026-${day}`, `2027-${day}`])
    .concat("2025-04-21", "2025-05-29", "2025-06-09", "2026-04-06", "2026-05-14", "2026-05-25"),
);

export const weekday = (day: Day) => new Date(`${day}T00:00:00Z`).getUTCDay();

const isWorking = (day: Day) => weekday(day) % 6 !== 0 && !holidays.has(day);

/** The day itself, or the next one on which banks work. */
const whenOpen = (day: Day): Day => (isWorking(day) ? day : whenOpen(addDays(day, 1)));

export const workingDaysAfter = (day: Day, count: number): Day =>
  count === 0 ? day : workingDaysAfter(whenOpen(addDays(day, 1)), count - 1);

export const sundayOf = (day: Day) => addDays(day, (7 - weekday(day)) % 7);

/** Lots that end by the calendar, each with its own way to the bank. */
function lots(endOf: (day: Day) => Day, arrivalOf: (end: Day) => Day): Rhythm {
  const known = new Map<Day, Lot>();
  return (day) => {
    const end = endOf(day);
    const lot = known.get(end) ?? { id: end, arrives: arrivalOf(end) };
    known.set(end, lot);
    return lot;
  };
}

/** In days. */
type Span = readonly [least: number, most: number];

/** Lots that somebody sends, or asks for, when he thinks of it. */
function whenAsked(chance: Chance, start: Day, pause: Span, arrivalOf: (end: Day) => Day): Rhythm {
  const asked: Day[] = [];
  const next = (day: Day): Day => {
    for (let last = asked.at(-1) ?? start; last < day; last = asked.at(-1) ?? start) {
      asked.push(addDays(last, chance.between(...pause)));
    }
    return asked.find((one) => one >= day) ?? day;
  };
  return lots(next, arrivalOf);
}

const afterDays = (chance: Chance, least: number, most: number) => (end: Day) =>
  whenOpen(addDays(end, chance.between(least, most)));

export const rhythms = {
  "next working day": () =>
    lots(
      (day) => day,
      (end) => whenOpen(addDays(end, 1)),
    ),
  "each day, 2 to 3 working days": (chance) => {
    // Friday to Sunday go together.
    const usual = chance.between(2, 3);
    return lots(
      (day) => (weekday(day) === 0 || weekday(day) > 4 ? sundayOf(day) : day),
      (end) => workingDaysAfter(end, chance.happens(10) ? 5 - usual : usual),
    );
  },
  "a week, 4 to 6 days": (chance) => lots(sundayOf, afterDays(chance, 4, 6)),
  "a week, 3 days": () => lots(sundayOf, (end) => whenOpen(addDays(end, 3))),
  "a week, 4 to 8 days": (chance) => lots(sundayOf, afterDays(chance, 4, 8)),
  "a month, 5 to 10 days": (chance) => lots(endOfMonth, afterDays(chance, 5, 10)),
  "each day, after 7 to 14": (chance) => {
    const delay = chance.oneOf([7, 7, 7, 10, 14]);
    return lots(
      (day) => whenOpen(addDays(day, delay)),
      (end) => end,
    );
  },
  "when asked": (chance, start) =>
    whenAsked(
      chance,
      start,
      chance.oneOf<Span>([
        [7, 7],
        [5, 12],
        [10, 25],
      ]),
      (end) => workingDaysAfter(end, chance.between(1, 2)),
    ),
  "two weeks, after delivery": (chance, start) => {
    const paid = lots(
      (day) => {
        let end = start;
        while (end < day) end = addDays(end, 14);
        return end;
      },
      afterDays(chance, 3, 5),
    );
    return (day) => paid(addDays(day, 10));
  },
  "each day, 1 to 2 days": (chance) => lots((day) => day, afterDays(chance, 1, 2)),
  "the Wednesday after the week": () => lots(sundayOf, (end) => whenOpen(addDays(end, 3))),
  "in lots, up to 21 days": (chance, start) =>
    whenAsked(chance, start, [14, 35], afterDays(chance, 7, 21)),
  "in lots": (chance, start) => whenAsked(chance, start, [5, 20], afterDays(chance, 1, 3)),
} as const satisfies Readonly<Record<string, (chance: Chance, start: Day) => Rhythm>>;

/** Of a week with a holiday from Thursday on, its eve: who shuts for a long weekend closes the till before. */
function earlyEnd(day: Day): Day {
  const sunday = sundayOf(day);
  const holiday = [-3, -2, -1]
    .map((days) => addDays(sunday, days))
    .find((one) => holidays.has(one));
  return holiday ? addDays(holiday, -1) : sunday;
}

/** The last day of what a till or a platform adds up. */
export const closingDays = {
  day: (day: Day) => day,
  week: sundayOf,
  "week, or until a holiday": (day: Day) => {
    const end = earlyEnd(day);
    return day <= end ? end : earlyEnd(addDays(sundayOf(day), 1));
  },
  /** Who closes each week closes once more as a month ends. */
  "week and month": (day: Day) => [sundayOf(day), endOfMonth(day)].toSorted()[0] ?? day,
  "half month": (day: Day) =>
    later(day, `${day.slice(0, 8)}15`) === day && !day.endsWith("-15")
      ? endOfMonth(day)
      : `${day.slice(0, 8)}15`,
  month: endOfMonth,
} as const;
