import { addDays, type Day, dayOf } from "./days";

export interface Span {
  readonly start: Day;
  /** Included. */
  readonly end: Day;
}

interface ClosingRule {
  readonly closingMonth: number;
  readonly closingDay: number;
  /** Of a company that moved its closing day: exercises that ended before `until` closed by this one. */
  readonly formerClosing?: (ClosingRule & { readonly until: Day }) | undefined;
}

/** What decides when a company's exercises begin and end. */
export interface ExerciseRules extends ClosingRule {
  readonly creationDate: Day | undefined;
}

export function holds(span: Span, day: Day): boolean {
  return span.start <= day && day <= span.end;
}

/** The exercise that holds this day; the first one starts with the company. */
export function exerciseHolding(day: Day, { formerClosing, ...rules }: ExerciseRules): Span {
  if (formerClosing) {
    const former = { ...rules, ...formerClosing };
    const { start: turn } = exerciseHolding(formerClosing.until, former);
    if (day < turn) return exerciseHolding(day, former);
    // The exercise of the move is short.
    const own = exerciseHolding(day, rules);
    return holds(own, turn) ? { start: turn, end: own.end } : own;
  }
  const closing = (year: number) => dayOf(year, rules.closingMonth, rules.closingDay);
  const year = Number(day.slice(0, 4));
  const closingYear = day <= closing(year) ? year : year + 1;
  const start = addDays(closing(closingYear - 1), 1);
  const end = closing(closingYear);
  const { creationDate } = rules;
  return { start: creationDate && holds({ start, end }, creationDate) ? creationDate : start, end };
}
