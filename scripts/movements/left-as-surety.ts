/*
 * Makes up bank movements for sums that are left with somebody and later come back, without any
 * paper to go with them. Each strand draws names, days and amounts from chance and returns deals
 * holding movements only, or an empty list where the case does not arise. Money going out is
 * negative and money coming in positive, and each movement carries the category it truly belongs
 * to, so a deposit and its return can be seen to cancel out.
 */
import { addDays, addMonths } from "../../platform/accounting/records/days";
import { cent, due, priceBetween, type Strand } from "./papers";

/** Who hires out a hall or a machine keeps a deposit for some days, and takes off it what was broken. */
const hired: Strand = ({ company: { bank, months }, chance }) => {
  const kind = "Deposits for hire";
  const movements = ["Réception Location", "Loxam Quimper", "Salle des Remparts"]
    .filter(() => chance.happens(35))
    .flatMap((name) => {
      const is = "immo_depot_caution";
      const day = addDays(months[0], chance.between(0, 110));
      const amount = chance.between(3, 30) * 50;
      // At most about 90 is kept back while the deposit is at least 150, so the return is always a
      // positive sum.
      const broken = chance.happens(30) ? priceBetween(chance, 10, 90) : 0;
      const later = addDays(day, chance.between(3, 25));
      const motive = chance.oneOf(["Caution", "Dépôt de garantie"]);
      // The return may repeat the very words of the deposit, leaving only sign and day to tell
      // them apart.
      const motiveBack = chance.oneOf([motive, `Remb ${motive}`, `Restitution ${motive}`]);
      // Both sides bear the same category. Of 200 left and 35.40 kept for damage, 164.60 comes
      // back and 35.40 remains in that category.
      return [
        due(kind, day, bank.sent({ day, name, motive, chance }), -amount, is),
        due(
          kind,
          later,
          bank.received({ day: later, name, motive: motiveBack, chance }),
          cent(amount - broken),
          is,
        ),
      ];
    });
  return [{ movements }];
};

/** And who hires things out to his customers gets one. */
const hiredOut: Strand = ({ company: { bank, months, trade }, chance }) => {
  // Only shops hire things out, and not all of them do.
  if (trade !== "shop" || chance.happens(30)) return [];
  const kind = "Deposits for hire";
  const is = "depot_garantie_recu";
  const movements = ["Aurélie Bonnet", "Comité des fêtes de Loctudy"].flatMap((name) => {
    const day = addDays(months[0], chance.between(0, 120));
    const later = addDays(day, chance.between(2, 14));
    const amount = chance.between(3, 20) * 50;
    const motive = chance.oneOf(["Caution location", "Caution"]);
    // Unlike the deposits the company itself leaves, these go back whole, so each pair adds up to
    // nothing.
    return [
      due(kind, day, bank.received({ day, name, motive, chance }), amount, is),
      due(kind, later, bank.sent({ day: later, name, motive, chance }), -amount, is),
    ];
  });
  return [{ movements }];
};

/** Some banks write the same words for the capital, its interest and their fee. */
const sameWords: Strand = ({ company: { months }, chance }) => {
  if (chance.happens(55)) return [];
  // One number goes into the label of the whole series, so all its movements read exactly alike.
  const number = chance.between(100_000, 999_999);
  const start = addDays(months[0], chance.between(2, 25));
  if (chance.happens(50)) {
    const kind = "Fixed deposits, one text";
    const label = `${chance.oneOf(["COMPTE A TERME", "DEPOT A TERME"])} ${number}`;
    const capital = chance.between(10, 80) * 1000;
    const interest = priceBetween(chance, 40, 400);
    const is = "immo_autres_creances_immobilisees";
    // Capital and last interest come back as one sum under the capital's category; the purpose is
    // then replaced below to name the interest within it. With 20,000 and 150 the movements are
    // -20,000, 150, 150 and 20,150, the last split into 20,000 and 150.
    const back = due(kind, addMonths(start, 4), label, cent(capital + interest), is);
    return [
      {
        movements: [
          due(kind, start, label, -capital, is),
          due(kind, addMonths(start, 1), label, interest, "interets"),
          due(kind, addMonths(start, 2), label, interest, "interets"),
          { ...back, purpose: { is, and: { is: "interets", amount: interest } } },
        ],
      },
    ];
  }
  const kind = "A bank’s guarantee, one text";
  const label = `${chance.oneOf(["CAUTION BANCAIRE", "GARANTIE BANCAIRE"])} ${number}`;
  const pledged = chance.between(2, 20) * 1000;
  // Fees stay under 100 and the pledge starts at 2,000, so under one shared label the size of the
  // amount is what separates them.
  const fee = priceBetween(chance, 20, 95);
  return [
    {
      movements: [
        due(kind, start, label, -pledged, "immo_depot_caution"),
        due(kind, addDays(start, 2), label, -fee, "services_bancaires"),
        due(kind, addMonths(start, 3), label, -fee, "services_bancaires"),
        due(kind, addMonths(start, 4), label, pledged, "immo_depot_caution"),
      ],
    },
  ];
};

export const leftAsSurety = { hired, hiredOut, sameWords };
