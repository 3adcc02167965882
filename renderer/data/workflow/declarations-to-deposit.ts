/*
 * Works out which declarations are ready to be filed, and where a shortcut to them should lead.
 * Obligations and declarations of the inventory are merged into one candidate per period and form
 * code, a predicate keeps those ready to file, and the rest of the candidate is dropped. The
 * target is then chosen from the resulting rows.
 */
import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import { textOf } from "../../foundation/values";

const TOLVO_DECLARATION_DEPOSIT_STATES: readonly string[] = ["PREPARED", "READY"];
const TOLVO_DECLARATION_DEPOSIT_STATUSES: readonly string[] = ["ready_to_submit", "file_zero"];
const TOLVO_DECLARATION_DONE_STATUSES: readonly string[] = ["filed", "not_due", "exempt"];
const TOLVO_DECLARATION_DONE_OBLIGATION_STATUSES: readonly string[] = ["FILED", "EXEMPT"];

/**
 * Codes, states and obligation statuses are compared in upper case, declaration statuses in lower
 * case, as the lists above are written.
 */
const normalizeTolvoDeclarationCode = (value: unknown) => textOf(value).trim().toUpperCase();

const normalizeTolvoDeclarationStatus = (value: unknown) => textOf(value).trim().toLowerCase();

/** A declaration that only has to be filed. */
interface DeclarationDepositRow {
  readonly code: string;
  readonly periodId: string;
}

interface Candidate extends DeclarationDepositRow {
  readonly state: string;
  readonly obligation: string;
  /** The state of its declaration, as the obligation tells it. */
  readonly status: string;
}

/**
 * The order matters: the declaration status told by the obligation decides first, either way.
 * "ready_to_submit" therefore wins over a state of "SUBMITTED", and "not_due" over "PREPARED".
 * Only when it is in neither list do the obligation's status and the declaration's state count.
 */
function isToDeposit({ state, obligation, status }: Candidate): boolean {
  if (TOLVO_DECLARATION_DONE_STATUSES.includes(status)) return false;
  if (TOLVO_DECLARATION_DEPOSIT_STATUSES.includes(status)) return true;
  return (
    !TOLVO_DECLARATION_DONE_OBLIGATION_STATUSES.includes(obligation) &&
    TOLVO_DECLARATION_DEPOSIT_STATES.includes(state)
  );
}

type Filed = { readonly form_code: string; readonly period_id: string | null };

/** The declarations that wait for the user to file them, in the order of the inventory. */
export function countableTolvoDeclarationDepositRows(
  inventory: WorkflowInventory | null | undefined,
  currentPeriodId: string | null,
): DeclarationDepositRow[] {
  const rows = new Map<string, Candidate>();

  function put({ form_code, period_id }: Filed, told: Partial<Candidate>) {
    const code = normalizeTolvoDeclarationCode(form_code);
    // A row without a period belongs to the current one; with neither, it is dropped.
    const periodId = period_id || currentPeriodId;
    if (!code || !periodId) return;
    const key = `${periodId}:${code}`;
    const known = rows.get(key) ?? { state: "", obligation: "", status: "" };
    // Fields that aren't told keep their known value, and setting a known key again keeps its
    // place in the Map.
    rows.set(key, { ...known, ...told, code, periodId });
  }

  // Obligations go first because they write an empty state: after the declarations, they would
  // wipe out the states those had put.
  for (const row of inventory?.obligations ?? []) {
    put(row, {
      state: "",
      obligation: normalizeTolvoDeclarationCode(row.status),
      status: normalizeTolvoDeclarationStatus(row.declaration_status),
    });
  }
  for (const row of inventory?.declarations ?? []) {
    put(row, { state: normalizeTolvoDeclarationCode(row.state) });
  }
  return [...rows.values()].filter(isToDeposit).map(({ code, periodId }) => ({ code, periodId }));
}

/** Where a shortcut to them leads: to the one, or to the summary of several. */
export function declarationDepositTarget(
  rows: readonly DeclarationDepositRow[],
  selectedPeriodId: string | null,
): { periodId: string | null; formCode: string } | undefined {
  const [first] = rows;
  if (!first) return undefined;
  const formCode = rows.length === 1 ? first.code : "SUMMARY";
  // The selected period wins over that of the row.
  return { periodId: selectedPeriodId ?? first.periodId, formCode };
}
