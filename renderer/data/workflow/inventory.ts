import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import { type Fields, isRecord, listOf, numberOf } from "../../foundation/values";

/** What has to be filed and what was computed, with every list in place. */
export const parseInventory = (inventory: Fields): WorkflowInventory => ({
  total: numberOf(inventory.total),
  start_date: (inventory.start_date as string) ?? null,
  end_date: (inventory.end_date as string) ?? null,
  phases: listOf(inventory.phases),
  transactions: listOf(inventory.transactions)
    .filter(isRecord)
    .map((transaction) => ({ ...transaction, is_reconciled: Boolean(transaction.is_reconciled) })),
  obligations: listOf(inventory.obligations),
  declarations: listOf(inventory.declarations),
});
