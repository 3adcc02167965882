import { daysBetween } from "../../../platform/accounting/records/days";
import { monthNames } from "../../../platform/accounting/records/months";
import type { FiscalDeadline } from "../../foundation/fiscal-deadline";
import { getFiscalFormActionTargetLabel, getFiscalFormShortLabel } from "./fiscal-forms";

/** A prompt that a screen can offer. */
export interface Suggestion {
  readonly id: string;
  readonly icon: string;
  readonly label: string;
  readonly prompt: string;
  /** Lower ones come first. */
  readonly priority: number;
}

/** "mars 2026" or "janvier–mars 2026". */
export function formatPeriodLabel(
  row: Pick<FiscalDeadline, "period_start" | "period_end">,
): string {
  // Days are read as midnight UTC: in local time some of them would fall into another month.
  const monthOf = (day: string) => monthNames[new Date(day).getUTCMonth()];
  const [first, last] = [monthOf(row.period_start), monthOf(row.period_end)];
  const year = new Date(row.period_end).getUTCFullYear();
  return `${first === last ? last : `${first}–${last}`} ${year}`;
}

/** Nothing before the preparation of the declaration can begin. */
export function deadlineToSuggestion(row: FiscalDeadline, today: string): Suggestion | undefined {
  if (row.prep_date > today) return undefined;
  const overdue = row.due_date !== "" && row.due_date < today;
  const days = Math.abs(daysBetween(today, row.due_date));
  const urgency = overdue ? `en retard de ${days}j` : `échéance dans ${days}j`;
  const form = getFiscalFormShortLabel(row.form_code);
  const target = getFiscalFormActionTargetLabel(row.form_code);
  return {
    id: `fiscal-${row.id}`,
    icon: "checklist",
    label: row.due_date ? `${form} — ${urgency}` : form,
    prompt: `Préparez ${target} pour la période ${formatPeriodLabel(row)}`,
    priority: overdue ? 0 : 1,
  };
}
