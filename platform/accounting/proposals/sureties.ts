import { add, toCents, toEuros } from "../records/money";
import { inEuros, joined } from "../records/texts";
import { pieceName } from "./known";
import type { Likely } from "./likely";
import { directLine, type Proposal, wholePieceLine } from "./proposal";

/** Who hires out a hall keeps what was broken of the deposit, and bills it: the rest that comes back pays his bill. */
export function proposeLessDamage(likely: Likely): readonly Proposal[] {
  const { movement, moved, categories, sureties, open } = likely;
  const surety = categories.find(({ category }) => category === "immo_depot_caution");
  if (movement.amount < 0 || !surety) return [];
  for (const bill of open) {
    const amount = toEuros(add(toCents(moved), toCents(bill.open)));
    if (bill.sign > 0 || !bill.isNamed || bill.is_foreign || !sureties.includes(amount)) continue;
    return [
      {
        label: joined(surety.label, pieceName(bill)),
        description: joined(`${inEuros(amount)} rendus`, `Moins ${inEuros(bill.open)} facturés`),
        lines: [directLine(surety.category, amount), wholePieceLine(bill)],
        state: "sure",
      },
    ];
  }
  return [];
}
