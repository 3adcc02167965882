import type { WorkflowInventory } from "../../../platform/accounting/records/workflow";
import { type Fields, isRecord } from "../../foundation/values";

const listOf = <Item>(value: unknown) => (Array.isArray(value) ? (value as Item[]) : []);

/** What has to be filed and what was computed, with every list in place. */
export const parseInventory = (inventory: Fields): WorkflowInventory => ({
  total: Number(inventory.total ?? 0),
  start_date: (inventory.start_date as string) ?? null,
  end_date: (inventory.end_date as string) ?? null,
  phases: listOf(inventory.phases),
  transactions: listOf(inventory.transactions)
    .filter(isRecord)
    .map((transaction) => ({ ...transaction, is_reconciled: Boolean(transaction.is_reconciled) })),
  obligations: listOf(inventory.obligations),
  declarations: listOf(inventory.declarations),
});
