/*
 * Makes up the movements on a company's bank account that have little to do with its sales: pay,
 * contributions, taxes, a loan, private spending, aid, fees and old debts. Each strand takes a
 * scene and returns deals, which hold movements and, where a document was written, its papers.
 * What is drawn before the walk over the months holds for the whole company; what is drawn inside
 * it changes from month to month. Amounts are signed as the account sees them, so money that
 * leaves is negative, while the parts in `pays` stay positive.
 */
import { addDays, addMonths, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { cent, priceBetween, type Strand, taxed } from "./papers";
import type { Deal, Kind, Movement, Purpose } from "./told";

/**
 * For movements told by a code alone, with no paper to settle. The sign is taken as given, so the
 * caller must negate what leaves.
 */
const due = (kind: Kind, day: Day, label: string, amount: number, is: string): Movement => ({
  kind,
  day,
  label,
  amount,
  purpose: { is },
});

/** By name, or as one sum for all. */
const wages: Strand = ({ company, chance, write }) => {
  // One sum needs at least two people, and the choice holds for all months.
  const isOneSum = company.staff.length > 1 && chance.happens(30);
  // The base pay is drawn once for each name, so that it stays nearly the same from month to
  // month. Two people with one name would share the last sum drawn.
  const net = new Map(company.staff.map((name) => [name, chance.between(1300, 2600)]));
  return company.months.flatMap((month): readonly Deal[] => {
    const day = addDays(endOfMonth(month), chance.between(-3, 0));
    // Payslips are written before the two ways part, so each person has one a month even when a
    // single transfer pays them all.
    const slips = company.staff.map((name) => {
      const amount = cent((net.get(name) ?? 0) + (chance.happens(30) ? chance.between(5, 90) : 0));
      return { name, amount, paper: write.payslip(name, month, amount) };
    });
    const motive = "Salaire";
    if (isOneSum) {
      // For slips of 1500, 1812 and 1400 the one movement is -4712, and its purpose lists the
      // three slips with their own sums.
      const sum = cent(slips.reduce((total, { amount }) => total + amount, 0));
      const label = company.bank.sent({
        day,
        name: `${slips.length} bénéficiaires`,
        motive,
        chance,
      });
      const purpose = { pays: slips.map(({ paper, amount }) => ({ paper, amount })) };
      return [
        {
          papers: slips.map(({ paper }) => paper),
          movements: [{ kind: "Wages", day, label, amount: -sum, purpose }],
        },
      ];
    }
    // All are paid on the same day here too, but each transfer is a deal of its own with the
    // person's name on its label.
    return slips.map(({ name, amount, paper }) => ({
      papers: [paper],
      movements: [
        {
          kind: "Wages",
          day,
          label: company.bank.sent({ day, name, motive, chance }),
          amount: -amount,
          purpose: { pays: [{ paper, amount }] },
        },
      ],
    }));
  });
};

/** For staff another sum each month, for a self-employed manager the same one, under one name. */
const contributions: Strand = ({ company, chance }) => {
  const { staff, isManagerSelfEmployed, bank } = company;
  // The draws down to `health` stand outside the walk over the months, so that the payers' names,
  // the day and the rates stay the same for a company.
  const own = chance.between(180, 900);
  const ownDay = chance.oneOf([5, 20]);
  const region = chance.oneOf(["URSSAF Bretagne", "URSSAF Pays de la Loire", "URSSAF"]);
  const perHead = chance.between(500, 900);
  const fund = chance.oneOf(["Malakoff Humanis", "PRO BTP", "AG2R La Mondiale", "CIBTP Ouest"]);
  const health = chance.between(25, 60);
  // Callers give a positive sum; it is negated here.
  const debit = (day: Day, name: string, amount: number, is: string) =>
    due("Contributions", day, bank.debited({ day, name, chance }), -cent(amount), is);
  return company.months.map((month): Deal => {
    // True for months 1, 4, 7 and 10, the first after a quarter's end: "04" gives 4 % 3 = 1, while
    // "06" gives 0.
    const quarter = Number(month.slice(5, 7)) % 3 === 1;
    // The manager's part and the staff's are independent, so a month may hold both, or no movement
    // at all. The staff's main sum moves by up to 9% either way: 3 people at 600 with a draw of 50
    // give 3 * 600 * 1.05 = 1890.
    return {
      movements: [
        ...(isManagerSelfEmployed
          ? [debit(addDays(month, ownDay - 1), region, own, "gerant_securite_sociale")]
          : []),
        ...(staff.length > 0
          ? [
              debit(
                addDays(month, 14),
                region,
                staff.length * perHead * (1 + chance.between(-90, 90) / 1000),
                "urssaf",
              ),
              debit(addDays(month, 7), fund, staff.length * health, "urssaf"),
              ...(quarter
                ? [debit(addDays(month, 24), "Agirc Arrco Klesia", staff.length * 210, "urssaf")]
                : []),
            ]
          : []),
      ],
    };
  });
};

/** One office takes all taxes, and only words or a reference tell which. */
const taxes: Strand = ({ company, chance, write }) => {
  const { bank, staff } = company;
  // The bank's way of writing decides which argument is used: "TVA" becomes "PRLV DGFIP TVA" in
  // words, and otherwise only the reference is seen.
  const text = (words: string, reference: string) =>
    bank.taxes === "words" ? `PRLV DGFIP ${words}` : `PRLV SEPA DGFIP ${reference}`;
  const vat = chance.between(150, 2500);
  return company.months.flatMap((month): readonly Deal[] => {
    // VAT and the tax held back from pay name the month before in their reference. For 2025-01-01
    // that is 2024-12-01, so `span` is "122024", with the right year too.
    const before = addMonths(month, -1);
    const span = `${before.slice(5, 7)}${before.slice(0, 4)}`;
    const year = month.slice(0, 4);
    // These are the quarters' last months, unlike `quarter` in `contributions`, which means the
    // month after.
    const isQuarter = ["03", "06", "09", "12"].includes(month.slice(5, 7));
    const movements: Movement[] = [];
    // Adds to the month's list and negates, so sums are positive up to here.
    const take = (day: Day, label: string, amount: number, is: string) =>
      movements.push(due("Taxes", day, label, -amount, is));
    if (chance.happens(85)) {
      const day = addDays(month, chance.between(15, 23));
      // Between 0.4 and 1.6 times the company's usual sum, in whole units: 1000 with a draw of
      // -250 gives 750.
      const amount = Math.round(vat * (1 + chance.between(-600, 600) / 1000));
      take(day, text("TVA", `TVA1-${span}-3310CA3`), amount, "tva_paiement");
    }
    if (staff.length > 0) {
      const day = addDays(month, chance.between(9, 17));
      const amount = staff.length * chance.between(25, 90);
      take(day, text("PAS", `PASDSN${span}`), amount, "pas_salaries");
    }
    // Both the month and a draw must agree, so a quarter can pass without this tax.
    if (isQuarter && chance.happens(60)) {
      const day = addDays(month, 14);
      const amount = chance.between(200, 1800);
      const reference = `IS1-${month.slice(5, 7)}${year}-2571`;
      take(day, text("IMPOT SOCIETES", reference), amount, "impot_benefice");
    }
    // Once a year, on 15 December. The notice, if there is one, is dated twenty days before the
    // month's first, on 11 November.
    if (month.slice(5, 7) === "12") {
      const day = addDays(month, 14);
      const amount = chance.between(200, 900);
      const paper = chance.happens(60)
        ? write.notice("CFE", addDays(month, -20), amount, "DGFIP")
        : undefined;
      const label = text("IMPOT CFE", `CFE1-${year}`);
      // Without a notice only a code can tell what was paid; with one, the payment points to the
      // paper.
      if (!paper) take(day, label, amount, "prelevement_obligatoire");
      else {
        const purpose = { pays: [{ paper, amount }] };
        const payment: Movement = { kind: "Taxes", day, label, amount: -amount, purpose };
        // This leaves the month early, so the movements gathered so far must go along or the
        // month's other taxes would be lost.
        return [{ papers: [paper], movements: [...movements, payment] }];
      }
    }
    return [{ movements }];
  });
};

/** A table with the same sum each month. */
const loan: Strand = ({ company, chance, write }) => {
  if (chance.happens(55)) return [];
  const organisme = "Banque du Port";
  const count = chance.between(24, 60);
  const capital = chance.between(80, 400);
  // Interest is 3% to 12% of the monthly capital and does not fall as the loan is paid off: 200
  // with a draw of 50 gives 10, so 210 is due each time.
  const interest = cent(capital * chance.between(30, 120) * 0.001);
  const total = cent(capital + interest);
  // The fifth of the first month. Every month has a fifth, so adding months never has to shorten a
  // date.
  const start = addDays(company.months[0], 4);
  const echeances = Array.from({ length: count }, (_, index) => ({
    numero: index + 1,
    date_echeance: addMonths(start, index),
    montant_total: total,
    montant_capital: capital,
    montant_interets: interest,
  }));
  // Only the frame of this bill is kept: its `data` is replaced below, which is why amounts and
  // category can stay empty.
  const paper = write.bill({
    party: organisme,
    day: addDays(start, -4),
    amounts: {},
    category: "",
    nature: "ENGAGEMENT",
  });
  // The end is the last due date, hence `count - 1`: 24 dates from 2024-01-05 end on 2025-12-05.
  const data = {
    type_engagement: "emprunt",
    organisme,
    objet: "Prêt équipement",
    date_debut: paper.day,
    date_fin: addMonths(start, count - 1),
    frequence: "mensuelle",
    montant_periode: total,
    montant_initial: capital * count,
    echeances,
  };
  // A copy with other data, so `table` and not `paper` must go into the deal.
  const table = { ...paper, data };
  return [
    {
      papers: [table],
      movements: company.months.map((_, index): Movement => {
        // Counted from `start` just as in `echeances`, so each movement falls on the date of the
        // table's row with the same index.
        const day = addMonths(start, index);
        const label = company.bank.loan({ day, name: organisme, chance });
        return due("Loans", day, label, -total, "emprunt_versement");
      }),
    },
  ];
};

/** In and out, in round sums, under the name that wages and costs bear too. */
const managersAccount: Strand = ({ company, chance }) => {
  const { bank, manager: name, isManagerSelfEmployed } = company;
  const pay = chance.between(8, 28) * 100;
  return company.months.map((month, index): Deal => {
    const movements: Movement[] = [];
    // The sign chooses the label: above zero is received, else sent. A missing motive is left out
    // of the object instead of being passed as undefined.
    const add = (day: Day, amount: number, motive: string | undefined, is: string) => {
      const told = { day, name, chance, ...(motive && { motive }) };
      const label = amount > 0 ? bank.received(told) : bank.sent(told);
      movements.push(due("The manager's account", day, label, amount, is));
    };
    // A function, so that each movement draws its own day.
    const some = () => addDays(month, chance.between(0, 27));
    // The first month always brings money in; later months do so by chance.
    if (index === 0 || chance.happens(15)) {
      const motive = chance.oneOf([undefined, "Apport compte courant", "Avance"]);
      add(some(), chance.between(5, 50) * 100, motive, "versement_cca");
    }
    if (chance.happens(15)) {
      const motive = chance.oneOf([undefined, "Remboursement compte courant"]);
      add(some(), -chance.between(2, 12) * 100, motive, "remboursement_cca");
    }
    if (isManagerSelfEmployed) add(endOfMonth(month), -pay, "Rémunération", "remuneration_gerant");
    return { movements };
  });
};

/** Nothing tells them from what was bought for the company. */
const privatePurchases: Strand = ({ company, chance }) =>
  company.months.flatMap((month): readonly Deal[] => {
    if (chance.happens(60)) return [];
    const day = addDays(month, chance.between(0, 27));
    const name = chance.oneOf(["Pharmacie du Centre", "Jouets du Port", "Decathlon", "Cinéma Rex"]);
    const label = company.bank.card({ day, name, chance });
    const amount = -priceBetween(chance, 12, 140);
    const is = "depense_personnelle_associe";
    return [{ movements: [due("Private purchases", day, label, amount, is)] }];
  });

/** One transfer for several of his receipts. */
const employeesCosts: Strand = ({ company, chance, write }) => {
  // Only the first of the staff has costs, and without staff `name` is undefined and the strand is
  // empty.
  const name = company.staff[0];
  if (!name || chance.happens(50)) return [];
  return company.months.map((month): Deal => {
    // The order of days matters: receipts are dated by the 21st, come on the 23rd and are paid
    // back on the 25th.
    const papers = Array.from({ length: chance.between(1, 3) }, () =>
      write.receipt({
        party: chance.oneOf(["Parking Indigo", "Boulangerie du Centre", "Péages de l’Ouest"]),
        day: addDays(month, chance.between(0, 20)),
        amounts: taxed(priceBetween(chance, 5, 60)),
        category: "deplacements",
        comes: addDays(month, 22),
        more: { beneficiaire: name, transport_details: { transport_type: "location" } },
      }),
    );
    // The sums are read back from the papers, so that the transfer equals what the receipts say.
    // The cast is needed because `montants` has no precise type here.
    const parts = papers.map((paper) => {
      return { paper, amount: (paper.data.montants as { ttc: number }).ttc };
    });
    const day = addDays(month, 24);
    return {
      papers,
      movements: [
        {
          kind: "An employee's costs",
          day,
          label: company.bank.sent({ day, name, motive: "Frais", chance }),
          amount: -cent(parts.reduce((sum, { amount }) => sum + amount, 0)),
          purpose: { pays: parts },
        },
      ],
    };
  });
};

/** The payer's name changes. */
const aid: Strand = ({ company, chance }) => {
  const { bank } = company;
  const deals: Deal[] = [];
  const add = (day: Day, name: string, amount: number, is: string, motive?: string) => {
    const label = bank.received({ day, name, chance, ...(motive && { motive }) });
    deals.push({ movements: [due("Aid and refunds", day, label, amount, is)] });
  };
  // Settled once, so the aid comes each month or not at all, with the same sum. Only the payer's
  // name is drawn anew.
  const hasApprentice = company.staff.length > 0 && chance.happens(40);
  for (const month of company.months) {
    if (hasApprentice) {
      const names = ["ASP", "Agence de services et de paiement", "ASP Aide unique apprentissage"];
      // The cast tells the compiler that the list is not empty.
      const name = chance.oneOf(names as [string, ...string[]]);
      add(addDays(month, chance.between(3, 20)), name, 416.66, "subvention_exploitation");
    }
    if (company.staff.length > 0 && chance.happens(8)) {
      const amount = priceBetween(chance, 60, 600);
      add(addDays(month, 12), "CPAM du Finistère", amount, "indemnites_journalieres", "IJ");
    }
    if (chance.happens(4)) {
      const amount = chance.between(200, 2000);
      add(addDays(month, 18), "DGFIP", amount, "remboursement_tva", "Remboursement TVA");
    }
  }
  return deals;
};

/**
 * One fee, drawn once, leaves on the last day of each month under the bank's fixed label.
 */
const bankFees: Strand = ({ company, chance }) => {
  const fee = priceBetween(chance, 7, 32);
  return company.months.map((month): Deal => {
    const day = endOfMonth(month);
    const is = "services_bancaires";
    return { movements: [due("The bank's own", day, company.bank.fees, -fee, is)] };
  });
};

/** Who sold and bought before: some of it is paid in the first two months. */
const debtsOfBefore: Strand = ({ company, chance }) => {
  // A company without earlier balances has nobody who still owes it, and owes nobody.
  if (company.balances === "none yet") return [];
  const { bank, months } = company;
  return Array.from({ length: chance.between(2, 7) }, (): Deal => {
    const day = addDays(months[0], chance.between(1, 50));
    const isSale = chance.happens(60);
    const party = isSale
      ? chance.oneOf(["Hôtel Bellevue", "Martin SAS", "Syndic Les Tilleuls", "Camille Durand"])
      : chance.oneOf(["Maçon Leroy", "Halles du Sud", "Imprimerie Colbert"]);
    // The sign says who owed: a sale brings money in, a purchase takes it out.
    const amount = priceBetween(chance, 60, 2500) * (isSale ? 1 : -1);
    // The chosen function is called apart from `bank`, so neither of the two may rely on `this`.
    const label = (isSale ? bank.received : bank.sent)({ day, name: party, chance });
    // With names, the purpose tells the party and the signed sum; otherwise one code stands for
    // all old debts.
    const purpose: Purpose =
      company.balances === "with names" ? { settles: { party, amount } } : { is: "avant_reprise" };
    return { movements: [{ kind: "Debts of before", day, label, amount, purpose }] };
  });
};

/**
 * The strands are reached only through this list, so a new one has to be added here.
 */
export const others = [
  wages,
  contributions,
  taxes,
  loan,
  managersAccount,
  privatePurchases,
  employeesCosts,
  aid,
  bankFees,
  debtsOfBefore,
];
