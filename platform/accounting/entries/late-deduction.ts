import { accounts } from "../core/accounts";
import type { Reader } from "../core/database";
import {
  closedPeriod,
  firstOpenDay,
  isInClosedExercise,
  isVatDeclared,
  laterDeduction,
} from "../periods/locks";
import { bearsVat, type Entry, type Line, mirrored } from "./rules/entry";

const deductible: ReadonlySet<string> = new Set([accounts.vatOnAssets, accounts.vatOnPurchases]);

/**
 * A purchase that comes to light after the VAT of its day was declared is booked in the next period
 * that is still to be declared, whose return tells its VAT apart. Where that lies in the next year, the
 * charge stays in its own and the VAT alone follows, by a second entry. A closed year takes nothing more:
 * there somebody chose whether the whole purchase counts in the one in work.
 */
export async function deductedLater(
  tx: Reader,
  entry: Entry,
  isCountedLater: boolean,
): Promise<readonly [Entry, ...Entry[]]> {
  const { journal, date, lines } = entry;
  const isDeducted = ({ account }: Line) => deductible.has(account);
  const apart = (line: Line): Line =>
    isDeducted(line)
      ? { ...line, categories: { ...line.categories, type_operation_tva: "deduction_omise" } }
      : line;
  if (isCountedLater && (await isInClosedExercise(tx, date))) {
    return [{ ...entry, date: (await firstOpenDay(tx)) ?? date, lines: lines.map(apart) }];
  }
  // What the buyer owes himself was due then: that return has to be corrected.
  const isPurchase = journal === "AC" && !lines.some(({ vatBase }) => vatBase);
  if (!isPurchase || !bearsVat(lines)) return [entry];
  const isLate = (await isVatDeclared(tx, date)) || (await closedPeriod(tx, date, true));
  if (!isLate) return [entry];
  const later = await laterDeduction(tx, date);
  if (!later) return [entry];
  if (later.in_same_year) return [{ ...entry, date: later.day, lines: lines.map(apart) }];
  const waiting = ({ amount }: Line): Line => ({ account: accounts.vatWaiting, amount });
  const vat = lines.filter(isDeducted);
  return [
    { ...entry, lines: lines.map((line) => (isDeducted(line) ? waiting(line) : line)) },
    {
      ...entry,
      journal: "OD",
      date: later.day,
      label: `TVA déduite plus tard ${entry.label}`,
      lines: [...vat.map(apart), ...vat.map(waiting).map(mirrored)],
    },
  ];
}
