export type {
  PeriodWorkContext,
  WorkContext,
} from "../../foundation/work-context";

/** What makes two work contexts the same; names and days don't. */
export type WorkScope =
  { readonly kind: "global" } | { readonly kind: "period"; readonly periodId: string };

function sameTolvoWorkContextScope(left: WorkScope, right: WorkScope): boolean {
  if (left.kind === "global" || right.kind === "global") return left.kind === right.kind;
  return left.periodId === right.periodId;
}

/** What a session has to do when it goes from one scope to another. */
export function resolveTolvoWorkflowContextSync(
  current: WorkScope,
  next: WorkScope,
  hasWorkflowSnapshot: boolean,
) {
  const sameScope = sameTolvoWorkContextScope(current, next);
  return {
    sameScope,
    shouldSyncMcpContext: !sameScope,
    shouldLoadWorkflow: !sameScope || !hasWorkflowSnapshot,
  };
}
