import type { WorkContextOption } from "./options";

const DAY = 86_400_000;

const titles = {
  exercise: "Exercices",
  declare: "À déclarer",
  close: "À clôturer",
  upcoming: "À venir",
  closed: "Clôturés",
} as const;

type WorkScopeSectionId = keyof typeof titles;

interface WorkScopeSection {
  readonly id: WorkScopeSectionId;
  readonly title: string;
  readonly items: readonly WorkContextOption[];
}

type IsoDay = string | null | undefined;

const startOf = (day: Date) => new Date(day.getFullYear(), day.getMonth(), day.getDate());

/** Midnight of an ISO day where the user is. */
export function parseWorkScopeIsoDate(iso: IsoDay): Date | null {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(iso ?? "") ?? [];
  if (!year) return null;
  const date = new Date(Number(year), Number(month) - 1, Number(day));
  return date.getMonth() === Number(month) - 1 ? date : null;
}

/** Whole days from today to a day, also over a change of the clock. */
export function daysUntil(day: Date, today: Date): number {
  return Math.round((day.getTime() - startOf(today).getTime()) / DAY);
}

export function isWorkScopePeriodFinished(endDate: IsoDay, today = new Date()): boolean {
  const end = parseWorkScopeIsoDate(endDate);
  return !end || end < startOf(today);
}

const urgencyTimestamp = (value: IsoDay): number =>
  parseWorkScopeIsoDate(value)?.getTime() ?? Number.POSITIVE_INFINITY;

/** Two missing days are equal; their difference would be no number. */
const compareDays = (left: IsoDay, right: IsoDay) => {
  const [a, b] = [urgencyTimestamp(left), urgencyTimestamp(right)];
  return a === b ? 0 : a < b ? -1 : 1;
};

const compareLabels = (left: WorkContextOption, right: WorkContextOption) =>
  left.label.localeCompare(right.label, "fr-FR");

const compareByUrgency = (left: WorkContextOption, right: WorkContextOption): number =>
  compareDays(left.dueDate, right.dueDate) ||
  compareDays(left.endDate, right.endDate) ||
  compareLabels(left, right);

const yearOf = ({ endDate }: WorkContextOption) => endDate?.slice(0, 4) ?? "";

/** Each exercise stands before the other periods of its year. */
const compareLatestFirst = (left: WorkContextOption, right: WorkContextOption): number =>
  yearOf(right).localeCompare(yearOf(left)) ||
  Number(right.periodType === "EXERCICE") - Number(left.periodType === "EXERCICE") ||
  compareDays(right.endDate, left.endDate) ||
  compareLabels(right, left);

function sectionOf(
  option: WorkContextOption,
  isYearClosed: boolean,
  today: Date,
): WorkScopeSectionId {
  // What is kept elsewhere waits for nothing here.
  if (option.stage === "closed" || option.phase === "managed_externally") return "closed";
  const isFiled = option.closable || option.phase === "declared";
  // Nobody closes instalments one by one: they go with their year.
  if (isYearClosed && isFiled) return "closed";
  // Reports and most views are read by the year: it isn't looked for among its months.
  if (option.periodType === "EXERCICE") return "exercise";
  // What was filed is left to close, also while entries wait for their approval.
  if (isFiled) return "close";
  return isWorkScopePeriodFinished(option.endDate, today) ? "declare" : "upcoming";
}

/** The periods as the work-scope selector lists them; empty sections are left out. */
export function partitionWorkScopeSections(
  options: readonly WorkContextOption[],
  today = new Date(),
): WorkScopeSection[] {
  const closedYears = new Set(
    options.flatMap(({ periodId, stage }) => (stage === "closed" ? periodId : [])),
  );
  const section = (option: WorkContextOption) =>
    sectionOf(option, closedYears.has(option.exerciseId ?? ""), today);
  return (Object.keys(titles) as WorkScopeSectionId[])
    .map((id) => {
      const items = options.filter((option) => section(option) === id);
      const isByYear = id === "closed" || id === "exercise";
      const compare = isByYear ? compareLatestFirst : compareByUrgency;
      return { id, title: titles[id], items: items.toSorted(compare) };
    })
    .filter(({ items }) => items.length > 0);
}

interface WorkScopeDeadlineBadge {
  readonly text: string;
  readonly variant: "critical" | "warning" | "neutral";
}

export function getWorkScopeDeadlineBadge(
  dueDate: IsoDay,
  today = new Date(),
): WorkScopeDeadlineBadge | null {
  const due = parseWorkScopeIsoDate(dueDate);
  if (!due) return null;
  const days = daysUntil(due, today);
  if (days < 0) return { text: `${-days} j retard`, variant: "critical" };
  if (days === 0) return { text: "aujourd'hui", variant: "critical" };
  return { text: `dans ${days} j`, variant: days <= 7 ? "warning" : "neutral" };
}
