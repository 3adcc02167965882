/*
 * Completes a requested scope with what the period options know of it, and compares two scopes by
 * value, so that a freshly built context object does not count as a change by itself.
 */
import type { WorkContextOption } from "../../data/work-context/options";
import type { PeriodWorkContext, WorkContext } from "../../data/work-context/work-context";
import { sameList } from "../../foundation/values";

const periodFields = ["exerciseId", "startDate", "endDate", "periodType"] as const;

/** A period with everything that is known of it. */
function resolvePeriod(
  requested: PeriodWorkContext,
  options: readonly WorkContextOption[],
): PeriodWorkContext {
  const { periodId } = requested;
  const option = options.find((each) => each.periodId === periodId);
  // The option wins over the request, and null stands for unknown. If no option matches "p1" and
  // the request has only that id, the label becomes "p1" and these four fields null.
  const of = (field: (typeof periodFields)[number]) => option?.[field] ?? requested[field] ?? null;
  return {
    kind: "period",
    periodId,
    label: option?.label ?? requested.label ?? periodId,
    exerciseId: of("exerciseId"),
    startDate: of("startDate"),
    endDate: of("endDate"),
    periodType: of("periodType"),
  };
}

export const resolveWorkContext = (
  requested: WorkContext,
  options: readonly WorkContextOption[],
): WorkContext =>
  requested.kind === "global" ? { kind: "global" } : resolvePeriod(requested, options);

/**
 * An absent field and a null one compare as equal. The label counts too, so a renamed period is a
 * different context.
 */
const told = (context: WorkContext) =>
  context.kind === "global"
    ? []
    : [context.periodId, context.label, ...periodFields.map((field) => context[field] ?? null)];

export const sameWorkContext = (left: WorkContext, right: WorkContext) =>
  left.kind === right.kind && sameList(told(left), told(right));
