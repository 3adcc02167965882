/*
 * Makes up payslips and bank movements for pay that differs from the usual wage. The first strand
 * turns each kept month into one deal: a payslip, the wage that pays it, and a movement of its own
 * for each amount taken off or added. The second strand gives a single debit, the part that health
 * insurance wants back. Both give nothing where there is no staff, or when chance says so.
 */
import { addDays, endOfMonth } from "../../platform/accounting/records/days";
import { cent, due, type Strand } from "./papers";
import type { Deal, Movement } from "./told";

/** An employee who gets an advance, whose wages are seized, or who is ill: what health insurance pays comes later. */
const unusualPay: Strand = ({ company, chance, write }) => {
  const { bank, months, staff } = company;
  if (staff.length === 0 || chance.happens(35)) return [];
  const name = "Rose Hamel";
  const usual = chance.between(1400, 2300);
  // Drawn once, outside the months, so a seizure comes back at one amount on each payslip; a draw
  // of 12345 stands for 123.45 euros.
  const seized = chance.happens(40) ? cent(chance.between(6000, 25_000) / 100) : 0;
  const bailiff = chance.oneOf(["SCP Martin Commissaires de justice", "Étude Vasseur Huissiers"]);
  const kind = "Pay taken off or added";
  const staffAdvance = "avances_acomptes_personnel";
  return months.map((month): Deal => {
    const end = endOfMonth(month);
    const advance = chance.happens(35) ? chance.between(2, 6) * 50 : 0;
    const sickPay = chance.happens(35) ? cent(chance.between(9000, 48_000) / 100) : 0;
    const slip = write.payslip(name, month, usual);
    // With 2000 of usual pay, 120.50 of sick pay, 150 advanced and 80 seized, 1890.50 is left.
    // Payslip and bank movement both take this amount, so the movement pays the paper in full.
    const amount = cent(usual + sickPay - advance - seized);
    const paper = {
      ...slip,
      data: {
        ...slip.data,
        net_a_payer: amount,
        acomptes_verses: cent(advance + seized),
        // What was added are no tips.
        ...(sickPay > 0 && { pourboires: 0 }),
      },
    };
    const movements: Movement[] = [
      {
        kind: "Wages",
        day: end,
        label: bank.sent({ day: end, name, motive: "Salaire", chance }),
        amount: -amount,
        purpose: { pays: [{ paper, amount }] },
      },
    ];
    if (advance > 0) {
      const day = addDays(month, chance.between(9, 18));
      const motive = chance.oneOf(["Acompte sur salaire", "Acompte", "Avance"]);
      const label = bank.sent({ day, name, motive, chance });
      movements.push(due(kind, day, label, -advance, staffAdvance));
    }
    if (seized > 0) {
      const day = addDays(end, -1);
      const label = bank.sent({ day, name: bailiff, motive: "Saisie Hamel", chance });
      movements.push(due(kind, day, label, -seized, staffAdvance));
    }
    if (sickPay > 0) {
      // The wages already hold this money; the insurer's transfer follows some days after the
      // month's end, so in the last month it falls after the months that are kept.
      const day = addDays(end, chance.between(3, 25));
      const motive = chance.oneOf(["IJ", "IJSS", "Indemnités journalières"]);
      const label = bank.received({ day, name: "CPAM du Rhône", motive, chance });
      movements.push(due(kind, day, label, sickPay, "indemnites_journalieres"));
    }
    return { papers: [paper], movements };
  });
};

export const takenOffPay = { unusualPay };

/** Health insurance paid too long, and asks for a part of it. */
const sickPay: Strand = ({ company: { bank, months, staff }, chance }) => {
  if (staff.length === 0 || chance.happens(70)) return [];
  const day = addDays(months[0], chance.between(40, 140));
  const motive = chance.oneOf(["Indu IJ", "Remb IJ trop perçu", "Indu indemnités journalières"]);
  const label = bank.sent({ day, name: "CPAM du Rhône", motive, chance });
  const amount = -cent(chance.between(3000, 30_000) / 100);
  const kind = "Pay taken off or added";
  return [{ movements: [due(kind, day, label, amount, "indemnites_journalieres")] }];
};

export const takenBack = { sickPay };
