/*
 * Picks a few seldom seen bank movements from a fixed table and gives each a day, a label, an
 * amount and a meaning. The movements have no papers, so they all go into a single deal.
 * Contributions are taken out at the end for companies where they could be the manager's own.
 */
import { addDays } from "../../platform/accounting/records/days";
import { due, type Strand } from "./papers";
import type { Movement } from "./told";

/**
 * The strand calls bank[way], so these words must also be the names of the bank's methods, and
 * those must take the same arguments.
 */
type Way = "debited" | "received" | "sent" | "card";

/** What comes once in a while, by whom it comes, and what it is. Before "?" the bank's text alone can't tell. */
const rare: readonly (readonly [Way, name: string, motive: string | undefined, is: string])[] = [
  ["debited", "Multirisque Pro", undefined, "assurance"],
  ["debited", "Carcept Prev", undefined, "urssaf"],
  ["received", "DGDDI", "Remb accise gazole", "taxe_carburant_rendue"],
  ["received", "SPF Finances Bruxelles", "Remb TVA", "produit_exceptionnel?"],
  ["received", "URSSAF", "Remboursement trop perçu", "urssaf"],
  ["received", "DGFIP", "Dégrèvement CFE", "prelevement_obligatoire"],
  ["received", "France Travail", "Aide embauche", "subvention_exploitation"],
  ["received", "CARSAT Bretagne", "Subvention équipement", "subvention_investissement"],
  ["sent", "Léna Quéré", "Gratification stage", "gratification_stagiaire"],
  ["sent", "DGFIP", "Majoration TVA", "amende"],
  ["card", "Amende.gouv", undefined, "amende"],
];

const rareWords: Strand = ({ company, chance }) => {
  const { bank, months, staff, isManagerSelfEmployed } = company;
  // Of a self-employed manager the same offices take contributions.
  const isOfStaff = staff.length > 0 && !isManagerSelfEmployed;
  const own = rare.filter(() => chance.happens(25));
  const movements = own.map(([way, name, motive, told]): Movement => {
    const day = addDays(months[0], chance.between(0, 150));
    const label = bank[way]({ day, name, chance, ...(motive && { motive }) });
    // The sign follows the way: 12 drawn gives 120 when received and -120 otherwise.
    const amount = chance.between(3, 90) * (way === "received" ? 10 : -10);
    // The group in the pattern keeps the mark it splits on: "produit_exceptionnel?" gives the
    // word, then "?", while "urssaf" gives one piece and leaves secret undefined. So the mark
    // never gets into the purpose.
    const [is = "", secret] = told.split(/(\?)/);
    const movement = due("Rare words", day, label, amount, is);
    return secret ? { ...movement, purpose: { is, isSecret: true } } : movement;
  });
  // A row marked urssaf stays only if the company has staff and its manager isn't self-employed;
  // rows of another kind stay in any case.
  const isMeant = ({ purpose }: Movement) =>
    isOfStaff || !("is" in purpose && purpose.is === "urssaf");
  return [{ movements: movements.filter(isMeant) }];
};

export const rarely = { rareWords };
