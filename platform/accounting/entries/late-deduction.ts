import { accounts } from "../core/accounts";
import type { Reader } from "../core/database";
import { closedPeriod, laterDeduction } from "../periods/locks";
import { bearsVat, type Entry, type Line } from "./rules/entry";

const deductible: ReadonlySet<string> = new Set([accounts.vatOnAssets, accounts.vatOnPurchases]);

/**
 * A purchase that comes to light after the VAT of its day was declared is booked in the next period
 * that is open, whose return tells its VAT apart.
 */
export async function deductedLater(tx: Reader, entry: Entry): Promise<Entry> {
  const { journal, date, lines } = entry;
  // What the buyer owes himself was due then: that return has to be corrected.
  const isPurchase = journal === "AC" && !lines.some(({ vatBase }) => vatBase);
  if (!isPurchase || !bearsVat(lines) || !(await closedPeriod(tx, date, true))) return entry;
  const later = await laterDeduction(tx, date);
  if (!later) return entry;
  const apart = (line: Line): Line =>
    deductible.has(line.account)
      ? { ...line, categories: { ...line.categories, type_operation_tva: "deduction_omise" } }
      : line;
  return { ...entry, date: later, lines: lines.map(apart) };
}
