import type { Transaction } from "../core/database";

/** The day follows from address, legal form and what the user told: what is open gets it anew. */
export async function renewVatDueDates(tx: Transaction): Promise<void> {
  await tx.run(
    `UPDATE fiscal_obligation obligation SET due_date = due.day, status = CASE
       WHEN due.day < current_date THEN 'LATE' ELSE 'PENDING' END
     FROM (SELECT id, compute_due_date(form_code, period_id) AS day FROM fiscal_obligation
       WHERE form_code IN ('CA3', '3514') AND status IN ('PENDING', 'LATE')) AS due
     WHERE obligation.id = due.id AND due.day <> due_date`,
  );
}
