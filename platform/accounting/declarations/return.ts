import { daysBetween } from "../records/days";
import type { Law } from "../records/law";
import { amountIn, type FormCell, isFilled, isUnknown } from "./cells";
import type { Filing } from "./filing";

/** What a declaration keeps of its forms: the values as they were prepared. */
export type Payload = Readonly<
  Record<
    string,
    Readonly<Record<string, { readonly amount: number | null; readonly text_value: string | null }>>
  >
>;

export interface ReturnSummary {
  readonly payload: Payload;
  readonly lineCount: number;
  /** Above 0 to pay, below 0 to receive; none for a return without payment. */
  readonly payable: number | null;
  /** VAT that the next return takes over. */
  readonly carried: number;
  /** Of an annual return, the forms that hold data. */
  readonly visibleForms: readonly string[] | null;
}

/** Where a form asks money back. */
const refunds: Readonly<Record<string, string>> = { CA3: "26_TAXE", CA12: "50_TAXE", "2572": "14" };

/** What is carried over to the next return. */
const credits: Readonly<Record<string, string>> = { CA3: "27_TAXE", CA12: "51_TAXE" };

export function summarize(
  form: Pick<Filing, "code" | "payable_cell" | "start_date" | "end_date">,
  members: readonly string[],
  cells: readonly FormCell[],
  law: Law,
): ReturnSummary {
  const filled = cells.filter(
    (cell) => isFilled(cell) && cell.column !== "CHECKBOX" && cell.column !== "TEXT",
  );
  const refund = refunds[form.code];
  const years = Math.max(1, Math.round(daysBetween(form.start_date, form.end_date) / 30.4)) / 12;
  // The table of value added is asked of larger companies, by their turnover in twelve months.
  const isAsked = (member: string) =>
    member !== "2033E" ||
    amountIn(cells, "108", member) / years > law("value_added_sales", form.end_date);
  return {
    payload: Object.fromEntries(
      members.map((member) => [
        member,
        Object.fromEntries(
          cells
            .filter(
              ({ form_code, amount, text_value }) =>
                form_code === member && (amount !== null || text_value !== null),
            )
            .map(({ cell_ref, amount, text_value }) => [cell_ref, { amount, text_value }]),
        ),
      ]),
    ),
    lineCount: filled.length,
    payable:
      !form.payable_cell || isUnknown(cells, form.payable_cell)
        ? null
        : amountIn(cells, form.payable_cell) - (refund ? amountIn(cells, refund) : 0),
    carried: amountIn(cells, credits[form.code] ?? ""),
    visibleForms:
      members.length > 1
        ? members.filter(
            (member) =>
              member === form.code ||
              (isAsked(member) && filled.some(({ form_code }) => form_code === member)),
          )
        : null,
  };
}
