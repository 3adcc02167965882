/*
 * Writes sales papers and the bank movements by which customers, or others for them, pay these.
 * Each strand takes a scene, draws customers, prices and delays by chance, and returns deals that
 * join papers to their movements. They share received, which sums the papers, asks the bank for a
 * label and records what is paid; strands then overwrite its amount or label where a payment is
 * partial or is a deposit of cheques. Some strands return nothing, by trade or by chance.
 */
import { addDays, type Day } from "../../platform/accounting/records/days";
import { cent, priceBetween, type Scene, type Strand, taxed, totalOf } from "./papers";
import type { Company, Deal, Kind, Movement, Paper } from "./told";

/**
 * Being a record over all trades, it makes the type checker ask for an entry when a trade is
 * added.
 */
export const sold: Readonly<Record<Company["trade"], string>> = {
  repairs: "prestation_services",
  works: "travaux",
  advice: "etudes_prestations",
  shop: "vente_marchandises",
};

/** Money of a customer, or of somebody for him. */
export function received(
  { company: { bank }, chance }: Scene,
  kind: Kind,
  papers: readonly Paper[],
  { day, name, motive, fee = 0 }: { day: Day; name: string; motive?: string; fee?: number },
): Movement {
  // What the papers are worth and what reaches the bank are kept apart: a paper of 200 with a fee
  // of 3.05 gives an amount of 196.95, pays of 200 and the fee beside it. A fee of zero is left
  // out of the purpose.
  const total = papers.reduce((sum, paper) => sum + totalOf(paper), 0);
  return {
    kind,
    day,
    label: bank.received({ day, name, chance, ...(motive && { motive }) }),
    amount: cent(total - fee),
    purpose: {
      pays: papers.map((paper) => ({ paper, amount: totalOf(paper) })),
      ...(fee > 0 && { fee }),
    },
  };
}

const firms = [
  "Hôtel Bellevue",
  "Martin SAS",
  "Atelier Brume",
  "Menuiserie Gallois",
  "Studio Kaolin",
  "Durand & Fils",
  "Objectif Pierre Gestion",
  "3D Concept",
] as const;

/** After weeks; two at once, in parts, or short of a bank's fee; with the number or without. */
const soldToFirms: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (company.trade === "shop" && chance.happens(60)) return [];
  // The chance in a hundred that a firm gets an invoice in a given month; it gets one at most.
  const often = company.trade === "advice" ? 80 : 35;
  return firms
    .filter(() => chance.happens(50))
    .flatMap((party) => {
      // A firm with a flat price is billed the same round sum each time. For the others the usual
      // price moves by a factor from 0.5 to 1.9: 1000 becomes 500 at the lowest and 1900 at the
      // highest.
      const flat = chance.happens(40) ? chance.between(20, 300) * 10 : undefined;
      // Drawn once for a firm, so that it keeps its habit of paying early or late through all its
      // invoices.
      const patience = chance.oneOf([8, 20, 35, 50]);
      const usual = chance.between(150, 3500);
      const invoices = months.flatMap((month) =>
        chance.happens(often)
          ? write.sale({
              party,
              day: addDays(month, chance.between(0, 27)),
              amounts: taxed(flat ?? cent(usual * (1 + chance.between(-500, 900) / 1000))),
              category: sold[company.trade],
            })
          : [],
      );
      const deals: Deal[] = [];
      // Goes by index because one turn may settle two invoices. They are in order of months, so
      // next is the later one.
      for (let index = 0; index < invoices.length; index += 1) {
        const [one, next] = invoices.slice(index, index + 2);
        if (!one) continue;
        const day = addDays(one.day, patience + chance.between(0, 8));
        const motive = chance.happens(45) ? `Fact ${one.data.numero_facture}` : undefined;
        const told = { day, name: party, ...(motive && { motive }) };
        if (next && chance.happens(15)) {
          const numbers = `Fact ${one.data.numero_facture} et ${next.data.numero_facture}`;
          // Counted from the later invoice, so that neither of the two is paid before it is
          // written.
          const both = {
            day: addDays(next.day, patience),
            name: party,
            ...(motive && { motive: numbers }),
          };
          deals.push({
            papers: [one, next],
            movements: [received(scene, "Firms that buy", [one, next], both)],
          });
          // The next invoice has just been paid with this one; without the extra step it would get
          // a second payment.
          index += 1;
        } else if (chance.happens(12)) {
          // The second part is what remains after the first, so that both add up to the invoice:
          // 1000 at 0.3 gives 300 and 700.
          const first = cent(totalOf(one) * chance.oneOf([0.3, 0.5]));
          const parts = [first, cent(totalOf(one) - first)];
          const whole = received(scene, "Firms that buy", [one], told);
          // Both parts keep the kind and label of the whole payment. The second comes 20 days
          // after the first, and each says how much of the same paper it pays.
          const movements = parts.map((amount, place) => ({
            ...whole,
            day: addDays(day, place * 20),
            amount,
            purpose: { pays: [{ paper: one, amount }] },
          }));
          deals.push({ papers: [one], movements });
        } else {
          // The fee makes the payment smaller than the invoice, while its purpose still names the
          // full total.
          const fee = chance.happens(6) ? chance.between(5, 20) : 0;
          const movement = received(scene, "Firms that buy", [one], { ...told, fee });
          deals.push({ papers: [one], movements: [movement] });
        }
      }
      return deals;
    });
};

type Person = readonly [first: string, last: string];
const people: readonly [Person, ...Person[]] = [
  ["Claire", "Martin"],
  ["Jean", "Dupont"],
  ["Isabelle", "Leroy"],
  ["Yves", "Tanguy"],
  ["Léa", "Fournel"],
  ["Hugo", "Morel"],
  ["Geneviève", "Aubert"],
  ["Paul", "Marchand"],
  ["Nadia", "Belkacem"],
  ["Thomas", "Le Goff"],
  ["Sylvie", "Garnier"],
  ["Marc", "Petit"],
];

/** By transfer, cheque or card at distance, some by another one of the family; prices are often flat. */
const soldToPeople: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  // The most invoices a month may have, by trade; a month may also have none.
  const most = { repairs: 7, works: 4, advice: 1, shop: 2 }[company.trade];
  // Each price is shifted once, before the months begin: 60 becomes 60, 70, 80 or 90. With flat
  // prices the same few amounts then come back from different people, so an amount alone may fit
  // several invoices.
  const prices = [60, 90, 120, 240].map((price) => price + chance.between(0, 3) * 10);
  const isFlat = chance.happens(50);
  return months.flatMap((month) => {
    const invoices = Array.from({ length: chance.between(0, most) }, () => {
      const [first, last] = chance.oneOf(people);
      const ttc = isFlat
        ? chance.oneOf(prices as [number, ...number[]])
        : priceBetween(chance, 60, company.trade === "works" ? 6000 : 900);
      const paper = write.sale({
        party: `${first} ${last}`,
        day: addDays(month, chance.between(0, 27)),
        amounts: taxed(ttc),
        category: sold[company.trade],
      });
      // Transfer stands twice in the list to weigh more than cheque or card. The way chosen here
      // decides which of the three groups below takes the invoice, so each invoice is paid once.
      return {
        paper,
        last,
        way: chance.oneOf(["transfer", "transfer", "cheque", "card"] as const),
      };
    });
    const transfers = invoices
      .filter(({ way }) => way === "transfer")
      .map(({ paper, last }): Deal => {
        const { nom } = paper.data.receiver as { nom: string };
        // The payer may share only the last name with the invoice: one to Claire Martin may be
        // paid by Lina Martin.
        const name = chance.happens(25)
          ? `${chance.oneOf(["M ou Mme", "Mme", "Lina", "Victor"])} ${last}`
          : nom;
        const day = addDays(paper.day, chance.between(0, 20));
        return {
          papers: [paper],
          movements: [received(scene, "Private customers", [paper], { day, name })],
        };
      });
    const cards = invoices
      .filter(({ way }) => way === "card")
      .map(({ paper }): Deal => {
        const day = addDays(paper.day, chance.between(2, 5));
        // A share of the total and a fixed part: 200 costs 2.80 + 0.25 = 3.05.
        const fee = cent(totalOf(paper) * 0.014 + 0.25);
        const told = { day, name: "Stripe Technology Europe Ltd", motive: "Stripe", fee };
        return {
          papers: [paper],
          movements: [received(scene, "Cards at distance", [paper], told)],
        };
      });
    const cheques = invoices.filter(({ way }) => way === "cheque").map(({ paper }) => paper);
    const lots: Deal[] = [];
    // Takes one to three cheques off the front until none is left. At least one goes each time, so
    // the loop ends, and no cheque gets into two deposits.
    for (let left = cheques; left.length > 0; ) {
      const papers = left.slice(0, chance.between(1, 3));
      left = left.slice(papers.length);
      // The deposit must follow the latest invoice among its cheques. Days are text with the year
      // first, so that sorting them as text puts them in order of time. The month only satisfies
      // the type, as papers is never empty here.
      const last =
        papers
          .map(({ day }) => day)
          .toSorted()
          .at(-1) ?? month;
      const told = { day: addDays(last, chance.between(1, 12)), name: "" };
      const deposit = received(scene, "Cheques paid in", papers, told);
      // Takes the place of the label made by received, since a deposit may hold cheques of several
      // customers.
      const label = company.bank.chequesPaidIn(chance);
      lots.push({ papers, movements: [{ ...deposit, label }] });
    }
    return [...transfers, ...cards, ...lots];
  });
};

const insurers = ["Assurances du Midi", "AXA France IARD", "Mutuelle des Artisans", "Covéa Flotte"];

/** An insurer pays the customer's invoice, less his excess, which he pays himself. */
const paidByInsurers: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  // A trade with zero gets no such deals, and works are left out further by chance.
  const most = { repairs: 4, works: 1, advice: 0, shop: 0 }[company.trade];
  if (most === 0 || (company.trade === "works" && chance.happens(60))) return [];
  return months.flatMap((month) =>
    Array.from({ length: chance.between(0, most) }, (): Deal => {
      const [first, last] = chance.oneOf(people);
      const paper = write.sale({
        party: `${first} ${last}`,
        day: addDays(month, chance.between(0, 27)),
        amounts: taxed(priceBetween(chance, 250, 3500)),
        category: sold[company.trade],
      });
      // The prices asked for begin at 250 and the excess ends at 200, so that something is left
      // for the insurer to pay.
      const excess = chance.happens(50) ? chance.oneOf([100, 150, 200]) : 0;
      const day = addDays(paper.day, chance.between(8, 35));
      const name = chance.oneOf(insurers as [string, ...string[]]);
      const motive = `Sinistre ${chance.between(100_000, 999_999)}${chance.happens(40) ? ` ${last}` : ""}`;
      const amount = cent(totalOf(paper) - excess);
      // Both movements are first made for the full total, then get their own amount and purpose
      // below. For an invoice of 1000 with an excess of 150, the customer pays 150 within 4 days
      // and the insurer 850 from the 8th day on. Without an excess, rest is not used.
      const whole = received(scene, "Insurers of customers", [paper], { day, name, motive });
      const rest = received(scene, "Insurers of customers", [paper], {
        day: addDays(paper.day, chance.between(0, 4)),
        name: `${first} ${last}`,
      });
      return {
        papers: [paper],
        movements: [
          ...(excess > 0
            ? [{ ...rest, amount: excess, purpose: { pays: [{ paper, amount: excess }] } }]
            : []),
          { ...whole, amount, purpose: { pays: [{ paper, amount }] } },
        ],
      };
    }),
  );
};

/** Paid by a public accountant, who bears nobody's name. */
const soldToSchools: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (chance.happens(60)) return [];
  // The buyer stays the same for all months, while the office that pays is drawn anew for each
  // invoice.
  const party = chance.oneOf(["Mairie de Saint-Paul", "Lycée Jean Moulin", "École des Tilleuls"]);
  return months.flatMap((month): readonly Deal[] => {
    if (chance.happens(40)) return [];
    const paper = write.sale({
      party,
      day: addDays(month, chance.between(0, 27)),
      amounts: taxed(priceBetween(chance, 80, 1800)),
      category: sold[company.trade],
    });
    const day = addDays(paper.day, chance.between(20, 40));
    const name = chance.oneOf(["DRFIP Bretagne", "SGC Brest Métropole", "Trésorerie Municipale"]);
    const told = { day, name, motive: `Mandat ${chance.between(1000, 9999)}` };
    return [{ papers: [paper], movements: [received(scene, "Schools and towns", [paper], told)] }];
  });
};

/** He had paid as much before. */
const givenBack: Strand = (scene) => {
  const { company, months, chance, write } = scene;
  if (chance.happens(60)) return [];
  const [first, last] = chance.oneOf(people);
  const month = chance.oneOf(months);
  // Invoice and credit note share these amounts, so what is given back equals what was paid.
  const amounts = taxed(priceBetween(chance, 40, 400));
  const category = sold[company.trade];
  const party = `${first} ${last}`;
  const paper = write.sale({ party, day: addDays(month, 3), amounts, category });
  const credit = write.sale({
    party,
    day: addDays(month, 20),
    amounts,
    category,
    nature: "AVOIR_CLIENT",
    more: { is_avoir: true },
  });
  // The days keep the order of events: invoice 3 days into the month, payment 6 days later, credit
  // note at 20 days, and the money back at least a day after that.
  const back = addDays(credit.day, chance.between(1, 9));
  return [
    {
      papers: [paper, credit],
      movements: [
        received(scene, "Private customers", [paper], { day: addDays(paper.day, 6), name: party }),
        {
          kind: "Given back to customers",
          day: back,
          label: company.bank.sent({ day: back, name: party, motive: "Remboursement", chance }),
          amount: -amounts.ttc,
          purpose: { pays: [{ paper: credit, amount: amounts.ttc }] },
        },
      ],
    },
  ];
};

export const sales = [soldToFirms, soldToPeople, paidByInsurers, soldToSchools, givenBack];
