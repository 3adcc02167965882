/*
 * Turns stored fiscal deadlines and the declarations expected of a company into the lanes and bars
 * of a chart. Real deadlines are grouped by family and end of period, then each expected
 * declaration takes the most pressing real one under the same key, or becomes a planned bar if
 * there is none and it is not yet overdue. Real deadlines that no expectation claimed are added
 * last. The sorted bars are finally split by family into lanes of a fixed order. Days are compared
 * as text throughout, which works because they are written year first, as in 2026-03-31.
 */
import { addDays } from "../../../../platform/accounting/records/days";
import type { FiscalDeadline } from "../../../foundation/fiscal-deadline";
import { groupBy } from "../../../foundation/values";
import { formatPeriodLabel } from "../../../state/suggestions/deadlines";
import {
  getFiscalFormActionTargetLabel,
  getFiscalFormGroupLabel,
} from "../../../state/suggestions/fiscal-forms";
import { expectedDeclarations } from "./expected";
import type { FiscalYear } from "./fiscal-year-sql";

export type BarTone = "critical" | "warning" | "upcoming" | "done" | "planned";

/** A declaration on the chart, from the day on which it can be prepared to the day on which it is due. */
export interface GanttBar {
  /** Its family of forms, which has a lane. */
  readonly group: string;
  readonly label: string;
  readonly periodStart: string;
  readonly periodEnd: string;
  readonly prepDate: string;
  readonly dueDate: string;
  readonly tone: BarTone;
  /** Only when it is time to act. */
  readonly action?: {
    readonly prompt: string;
    readonly periodId: string;
    readonly formCode: string;
  };
}

export interface GanttRow {
  readonly group: string;
  readonly bars: readonly GanttBar[];
}

/** Paid on account of a yearly return, which is due long after it. */
const VAT_INSTALMENT = "Acompte TVA";

/** The most pressing first. */
const urgency: readonly BarTone[] = ["critical", "warning", "upcoming", "done", "planned"];
const lanes = [
  ...["TVA", VAT_INSTALMENT, "Acompte IS", "Liasse", "Solde IS", "DAS2", "Loyers", "Dépôt comptes"],
  "Revenus dirigeant",
];
/** The periods by which a family is filed; the others follow the exercise. */
const periodTypes: Readonly<Record<string, string>> = {
  TVA: "TVA",
  "Acompte IS": "IS_ACOMPTE",
  "Solde IS": "IS_SOLDE",
};

/**
 * Form 3514 is an instalment when its period starts and ends in different months: 2026-01-01 to
 * 2026-12-31 gives "Acompte TVA", while 2026-03-01 to 2026-03-31 keeps the group of its form. The
 * name is half of the key in buildGanttBars, so it has to match the group of the expected
 * declaration.
 */
function familyOf({ form_code, period_start, period_end }: FiscalDeadline): string {
  const isOfYear = period_start.slice(0, 7) !== period_end.slice(0, 7);
  return form_code === "3514" && isOfYear ? VAT_INSTALMENT : getFiscalFormGroupLabel(form_code);
}

/**
 * The order of the tests counts: what is filed stays done however old it is, and what is asked
 * stays a warning even after its due date.
 */
function toneOf({ status, due_date, prep_date }: FiscalDeadline, today: string): BarTone {
  const state = status.trim().toUpperCase();
  if (state === "FILED" || state === "EXEMPT") return "done";
  // Nobody knows whether it is late.
  if (state === "ASKED") return "warning";
  // Due today is not late yet; it becomes critical the day after.
  if (state === "LATE" || due_date < today) return "critical";
  return prep_date <= today ? "warning" : "upcoming";
}

function actionOf(deadline: FiscalDeadline, today: string): GanttBar["action"] {
  const { due_date, prep_date, form_code: formCode, period_id: periodId } = deadline;
  // The days decide here as well as the tone: a deadline in state ASKED whose preparation and due
  // date both lie ahead is a warning without an action.
  if (toneOf(deadline, today) === "done" || (due_date >= today && prep_date > today)) {
    return undefined;
  }
  const isFiled = deadline.status === "TO_CORRECT";
  const todo = isFiled ? "corriger" : due_date < today ? "préparer et déclarer" : "préparer";
  const target = getFiscalFormActionTargetLabel(formCode);
  const period = formatPeriodLabel(deadline);
  return { prompt: `Aidez-moi à ${todo} ${target} pour la période ${period}`, periodId, formCode };
}

/** "mars 2026", "T4 2026", "exercice 2026": the family stands before it. */
const withoutFamily = (period: string) =>
  period.replace(/^(TVA|Acompte IS) /, "").replace(/^(Exercice|Solde IS)/, "exercice");

function barOf(deadline: FiscalDeadline, today: string): GanttBar {
  const { period_label, period_start, period_end, prep_date, due_date } = deadline;
  const action = actionOf(deadline, today);
  const group = familyOf(deadline);
  return {
    group,
    // A year has two instalments.
    label:
      group === VAT_INSTALMENT
        ? formatPeriodLabel({ period_start: due_date, period_end: due_date })
        : withoutFamily(period_label),
    periodStart: period_start,
    periodEnd: period_end,
    prepDate: prep_date,
    dueDate: due_date,
    tone: toneOf(deadline, today),
    ...(action && { action }),
  };
}

/**
 * Finds the external periods that contain the whole stretch, a mere overlap not being enough, and
 * returns a test on their type. Called with undefined, as for a family without an entry in
 * periodTypes, the test falls back to EXERCICE alone.
 */
function isKeptElsewhere({ managedExternalPeriods }: FiscalYear, start: string, end: string) {
  const around = managedExternalPeriods.filter(
    ({ startDate, endDate }) => startDate <= start && endDate >= end,
  );
  return (type = "EXERCICE") => around.some((period) => ["EXERCICE", type].includes(period.type));
}

/** What the company's regimes ask of it last year, this year and next, joined with its real deadlines. */
export function buildGanttBars(
  deadlines: readonly FiscalDeadline[],
  today: string,
  year: FiscalYear,
): GanttBar[] {
  const real = groupBy(
    deadlines.filter(
      ({ period_start, period_end }) => !isKeptElsewhere(year, period_start, period_end)(),
    ),
    (deadline) => `${familyOf(deadline)}:${deadline.period_end}`,
  );
  const thisYear = Number(today.slice(0, 4));
  const bars: GanttBar[] = [];

  for (const expected of [-1, 0, 1].flatMap((step) =>
    expectedDeclarations(thisYear + step, year),
  )) {
    const { group, periodStart, periodEnd } = expected;
    // Drops only the expectation. A real deadline under the same key stays in the map and is still
    // drawn at the end.
    if (isKeptElsewhere(year, periodStart, periodEnd)(periodTypes[group])) continue;
    const key = `${group}:${periodEnd}`;
    const [pressing] = (real.get(key) ?? []).toSorted(
      (a, b) =>
        urgency.indexOf(toneOf(a, today)) - urgency.indexOf(toneOf(b, today)) ||
        a.due_date.localeCompare(b.due_date),
    );
    // Marks the key as claimed. Without this the same deadline would be drawn a second time by the
    // last loop; its less pressing namesakes go with it.
    real.delete(key);
    if (pressing) bars.push(barOf(pressing, today));
    else if (expected.dueDate >= today && periodEnd >= (year.firstDay ?? "")) {
      // The spread comes second, so a prepDate given by the expectation wins over the default, the
      // day after the period: 2026-02-01 for one that ends on 2026-01-31.
      bars.push({ prepDate: addDays(periodEnd, 1), ...expected, tone: "planned" });
    }
  }
  for (const deadline of [...real.values()].flat()) bars.push(barOf(deadline, today));
  return bars.sort((a, b) => a.periodEnd.localeCompare(b.periodEnd));
}

export function buildGanttRows(bars: readonly GanttBar[]): GanttRow[] {
  // An unknown family goes after the known ones; indexOf alone would give -1 and put it first.
  const place = (group: string) => (lanes.includes(group) ? lanes.indexOf(group) : lanes.length);
  return [...groupBy(bars, ({ group }) => group)]
    .map(([group, own]) => ({ group, bars: own }))
    .sort((a, b) => place(a.group) - place(b.group));
}
