/*
 * Makes the pieces that ordinary trades don't bring about: those of the first month, already
 * answered or recorded, and those of the current month, left open. Both functions take the story's
 * own writer, so their numbers join the same sequence. They return pieces only, without any bank
 * movement.
 */
import { addDays, addMonths, type Day } from "../../platform/accounting/records/days";
import type { Piece, PieceWriter } from "./pieces";
import { lunch, machines, mobile, repair } from "./trades";

/**
 * At 20 % the tax on 190 would be 38, not 50. The total of 240 fits a net of 200, which is what
 * the answer in beginnings gives.
 */
const misread = { net: 190, gross: 240 };

/** A lease, a machine that is written off over the years, and questions that were answered. */
export function beginnings(writer: PieceWriter, first: Day): Piece[] {
  // The last day is included: a lease from 2024-01-01 ends on 2026-12-31.
  const end = addDays(addMonths(first, 36), -1);
  const lease: Piece = {
    name: "Bail commercial",
    nature: "ENGAGEMENT",
    day: first,
    paper: "pdf",
    data: {
      type_engagement: "bail",
      organisme: "SCI des Quais",
      objet: "Atelier, 120 m²",
      date_debut: first,
      date_fin: end,
      frequence: "mensuelle",
      montant_periode: 1380,
    },
    record: {
      entity: "commitment",
      params: {
        type: "LEASE",
        label: "Bail de l’atelier",
        start_date: first,
        end_date: end,
        frequency: "MONTHLY",
        period_amount: 1380,
      },
    },
  };
  const machine = writer.invoice(machines, addDays(first, 2), { net: 2890, gross: 3468 });
  // Recorded without tax: 2890 of the 3468 invoiced, over 36 months.
  const asset = {
    label: machines.what,
    acquisition_date: machine.day,
    acquisition_amount: 2890,
    account_code: "2183",
    useful_life_months: 36,
  };
  const rate = { rule_key: "depense_mixte", rate: 60, memo: true };
  const sums = { montant_ht: 200, montant_tva: 40, montant_ttc: 240 };
  return [
    lease,
    { ...machine, record: { entity: "fixed_asset", params: asset } },
    {
      ...writer.invoice(mobile, addDays(first, 5), { net: 30, gross: 36 }),
      answers: { qualification_pending: rate },
    },
    { ...writer.invoice(repair, addDays(first, 8), misread), answers: { tva_mismatch: sums } },
  ];
}

/** What waits for somebody to look at it. */
export function riddles(writer: PieceWriter, today: Day): Piece[] {
  // The order counts, because the month takes pieces only until it is full. The second invoice has
  // the same wrong sums as the one in beginnings, but no answer.
  return [
    {
      ...writer.invoice(repair, today, { net: 75, gross: 90 }),
      name: "scan",
      isUnread: true,
    },
    writer.invoice(repair, today, misread),
    writer.receipt(lunch, today, { net: 31, gross: 34.1 }),
  ];
}
