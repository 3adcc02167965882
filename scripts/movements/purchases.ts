/*
 * Invents what a company buys and how the money leaves: subscriptions, receipts, wholesalers,
 * craftsmen, instalments, bills of exchange, insurance and rent. Each strand first draws its
 * lasting habits, such as suppliers and usual prices, and then goes through the months to write
 * bills and the movements that pay them. Most payments pass through paid, which takes a positive
 * sum and makes a negative movement; debits for several papers, or without one, are put together
 * by hand. Some strands change a price or a day while they go through the list, so they depend on
 * its order.
 */
import { addDays, addMonths, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { cent, priceBetween, type Scene, type Strand, taxed, totalOf, untaxed } from "./papers";
import type { Deal, Kind, Movement, Paper } from "./told";

/**
 * Each word is also the name of a method of the bank, which paid calls to get the wording. A new
 * word needs a method that takes the same arguments.
 */
type How = "card" | "sent" | "debited" | "exchange";

/** Money that leaves for one paper. */
export function paid(
  { company: { bank }, chance }: Scene,
  kind: Kind,
  paper: Paper,
  [how, day, name, motive]: readonly [How, Day, string, string?],
  amount = totalOf(paper),
): Movement {
  // The movement is negative, but the part in its purpose is positive: paying 80 gives -80 and a
  // part of 80. Without an explicit amount the whole paper is paid.
  return {
    kind,
    day,
    label: bank[how]({ day, name, chance, ...(motive && { motive }) }),
    amount: -amount,
    purpose: { pays: [{ paper, amount }] },
  };
}

/**
 * Each row holds name, category, lowest price, highest price and way of payment. The const
 * assertion keeps the last one a literal, so that it fits How.
 */
const subscriptions = [
  ["Mobilix Telecom", "telecom", 18, 90, "debited"],
  ["Orange", "telecom", 30, 80, "debited"],
  ["Fibre Ouest", "telecom", 35, 60, "debited"],
  ["Agenda Facile", "abonnement_logiciel", 12, 60, "card"],
  ["Devis & Co", "abonnement_logiciel", 20, 49, "card"],
  ["OVH", "services_informatiques", 6, 40, "card"],
  ["EDF Entreprises", "energie", 90, 420, "debited"],
  ["Cabinet Moreau Expertise", "honoraires", 150, 320, "debited"],
  ["Leasecom", "location_materiel", 60, 240, "debited"],
  ["Verisure", "divers", 40, 75, "debited"],
  ["Eau du Grand Port", "energie", 25, 70, "debited"],
] as const;

/** The same sum on the same day, the bill some days before; now and then after. */
const monthlyBills: Strand = (scene) => {
  const { months, chance, write } = scene;
  // Chosen once for all months; filtering inside the loop would make subscriptions come and go.
  const own = subscriptions.filter(() => chance.happens(55));
  return own.flatMap(([party, category, least, most, how]) => {
    const isMetered = category === "energie";
    // Changes last: 100 raised by 10 % is 110, and a fall of 10 % in the next month gives 99, not
    // 90. Metered supplies change every month, the others rarely.
    let price = priceBetween(chance, least, most);
    const debitDay = chance.between(2, 26);
    // Days from the debit to the bill. It is mostly negative, so the bill comes first; in one case
    // of five the bill is dated up to nine days after the debit, and this holds for all months of
    // that supplier.
    const billed = chance.happens(80) ? -chance.between(2, 12) : chance.between(1, 9);
    return months.map((month): Deal => {
      if (isMetered || chance.happens(8)) price = cent(price * (1 + chance.between(-12, 12) / 100));
      const day = addDays(month, debitDay);
      const paper = write.bill({
        party,
        day: addDays(day, billed),
        amounts: taxed(price),
        category,
      });
      // Half of the debits quote the number of their bill; for the others only name, day and sum
      // can lead to it.
      const motive = chance.happens(50) ? String(paper.data.numero_facture) : undefined;
      return {
        papers: [paper],
        movements: [paid(scene, "Monthly bills", paper, [how, day, party, motive])],
      };
    });
  });
};

const inDollars = ["Pixel Cloud", "Sketchwood", "Notablet Labs", "Figmento"] as const;

const billsInDollars: Strand = (scene) => {
  const { months, chance, write } = scene;
  if (chance.happens(45)) return [];
  const party = chance.oneOf(inDollars);
  const price = priceBetween(chance, 9, 120);
  // The same place in every month, as a subscription is charged.
  const place = chance.between(1, 24);
  return months.map((month): Deal => {
    const day = addDays(month, place);
    // Euros for one dollar, from 0.84 to 0.94, written into the paper as the rate at which it is
    // booked.
    const rate = chance.between(840, 940) / 1000;
    const more = { devise: "USD", booking_rate: rate };
    // The amounts on the paper are in dollars. The sender given in more replaces the Writer's own
    // one entirely, so the name has to be repeated beside the country.
    const paper = write.bill({
      party,
      day,
      amounts: untaxed(price),
      category: "abonnement_logiciel",
      more: { ...more, sender: { nom: party, country_code: "US" } },
    });
    // The card is charged at a rate slightly off the booked one: 100 dollars at 0.9 are 90 euros,
    // and a deviation of 20 thousandths makes 91.80. This sum must be handed to paid, since the
    // default would take the dollars of the paper for euros.
    const euros = cent(price * rate * (1 + chance.between(-15, 25) / 1000));
    const when = addDays(day, chance.between(1, 2));
    return {
      papers: [paper],
      movements: [paid(scene, "Bills in dollars", paper, ["card", when, party], euros)],
    };
  });
};

/**
 * A fixed rate belongs to each shop, and the optional last entry is copied into the data of its
 * receipts.
 */
type Shop = readonly [
  name: string,
  category: string,
  least: number,
  most: number,
  rate: string,
  more?: object,
];
const fuel = {
  fuel_details: { fuel_type: "gazole", vehicle_type: "vu", is_company_vehicle: true },
};
const meal = { meal_details: { meal_context: "client" } };
const train = { transport_details: { transport_type: "train" } };
const shops: readonly Shop[] = [
  ["Station du Port", "carburant_vehicule", 45, 95, "20.00", fuel],
  ["TotalEnergies", "carburant_vehicule", 45, 95, "20.00", fuel],
  ["Le Petit Zinc", "receptions", 22, 85, "10.00", meal],
  ["Brasserie du Vieux Port", "receptions", 18, 70, "10.00", meal],
  ["Bricolage Armor", "petit_materiel", 6, 180, "20.00"],
  ["Bureau Vallée", "fournitures_non_stockables", 5, 90, "20.00"],
  ["La Poste", "postaux", 3, 30, "20.00"],
  ["SNCF Connect", "deplacements", 19, 160, "10.00", train],
  ["Quincaillerie Morel", "petit_materiel", 4, 120, "20.00"],
  ["Papeterie des Halles", "fournitures_non_stockables", 4, 45, "20.00"],
];

const receipts: Strand = (scene) => {
  const { months, chance, write } = scene;
  const own = shops.filter(() => chance.happens(60));
  // The most receipts a shop gives in a month. Each month draws a number up to it, so a shop with
  // 0 never appears although it was chosen.
  const habits = own.map((shop) => ({ shop, often: chance.between(0, 4) }));
  return months.flatMap((month) =>
    habits.flatMap(({ shop: [party, category, least, most, rate, more], often }) =>
      Array.from({ length: chance.between(0, often) }, (): Deal => {
        const day = addDays(month, chance.between(0, 27));
        const price = priceBetween(chance, least, most);
        const paper = write.receipt({
          party,
          day,
          amounts: taxed(price, rate),
          category,
          ...(more && { more: more as Record<string, unknown> }),
        });
        // The wording keeps the day of the purchase, while the movement is dated up to three days
        // later. That is why the payment is built with day first and its date replaced afterwards.
        const when = addDays(day, chance.between(0, 3));
        const movement = paid(scene, "Receipts", paper, ["card", day, party]);
        return { papers: [paper], movements: [{ ...movement, day: when }] };
      }),
    ),
  );
};

/** A bill for each purchase, or for all of a month, debited together; credit notes are taken off. */
const wholesalers: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (company.trade === "advice") return [];
  const parties = [
    "Halles du Sud",
    "Point Électrique",
    "Carrosserie Fournitures",
    "Sanitaires Réunis",
  ];
  const own = parties.filter(() => chance.happens(45));
  // The same suppliers sell goods to a shop but materials to other trades.
  const category = company.trade === "shop" ? "achat_marchandises" : "achat_matieres_premieres";
  return own.flatMap((party) => {
    // Settled once for each supplier: he is either paid by card for each bill or debited once for
    // the month.
    const isMonthly = chance.happens(50);
    const debitDay = chance.oneOf([10, 15]);
    return months.flatMap((month): readonly Deal[] => {
      const bills = Array.from({ length: chance.between(1, 4) }, () =>
        write.bill({
          party,
          day: addDays(month, chance.between(0, 26)),
          amounts: taxed(priceBetween(chance, 40, 900)),
          category,
        }),
      );
      if (!isMonthly) {
        return bills.map((paper) => ({
          papers: [paper],
          movements: [paid(scene, "Wholesalers", paper, ["card", paper.day, party])],
        }));
      }
      // A credit note is at most 39 and a bill at least 40, so the debit stays above zero even in
      // a month with a single bill.
      const returned = chance.happens(20)
        ? [
            write.bill({
              party,
              day: addDays(month, 27),
              amounts: taxed(priceBetween(chance, 10, 39)),
              category,
              nature: "AVOIR_FOURNISSEUR",
              more: { is_avoir: true },
            }),
          ]
        : [];
      const papers = [...bills, ...returned];
      // Bills of 100 and 250 with a credit note of 30 make 320. In the purpose all three stand at
      // their positive totals, and the nature of the paper tells which one is taken off.
      const amount = cent(
        papers.reduce((sum, one) => sum + (returned.includes(one) ? -1 : 1) * totalOf(one), 0),
      );
      // One less because addDays counts from zero: nine days after the first is the tenth.
      const day = addDays(addMonths(month, 1), debitDay - 1);
      const debit: Movement = {
        kind: "Wholesalers",
        day,
        label: company.bank.debited({ day, name: party, chance }),
        amount: -amount,
        purpose: { pays: papers.map((paper) => ({ paper, amount: totalOf(paper) })) },
      };
      return [{ papers, movements: [debit] }];
    });
  });
};

const craftsmen = ["Maçon Leroy", "Menuiserie Bertrandeau", "Transports Girard", "Peinture Duval"];

/** By transfer or cheque after some weeks, in two parts as often as not. */
const craftsmenBills: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  const often = company.trade === "works" ? 60 : 20;
  return months.flatMap((month): readonly Deal[] => {
    if (!chance.happens(often)) return [];
    const party = chance.oneOf(craftsmen as [string, ...string[]]);
    const paper = write.bill({
      party,
      day: addDays(month, chance.between(0, 27)),
      amounts: taxed(priceBetween(chance, 300, 4000)),
      category: company.trade === "works" ? "sous_traitance" : "entretien_reparation",
    });
    const { ttc } = paper.data.montants as { ttc: number };
    // An unsplit bill has first equal to ttc, and the next line tells the two cases apart by that.
    // For 1000 at 0.3 the parts are 300 and 700; the second is the remainder, so no cent is lost.
    const first = chance.happens(50) ? cent(ttc * chance.oneOf([0.3, 0.4, 0.5])) : ttc;
    const parts = first === ttc ? [ttc] : [first, cent(ttc - first)];
    const isCheque = chance.happens(30);
    // Moved on by each part in turn, so the second payment is 10 to 30 days after the first and
    // not after the bill.
    let day = paper.day;
    return [
      {
        papers: [paper],
        movements: parts.map((amount) => {
          day = addDays(day, chance.between(10, 30));
          const number = String(paper.data.numero_facture);
          const motive = chance.happens(50) ? `Fact ${number}` : undefined;
          // Made as a transfer in any case; for a cheque only the wording is exchanged, and with
          // it the name and the number of the bill are gone.
          const payment = paid(scene, "Craftsmen", paper, ["sent", day, party, motive], amount);
          return isCheque ? { ...payment, label: company.bank.cheque(chance) } : payment;
        }),
      },
    ];
  });
};

/** One bill, and a third of it each month. */
const equipment: Strand = (scene) => {
  const { months, chance, write } = scene;
  if (chance.happens(55)) return [];
  const party = chance.oneOf(["Micro Port", "Outillage Pro Ouest", "Cuisines Équip’Pro"]);
  // A multiple of 3, so each instalment is a whole sum: 900 gives three times 300 and nothing is
  // left over.
  const ttc = chance.between(300, 1900) * 3;
  const start = chance.oneOf(months);
  const paper = write.bill({
    party,
    day: addDays(start, chance.between(1, 20)),
    amounts: taxed(ttc),
    category: "petit_materiel",
  });
  const how = chance.oneOf(["card", "debited"] as const);
  return [
    {
      papers: [paper],
      movements: [0, 1, 2].map((index) => {
        // The first instalment falls on the day of the bill, the others one and two months later.
        // A bill near the end of the story can thus be paid beyond its last month.
        const day = addMonths(paper.day, index);
        const motive = chance.happens(50) ? `${index + 1}/3` : undefined;
        const told = [how, day, party, motive] as const;
        return paid(scene, "Instalments of a bill", paper, told, ttc / 3);
      }),
    },
  ];
};

/** At the end of the next month, often without a name. */
const billsOfExchange: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (company.trade === "advice" || chance.happens(60)) return [];
  const party = chance.oneOf(["Aciers de l’Ouest", "Négoce Bois Atlantique"]);
  // Each bill lies within 30 % of this sum, but always starts from it, so deviations do not add up
  // over the months.
  const usual = chance.between(400, 2500);
  return months.map((month): Deal => {
    const paper = write.bill({
      party,
      day: addDays(month, chance.between(5, 27)),
      amounts: taxed(cent(usual * (1 + chance.between(-300, 300) / 1000))),
      category: "achat_matieres_premieres",
    });
    // The day depends on the month alone, so two bills written at different days of it would still
    // fall due together.
    const day = endOfMonth(addMonths(month, 1));
    return {
      papers: [paper],
      movements: [paid(scene, "Bills of exchange", paper, ["exchange", day, party])],
    };
  });
};

const insurers = [
  "AXA France IARD",
  "MMA IARD",
  "Mutuelle des Arts",
  "Hiscox",
  "Générali IARD",
  "Mutuelle de Poitiers Assurances",
] as const;

/** One notice a year or none; a twelfth each month or all at once. */
const insurance: Strand = ({ company, months, chance, write }) => {
  // At most two insurers, and the cut keeps those that stand first in the list.
  const own = insurers.filter(() => chance.happens(30)).slice(0, 2);
  return own.flatMap((party): readonly Deal[] => {
    // The price of one month, not a date.
    const month = priceBetween(chance, 25, 190);
    const place = chance.between(1, 12);
    const isMonthly = chance.happens(70);
    // Its notice is of the year that begins with the books.
    const paid = isMonthly ? company.months : months.slice(3, 4);
    // Paid at once, a premium of 50 a month becomes one debit of 600. Within this strand the name
    // paid means the months with a debit and hides the function of that name.
    const amount = isMonthly ? month : cent(month * 12);
    // One notice covers the whole year, so several monthly debits can each pay a part of the same
    // paper. It is always written for twelve months, whatever number of debits follows.
    const notice = chance.happens(40)
      ? [
          write.bill({
            party,
            day: paid[0] ?? months[0],
            amounts: untaxed(cent(month * 12)),
            category: "assurance",
          }),
        ]
      : [];
    // Without a notice the list of papers is empty, and the debits name the account instead of a
    // paper.
    return [
      {
        papers: notice,
        movements: paid.map((first): Movement => {
          const day = addDays(first, place);
          return {
            kind: "Insurance",
            day,
            label: company.bank.debited({ day, name: party, chance, motive: "Prime" }),
            amount: -amount,
            purpose: notice[0] ? { pays: [{ paper: notice[0], amount }] } : { is: "assurance" },
          };
        }),
      },
    ];
  });
};

/** A bill each month, or none from a private owner. It rises once a year. */
const rent: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (chance.happens(25)) return [];
  const isPrivate = chance.happens(35);
  const party = isPrivate ? "Ana Corvaisier" : "SCI des Quais";
  // Position in the list of months, counted from 0. From there on the higher rent stays: 1000
  // becomes 1018. If the list is shorter, the rent does not rise.
  const risesIn = chance.between(0, 11);
  let price = chance.between(40, 180) * 10;
  return months.map((month, index): Deal => {
    if (index === risesIn) price = cent(price * 1.018);
    const day = addDays(month, chance.between(1, 5));
    // A private owner sends no bill, so the movement carries the account itself. The rise applies
    // to him as well, because it comes before this branch.
    if (isPrivate) {
      const label = company.bank.sent({ day, name: party, motive: "Loyer", chance });
      const is = "loyer";
      return { movements: [{ kind: "Rent", day, label, amount: -price, purpose: { is } }] };
    }
    // Dated at the start of the month and paid one to five days later.
    const paper = write.bill({
      party,
      day: month,
      amounts: taxed(price),
      category: "loyer",
      more: { rent_details: { local_type: "commercial" } },
    });
    return {
      papers: [paper],
      movements: [paid(scene, "Rent", paper, ["sent", day, party, "Loyer"])],
    };
  });
};

export const purchases = [
  monthlyBills,
  billsInDollars,
  receipts,
  wholesalers,
  craftsmenBills,
  equipment,
  billsOfExchange,
  insurance,
  rent,
];
