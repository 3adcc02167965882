/*
 * Builds one deal a month in which several suppliers' bills, sometimes a credit note and sometimes
 * a fee are settled by a single bank debit. A company that gives advice gets no deals, and others
 * are left out by chance. The group's name, the suppliers used and the fee are settled once, so
 * they hold for all months. Within a month the papers are written first, then summed, and the same
 * list becomes the purpose of the debit.
 */
import { addDays, addMonths, endOfMonth } from "../../platform/accounting/records/days";
import { cent, priceBetween, type Strand, taxed, totalOf } from "./papers";
import type { Deal } from "./told";

const groups = ["Réseau Cap Indépendants", "GIE Alizé Achats", "Centrale des Artisans Réunis"];
const members = [
  "Lacaze Distribution",
  "Établissements Kerdavid",
  "Vernay & Cie",
  "Sofradim Ouest",
];

/**
 * Its members' suppliers write the bills; it takes a month's on the 10th, less what was sent back, under its own name.
 * Most take a fee with them, which they bill themselves.
 */
const purchasingGroup: Strand = (scene) => {
  const { number, company, months, chance, write } = scene;
  if (company.trade === "advice" || chance.happens(40)) return [];
  const name = chance.oneOf(groups as [string, ...string[]]);
  const category = company.trade === "shop" ? "achat_marchandises" : "achat_matieres_premieres";
  const own = members.slice(0, chance.between(2, 4)) as [string, ...string[]];
  // A number that divides by 4 means no fee. Otherwise the fee follows from the number and stays
  // the same each month: 7 gives (20 + 7) * 1.2 = 32.40.
  const fee = number % 4 === 0 ? undefined : taxed((20 + (number % 50)) * 1.2);
  return months.map((month): Deal => {
    const bills = Array.from({ length: chance.between(1, 7) }, () =>
      write.bill({
        party: chance.oneOf(own),
        day: addDays(month, chance.between(0, 27)),
        amounts: taxed(priceBetween(chance, 30, 1200)),
        category,
      }),
    );
    const [first] = bills;
    // A credit note comes only beside two bills or more and takes back a quarter of the first, so
    // 200 gives 50. The supplier is read from that bill, so that both papers bear the same name.
    const returned =
      first && bills.length > 1 && chance.happens(30)
        ? [
            write.bill({
              party: String((first.data.sender as { readonly nom: string }).nom),
              day: addDays(month, 27),
              amounts: taxed(cent(totalOf(first) / 4)),
              category,
              nature: "AVOIR_FOURNISSEUR",
              more: { is_avoir: true },
            }),
          ]
        : [];
    const dues = fee
      ? [
          write.bill({
            party: name,
            day: endOfMonth(month),
            amounts: fee,
            category: "cotisations_professionnelles",
          }),
        ]
      : [];
    const papers = [...bills, ...returned, ...dues];
    // The credit note is written with a positive amount, so it must be turned negative here: bills
    // of 200 and 100, 50 sent back and a fee of 24 give 274. It is found by identity, so papers
    // must hold the very objects of returned.
    const sum = papers.reduce(
      (all, one) => all + (returned.includes(one) ? -1 : 1) * totalOf(one),
      0,
    );
    // Counted from the month of the bills: for the first of March the earliest day is the 10th of
    // April.
    const day = addDays(addMonths(month, 1), 9 + chance.between(0, 2));
    // A credit note is listed at its positive total too, so these amounts don't add up to the
    // debit in a month that has one.
    const pays = papers.map((paper) => ({ paper, amount: totalOf(paper) }));
    const label = company.bank.debited({ day, name, chance });
    return {
      papers,
      movements: [{ kind: "Purchasing groups", day, label, amount: -cent(sum), purpose: { pays } }],
    };
  });
};

export const boughtTogether = { purchasingGroup };
