import type { FiscalObligationRow } from "../../platform/accounting/records/declarations";
import type { ActionPlan } from "../../platform/accounting/records/workflow-actions";
import { flattenWorkflowActions } from "../data/workflow/action-plan";
import {
  getWorkflowActionFormCode,
  getWorkflowActionPeriodId,
  isWorkflowActionExecutable,
} from "../data/workflow/actions";

/**
 * Whether it is time for a declaration. One whose books aren't complete is offered too: the refusal says
 * what is missing. A formality waits until all before it is done.
 */
export const canBePrepared = (
  { form_code, period_id, declaration_status }: FiscalObligationRow,
  plan: ActionPlan | null,
) =>
  declaration_status === "not_computed" &&
  flattenWorkflowActions(plan).some(
    (action) =>
      getWorkflowActionFormCode(action) === form_code &&
      getWorkflowActionPeriodId(action) === period_id &&
      (action.family === "declaration.prepare" || isWorkflowActionExecutable(action)),
  );
