import { addDays, addMonths, type Day, endOfMonth, startOfMonth } from "../records/days";
import { type ExerciseRules, exerciseHolding, holds, type Span } from "../records/exercise";
import { monthLabel, shortMonthNames } from "../records/months";
import type { PeriodType } from "../records/periods";

export type VatRegime = "MENSUEL" | "TRIMESTRIEL" | "SIMPLIFIE" | "FRANCHISE";

export interface PlannedPeriod extends Span {
  readonly type: PeriodType;
}

interface VatRule {
  readonly vatRegime: VatRegime;
  /** What was right before: periods that began before `until` follow it. */
  readonly formerVat?: (VatRule & { readonly until: Day }) | undefined;
}

/** First day without the simplified regime of VAT, if the law has one. */
export interface SimplifiedVat {
  readonly simplifiedVatEnds?: Day | undefined;
}

/** What decides on a company's fiscal calendar. */
export interface CalendarRules extends ExerciseRules, VatRule, SimplifiedVat {
  /** First day with VAT of a company that began in franchise. */
  readonly vatSince?: Day | undefined;
  /** Corporate tax: instalments and balance. */
  readonly corporateTax: boolean;
  /** Whether exercises that ended before these days paid it, the first day first. */
  readonly formerTaxes?: readonly { readonly until: Day; readonly corporateTax: boolean }[];
}

export function overlaps(one: Span, other: Span): boolean {
  return one.start <= other.end && other.start <= one.end;
}

export function sameDays(one: Span, other: Span): boolean {
  return one.start === other.start && one.end === other.end;
}

/** The exercise of today and the one before it, as far as the company existed then. */
export function currentExercises(today: Day, rules: CalendarRules): Span[] {
  const { creationDate } = rules;
  const day = creationDate && creationDate > today ? creationDate : today;
  const current = exerciseHolding(day, rules);
  const dayBefore = addDays(current.start, -1);
  if (creationDate && dayBefore < creationDate) return [current];
  return [exerciseHolding(dayBefore, rules), current];
}

/**
 * What is left of an exercise beside those that stay as they are: after a change of the closing
 * day a short exercise fills the gap.
 */
export function besides(exercise: Span, kept: readonly Span[]): Span | undefined {
  let { start, end } = exercise;
  for (const other of kept) {
    if (!overlaps({ start, end }, other)) continue;
    if (other.start <= start) start = addDays(other.end, 1);
    else end = addDays(other.start, -1);
    if (start > end) return undefined;
  }
  return { start, end };
}

function monthHolding(day: Day): Span {
  return { start: startOfMonth(day), end: endOfMonth(day) };
}

function quarterHolding(day: Day): Span {
  const month = Number(day.slice(5, 7));
  const start = addMonths(startOfMonth(day), -((month - 1) % 3));
  return { start, end: endOfMonth(addMonths(start, 2)) };
}

/**
 * A calendar year after the simplified regime declares by quarters. For exercises of other days the law is
 * not clear yet, and nothing changes by itself.
 */
export function vatRegimeIn(
  { start, end }: Span,
  regime: VatRegime,
  { simplifiedVatEnds }: SimplifiedVat,
): VatRegime {
  const isAfter = end.endsWith("-12-31") && simplifiedVatEnds && start >= simplifiedVatEnds;
  return regime === "SIMPLIFIE" && isAfter ? "TRIMESTRIEL" : regime;
}

/** The period of a type that holds a day; none when the company's regime lacks that type. */
export function periodHolding(
  type: PeriodType,
  day: Day,
  rules: CalendarRules,
  exercise: Span,
): Span | undefined {
  switch (type) {
    case "EXERCICE":
      return exercise;
    case "IS_SOLDE":
      return paysCorporateTax(exercise, rules) ? exercise : undefined;
    case "IS_ACOMPTE":
      return paysCorporateTax(exercise, rules) ? quarterHolding(day) : undefined;
    case "TVA":
      return vatPeriodOf(vatRegimeAt(day, rules, exercise), day, exercise, rules);
  }
}

function paysCorporateTax({ end }: Span, { corporateTax, formerTaxes }: CalendarRules): boolean {
  return formerTaxes?.find(({ until }) => end < until)?.corporateTax ?? corporateTax;
}

/** A period that a change of regime falls into is declared whole, by the regime that it began with. */
export function vatRegimeAt(
  day: Day,
  { vatRegime, formerVat, simplifiedVatEnds }: VatRule & SimplifiedVat,
  exercise: Span,
): VatRegime {
  if (!formerVat) return vatRegime;
  const former = vatRegimeAt(day, { ...formerVat, simplifiedVatEnds }, exercise);
  const isOver = (regime: VatRegime) => {
    const period = vatPeriodOf(regime, day, exercise, { simplifiedVatEnds });
    return !period || period.start >= formerVat.until;
  };
  return isOver(vatRegime) && isOver(former) ? vatRegime : former;
}

function vatPeriodOf(
  regime: VatRegime,
  day: Day,
  exercise: Span,
  law: SimplifiedVat,
): Span | undefined {
  switch (vatRegimeIn(exercise, regime, law)) {
    case "MENSUEL":
      return monthHolding(day);
    case "TRIMESTRIEL":
      return quarterHolding(day);
    case "SIMPLIFIE":
      return exercise;
    case "FRANCHISE":
      return undefined;
  }
}

/** An exercise, first, with its declarative periods: those that end in it. */
export function periodsOfExercise(
  exercise: Span,
  rules: CalendarRules,
): [PlannedPeriod, ...PlannedPeriod[]] {
  const periods: [PlannedPeriod, ...PlannedPeriod[]] = [{ type: "EXERCICE", ...exercise }];
  for (const type of ["TVA", "IS_ACOMPTE", "IS_SOLDE"] as const) {
    let day = exercise.start;
    while (day <= exercise.end) {
      const span = periodHolding(type, day, rules, exercise);
      if (!span) break;
      // A stored exercise, which may be the span itself, has a type of its own.
      const isDue = type !== "TVA" || !rules.vatSince || span.end >= rules.vatSince;
      if (isDue && holds(exercise, span.end)) {
        periods.push({ type, start: span.start, end: span.end });
      }
      day = addDays(span.end, 1);
    }
  }
  return periods;
}

/** The names of all periods. Years that end in the same one, as after a changed closing month, bear their months. */
export function periodNames(periods: readonly PlannedPeriod[]): readonly string[] {
  const labels = periods.map(periodLabel);
  return periods.map(({ start, end }, index) => {
    const label = labels[index] ?? "";
    if (labels.indexOf(label) === labels.lastIndexOf(label)) return label;
    const months = [start, end].map((day) => shortMonthNames[Number(day.slice(5, 7)) - 1]);
    return `${label} (${[...new Set(months)].join(" à ")})`;
  });
}

/** "Exercice 2025", "TVA mars 2025", "Acompte IS T1 2025" */
export function periodLabel({ type, start, end }: PlannedPeriod): string {
  const year = end.slice(0, 4);
  const month = Number(end.slice(5, 7));
  const quarter = `T${Math.ceil(month / 3)} ${year}`;
  switch (type) {
    case "EXERCICE":
      return `Exercice ${year}`;
    case "IS_SOLDE":
      return `Solde IS ${year}`;
    case "IS_ACOMPTE":
      return `Acompte IS ${quarter}`;
    case "TVA":
      if (sameDays({ start, end }, monthHolding(end))) return `TVA ${monthLabel(end)}`;
      return sameDays({ start, end }, quarterHolding(end)) ? `TVA ${quarter}` : `TVA ${year}`;
  }
}
