/*
 * Makes up what passes between a company, its manager and its bank: a loan with its insurance,
 * money put in and taken out, private purchases and fees. The loan walks through `company.months`,
 * as its table begins with the books; the other strands walk through the scene's `months`, which
 * need not be the same list. Each strand returns deals, and only the loan has a paper.
 */
import { addDays, addMonths, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { cent, due, priceBetween, type Strand } from "./papers";
import type { Deal, Movement } from "./told";

/** A table with the same sum each month, and its insurance apart. */
const loan: Strand = ({ company, chance, write }) => {
  if (chance.happens(55)) return [];
  const { bank, months } = company;
  const organisme = "Banque du Port";
  const count = chance.between(24, 60);
  const capital = chance.between(80, 400);
  const interest = cent(capital * chance.between(30, 120) * 0.001);
  const total = cent(capital + interest);
  // Zero means that there is no insurance; otherwise the same sum is due with each payment.
  const insured = chance.happens(40) ? priceBetween(chance, 4, 25) : 0;
  const start = addDays(months[0], 4);
  // The contract begins on the first month's own day, but the first payment is due four days
  // later, at `start`.
  const table = write.contract(organisme, months[0], {
    type_engagement: "emprunt",
    objet: "Prêt équipement",
    date_debut: months[0],
    date_fin: addMonths(start, count - 1),
    frequence: "mensuelle",
    montant_periode: total,
    montant_initial: capital * count,
    echeances: Array.from({ length: count }, (_, index) => ({
      numero: index + 1,
      date_echeance: addMonths(start, index),
      montant_total: total,
      montant_capital: capital,
      montant_interets: interest,
    })),
  });
  const movements = months.flatMap((_, index): readonly Movement[] => {
    // Must be reckoned like `date_echeance`, so that payments meet the table's dates.
    const day = addMonths(start, index);
    const label = bank.loan({ day, name: organisme, chance });
    const insurer = bank.debited({ day, name: "CNP Assurances", motive: "Prêt", chance });
    // Insurance leaves as its own movement, so the loan's amount still equals `montant_total`: 210
    // and 12.50 leave as two sums, not as 222.50.
    return [
      due("Loans", day, label, -total, "emprunt_versement"),
      ...(insured > 0 ? [due("Insurance", day, insurer, -insured, "assurance")] : []),
    ];
  });
  return [{ papers: [table], movements }];
};

/** In and out, in round sums, under the name that wages and costs bear too. */
const managersAccount: Strand = ({ company, months, chance }) => {
  const { bank, manager: name, isManagerSelfEmployed } = company;
  const pay = chance.between(8, 28) * 100;
  return months.map((month): Deal => {
    // The label follows the sign, so a sum that leaves must be negative before it comes here.
    const move = (day: Day, amount: number, motive: string | undefined, is: string) => {
      const told = { day, name, chance, ...(motive && { motive }) };
      const label = amount > 0 ? bank.received(told) : bank.sent(told);
      return due("The manager's account", day, label, amount, is);
    };
    const some = () => addDays(month, chance.between(0, 27));
    const movements: Movement[] = [];
    // Compared with the books' first month and not with index 0, since `months` may begin
    // elsewhere. That month always has money put in.
    if (month === company.months[0] || chance.happens(15)) {
      const motive = chance.oneOf([undefined, "Apport compte courant", "Avance"]);
      movements.push(move(some(), chance.between(5, 50) * 100, motive, "versement_cca"));
    }
    if (chance.happens(15)) {
      const motive = chance.oneOf([undefined, "Remboursement compte courant"]);
      movements.push(move(some(), -chance.between(2, 12) * 100, motive, "remboursement_cca"));
    }
    if (isManagerSelfEmployed) {
      movements.push(move(endOfMonth(month), -pay, "Rémunération", "remuneration_gerant"));
    }
    return { movements };
  });
};

/** Nothing tells them from what was bought for the company. */
const privatePurchases: Strand = ({ company: { bank }, months, chance }) =>
  months.flatMap((month): readonly Deal[] => {
    if (chance.happens(60)) return [];
    const day = addDays(month, chance.between(0, 27));
    const name = chance.oneOf(["Pharmacie du Centre", "Jouets du Port", "Decathlon", "Cinéma Rex"]);
    const label = bank.card({ day, name, chance });
    const amount = -priceBetween(chance, 12, 140);
    // Written out because `due` takes only a code, and this purpose has a second field.
    const purpose = { is: "depense_personnelle_associe", isSecret: true } as const;
    return [{ movements: [{ kind: "Private purchases", day, label, amount, purpose }] }];
  });

const bankFees: Strand = ({ company: { bank }, months, chance }) => {
  // Drawn outside the walk, so that the fee is the same each month.
  const fee = priceBetween(chance, 7, 32);
  return months.map((month): Deal => {
    const day = endOfMonth(month);
    return { movements: [due("The bank's own", day, bank.fees, -fee, "services_bancaires")] };
  });
};

export const ownerAndBank = [loan, managersAccount, privatePurchases, bankFees];
