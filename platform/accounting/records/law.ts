import type { Day } from "./days";

type Regime = "franchise" | "micro" | "simplified_return" | "simplified_vat";

/** What the rules here ask for, by its name in the books' table of the law, where each is explained. */
export type Figure =
  | `${Regime}_${"sales" | "services"}${"" | "_at_once"}`
  | "corporate_tax"
  | "donations"
  | "donations_limit"
  | "gift_with_vat"
  | "car_fuel_vat"
  | "meal_at_home"
  | "meal_limit"
  | "quarterly_vat_sales"
  | "reduced_corporate_tax"
  | "rents_contribution"
  | "small_equipment"
  | "social_contribution"
  | "social_contribution_tax"
  | "subsidiary_dividends"
  | "undeclared_fees"
  | "value_added_sales"
  | "vat_refund"
  | "vat_refund_at_end";

/** A figure of the law as it is on a day, in euros or percent. */
export type Law = (figure: Figure, day: Day) => number;

/** Since when a figure has its value. */
export interface LawRow {
  readonly name: string;
  readonly valid_from: Day;
  readonly value: number;
}

/** From the rows of the table, by their days. */
export const lawOf =
  (rows: readonly LawRow[]): Law =>
  (figure, day) => {
    const row = rows.findLast(({ name, valid_from }) => name === figure && valid_from <= day);
    if (!row) throw new Error(`The law has no figure "${figure}" on ${day}`);
    return row.value;
  };
