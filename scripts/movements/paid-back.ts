/*
 * Makes up customers who buy twice at one price and then get one purchase, or half of it, paid
 * back. For each, two sales and a credit note are written, then two payments come in and one
 * refund leaves, all in a single deal.
 */
import { addDays } from "../../platform/accounting/records/days";
import { priceBetween, type Strand, taxed, totalOf } from "./papers";
import { received, sold } from "./sales";
import type { Deal } from "./told";

/** A customer who bought twice for one price sends one back, or a half of it: his money leaves with a credit note. */
const oneOfTwo: Strand = (scene) => {
  const { company, chance, write } = scene;
  return ["Édith Ravel", "Camping des Dunes", "Samir Ouali"]
    .filter(() => chance.happens(30))
    .map((party): Deal => {
      const kind = "Credit notes paid out";
      const first = addDays(company.months[0], chance.between(0, 70));
      // Doubled first, so that half the price is again the sum drawn: 45.50 becomes 91, and its
      // half is 45.50.
      const price = priceBetween(chance, 20, 300) * 2;
      const category = sold[company.trade];
      const sales = [first, addDays(first, chance.between(3, 25))].map((day) =>
        write.sale({ party, day, amounts: taxed(price), category }),
      );
      // The second sale is at most 25 days after the first, so the credit note comes at least five
      // days after both.
      const day = addDays(first, chance.between(30, 45));
      const credit = write.sale({
        party,
        day,
        amounts: taxed(chance.happens(50) ? price : price / 2),
        category,
        nature: "AVOIR_CLIENT",
        more: { is_avoir: true },
      });
      const motive = chance.oneOf([
        "Remboursement",
        `Avoir ${credit.data.numero_facture}`,
        "Avoir",
        undefined,
      ]);
      const left = addDays(day, chance.between(0, 10));
      const told = { day: left, name: party, chance, ...(motive && { motive }) };
      // Read from the credit note, so a full and a half refund need no separate case. It is
      // negated only for the movement.
      const amount = totalOf(credit);
      return {
        papers: [...sales, credit],
        movements: [
          ...sales.map((paper) =>
            received(scene, kind, [paper], {
              day: addDays(paper.day, chance.between(0, 12)),
              name: party,
            }),
          ),
          {
            kind,
            day: left,
            label: company.bank.sent(told),
            amount: -amount,
            purpose: { pays: [{ paper: credit, amount }] },
          },
        ],
      };
    });
};

export const paidBack = { oneOfTwo };
