import type { Bookkeeping } from "../../platform/accounting/testing/bookkeeper";
import type { Chance } from "../company/chance";
import type { Trade } from "./trades";

/** Someone at work in the books of a small company, who does whatever comes to mind. */
export interface Owner {
  readonly desk: Bookkeeping;
  readonly trade: Trade;
  readonly chance: Chance;
}

export type Step = (owner: Owner) => Promise<unknown>;
export type List = readonly [string, ...string[]];

export const clients: List = ["Mairie", "Garage Petit", "Librairie"];
export const suppliers: List = ["Halles du Sud", "Micro Port", "Maçon Leroy"];
export const own = { nom: "Atelier Lumen", registration_number: "123456789" };
export const reason = "Au hasard";

/** One of the rows, in the order in which they came: the same one at each run. */
export async function anyOf<Row extends object>({ desk, chance }: Owner, sql: string) {
  const [first, ...others] = await desk.books.rows<Row>(sql);
  return first && chance.oneOf([first, ...others]);
}

export const inOrder =
  "ORDER BY document.created_at, document.nature, document.amount, document.label";

export const day = ({ desk, chance }: Owner) =>
  `${desk.year}-0${chance.between(1, 6)}-${chance.between(10, 28)}`;
