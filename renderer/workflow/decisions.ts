import type { NamedAction } from "../../platform/accounting/calls";
import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";

/** One change of a period by the user. */
export type Decision = NamedAction & {
  readonly label: string;
  /** What its notice says. */
  readonly done?: string;
  readonly params?: (action: WorkflowAction) => object;
  /** Until when it is so, where that has to be told. */
  readonly months?: (month: string) => object;
  /** The other answer to a question. */
  readonly otherwise?: Pick<Decision, "label" | "params">;
};

/** By the family or the subject of an action. */
const decisions: Readonly<Record<string, Decision>> = {
  "period.close_previous": {
    label: "Oui, tenu ailleurs",
    action: "period_action",
    method: "SET_KEPT_ELSEWHERE",
    params: () => ({ value: true }),
    months: (until) => ({ until }),
    otherwise: { label: "Non, à faire ici", params: () => ({ value: false }) },
  },
  "closing_operations.post_amort": {
    label: "Comptabiliser",
    action: "accounting_action",
    method: "POST_DEPRECIATION",
    done: "Amortissements comptabilisés",
  },
  "closing_operations.compute_tax": {
    label: "Calculer et comptabiliser",
    action: "od_manual_action",
    method: "BOOK_CORPORATE_TAX",
    done: "Impôt comptabilisé",
  },
  "closing_operations.generate_closing": {
    label: "Clôturer",
    action: "period_action",
    method: "CLOSE",
    done: "Exercice clôturé",
  },
};

/** One click settles it, and there is no other answer to choose. */
export function isOneStep(action: WorkflowAction): boolean {
  const decision = decisionOn(action);
  return decision !== undefined && !decision.otherwise;
}

/** What settles an action of the plan, where that takes one decision and no more. */
export const decisionOn = ({
  subject_key,
  family,
}: Pick<WorkflowAction, "subject_key" | "family">): Decision | undefined =>
  decisions[subject_key] ?? decisions[family];
