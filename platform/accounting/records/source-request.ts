import { todayIso } from "./days";
import {
  dateColumn,
  fill,
  fillSql,
  isBetween,
  isEqual,
  placeholdersIn,
  plainStatement,
  restrict,
  type Values,
} from "./source-sql";

/** What a `<Source>` of a view file is written with. */
export interface SourceAttributes {
  readonly sql?: string;
  readonly view?: string;
  readonly tool?: string;
  readonly action?: string;
  readonly params?: string;
  /** Filters without which nothing is asked. */
  readonly required?: string;
  /** The column that its period restricts; with ":all" behind it, it has no period. */
  readonly exercice?: string;
  /** "period": the chosen one itself. "begun": in January last year, until this one has a sale or cost. */
  readonly scope?: string;
}

/** A period, as sessions and lists know it. */
export interface KnownPeriod {
  readonly periodId: string;
  readonly label?: string;
  readonly periodType?: string | null;
  readonly exerciseId?: string | null;
  readonly startDate?: string | null;
  readonly endDate?: string | null;
  readonly stage?: "open" | "closed";
  /** The exercise that tells how the company does. */
  readonly isOnShow?: boolean;
}

/** What the session, or a report, works on. */
export type SourceContext =
  { readonly kind: "global" } | (KnownPeriod & { readonly kind: "period" });

/** What a source looks at. */
export interface SourceScope {
  readonly kind: "period" | "global";
  readonly label: string;
  readonly periodId?: string;
  readonly dateFrom?: string;
  readonly dateTo?: string;
  /** What was asked for, when another scope had to be taken. */
  readonly fallbackFromLabel?: string;
}

const everything: SourceScope = { kind: "global", label: "Global" };

const scopeOfPeriod = (period: KnownPeriod, fallbackFromLabel?: string): SourceScope => ({
  kind: "period",
  label: period.label ?? period.periodId,
  periodId: period.periodId,
  ...(period.startDate && { dateFrom: period.startDate }),
  ...(period.endDate && { dateTo: period.endDate }),
  ...(fallbackFromLabel && { fallbackFromLabel }),
});

function latestExercise(periods: readonly KnownPeriod[]): KnownPeriod | undefined {
  return periods
    .filter(({ periodType }) => periodType === "EXERCICE")
    .reduce<KnownPeriod | undefined>(
      (latest, one) => (latest && (latest.endDate ?? "") >= (one.endDate ?? "") ? latest : one),
      undefined,
    );
}

/** The exercise of what is worked on; of the whole company, the latest that is open. */
function exerciseScope(
  context: SourceContext,
  periods: readonly KnownPeriod[],
  hasBegun: boolean,
): SourceScope {
  if (context.kind === "global") {
    const onShow = hasBegun && periods.find(({ isOnShow }) => isOnShow);
    if (onShow) return scopeOfPeriod(onShow, everything.label);
    const open = periods.filter(({ stage }) => stage !== "closed");
    // An entry that the next exercise takes back brings that one forth before its time.
    const begun = open.filter(({ startDate }) => (startDate ?? "") <= todayIso());
    const exercise = latestExercise(begun) ?? latestExercise(open) ?? latestExercise(periods);
    return exercise ? scopeOfPeriod(exercise, everything.label) : everything;
  }
  const { exerciseId, periodId, periodType } = context;
  if (!exerciseId || exerciseId === periodId || periodType === "EXERCICE") {
    return scopeOfPeriod(context);
  }
  const exercise = periods.find((one) => one.periodId === exerciseId);
  return scopeOfPeriod(exercise ?? { periodId: exerciseId }, context.label ?? periodId);
}

interface SourceScoping {
  readonly scope: SourceScope;
  /** The column that the author named. */
  readonly named?: string;
  /** Whether the scope is worth telling above the rows. */
  readonly isShown: boolean;
  /** Whether the rows of all periods are one step away. */
  readonly canShowAll: boolean;
}

/**
 * Whether a source may look at the exercise of what is worked on, which has to be known first. One that
 * looks at the period itself does so when none is chosen; saved views then choose by themselves.
 */
export const readsExercise = ({ exercice = "", scope, sql }: SourceAttributes): boolean =>
  exercice !== "" && !exercice.endsWith(":all") && (scope !== "period" || Boolean(sql));

/** By which days a source reads, when the session works on this. */
export function scopingOf(
  attributes: SourceAttributes,
  context: SourceContext,
  periods: readonly KnownPeriod[],
): SourceScoping {
  const { sql = "", tool, exercice = "" } = attributes;
  const isPeriod = context.kind === "period";
  if (exercice.endsWith(":all")) {
    return { scope: everything, isShown: Boolean(tool), canShowAll: false };
  }
  const isFound = !exercice && isPeriod && dateColumn(sql) !== undefined;
  const own = isPeriod ? scopeOfPeriod(context) : everything;
  const isOwn = !readsExercise(attributes) || (isPeriod && attributes.scope === "period");
  return {
    scope: isOwn ? own : exerciseScope(context, periods, attributes.scope === "begun"),
    ...(exercice && { named: exercice }),
    isShown: Boolean(tool || exercice) || isFound,
    // What names the days of its period is never of all of them.
    canShowAll: !tool && isFound && placeholdersIn(sql).length === 0,
  };
}

type ParameterValue = string | number | boolean;

/** Texts of view files and filters, as tools want them. */
function readValue(text: string): ParameterValue {
  const value = text.trim();
  if (value === "true" || value === "false") return value === "true";
  return /^-?\d+(\.\d+)?$/.test(value) ? Number(value) : value;
}

/** "months=12,all" */
function readParams(text: string): Record<string, ParameterValue> {
  const pairs = text.split(",").flatMap((piece): [string, ParameterValue][] => {
    const [key = "", ...value] = piece.split("=");
    return key.trim() ? [[key.trim(), value.length === 0 || readValue(value.join("="))]] : [];
  });
  return Object.fromEntries(pairs);
}

/** What a source asks of the books; nothing while a filter that it needs is empty. */
export type SourceRequest =
  | { readonly kind: "waiting" }
  | { readonly kind: "refused"; readonly reason: string }
  | { readonly kind: "query"; readonly sql: string }
  | { readonly kind: "view"; readonly name: string; readonly params: Values }
  | {
      readonly kind: "tool";
      readonly tool: string;
      readonly action?: string;
      readonly params: Readonly<Record<string, ParameterValue>>;
    };

/** Tools that only read, with their actions. */
export const readingTools: Readonly<Record<string, readonly string[]>> = {
  workflow_status: [],
  work_contexts: [],
  treasury_action: ["PROJECT"],
  ik_action: ["LIST_VEHICLES"],
  od_manual_action: ["SUGGEST"],
};

/**
 * Whether a view may call this by itself: anybody may have written it, and it is drawn again whenever the
 * books change.
 */
export const isReading = (tool: string, action?: string): boolean => {
  const actions = Object.hasOwn(readingTools, tool) ? readingTools[tool] : undefined;
  return (action ? actions?.includes(action) : actions?.length === 0) ?? false;
};

const refused = (reason: string): SourceRequest => ({ kind: "refused", reason });

interface SourceSurroundings {
  readonly context: SourceContext;
  readonly periods: readonly KnownPeriod[];
  readonly filters: Values;
}

/** The values of what a report calls `{{name}}`; those without a period have fewer. */
export function placeholderValues(scope: SourceScope): Values {
  const { label, periodId, dateFrom, dateTo } = scope.kind === "period" ? scope : {};
  return {
    generated_date: todayIso(),
    ...(label && { exercice_label: label }),
    ...(periodId && { period_id: periodId }),
    ...(dateFrom && { start_date: dateFrom }),
    ...(dateTo && { end_date: dateTo }),
  };
}

const knownPlaceholders = [
  "start_date",
  "end_date",
  "exercice_label",
  "period_id",
  "generated_date",
];

function missingPlaceholder(text: string, values: Values): string | undefined {
  const missing = placeholdersIn(text).filter((name) => !Object.hasOwn(values, name));
  const unknown = missing.find((name) => !knownPlaceholders.includes(name));
  if (unknown) {
    const known = knownPlaceholders.map((name) => `{{${name}}}`).join(", ");
    return `{{${unknown}}} n’existe pas. Une vue connaît ${known}.`;
  }
  if (missing.length === 0) return undefined;
  return "Placeholders {{…}} non résolus — sélectionnez une période de travail pour prévisualiser ce template.";
}

/** Pages and reports ask by this alone, so that both show the same rows. */
export function sourceRequest(
  attributes: SourceAttributes,
  { context, periods, filters }: SourceSurroundings,
): SourceRequest {
  const { sql = "", view, tool, action, required = "" } = attributes;
  const needed = required.split(",").map((name) => name.trim());
  if (needed.some((name) => name && !filters[name])) return { kind: "waiting" };
  const { scope, named } = scopingOf(attributes, context, periods);
  const isUnscoped = attributes.exercice?.endsWith(":all") ?? false;
  const values = placeholderValues(named ? scope : scopingOf({}, context, periods).scope);
  const missing = missingPlaceholder(`${sql} ${attributes.params ?? ""}`, values);
  if (missing) return refused(missing);
  const params = readParams(fill(attributes.params ?? "", values));
  const filled = Object.entries(filters).filter(([, value]) => value !== "");

  if (tool) {
    if (!isReading(tool, action)) {
      return refused("Cette action ne peut pas être lancée depuis une vue.");
    }
    const given = {
      ...params,
      ...Object.fromEntries(filled.map(([name, value]) => [name, readValue(value)])),
    };
    return { kind: "tool", tool, ...(action && { action }), params: inPeriod(given, context) };
  }
  if (view) {
    const texts = Object.entries(params).map(([name, value]) => [name, String(value)]);
    const given: Values = Object.fromEntries([...texts, ...filled]);
    // Without a name the tool chooses: in the whole company that is the latest exercise.
    const isChosen = named || isUnscoped || scope.kind === "period";
    return { kind: "view", name: view, params: isChosen ? inPeriod(given, scope) : given };
  }
  const explicit = (name: string) => String(params[name] || filters[name] || "");
  const statement = fillSql(plainStatement(sql), values, filters);
  const condition = conditionOf(scope, named, explicit);
  return {
    kind: "query",
    sql: condition ? restrict(statement, condition, named) : statement,
  };
}

/** The period that parameters name, or "all". */
export const periodNamed = ({ period_id, period_mode }: Readonly<Record<string, unknown>>) =>
  period_id ? String(period_id) : period_mode === "all" ? "all" : undefined;

/** Unless its parameters name a period themselves. */
function inPeriod<Given extends Readonly<Record<string, ParameterValue>>>(
  given: Given,
  { kind, periodId }: { readonly kind: "period" | "global"; readonly periodId?: string },
): Given {
  if (given.period_id || given.period_mode) return given;
  if (kind === "global") return { ...given, period_mode: "all" };
  return periodId ? { ...given, period_id: periodId } : given;
}

function conditionOf(
  { kind, dateFrom, dateTo }: SourceScope,
  named: string | undefined,
  explicit: (name: string) => string,
) {
  if (kind === "period" && dateFrom && dateTo) return isBetween(dateFrom, dateTo);
  if (!named) return undefined;
  const [value, from, to] = [named, `${named}_from`, `${named}_to`].map(explicit);
  if (value) return isEqual(value);
  return from && to ? isBetween(from, to) : undefined;
}
