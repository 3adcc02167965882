/*
 * Invents money that leaves and returns without being an ordinary purchase or sale: a fixed
 * deposit, a guarantee for rented rooms, and dealings with a subsidiary. Most movements here have
 * no paper, so due gives them an account name as their purpose. Where a sum goes out and comes
 * back, both movements use the same account with opposite signs, and the account ends at zero.
 * Only the subsidiary's monthly fees are invoiced and settled against papers.
 */
import { addDays, addMonths, endOfMonth } from "../../platform/accounting/records/days";
import { cent, due, priceBetween, type Strand, taxed } from "./papers";
import { received } from "./sales";
import type { Deal } from "./told";

/** Money that the bank keeps for some months: it names deposit and interest with the same words. */
const fixedDeposit: Strand = ({ company: { months }, chance }) => {
  if (chance.happens(60)) return [];
  const capital = chance.between(10, 60) * 1000;
  const start = addDays(months[0], chance.between(3, 20));
  const interest = priceBetween(chance, 40, 300);
  const is = "immo_autres_creances_immobilisees";
  const opened = chance.oneOf(["VIR VERS COMPTE A TERME", "SOUSCRIPTION COMPTE A TERME"]);
  const told = chance.oneOf(["INTERETS COMPTE A TERME", "VERSEMENT INTERETS DEPOT A TERME"]);
  const over = chance.oneOf([
    "ECHEANCE COMPTE A TERME CAPITAL ET INTERETS",
    "REMBOURSEMENT DEPOT A TERME",
  ]);
  const kind = "Fixed deposits";
  /** The last interest comes with the deposit. */
  const and = { is: "interets", amount: interest };
  // With a capital of 10000 and interest of 100 the movements are -10000, 100, 100 and 10100. The
  // last one holds two things at once, so its purpose is replaced by one that names the deposit
  // and, in and, the share that is interest.
  const movements = [
    due(kind, start, opened, -capital, is),
    due(kind, addMonths(start, 1), told, interest, "interets"),
    due(kind, addMonths(start, 2), told, interest, "interets"),
    {
      ...due(kind, addMonths(start, 3), over, cent(capital + interest), is),
      purpose: { is, and },
    },
  ];
  return [{ movements }];
};

/** A tenant whose bank stands surety pays for it; others leave a deposit. */
const guarantee: Strand = ({ company: { bank, months }, chance }) => {
  if (chance.happens(55)) return [];
  const kind = "Guarantees";
  const start = addDays(months[0], chance.between(0, 20));
  // Either the bank stands surety and only its commission is paid, or a deposit leaves the
  // account; a company never has both.
  if (chance.happens(50)) {
    const fee = priceBetween(chance, 20, 90);
    const label = chance.oneOf(["COMMISSION CAUTION BANCAIRE", "FRAIS CAUTION LOCATIVE"]);
    const is = "services_bancaires";
    // The same fee under the same wording at the start and three months later.
    const movements = [0, 3].map((count) => due(kind, addMonths(start, count), label, -fee, is));
    return [{ movements }];
  }
  const amount = chance.between(5, 40) * 100;
  const name = "SCI des Remparts";
  const is = "immo_depot_caution";
  const label = bank.sent({ day: start, name, motive: "Dépôt de garantie", chance });
  const paid = due(kind, start, label, -amount, is);
  // Half of the deposits are still held when the story ends; the others come back after 40 to 120
  // days under the same account.
  if (chance.happens(50)) return [{ movements: [paid] }];
  const day = addDays(start, chance.between(40, 120));
  const motive = chance.oneOf(["Restitution dépôt de garantie", "Remb caution"]);
  const back = bank.received({ day, name, motive, chance });
  return [{ movements: [paid, due(kind, day, back, amount, is)] }];
};

/** A founder's holding bills its subsidiary, lends it money and gets it back: one name for all of it. */
const subsidiary: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (company.trade !== "advice" || chance.happens(35)) return [];
  const { bank } = company;
  const name = chance.oneOf(["Lumen Sud", "Atelier Nacre"]);
  const kind = "Companies of one group";
  // Multiples of 120 give a net in whole hundreds: 5 * 120 = 600 is 500 net. One fee is drawn and
  // billed every month.
  const fee = taxed(chance.between(5, 40) * 120);
  const deals = months.map((month): Deal => {
    const day = endOfMonth(month);
    const category = "etudes_prestations";
    const paper = write.sale({ party: name, day, amounts: fee, category });
    const told = { day: addDays(day, chance.between(5, 20)), name, motive: "Prestations" };
    return { papers: [paper], movements: [received(scene, kind, [paper], told)] };
  });
  // Counts from the first month of the books, so loans, dividends and shares lie within them,
  // while the monthly invoices follow the months of the scene.
  const some = () => addDays(company.months[0], chance.between(0, 145));
  const lent = chance.between(10, 150) * 100;
  const day = addDays(company.months[0], chance.between(0, 40));
  // Counted from the day of the loan, so the money cannot come back before it was lent.
  const back = addDays(day, chance.between(30, 90));
  const dividend = chance.between(10, 500) * 100;
  const shares = chance.between(5, 100) * 100;
  const seller = "Victor Salaün";
  const lending = chance.oneOf(["Avance de trésorerie", "Avance compte courant"]);
  const backing = chance.oneOf(["Remboursement compte courant associé", "Remb CCA"]);
  const buying = chance.oneOf(["Cession parts sociales", "Achat parts Lumen"]);
  // Drawn once and kept, because each day is used both for the movement and for its wording;
  // calling some twice would give two different days.
  const held = [some(), some(), some()] as const;
  const sent = (when: typeof day, to: string, motive: string) =>
    bank.sent({ day: when, name: to, motive, chance });
  const got = (when: typeof day, motive: string) =>
    bank.received({ day: when, name, motive, chance });
  // Listed by subject and not by date: the dividend may well lie before the loan.
  const movements = [
    due(kind, day, sent(day, name, lending), -lent, "avance_groupe"),
    due(kind, back, got(back, backing), lent, "avance_groupe"),
    due(kind, held[0], got(held[0], "Dividendes"), dividend, "produits_participations"),
    due(kind, held[1], sent(held[1], seller, buying), -shares, "immo_participation"),
    due(kind, held[2], "DROITS DE GARDE", -priceBetween(chance, 8, 60), "services_bancaires"),
  ];
  // The movements without papers form a deal of their own behind the monthly ones.
  return [...deals, { movements }];
};

export const placements = { fixedDeposit, guarantee, subsidiary };
