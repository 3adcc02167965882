import type { WorkflowAction } from "../../platform/accounting/records/workflow-actions";
import type { McpToolResult } from "../data/calls/answers";
import type { OpenBooks } from "../data/open-books";
import { getWorkflowActionFormCode, getWorkflowActionPeriodId } from "../data/workflow/actions";
import { tellChange } from "../forms/tell-change";
import { announce } from "../foundation/window-events";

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

interface Change {
  readonly label: string;
  readonly make: (books: OpenBooks, period_id: string) => Promise<McpToolResult>;
}

/** What takes one decision and no more, by the family or subject of the action. */
const changes: Readonly<Record<string, Change>> = {
  "period.close_previous": {
    label: "Oui, tenu ailleurs",
    make: ({ callAction }, period_id) =>
      callAction("period_action", "SET_MANAGED_EXTERNALLY", { period_id, value: true }),
  },
  "entries.approve": {
    label: "Tout valider",
    make: ({ callAction }, period_id) =>
      callAction("accounting_action", "APPROVE_PERIOD_ENTRIES", { period_id }),
  },
  "closing_operations.post_amort": {
    label: "Comptabiliser",
    make: ({ callAction }, period_id) =>
      callAction("accounting_action", "POST_DEPRECIATION", { period_id }),
  },
  "closing_operations.generate_closing": {
    label: "Clôturer",
    make: ({ callAction }, period_id) => callAction("period_action", "CLOSE", { period_id }),
  },
};

export function wayOf(action: WorkflowAction, books: OpenBooks): Way | undefined {
  const { family, subject_key, readiness } = action;
  const periodId = getWorkflowActionPeriodId(action);
  const formCode = getWorkflowActionFormCode(action);
  if (formCode) {
    const place = { formCode, ...(periodId && { periodId }) };
    return {
      label: "Ouvrir la déclaration",
      go: () => announce("tolvo-open-declarations", place),
    };
  }
  const setting = settings[family];
  if (setting) {
    const { label, tab } = setting;
    return { label, go: () => announce("tolvo-open-settings", { tab }) };
  }
  const change = changes[subject_key] ?? changes[family];
  if (!change || !periodId || readiness === "blocked") return undefined;
  return {
    label: change.label,
    go: () => tellChange(books, () => change.make(books, periodId)),
  };
}
