import { addMonths, endOfMonth } from "../../platform/accounting/records/days";
import { groupBy } from "../../platform/accounting/records/group";
import { chanceFrom } from "../company/chance";
import { companyFrom } from "./company";
import { ownerAndBank } from "./owner-and-bank";
import { partyOf, totalOf, Writer } from "./papers";
import { purchases } from "./purchases";
import { sales } from "./sales";
import { staffAndTaxes } from "./staff-and-taxes";
import { takings } from "./takings";
import type { Company, Movement, Paper, Part } from "./told";

export interface Story {
  readonly number: number;
  readonly company: Company;
  readonly papers: readonly Paper[];
  readonly movements: readonly Movement[];
}

const strands = [...purchases, ...sales, ...takings, ...staffAndTaxes, ...ownerAndBank];

/** What happens to a company in its first months here. The same number tells the same. */
export function storyFrom(number: number, count: number): Story {
  const chance = chanceFrom(number * 7919 + 31);
  const company = companyFrom(chance, count);
  const write = new Writer(company, chance);
  const [first] = company.months;
  const months = [addMonths(first, -2), addMonths(first, -1), ...company.months] as const;
  const deals = strands.flatMap((tell) => tell({ company, months, chance, write }));
  const end = endOfMonth(company.months.at(-1) ?? first);
  const movements = deals
    .flatMap((deal) => deal.movements ?? [])
    .toSorted((one, other) => one.day.localeCompare(other.day));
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
  const only = ({ purpose, label }: Movement): Part | undefined => {
    const [part, ...others] = "pays" in purpose ? purpose.pays : [];
    if (!part?.paper.data.montants || others.length > 0) return undefined;
    const isNamed = label.includes(String(part.paper.data.numero_facture));
    return part.amount === totalOf(part.paper) && !isNamed ? part : undefined;
  };
  const like = groupBy(movements, (one) => {
    const part = only(one);
    return part && `${part.paper.nature} ${partyOf(part.paper)} ${part.amount}`;
  });
  const oldest = new Map<Movement, Part>();
  for (const [key, same] of like) {
    const parts = key ? same.flatMap((one) => only(one) ?? []) : [];
    const byDay = parts.toSorted((one, other) => one.paper.day.localeCompare(other.paper.day));
    for (const [index, part] of byDay.entries()) oldest.set(same[index] as Movement, part);
  }
  return movements.map((movement) => {
    const part = oldest.get(movement);
    return part ? { ...movement, purpose: { ...movement.purpose, pays: [part] } } : movement;
  });
}

/** What is paid for papers of before is an old debt, if the company was there already. */
function asOfBefore(movement: Movement, { months, balances }: Company): Movement | undefined {
  const { purpose, amount } = movement;
  if (!("pays" in purpose)) return movement;
  const former = purpose.pays.filter(({ paper }) => paper.day < months[0]);
  if (former.length === 0) return movement;
  const [party, ...others] = new Set(former.map(({ paper }) => partyOf(paper)));
  const isMixed = former.length < purpose.pays.length || others.length > 0 || purpose.fee;
  if (balances === "none yet" || isMixed || !party) return undefined;
  const hasNames = balances === "with names" || balances === "imported";
  const old = hasNames ? { settles: { party, amount } } : { is: "avant_reprise" };
  return { ...movement, kind: "Debts of before", purpose: old };
}
