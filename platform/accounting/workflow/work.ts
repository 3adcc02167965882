import { groupBy } from "../core/group";
import type { PeriodRecord } from "../periods/load";
import { missingFrom, neededFor } from "../periods/missing-work";
import type { Day } from "../records/days";
import { holds } from "../records/exercise";
import { closingActions } from "./closing-actions";
import { companyActions } from "./company-actions";
import { declarationActions } from "./declaration-actions";
import type { Draft } from "./draft";
import type { Matter, PeriodWork, WorkFacts } from "./facts";
import { matterActions } from "./matter-actions";
import { closePrevious, reminders, reopenDecisions } from "./reminders";

export const isInWork = ({ stage, managed_externally }: PeriodRecord) =>
  stage === "open" && !managed_externally;

/** Everything that waits in one period, its exercise or its months included. */
export function workWithin(period: PeriodRecord, { matters }: WorkFacts): PeriodWork {
  return { period, matters: missingFrom(period, neededFor(period.type), matters) };
}

/** The actions of one period, whoever else lists them too. */
export function periodActions(work: PeriodWork, facts: WorkFacts): Draft[] {
  if (work.period.managed_externally) return [];
  // What is closed has to be filed all the same; only a correction needs it open.
  if (work.period.stage === "closed") {
    return declarationActions(work, facts).filter(({ family }) => family !== "declaration.revise");
  }
  return [
    ...matterActions(work),
    ...reminders(work, facts),
    ...closingActions(work, facts),
    ...declarationActions(work, facts),
  ];
}

/** What is to do for one period: its own work, and what the company lacks as a whole. */
export function actionsFor(period: PeriodRecord, facts: WorkFacts): Draft[] {
  const work = workWithin(period, facts);
  const ofCompany = companyActions(facts).filter((one) => !one.period || one.period === period);
  return [...ofCompany, ...periodActions(work, facts), ...closePrevious(work, facts)];
}

/** What is to do in the whole company; each matter stands in one period only. */
export function allActions(facts: WorkFacts): Draft[] {
  const homes = groupBy(
    facts.matters.filter((matter) => !isKeptElsewhere(matter, facts)),
    findHomes(facts.periods.filter(isInWork)),
  );
  return [
    ...companyActions(facts),
    ...matterActions({ matters: homes.get(undefined) }),
    ...facts.periods.flatMap((period) =>
      periodActions({ period, matters: homes.get(period) ?? [] }, facts),
    ),
    ...reopenDecisions(facts),
  ];
}

const isOn = ({ start_date, end_date }: PeriodRecord, day: Day) =>
  holds({ start: start_date, end: end_date }, day);

/** The VAT period that needs it first, else the exercise; none for a piece without date. */
function findHomes(periods: readonly PeriodRecord[]) {
  const places = [
    ...periods.filter(({ type }) => type === "TVA"),
    ...periods.filter(({ type }) => type === "EXERCICE"),
  ];
  return ({ first_day, concerns_vat }: Matter): PeriodRecord | undefined =>
    first_day === null
      ? undefined
      : places.find(
          (place) => isOn(place, first_day) && (concerns_vat || place.type === "EXERCICE"),
        );
}

function isKeptElsewhere({ first_day }: Matter, { periods }: WorkFacts): boolean {
  return (
    first_day !== null &&
    periods.some(
      (period) =>
        period.type === "EXERCICE" && period.managed_externally && isOn(period, first_day),
    )
  );
}
