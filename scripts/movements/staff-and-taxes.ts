/*
 * Makes up a company's dealings with its staff, with the offices that take contributions and
 * taxes, and with those that pay aid. A monthly strand first draws what stays the same over the
 * story, then returns one or more deals a month: papers, and bank movements whose purpose names
 * the papers paid or a category. Money out is negative, money in positive. The monthly strands
 * draw from a chance they share with others in the story, so a draw added, dropped or moved
 * changes what follows; the tax of last year has a chance of its own.
 */
import { addDays, addMonths, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { cent, due, priceBetween, type Strand, taxed, totalOf } from "./papers";
import type { Deal, Movement, Paper, Part } from "./told";

/** By name, or as one sum for all. */
const wages: Strand = ({ company: { bank, staff }, months, chance, write }) => {
  // With one person or none the first test fails and no chance is drawn, so the size of the staff
  // shifts later draws.
  const isOneSum = staff.length > 1 && chance.happens(30);
  const usual = staff.map((name) => ({ name, net: chance.between(1300, 2600) }));
  return months.flatMap((month): readonly Deal[] => {
    const day = addDays(endOfMonth(month), chance.between(-3, 0));
    // One deal is one transfer, however many payslips it covers: its amount is the negated sum of
    // the same parts that its purpose lists.
    const pay = (name: string, pays: readonly Part[]): Deal => ({
      papers: pays.map(({ paper }) => paper),
      movements: [
        {
          kind: "Wages",
          day,
          label: bank.sent({ day, name, motive: "Salaire", chance }),
          amount: -cent(pays.reduce((sum, { amount }) => sum + amount, 0)),
          purpose: { pays },
        },
      ],
    });
    const slips = usual.map(({ name, net }): [string, Part] => {
      // A usual net of 1500 with an extra of 40 gives 1540 this month; the next month starts from
      // 1500 again. Payslip and part share this amount.
      const amount = cent(net + (chance.happens(30) ? chance.between(5, 90) : 0));
      return [name, { paper: write.payslip(name, month, amount), amount }];
    });
    if (!isOneSum) return slips.map(([name, part]) => pay(name, [part]));
    const all = slips.map(([, part]) => part);
    return [pay(`${all.length} bénéficiaires`, all)];
  });
};

/** For staff another sum each month, for a self-employed manager the same one, under one name. */
const contributions: Strand = ({ company, months, chance, write }) => {
  const { staff, isManagerSelfEmployed, bank } = company;
  // These are drawn before the months and even for a company without staff, so that what comes
  // later doesn't hang on which of them is used.
  const own = chance.between(180, 900);
  const ownDay = chance.oneOf([4, 19]);
  const office = chance.oneOf(["URSSAF Bretagne", "URSSAF Pays de la Loire", "URSSAF"]);
  const perHead = chance.between(500, 900);
  const fund = chance.oneOf(["Malakoff Humanis", "PRO BTP", "AG2R La Mondiale", "CIBTP Ouest"]);
  const health = chance.between(25, 60);
  const sendsNotices = chance.happens(40);
  const take = (day: Day, name: string, amount: number, is: string) =>
    due("Contributions", day, bank.debited({ day, name, chance }), -cent(amount), is);
  return months.map((month): Deal => {
    const movements: Movement[] = [];
    const papers: Paper[] = [];
    if (isManagerSelfEmployed) {
      movements.push(take(addDays(month, ownDay), office, own, "gerant_securite_sociale"));
    }
    if (staff.length > 0) {
      // A factor from 0.91 to 1.09: two people at 600 with a draw of 50 make 2 × 600 × 1.05 =
      // 1260.
      const some = 1 + chance.between(-90, 90) / 1000;
      movements.push(take(addDays(month, 14), office, staff.length * perHead * some, "urssaf"));
      const debit = take(addDays(month, 7), fund, staff.length * health, "urssaf");
      if (sendsNotices) {
        const amount = -debit.amount;
        const paper = write.notice("Cotisations santé et prévoyance", month, amount, fund);
        papers.push(paper);
        // The new purpose must come after the spread, or the plain one from the debit would stay.
        movements.push({ ...debit, purpose: { pays: [{ paper, amount }], or: "urssaf" } });
      } else movements.push(debit);
    }
    // True in months 01, 04, 07 and 10, so once a quarter. Two people make 420.
    if (staff.length > 0 && Number(month.slice(5, 7)) % 3 === 1) {
      movements.push(take(addDays(month, 24), "Klesia Agirc Arrco", staff.length * 210, "urssaf"));
    }
    return { papers, movements };
  });
};

/** One office takes them all: only its words, or its references, tell which. */
const taxes: Strand = ({ company: { bank, staff }, months, chance, write }) => {
  const vat = chance.between(150, 2500);
  return months.map((month): Deal => {
    const [year = "", number = ""] = month.split("-");
    const before = addMonths(month, -1);
    // The month before, as month then year: 2024-01-01 gives 122023, since addMonths goes back
    // over the new year.
    const span = `${before.slice(5, 7)}${before.slice(0, 4)}`;
    const take = (
      place: number,
      [words, reference]: [string, string],
      amount: number,
      is: string,
    ) => {
      const label = bank.taxes === "words" ? `PRLV DGFIP ${words}` : `PRLV SEPA DGFIP ${reference}`;
      return due("Taxes", addDays(month, place), label, -amount, is);
    };
    const movements: Movement[] = [];
    if (chance.happens(85)) {
      // From 40 % to 160 % of the usual sum, rounded to a whole number: 1000 with a draw of -250
      // gives 750.
      const amount = Math.round(vat * (1 + chance.between(-600, 600) / 1000));
      const told: [string, string] = ["TVA", `TVA1-${span}-3310CA3`];
      movements.push(take(chance.between(15, 23), told, amount, "tva_paiement"));
    }
    if (staff.length > 0) {
      const told: [string, string] = ["PAS", `PASDSN${span}`];
      const amount = staff.length * chance.between(25, 90);
      movements.push(take(chance.between(9, 17), told, amount, "pas_salaries"));
    }
    // Months 03, 06, 09 and 12. The chance is drawn in these only, as the first test cuts the
    // others short.
    if (Number(number) % 3 === 0 && chance.happens(60)) {
      const told: [string, string] = ["IMPOT SOCIETES", `IS1-${number}${year}-2571`];
      movements.push(take(14, told, chance.between(200, 1800), "impot_benefice"));
    }
    if (number !== "12") return { movements };
    const amount = chance.between(200, 900);
    const is = "prelevement_obligatoire";
    const debit = take(14, ["IMPOT CFE", `CFE1-${year}`], amount, is);
    if (chance.happens(40)) return { movements: [...movements, debit] };
    // It may come after the debit.
    const paper = write.notice("CFE", addDays(month, chance.between(-20, 25)), amount, "DGFIP");
    const purpose = { pays: [{ paper, amount }], or: is };
    return { papers: [paper], movements: [...movements, { ...debit, purpose }] };
  });
};

/** One transfer for several of his receipts. */
const employeesCosts: Strand = ({ company: { bank, staff }, months, chance, write }) => {
  const [name] = staff;
  if (!name || chance.happens(50)) return [];
  return months.map((month): Deal => {
    // Receipts are dated 0 to 20 days after the month's start, so the transfer at 24 days comes
    // after them all.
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
    const pays = papers.map((paper) => ({ paper, amount: totalOf(paper) }));
    const day = addDays(month, 24);
    const label = bank.sent({ day, name, motive: "Frais", chance });
    // The parts carry the papers' own totals: receipts of 12.50 and 30 make one transfer of
    // -42.50.
    const amount = -cent(pays.reduce((sum, part) => sum + part.amount, 0));
    return {
      papers,
      movements: [{ kind: "An employee's costs", day, label, amount, purpose: { pays } }],
    };
  });
};

/** The payer's name changes. */
const aid: Strand = ({ company: { bank, staff }, months, chance }) => {
  // Settled once for the whole story: the aid comes every month or not at all.
  const hasApprentice = staff.length > 0 && chance.happens(40);
  const get = (day: Day, name: string, amount: number, is: string, motive?: string) => {
    const label = bank.received({ day, name, chance, ...(motive && { motive }) });
    return due("Aid and refunds", day, label, amount, is);
  };
  return months.map((month): Deal => {
    const movements: Movement[] = [];
    if (hasApprentice) {
      const name = chance.oneOf([
        "ASP",
        "Agence de services et de paiement",
        "ASP Aide unique apprentissage",
      ]);
      const day = addDays(month, chance.between(3, 20));
      movements.push(get(day, name, 416.66, "subvention_exploitation"));
    }
    if (staff.length > 0 && chance.happens(8)) {
      const amount = priceBetween(chance, 60, 600);
      const is = "indemnites_journalieres";
      movements.push(get(addDays(month, 12), "CPAM du Finistère", amount, is, "IJ"));
    }
    if (chance.happens(4)) {
      const amount = chance.between(200, 2000);
      const is = "remboursement_tva";
      movements.push(get(addDays(month, 18), "DGFIP", amount, is, "Remboursement TVA"));
    }
    return { movements };
  });
};

/**
 * Their order is the order in which they draw from the shared chance: moving one changes the sums
 * and days of others.
 */
export const staffAndTaxes = [wages, contributions, taxes, employeesCosts, aid];

/** What is left of last year's tax is paid in May, when a first instalment of this year's has been: one office takes both. */
const taxOfLastYear: Strand = ({ company: { bank, months, balances }, chance }) => {
  // The company's own first month is read, not that of the scene, which starts two months earlier.
  const [year = "", month] = months[0].split("-");
  if (month !== "01" || balances === "none yet" || chance.happens(20)) return [];
  const last = Number(year) - 1;
  const told = bank.taxes === "words" ? `DGFIP SOLDE IS ${last}` : `SEPA DGFIP IS2-12${last}-2572`;
  const amount = -chance.between(300, 6000);
  const kind = "Tax of last year";
  // The day is fixed, so with few months it lies beyond the last one, and storyFrom then leaves
  // the movement out.
  return [{ movements: [due(kind, `${year}-05-15`, `PRLV ${told}`, amount, "impot_benefice")] }];
};

/**
 * The key also seeds this strand's chances in the story: renaming it changes its draws.
 */
export const brought = { taxOfLastYear };
