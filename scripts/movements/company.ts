/*
 * Draws the company about which a whole scene is told: its trade, its people, its bank, the way
 * its former balances reach the books, and the months that are kept. The balances are drawn before
 * the first month, since they decide in which months the books may begin.
 */
import { addMonths, type Day } from "../../platform/accounting/records/days";
import { lastYear } from "../../platform/accounting/testing/newcomer";
import type { Chance } from "../company/chance";
import { banks } from "./banks";
import type { Company } from "./told";

const managers = [
  "Ana Le Gall",
  "Karim Haddad",
  "Julie Perrot",
  "Marc Petit",
  "Sofia Moreno",
] as const;
const people = ["Paul Marchand", "Inès Caron", "Tom Nguyen", "Lucie Garnier"] as const;
const names = {
  repairs: ["Garage Lenoir", "Carrosserie du Port"],
  works: ["Électricité Tanguy", "Plomberie Duval Fils"],
  advice: ["Studio Lumen", "Conseil Rive Gauche"],
  shop: ["Épicerie du Faubourg", "Cycles du Quai"],
} as const;

export function companyFrom(chance: Chance, count: number): Company {
  const trade = chance.oneOf(["repairs", "works", "advice", "shop"] as const);
  const balances = chance.oneOf([
    "none yet",
    "not brought along",
    "with names",
    "in sums",
    "imported",
  ] as const);
  // A start is drawn for each kind of balances, though only one is used. All are months of one
  // digit, which the date below relies on with its fixed zero.
  const beginsIn = {
    "none yet": chance.between(1, 8),
    "not brought along": chance.oneOf([1, 4, 7]),
    "with names": chance.oneOf([1, 4, 7]),
    "in sums": chance.oneOf([1, 4, 7]),
    // Another program has entries of the running year.
    imported: chance.oneOf([4, 7]),
  };
  // A year that is wholly past, whenever this runs.
  const first: Day = `${lastYear}-0${beginsIn[balances]}-01`;
  const manager = chance.oneOf(managers);
  const isManagerSelfEmployed = chance.happens(50);
  // The draw may be -1, and a slice up to -1 would keep all but the last person. Raised to 0, it
  // keeps nobody.
  const staff = people.slice(0, Math.max(0, chance.between(-1, 4)));
  // The manager joins the staff only when not self-employed, and then half the time. The first
  // month is there even for a count of 0 or 1.
  return {
    name: chance.oneOf(names[trade]),
    manager,
    isManagerSelfEmployed,
    staff: isManagerSelfEmployed || chance.happens(50) ? staff : [...staff, manager],
    trade,
    balances,
    bank: chance.oneOf(banks),
    months: [
      first,
      ...Array.from({ length: count - 1 }, (_, index) => addMonths(first, index + 1)),
    ],
  };
}
