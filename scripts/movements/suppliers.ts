/*
 * Makes up suppliers' bills and the bank movements that pay them, whole or in parts, before or
 * after the bill's day. Strands draw whether they happen, then write their papers first, because
 * the payments refer to them and may quote their numbers. The whole scene is handed on to paid,
 * which makes the movements to suppliers. A deposit shows as a negative line on the final invoice.
 * In the story each strand has its own chance, seeded by its exported name.
 */
import { addDays, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { monthNames } from "../../platform/accounting/records/months";
import { inCapitals } from "./banks";
import { cent, due, priceBetween, type Strand, taxed, totalOf, untaxed } from "./papers";
import { paid } from "./purchases";
import type { Deal } from "./told";

/** Billed at each month's end, and paid by transfer when the next bill is being written. */
const fixedPrice: Strand = (scene) => {
  const { months, chance, write } = scene;
  if (chance.happens(50)) return [];
  const party = chance.oneOf(["Nett’Ouest Services", "Sarah Benali", "Maintenance Ledru"]);
  // A multiple of 12 stays whole once 20 % tax is taken out: 240 is 200 and 40.
  const amounts = taxed(chance.between(15, 130) * 12);
  const says = chance.oneOf(["month", "number", "nothing"]);
  const patience = chance.between(26, 32);
  return months.map((month): Deal => {
    const day = endOfMonth(month);
    const paper = write.bill({ party, day, amounts, category: "sous_traitance" });
    // All three wordings are built, then the one drawn above is picked. Month 03 takes index 2, as
    // the names count from 0.
    const motive = {
      month: `Fact ${monthNames[Number(month.slice(5, 7)) - 1]}`,
      number: `Fact ${paper.data.numero_facture}`,
      nothing: undefined,
    }[says];
    // Between 26 and 34 days after the bill, so around the next month's end.
    const when = addDays(day, patience + chance.between(0, 2));
    return {
      papers: [paper],
      movements: [paid(scene, "Fixed monthly prices", paper, ["sent", when, party, motive])],
    };
  });
};

/** The lines of an invoice that takes a deposit off. */
function takingOff(deposit: number, total: number, category: string, taken: string) {
  // Sums come in with tax and are written without: a total of 600 and a deposit of 120 give lines
  // of 500 and -100.
  const line = (description: string, ttc: number, accounting_category: string) => ({
    description,
    montant_ht: cent(ttc / 1.2),
    taux_tva: "20.00",
    accounting_category,
  });
  return {
    lignes_economiques: [
      line("Fourniture et pose", total, category),
      line(taken, -deposit, "acompte_fournisseur"),
    ],
  };
}

/** Weeks before the only invoice, which takes it off; now and then the deposit has a bill of its own. */
const depositOnQuote: Strand = (scene) => {
  const { company, chance, write } = scene;
  return ["Enseignes Marchetti", "Mobilier Kervran", "Ateliers Sauvage"]
    .filter(() => chance.happens(30))
    .map((party): Deal => {
      const ordered = addDays(company.months[0], chance.between(0, 75));
      const total = chance.between(60, 900) * 12;
      // 1200 at 0.3 gives 360, which leaves 840 for the second transfer.
      const deposit = cent(total * chance.oneOf([0.2, 0.3, 0.4]));
      const category = "petit_materiel";
      // Must be written before the final invoice, whose deposit line quotes its number.
      const billed = chance.happens(30)
        ? write.bill({
            party,
            day: addDays(ordered, -2),
            amounts: taxed(deposit),
            category,
            nature: "ACOMPTE_FOURNISSEUR",
            comes: ordered,
          })
        : undefined;
      const amounts = taxed(total);
      const taken = billed
        ? `Acompte facture ${billed.data.numero_facture}`
        : "Acompte versé à la commande";
      const paper = write.bill({
        party,
        day: addDays(ordered, chance.between(15, 60)),
        amounts,
        category,
        more: takingOff(deposit, total, category, taken),
      });
      const motive = chance.oneOf([
        "Acompte",
        `Devis ${chance.between(100, 999)}`,
        `Acompte devis D${chance.between(1000, 9999)}`,
      ]);
      const rest = addDays(paper.day, chance.between(1, 25));
      // Without a bill of its own the deposit pays the final invoice, dated 15 to 60 days later.
      // The second transfer is what the first leaves, so both add up to the total.
      return {
        papers: [...(billed ? [billed] : []), paper],
        movements: [
          paid(
            scene,
            "Deposits on a quote",
            billed ?? paper,
            ["sent", ordered, party, motive],
            deposit,
          ),
          paid(
            scene,
            "Deposits on a quote",
            paper,
            ["sent", rest, party, "Solde"],
            cent(total - deposit),
          ),
        ],
      };
    });
};

/** Two orders of one price, half of which is paid on each quote. */
const twoOrders: Strand = (scene) => {
  const { company, chance, write } = scene;
  if (chance.happens(65)) return [];
  const party = chance.oneOf(["Stores Kerguelen", "Vitrines Montaigu"]);
  const category = "petit_materiel";
  // A multiple of 24 keeps the half a multiple of 12: 240 gives 120, which is 100 without tax.
  const total = chance.between(10, 200) * 24;
  const half = total / 2;
  const first = addDays(company.months[0], chance.between(5, 60));
  const billed = addDays(first, chance.between(25, 40));
  // The second order comes at most 9 days after the first, the first bill at least 25 days after
  // it, so both deposits are paid before either invoice. All four payments have one sum: only
  // their days and words tell them apart.
  const orders = [
    [first, billed],
    [addDays(first, chance.between(2, 9)), addDays(billed, chance.between(8, 25))],
  ] as const;
  return orders.map(([ordered, day]): Deal => {
    const more = takingOff(half, total, category, "Acompte versé à la commande");
    const paper = write.bill({ party, day, amounts: taxed(total), category, more });
    const pay = (when: Day, motive: string) =>
      paid(scene, "Deposits on a quote", paper, ["sent", when, party, motive], half);
    return { papers: [paper], movements: [pay(ordered, "Acompte"), pay(addDays(day, 5), "Solde")] };
  });
};

/** Charged to the card whenever the limit is reached, and billed once at the month's end. */
const advertising: Strand = (scene) => {
  const { company, chance, write } = scene;
  if (chance.happens(60)) return [];
  const party = "Adwave Ireland Ltd";
  const limit = chance.oneOf([50, 100]);
  return company.months.map((month): Deal => {
    const end = endOfMonth(month);
    const total = priceBetween(chance, limit, limit * 4);
    const paper = write.bill({
      party,
      day: end,
      amounts: untaxed(total),
      category: "publicite",
      comes: addDays(end, 2),
      more: { reverse_charge: true, sender: { nom: party, country_code: "IE" } },
    });
    // 230 with a limit of 50 makes 4 charges and a rest of 30.
    const times = Math.floor(total / limit);
    // The charges are spread so that the last falls 26 days after the month's start: four of them
    // come after 6, 13, 19 and 26 days, before the rest is taken at the month's end.
    const charges = Array.from({ length: times }, (_, index) =>
      paid(
        scene,
        "Advertising by card",
        paper,
        ["card", addDays(month, Math.floor((26 * (index + 1)) / times)), party],
        limit,
      ),
    );
    const rest = cent(total - times * limit);
    const last = paid(scene, "Advertising by card", paper, ["card", end, party], rest);
    // A total that is an exact multiple of the limit leaves no rest, and then no movement of 0 is
    // told.
    return { papers: [paper], movements: rest > 0 ? [...charges, last] : charges };
  });
};

/** The insurer pays the garage what it bills without VAT, or pays the company, which pays the whole bill. */
const damage: Strand = (scene) => {
  const { company, chance, write } = scene;
  if (company.trade === "repairs" || chance.happens(40)) return [];
  const party = chance.oneOf(["Carrosserie Lesage", "Garage Pontivy"]);
  const paper = write.bill({
    party,
    day: addDays(company.months[0], chance.between(5, 110)),
    amounts: taxed(chance.between(40, 640) * 12),
    category: "entretien_reparation",
    more: { repair_details: { vehicle_type: "vu" } },
  });
  const number = paper.data.numero_facture;
  const day = addDays(paper.day, chance.between(3, 25));
  const total = totalOf(paper);
  if (chance.happens(65)) {
    const motive = chance.oneOf([`TVA facture ${number}`, `TVA ${number}`, "TVA réparation"]);
    // With 20 % tax, the tax is a sixth of the whole: 240 holds 40. The other 200 passes between
    // insurer and garage, so no movement tells of it.
    const vat = cent(total / 6);
    const payment = paid(scene, "Damage", paper, ["sent", day, party, motive], vat);
    return [{ papers: [paper], movements: [payment] }];
  }
  const when = addDays(day, chance.between(5, 30));
  const motive = `Sinistre ${chance.between(100_000, 999_999)}`;
  const label = company.bank.received({ day: when, name: "Générali IARD", motive, chance });
  // The whole bill goes out, say 240, and 200 comes back later, without the tax. The refund has a
  // category as its purpose and isn't tied to the paper.
  return [
    {
      papers: [paper],
      movements: [
        paid(scene, "Damage", paper, ["sent", day, party, `Fact ${number}`]),
        due("Damage", when, label, cent(total / 1.2), "indemnite_assurance"),
      ],
    },
  ];
};

/** A third is paid on the pro-forma, the rest on the invoice, which tells no rate: the bank names both sums in dollars. */
const fromOverseas: Strand = (scene) => {
  const { company, chance, write } = scene;
  if (company.trade !== "shop" || chance.happens(30)) return [];
  const party = "Ningbo Hearth Trading Co";
  const ordered = addDays(company.months[0], chance.between(0, 60));
  const total = chance.between(30, 300) * 100;
  const deposit = total * 0.3;
  const category = "achat_marchandises";
  const line = (description: string, montant_ht: number, accounting_category: string) => ({
    description,
    montant_ht,
    accounting_category,
  });
  const paper = write.bill({
    party,
    day: addDays(ordered, chance.between(15, 40)),
    amounts: untaxed(total),
    category,
    more: {
      devise: "USD",
      sender: { nom: party, country_code: "CN" },
      lignes_economiques: [
        line("Tableware, FOB Ningbo", total, category),
        line("Less deposit paid", -deposit, "acompte_fournisseur"),
      ],
    },
  });
  const move = (day: Day, dollars: number) => {
    // Drawn for each payment: 1500 dollars may go at 0.9, which makes 1350, and the rest at 0.86.
    // The two amounts then match the invoice's total at no single rate asked of both.
    const rate = chance.between(840, 940) / 1000;
    const told = ["sent", day, party] as const;
    const payment = paid(scene, "Goods from overseas", paper, told, cent(dollars * rate));
    // The label made by paid is replaced, so that it tells dollars while the amount stays
    // converted.
    return { ...payment, label: `VIR INTL ${inCapitals(party)} ${dollars.toFixed(2)} USD` };
  };
  const rest = addDays(paper.day, chance.between(2, 12));
  return [{ papers: [paper], movements: [move(ordered, deposit), move(rest, total - deposit)] }];
};

/**
 * The names seed the chances and the order sets the invoice numbers in the story, so a strand
 * added here would shift the numbers of all that follow.
 */
export const suppliers = { fixedPrice, depositOnQuote, advertising, damage, fromOverseas };
export const orderedTwice = { twoOrders };
