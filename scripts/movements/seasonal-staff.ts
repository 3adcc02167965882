/*
 * Gives a self-employed manager without other staff one worker for some months. Each month makes a
 * deal with a payslip, a transfer of the net pay that settles it, and a debit for contributions
 * that has a purpose but names no paper. Other companies get nothing, and some that would fit are
 * left out by chance.
 */
import { addDays } from "../../platform/accounting/records/days";
import { cent, due, type Strand } from "./papers";
import type { Deal } from "./told";

/** Small employers have a service that takes the contributions of their staff: its name tells it from the manager's own. */
const seasonalStaff: Strand = ({ company, chance, write }) => {
  const { bank, staff, isManagerSelfEmployed, months } = company;
  if (staff.length > 0 || !isManagerSelfEmployed || chance.happens(30)) return [];
  const name = "Elsa Nicol";
  const kind = "Seasonal staff";
  // Drawn once, so that the debit keeps the same distance from the payslip each month.
  const place = chance.oneOf([4, 14, 19]);
  // Up to two of the first months are dropped, so the work may begin later than the books.
  return months.slice(chance.between(0, 2)).map((month): Deal => {
    const net = chance.between(500, 1500);
    const paper = write.payslip(name, month, net);
    const paid = addDays(paper.day, chance.between(-2, 2));
    // Counted from the payslip's day: place 4 gives the fifth day after it. The pay itself may
    // leave up to two days before the payslip's day.
    const day = addDays(paper.day, place + 1);
    const label = bank.debited({ day, name: "URSSAF TESE", chance });
    return {
      papers: [paper],
      movements: [
        {
          kind,
          day: paid,
          label: bank.sent({ day: paid, name, motive: "Salaire", chance }),
          amount: -net,
          purpose: { pays: [{ paper, amount: net }] },
        },
        due(kind, day, label, -cent(net * 0.6), "urssaf"),
      ],
    };
  });
};

export const paidForASeason = { seasonalStaff };
