import type { Day } from "../../../platform/accounting/records/days";
import type { HeldStock } from "../../../platform/accounting/records/stock";
import { sql } from "../../foundation/sql";

/** What the books hold on a day, but for the entry of the piece that is being changed. */
export const heldStockSql = ({ day, without }: { readonly day: Day; readonly without: string }) =>
  sql<HeldStock>`SELECT kind, name, amount, bought FROM stock_held('${day}', '${without}')`;
