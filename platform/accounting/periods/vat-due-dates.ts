import type { Transaction } from "../core/database";

/** The day follows from address, legal form, where the books begin and what the user told: what is open gets it anew. */
export async function renewVatDueDates(
  tx: Transaction,
  forms: readonly string[] = ["CA3", "3514"],
): Promise<void> {
  await tx.run(
    `UPDATE fiscal_obligation obligation SET due_date = due.day, status = CASE
       WHEN status = 'EXEMPT' THEN status WHEN due.day < current_date THEN 'LATE' ELSE 'PENDING' END
     FROM (SELECT id, compute_due_date(form_code, period_id) AS day FROM fiscal_obligation
       WHERE form_code = ANY ($1) AND status <> 'FILED') AS due
     WHERE obligation.id = due.id AND due.day <> due_date`,
    [forms],
  );
}
