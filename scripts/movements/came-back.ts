/*
 * Makes up payments that don't stay where they went: a cheque that bounces, a transfer that is
 * rejected, a sale paid twice. Each deal has one paper and three movements of the same size, whose
 * signs leave the paper paid just once. Every day is reckoned from the one before it, so the
 * movements follow each other in time. Where the bank itself undoes a movement, both bear the same
 * pair, by which the judging finds one from the other.
 */
import { addDays } from "../../platform/accounting/records/days";
import { inCapitals } from "./banks";
import { priceBetween, type Strand, taxed, totalOf } from "./papers";
import { paid } from "./purchases";
import { received, sold } from "./sales";
import type { Deal } from "./told";

/** A customer's cheque bounces, and he pays in another way. The bank names neither him nor his invoice. */
const bouncedCheque: Strand = (scene) => {
  const { company, chance, write } = scene;
  // Each customer is drawn for himself, so there may be two such deals, one or none.
  return ["Gaëtan Ollivier", "Maud Serrano"]
    .filter(() => chance.happens(40))
    .map((party): Deal => {
      const paper = write.sale({
        party,
        day: addDays(company.months[0], chance.between(0, 110)),
        amounts: taxed(priceBetween(chance, 70, 900)),
        category: sold[company.trade],
      });
      const amount = totalOf(paper);
      const handedIn = addDays(paper.day, chance.between(2, 12));
      // At least four days after the cheque was handed in, and the new payment at least three days
      // after that, so the order holds for any draw.
      const bounced = addDays(handedIn, chance.between(4, 14));
      const deposit = received(scene, "Cheques paid in", [paper], { day: handedIn, name: "" });
      const again = { day: addDays(bounced, chance.between(3, 20)), name: party };
      const number = chance.between(1_000_000, 9_999_999);
      const words = chance.oneOf(["CHEQUE IMPAYE", "REJET CHEQUE", "IMPAYE CHQ"]);
      const kind = "Sent back by the bank";
      // Joins the deposit to its rejection. The later payment bears no pair, since it stands for
      // itself.
      const pair = `${handedIn} ${amount}`;
      // The deposit is spread first, so that the bank's own wording for cheques replaces its
      // label. For a sale of 200 the account sees 200, -200 and 200. The rejection still pays the
      // same paper, with the amount unsigned there and the minus only on the movement.
      return {
        papers: [paper],
        movements: [
          { ...deposit, label: company.bank.chequesPaidIn(chance), pair },
          {
            kind,
            day: bounced,
            label: `${words} ${number}`,
            amount: -amount,
            purpose: { pays: [{ paper, amount }] },
            pair,
          },
          received(scene, kind, [paper], again),
        ],
      };
    });
};

/** A supplier's account was closed: the transfer comes back, and leaves anew. */
const wrongAccount: Strand = (scene) => {
  const { company, chance, write } = scene;
  if (chance.happens(50)) return [];
  const party = chance.oneOf(["Imprimerie Colbert", "Serrurerie Ménard"]);
  const paper = write.bill({
    party,
    day: addDays(company.months[0], chance.between(0, 100)),
    amounts: taxed(priceBetween(chance, 90, 1500)),
    category: "petit_materiel",
  });
  const amount = totalOf(paper);
  const kind = "Sent back by the bank";
  const left = addDays(paper.day, chance.between(5, 25));
  const back = addDays(left, chance.between(1, 4));
  const again = addDays(back, chance.between(1, 10));
  // Made of the first transfer's day and amount, and borne by that transfer and its return, not by
  // the second attempt.
  const pair = `${left} ${amount}`;
  // Both transfers bear the same motive, so the number of the bill alone doesn't tell the first
  // from the second.
  const motive = `Fact ${paper.data.numero_facture}`;
  // Money that comes in although its paper is a purchase: the amount is positive here, against the
  // two transfers that leave. The label names the supplier, but not the bill.
  const returned = {
    kind,
    day: back,
    label: `REJET VIR ${inCapitals(party)} ${chance.oneOf(["IBAN ERRONE", "COMPTE CLOS"])}`,
    amount,
    purpose: { pays: [{ paper, amount }] },
    pair,
  } as const;
  return [
    {
      papers: [paper],
      movements: [
        { ...paid(scene, "Craftsmen", paper, ["sent", left, party, motive]), pair },
        returned,
        paid(scene, kind, paper, ["sent", again, party, motive]),
      ],
    },
  ];
};

/** By mistake, soon after the first time, and gets it back. */
const paidTwice: Strand = (scene) => {
  const { company, chance, write } = scene;
  if (chance.happens(50)) return [];
  const party = chance.oneOf(["Pépinières Achard", "Gîte du Moulin"]);
  const paper = write.sale({
    party,
    day: addDays(company.months[0], chance.between(0, 90)),
    amounts: taxed(priceBetween(chance, 80, 1800)),
    category: sold[company.trade],
  });
  const amount = totalOf(paper);
  const first = addDays(paper.day, chance.between(5, 25));
  const second = addDays(first, chance.between(2, 15));
  const back = addDays(second, chance.between(3, 15));
  // Drawn once for both payments: either both name the invoice or neither does.
  const motive = chance.happens(50) ? `Fact ${paper.data.numero_facture}` : undefined;
  const told = { name: party, ...(motive && { motive }) };
  const label = company.bank.sent({ day: back, name: party, motive: "Remboursement", chance });
  // No movement here bears a pair, for no bank undid anything: the customer paid anew and the
  // company sent the money back. A proposal that pairs two of them is therefore judged wrong or
  // doubtful, and the right one names the sale for all three.
  return [
    {
      papers: [paper],
      movements: [
        received(scene, "Firms that buy", [paper], { ...told, day: first }),
        received(scene, "Paid twice", [paper], { ...told, day: second }),
        {
          kind: "Paid twice",
          day: back,
          label,
          amount: -amount,
          purpose: { pays: [{ paper, amount }] },
        },
      ],
    },
  ];
};

export const cameBack = { bouncedCheque, wrongAccount, paidTwice };
