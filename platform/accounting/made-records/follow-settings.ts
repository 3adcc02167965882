import type { Transaction } from "../core/database";
import { shareDepreciationAnew } from "../entries/depreciation-plan";
import { applyPlan } from "../periods/plan";
import { recordContractsAnew } from "./contracts";

/** Brings the calendar in line with what the company says of itself, and what rests on its exercises. */
export async function followSettings(tx: Transaction) {
  const { exercises_changed, ...obligations } = await applyPlan(tx);
  if (exercises_changed) {
    await shareDepreciationAnew(tx);
    await recordContractsAnew(tx);
  }
  return obligations;
}
