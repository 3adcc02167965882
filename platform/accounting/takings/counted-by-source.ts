import { json, type Transaction } from "../core/database";
import { type CountsInvoices, withAnswer } from "../records/sales-sources";

/** Keeps which invoices a till, a card service or a shop counts too: all later papers follow it. */
export async function tellCounted(tx: Transaction, source: string, answer: CountsInvoices) {
  const stored = await tx.first<{ readonly told: readonly CountsInvoices[] | null }>(
    "SELECT metadata->'counts_invoices' AS told FROM third_party WHERE id = $1",
    [source],
  );
  await tx.run(
    "UPDATE third_party SET metadata = metadata || jsonb_build_object('counts_invoices', $2::jsonb) WHERE id = $1",
    [source, json(withAnswer(stored?.told ?? [], answer))],
  );
}
