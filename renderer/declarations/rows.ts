import {
  declarationFormCodesForTab,
  type FiscalDeclarationRow,
  type FiscalObligationRow,
  isDeclarationFormGroup,
  isFormality,
} from "../../platform/accounting/records/declarations";
import type { WorkflowInventory } from "../../platform/accounting/records/workflow";
import type {
  ActionPlan,
  WorkflowAction,
} from "../../platform/accounting/records/workflow-actions";
import { declarationArtifactTab } from "../data/tabs";
import { flattenWorkflowActions } from "../data/workflow/action-plan";
import {
  asksAnnualReturn,
  getWorkflowActionFormCode,
  getWorkflowActionPeriodId,
} from "../data/workflow/actions";
import { getFiscalFormShortLabel } from "../state/suggestions/fiscal-forms";

/** How far the filing of a form is. */
export type Standing =
  | "not_due"
  | "filed"
  | "to_revise"
  | "to_file"
  | "to_prepare"
  /** One of two annual returns: the company says which. */
  | "to_choose"
  /** A formality that needs the tax returns. */
  | "after_returns"
  /** Its day has passed, and the plan doesn't ask for it: somebody else may have made it. */
  | "unplanned"
  /** Its time hasn't come. */
  | "later";

/** A form to file for a period, with what was computed for it. */
export interface DeclarationRow {
  readonly key: string;
  readonly code: string;
  readonly periodId: string;
  readonly label: string;
  readonly dueDate: string | null;
  readonly obligation: FiscalObligationRow | undefined;
  readonly declaration: FiscalDeclarationRow | undefined;
  readonly standing: Standing;
  readonly isLate: boolean;
  /** What is to do before it can be prepared; none once nothing is missing. */
  readonly obstacles: readonly WorkflowAction[] | undefined;
}

type Draft = Pick<DeclarationRow, "code" | "periodId" | "obligation" | "declaration">;

export const isDone = (standing: Standing) => standing === "filed" || standing === "not_due";

/**
 * What is to be filed in a period, or in the whole company, as it falls due. Without a day nothing is late:
 * whoever keeps a period elsewhere files there.
 */
export function declarationRows(
  { obligations, declarations }: Pick<WorkflowInventory, "obligations" | "declarations">,
  plan: ActionPlan | null,
  today: string | undefined,
): DeclarationRow[] {
  const drafts = new Map<string, Draft>();
  function put(
    { form_code: code, period_id }: FiscalObligationRow | FiscalDeclarationRow,
    told: Partial<Draft>,
  ) {
    const periodId = period_id ?? "";
    const key = `${periodId}:${code}`;
    const known = drafts.get(key) ?? { obligation: undefined, declaration: undefined };
    drafts.set(key, { ...known, ...told, code, periodId });
  }
  for (const obligation of obligations) put(obligation, { obligation });
  // What a correction has replaced is history.
  for (const declaration of declarations) {
    if (declaration.state !== "ARCHIVED") put(declaration, { declaration });
  }

  const actions = flattenWorkflowActions(plan);
  return [...drafts]
    .map(([key, draft]): DeclarationRow => {
      const ofPeriod = actions.filter((one) => getWorkflowActionPeriodId(one) === draft.periodId);
      const action = ofPeriod.find((one) => getWorkflowActionFormCode(one) === draft.code);
      const dueDate = draft.obligation?.due_date ?? null;
      const isOverdue = dueDate !== null && today !== undefined && dueDate < today;
      const standing = standingOf(draft, action, ofPeriod, isOverdue);
      const before = actions.filter(({ id }) => action?.blocked_by.includes(id));
      return {
        ...draft,
        key,
        label: getFiscalFormShortLabel(draft.code),
        dueDate,
        standing,
        isLate: isOverdue && !isDone(standing) && !(plan && standing === "unplanned"),
        obstacles: before.length > 0 ? before : undefined,
      };
    })
    .sort(byDueDate);
}

function byDueDate(one: DeclarationRow, other: DeclarationRow): number {
  const undated = "9999";
  return (
    (one.dueDate ?? undated).localeCompare(other.dueDate ?? undated) ||
    one.code.localeCompare(other.code)
  );
}

/** The plan knows what can be done: a late return of a closed year still can. */
function standingOf(
  { code, obligation, declaration }: Draft,
  action: WorkflowAction | undefined,
  ofPeriod: readonly WorkflowAction[],
  isOverdue: boolean,
): Standing {
  const told = obligation?.declaration_status;
  if (told === "not_due" || told === "exempt" || obligation?.status === "EXEMPT") return "not_due";
  // A period that was only opened again says what was filed.
  if (declaration?.state === "NEEDS_REVISION") return told === "filed" ? "filed" : "to_revise";
  if (declaration?.state === "PREPARED") return "to_file";
  if (declaration || obligation?.status === "FILED") return "filed";
  if (!action) {
    if (ofPeriod.some(asksAnnualReturn) && isDeclarationFormGroup(code)) return "to_choose";
    return isOverdue ? "unplanned" : "later";
  }
  // A return whose books aren't complete is offered too: the refusal says what is missing.
  return isFormality(code) && action.blocked_by.length > 0 ? "after_returns" : "to_prepare";
}

/** The forms that a row covers: of an annual return those that hold data. */
export const formsOf = ({ code, declaration }: Pick<DeclarationRow, "code" | "declaration">) =>
  declaration?.visible_forms ?? declarationFormCodesForTab(code);

/** Whether it has forms to look at: until it is prepared, what the books would give today. */
export const canBeShown = ({ code, declaration, standing }: DeclarationRow) =>
  !isFormality(code) && (declaration !== undefined || !isDone(standing));

export const shownReturns = (rows: readonly DeclarationRow[], periodId: string) =>
  rows.filter((row) => row.periodId === periodId && canBeShown(row));

/** Where a form stands among the returns; a whole annual return opens on its first form. */
export function findForm(returns: readonly DeclarationRow[], code: string) {
  const row =
    returns.find((one) => one.code === code) ?? returns.find((one) => formsOf(one).includes(code));
  return row && { row, form: row.code === code ? formsOf(row)[0] : code };
}

/** Entries of a period that nobody has approved: no return counts them. */
export const waitingEntries = (plan: ActionPlan | null, periodId: string): number =>
  flattenWorkflowActions(plan)
    .filter((action) => getWorkflowActionPeriodId(action) === periodId)
    .flatMap(({ caused_by }) => caused_by)
    .filter(({ code }) => code === "accounting_validation_pending")
    .reduce((sum, { entry_ids = [] }) => sum + entry_ids.length, 0);

/** The tab with the printed return. */
export function documentTab({ declaration }: DeclarationRow): string | undefined {
  const { id, artifact_filename, artifact_url } = declaration ?? {};
  return id && artifact_filename && artifact_url
    ? declarationArtifactTab(id, artifact_filename)
    : undefined;
}
