import { addMonths, type Day, endOfMonth } from "../../platform/accounting/records/days";
import { lastYear } from "../../platform/accounting/testing/newcomer";
import { type Chance, chanceFrom } from "../company/chance";
import { banks } from "./banks";
import { others } from "./owed";
import { Writer } from "./papers";
import { purchases } from "./purchases";
import { sales } from "./sales";
import type { Company, Movement, Paper } from "./told";

export interface Story {
  readonly number: number;
  readonly company: Company;
  readonly papers: readonly Paper[];
  readonly movements: readonly Movement[];
}

const managers = [
  "Ana Le Gall",
  "Karim Haddad",
  "Julie Perrot",
  "Marc Petit",
  "Sofia Moreno",
] as const;
const staff = ["Paul Marchand", "Inès Caron", "Tom Nguyen", "Lucie Garnier"] as const;
const names = {
  repairs: ["Garage Lenoir", "Carrosserie du Port"],
  works: ["Électricité Tanguy", "Plomberie Duval Fils"],
  advice: ["Studio Lumen", "Conseil Rive Gauche"],
  shop: ["Épicerie du Faubourg", "Cycles du Quai"],
} as const;

function companyFrom(chance: Chance, count: number): Company {
  const trade = chance.oneOf(["repairs", "works", "advice", "shop"] as const);
  const balances = chance.oneOf([
    "none yet",
    "not brought along",
    "with names",
    "in sums",
  ] as const);
  // A year that is wholly past, whenever this runs.
  const month = balances === "none yet" ? chance.between(1, 8) : chance.oneOf([1, 1, 4, 7]);
  const first: Day = `${lastYear}-0${month}-01`;
  return {
    name: chance.oneOf(names[trade]),
    manager: chance.oneOf(managers),
    isManagerSelfEmployed: chance.happens(50),
    staff: staff.slice(0, Math.max(0, chance.between(-1, 4))),
    trade,
    balances,
    bank: chance.oneOf(banks),
    months: [
      first,
      ...Array.from({ length: count - 1 }, (_, index) => addMonths(first, index + 1)),
    ],
  };
}

export function storyFrom(number: number, months: number): Story {
  const chance = chanceFrom(number * 7919 + 31);
  const company = companyFrom(chance, months);
  const write = new Writer(company, chance);
  const deals = [...purchases, ...sales, ...others].flatMap((tell) =>
    tell({ company, chance, write }),
  );
  const end = endOfMonth(company.months.at(-1) ?? "");
  return {
    number,
    company,
    papers: deals.flatMap(({ papers = [] }) => papers),
    movements: deals
      .flatMap(({ movements = [] }) => movements)
      .filter(({ day }) => day <= end && day >= company.months[0])
      .toSorted((one, other) => one.day.localeCompare(other.day)),
  };
}
