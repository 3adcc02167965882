import type { PeriodRecord } from "../periods/load";
import { askedOnce, missingFrom, neededFor } from "../periods/missing-work";
import type { Day } from "../records/days";
import { isFormality } from "../records/declarations";
import { holds } from "../records/exercise";
import { groupBy } from "../records/group";
import { closingActions, precedesClosing } from "./closing-actions";
import { companyActions } from "./company-actions";
import { declarationActions } from "./declaration-actions";
import type { Draft } from "./draft";
import type { Matter, PeriodWork, WorkFacts } from "./facts";
import { keptElsewhere } from "./kept-elsewhere";
import { matterActions } from "./matter-actions";
import { reminders } from "./reminders";
import { reopenings } from "./reopenings";

export const isInWork = ({ stage, managed_externally }: PeriodRecord) =>
  stage === "open" && !managed_externally;

/** Everything that waits in one period, its exercise or its months included. */
export function workWithin(period: PeriodRecord, { matters }: WorkFacts): PeriodWork {
  return { period, matters: missingFrom(period, neededFor(period.type), matters) };
}

/** The actions of one period, whoever else lists them too. */
export function periodActions(work: PeriodWork, facts: WorkFacts): Draft[] {
  const { period } = work;
  if (period.managed_externally) return [];
  // What is closed has to be filed all the same; only the correction of a tax return needs it open.
  if (period.stage === "closed") {
    return [
      ...reopenings([period], facts),
      ...declarationActions(work, facts).filter(
        ({ family, form = "" }) => family !== "declaration.revise" || isFormality(form),
      ),
    ];
  }
  if (period.is_unclaimed) return matterActions(work);
  return [
    ...matterActions(work, facts.periods),
    ...reminders(work, facts),
    ...closingActions(work, facts),
    ...declarationActions(work, facts),
  ];
}

/** What is to do for one period: its own work, and what the company lacks as a whole. */
export function actionsFor(period: PeriodRecord, facts: WorkFacts): Draft[] {
  const work = workWithin(period, facts);
  const ofCompany = companyActions(facts).filter((one) => !one.period || one.period === period);
  const within = facts.periods.filter(
    (one) => period.type === "EXERCICE" && one !== period && one.exercise_id === period.id,
  );
  return [
    ...ofCompany,
    ...keptElsewhere([period, ...within], facts),
    ...periodActions(work, facts).map((draft) =>
      draft.family === "closing_operations.generate_closing"
        ? after(obstaclesTo(period, facts).filter(isReturnOf(within)), draft)
        : draft,
    ),
    ...reopenings(within, facts),
    ...closePrevious(work, facts),
  ];
}

/** Where the work that comes first stands in another period, the action names it. */
function after(before: readonly Draft[], draft: Draft): Draft {
  const [first, ...others] = before;
  if (!first) return draft;
  const place = first.period ? ` (${first.period.label})` : "";
  const more =
    others.length > 0 ? `, et ${others.length} autre${others.length > 1 ? "s" : ""}` : "";
  const summary = `${draft.summary} À faire d’abord\u00a0: ${first.title}${place}${more}.`;
  return { ...draft, before, summary };
}

const isReturnOf =
  (periods: readonly PeriodRecord[]) =>
  ({ family, period }: Draft) =>
    period !== undefined && periods.includes(period) && family.startsWith("declaration.");

/** What has to be done in the whole company before an exercise can be closed. */
function obstaclesTo(exercise: PeriodRecord, facts: WorkFacts): Draft[] {
  return allActions(facts).filter((other) => precedesClosing(exercise, other));
}

/** A later exercise rests on the balances of the one before. */
function closePrevious({ period }: PeriodWork, facts: WorkFacts): Draft[] {
  const previous = facts.periods.find(
    (one) =>
      one.type === "EXERCICE" &&
      one.end_date < period.start_date &&
      isInWork(one) &&
      !one.is_unclaimed,
  );
  if (period.type !== "EXERCICE" || !previous || previous.end_date >= facts.today) return [];
  return [
    after(obstaclesTo(previous, facts), {
      family: "period.close_previous",
      stage: "closing",
      // One click does the same here as in that year's own plan.
      subject: "closing_operations.generate_closing",
      title: "Clôturer l’exercice précédent",
      summary: `L’${previous.label.toLowerCase()} est encore ouvert.`,
      impact: "Ses soldes sont reportés ici lors de sa clôture.",
      period: previous,
    }),
  ];
}

/** What is to do in the whole company; each matter stands in one period only. */
export function allActions(facts: WorkFacts): Draft[] {
  const homes = groupBy(
    askedOnce(facts.matters.filter((one) => !one.locked_by && !isKeptElsewhere(one, facts))),
    findHomes(facts.periods.filter(isInWork)),
  );
  return [
    ...companyActions(facts),
    ...keptElsewhere(facts.periods, facts),
    ...matterActions({ matters: homes.get(undefined) }),
    ...facts.periods.flatMap((period) =>
      periodActions({ period, matters: homes.get(period) ?? [] }, facts),
    ),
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
  return ({ first_day, last_day, concerns_vat }: Matter): PeriodRecord | undefined => {
    const placeOf = (day: Day | null) =>
      places.find(
        (place) => day && isOn(place, day) && (concerns_vat || place.type === "EXERCICE"),
      );
    return placeOf(first_day) ?? placeOf(last_day);
  };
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
