import { addDays, type Day, dayOf } from "./days";

export interface Span {
  readonly start: Day;
  /** Included. */
  readonly end: Day;
}

/** What decides when a company's exercises begin and end. */
export interface ExerciseRules {
  readonly closingMonth: number;
  readonly closingDay: number;
  readonly creationDate: Day | undefined;
}

export function holds(span: Span, day: Day): boolean {
  return span.start <= day && day <= span.end;
}

/** The exercise that holds this day; the first one starts with the company. */
export function exerciseHolding(day: Day, rules: ExerciseRules): Span {
  const closing = (year: number) => dayOf(year, rules.closingMonth, rules.closingDay);
  const year = Number(day.slice(0, 4));
  const closingYear = day <= closing(year) ? year : year + 1;
  const start = addDays(closing(closingYear - 1), 1);
  const end = closing(closingYear);
  const { creationDate } = rules;
  return { start: creationDate && holds({ start, end }, creationDate) ? creationDate : start, end };
}
