import { z } from "zod";
import type { Reader } from "../core/database";
import { optional, text } from "../core/fields";
import { notFound } from "../core/refusal";
import type { Call } from "../core/tool";
import type { Day } from "../records/days";
import type { PeriodType } from "../records/periods";

/** Arguments of every reading tool that can look at one period or at the whole company. */
export const scopeParams = {
  period_id: optional(text),
  period_mode: optional(text).describe('"all" reads the whole company.'),
};

const scopeSchema = z.object(scopeParams);
type ScopeParams = z.output<typeof scopeSchema>;

export interface Scope {
  readonly kind: "period" | "global";
  readonly periodId: string | null;
  readonly label: string;
  readonly from: Day | null;
  readonly to: Day | null;
  /** What was asked for, when another scope had to be taken. */
  readonly insteadOf?: string;
}

export const wholeCompany: Scope = {
  kind: "global",
  periodId: null,
  label: "Global",
  from: null,
  to: null,
};

export interface PeriodRow {
  readonly id: string;
  readonly type: PeriodType;
  readonly label: string;
  readonly start_date: Day;
  readonly end_date: Day;
}

/**
 * What a read looks at: the period it names, else the work context of its session. In the context
 * of the whole company that is the latest open exercise.
 */
export async function resolveScope(
  tx: Reader,
  { period_id, period_mode }: ScopeParams,
  { caller, company }: Call,
): Promise<Scope> {
  if (period_id) return periodScope(await findPeriod(tx, period_id));
  if (period_mode === "all") return wholeCompany;
  const context = company.workContext(caller.session);
  if (context.kind === "period") {
    // A period that a restore or a new plan took away leaves the session without one.
    const period = await periodById(tx, context.periodId);
    if (period) return periodScope(period);
  }
  const latest = await tx.first<PeriodRow>(
    `SELECT id, type, metadata->>'label' AS label, start_date, end_date FROM period
     WHERE type = 'EXERCICE'
     ORDER BY stage = 'closed', start_date > current_date, end_date DESC LIMIT 1`,
  );
  return latest ? { ...periodScope(latest), insteadOf: wholeCompany.label } : wholeCompany;
}

function periodById(tx: Reader, id: string): Promise<PeriodRow | undefined> {
  return tx.first(
    `SELECT id, type, metadata->>'label' AS label, start_date, end_date FROM period WHERE id = $1`,
    [id],
  );
}

export async function findPeriod(tx: Reader, id: string): Promise<PeriodRow> {
  const period = await periodById(tx, id);
  if (!period) throw notFound("Cette période n’existe pas.");
  return period;
}

export function periodScope({ id, label, start_date, end_date }: PeriodRow): Scope {
  return { kind: "period", periodId: id, label, from: start_date, to: end_date };
}

/** In January the figures of the latest exercise leave out those that its predecessor is still missing. */
export async function remarksOnScope(
  tx: Reader,
  { periodId, insteadOf }: Scope,
): Promise<string[]> {
  if (!insteadOf) return [];
  const others = await tx.all<{ id: string; label: string }>(
    `SELECT id, metadata->>'label' AS label FROM period
     WHERE type = 'EXERCICE' AND stage = 'open' AND start_date <= current_date AND id <> $1
     ORDER BY start_date DESC`,
    [periodId],
  );
  return others.map(
    ({ id, label }) =>
      `«\u00a0${label}\u00a0» est encore ouvert et n’est pas compris ici\u00a0: period_id ${id}.`,
  );
}

/** The scope as the pages show it above what was read. */
export function scopePresentation(scope: Scope) {
  return {
    scope_label: scope.label,
    scope_kind: scope.kind,
    ...(scope.from && { scope_date_from: scope.from }),
    ...(scope.to && { scope_date_to: scope.to }),
    ...(scope.insteadOf && { scope_fallback_from_label: scope.insteadOf }),
  };
}
