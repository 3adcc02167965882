import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import type { OpenBooks } from "../data/open-books";
import {
  getWorkflowActionFormCode,
  getWorkflowActionPeriodId,
  isWorkflowActionExecutable,
} from "../data/workflow/actions";
import { tellChange } from "../forms/tell-change";
import { announce } from "../foundation/window-events";
import { decisionOn } from "./decisions";

/** What the user can do about an action without the agent. */
interface Way {
  readonly label: string;
  /** Settled when it is done. */
  readonly go: () => unknown;
}

/** Where the answer is written down, by the family of the action. */
const settings: Readonly<Record<string, { readonly label: string; readonly tab: string }>> = {
  "company.identity": { label: "Compléter la fiche", tab: "company" },
  "company.tax_setup": { label: "Choisir le régime", tab: "company" },
  "bank.setup": { label: "Ajouter un compte", tab: "banks" },
};

/** The tool checks what the compiler can't: an action that a table names. */
type Named = never;

export function wayOf(action: WorkflowAction, books: OpenBooks): Way | undefined {
  const periodId = getWorkflowActionPeriodId(action);
  const formCode = getWorkflowActionFormCode(action);
  if (formCode) {
    const place = { formCode, ...(periodId && { periodId }) };
    return {
      label: "Ouvrir la déclaration",
      go: () => announce("tolvo-open-declarations", place),
    };
  }
  const setting = settings[action.family];
  if (setting) {
    const { label, tab } = setting;
    return { label, go: () => announce("tolvo-open-settings", { tab }) };
  }
  const decision = decisionOn(action);
  if (!decision || !periodId || !isWorkflowActionExecutable(action)) return undefined;
  const { label, action: tool, method, params } = decision;
  const asked = { period_id: periodId, ...params };
  return {
    label,
    go: () =>
      tellChange(books, ({ callAction }) => callAction(tool, method as Named, asked as Named)),
  };
}
