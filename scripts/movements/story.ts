/*
 * Makes up the story of one company from a number: its papers and its bank movements. The strands
 * of the first list draw from one chance, those of the second each from their own, and all are
 * given the company's months and the two before. The movements are then sorted by day, inOrder
 * gives unnamed payments the oldest papers, and asOfBefore turns payments of earlier papers into
 * old debts or leaves them out. The steps need this order, as each works on the result of the one
 * before.
 */
import { createHash } from "node:crypto";
import { saysDay } from "../../platform/accounting/proposals/closings";
import { addMonths, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { allOf } from "../../platform/accounting/records/third-parties";
import { chanceFrom } from "../company/chance";
import { byDeliveries } from "./by-deliveries";
import { cameBack } from "./came-back";
import { companyFrom } from "./company";
import { taughtInPackages } from "./driving-school";
import { funding } from "./funding";
import { paidByInsurers } from "./insured-at-a-till";
import { leftAsSurety } from "./left-as-surety";
import { otherTrades } from "./other-trades";
import { ownAccounts } from "./own-accounts";
import { ownerAndBank } from "./owner-and-bank";
import { paidBack } from "./paid-back";
import { paidForCustomers } from "./paid-for-customers";
import { partyOf, type Strand, totalOf, Writer } from "./papers";
import { placements } from "./placements";
import { purchases } from "./purchases";
import { boughtTogether } from "./purchasing-group";
import { rarely } from "./rare-words";
import { sales } from "./sales";
import { paidForASeason } from "./seasonal-staff";
import { soldAtADesk } from "./sold-at-a-desk";
import { soldOnline } from "./sold-online";
import { brought, staffAndTaxes } from "./staff-and-taxes";
import { orderedTwice, suppliers } from "./suppliers";
import { takenBack, takenOffPay } from "./taken-off-pay";
import { takings } from "./takings";
import type { Company, Movement, Paper, Part } from "./told";
import { withoutAWord } from "./without-a-word";

export interface Story {
  readonly number: number;
  readonly company: Company;
  readonly papers: readonly Paper[];
  readonly movements: readonly Movement[];
}

/** They share their chances: a new one would change what comes after it. */
const strands = [...purchases, ...sales, ...takings, ...staffAndTaxes, ...ownerAndBank];

/** Each has chances of its own, by its name. New ones go to the end: invoices are numbered by their order. */
const apart: readonly (readonly [name: string, tell: Strand])[] = Object.entries({
  ...suppliers,
  ...paidForCustomers,
  ...soldOnline,
  ...soldAtADesk,
  ...placements,
  ...takenOffPay,
  ...cameBack,
  ...ownAccounts,
  ...rarely,
  ...takenBack,
  ...orderedTwice,
  ...withoutAWord,
  ...boughtTogether,
  ...funding,
  ...leftAsSurety,
  ...paidBack,
  ...paidForASeason,
  ...otherTrades,
  ...byDeliveries,
  ...taughtInPackages,
  ...paidByInsurers,
  ...brought,
});

/**
 * The seed comes from the text alone and not from a place in the list, so a strand added elsewhere
 * leaves these draws as they were.
 */
const seedOf = (text: string) => createHash("sha256").update(text).digest().readUInt32BE();

/** What happens to a company in its first months here. The same number tells the same. */
export function storyFrom(number: number, count: number): Story {
  const chance = chanceFrom(number * 7919 + 31);
  const company = companyFrom(chance, count);
  const write = new Writer(company, chance);
  const [first] = company.months;
  // Two months more, so that papers from before can be paid in the first month: for 2024-01 these
  // are 2023-11 and 2023-12.
  const months = [addMonths(first, -2), addMonths(first, -1), ...company.months] as const;
  const deals = [
    ...strands.flatMap((tell) => tell({ number, company, months, chance, write })),
    ...apart.flatMap(([name, tell], index) => {
      const chance = chanceFrom(seedOf(`${number} ${name}`));
      // The first strand gets 1000, the second 2000: an entry put in between moves the numbers of
      // all behind it.
      const write = new Writer(company, chance, 1000 * (index + 1));
      return tell({ number, company, months, chance, write });
    }),
  ];
  const end = endOfMonth(company.months.at(-1) ?? first);
  const movements = deals
    .flatMap((deal) => deal.movements ?? [])
    .toSorted((one, other) => one.day.localeCompare(other.day));
  // Both forms are kept, since a movement left out here still has to tell which papers it paid,
  // for the set below.
  const told = inOrder(movements).map((movement) => ({
    before: movement,
    here: movement.day < first ? undefined : asOfBefore(movement, company),
  }));
  /** Nothing is left to pay of them here. */
  const settled = new Set(
    told.flatMap(({ before: { purpose }, here }) =>
      here || !("pays" in purpose) ? [] : purpose.pays.map(({ paper }) => paper),
    ),
  );
  // Papers are looked up by identity, so inOrder has to hand them on uncopied. A payment after the
  // end is left out while its paper stays, as a bill not yet paid.
  return {
    number,
    company,
    papers: deals
      .flatMap(({ papers = [] }) => papers)
      .filter((paper) => paper.day >= first && !settled.has(paper)),
    movements: told.flatMap(({ here }) => (here && here.day <= end ? here : [])),
  };
}

/** Who owes the same sum several times pays the oldest first, unless he names another one. */
function inOrder(movements: readonly Movement[]): readonly Movement[] {
  // Only parts that pay a paper in full and give no hint of which one: a deposit, or a label with
  // the invoice's number or day, keeps its paper.
  const unnamed = movements.flatMap(({ purpose, label }) =>
    ("pays" in purpose ? purpose.pays : []).filter(
      ({ paper, amount }) =>
        paper.data.montants &&
        amount === totalOf(paper) &&
        !label.includes(String(paper.data.numero_facture)) &&
        // A terminal's day is that of its invoice.
        !saysDay(label, paper.day),
    ),
  );
  // Keyed by the part object itself, so the lookup further down must use the parts as they came,
  // not copies.
  const paid = new Map<Part, Paper>();
  const keyOf = ({ paper, amount }: Part) => `${paper.nature} ${partyOf(paper)} ${amount}`;
  for (const same of groupBy(unnamed, keyOf).values()) {
    const papers = same.map(({ paper }) => paper);
    // Payments are in day order, papers by age: if those of 5 and 9 March were for bills of 20 and
    // 3 February, the first now pays the bill of 3 February.
    const oldest = papers.toSorted((one, other) => one.day.localeCompare(other.day));
    for (const [index, part] of same.entries()) paid.set(part, oldest[index] ?? part.paper);
  }
  return movements.map((movement) => {
    const { purpose } = movement;
    if (!("pays" in purpose)) return movement;
    const pays = purpose.pays.map((part) => ({ ...part, paper: paid.get(part) ?? part.paper }));
    return { ...movement, purpose: { ...purpose, pays } };
  });
}

/** What is paid for papers of before is an old debt, if the company was there already. */
function asOfBefore(movement: Movement, { months, balances }: Company): Movement | undefined {
  const { purpose, amount } = movement;
  if (!("pays" in purpose)) return movement;
  const former = purpose.pays.filter(({ paper }) => paper.day < months[0]);
  if (former.length === 0) return movement;
  const [party, ...others] = new Set(former.map(({ paper }) => partyOf(paper)));
  // An old debt has one party and one amount, so a payment that also covers newer papers, several
  // parties or a fee can't become one and is dropped.
  const isMixed = former.length < purpose.pays.length || others.length > 0 || purpose.fee;
  if (balances === "none yet" || isMixed || !party) return undefined;
  if (balances === "not brought along") {
    return { ...movement, kind: "Debts of before", purpose: { is: "avant_reprise" } };
  }
  // In sums, 120 received looks up account 411 and 120 paid out looks up 401; otherwise the party
  // itself is named.
  const debtor = balances === "in sums" ? (allOf(amount > 0 ? "411" : "401") ?? "") : party;
  return { ...movement, kind: "Debts of before", purpose: { settles: { party: debtor, amount } } };
}
