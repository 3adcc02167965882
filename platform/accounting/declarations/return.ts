import { amountIn, type FormCell, isFilled, isUnknown } from "./cells";

/** What a declaration keeps of its forms: the values as they were prepared. */
export type Payload = Readonly<
  Record<
    string,
    Readonly<Record<string, { readonly amount: number | null; readonly text_value: string | null }>>
  >
>;

interface ReturnSummary {
  readonly payload: Payload;
  readonly lineCount: number;
  /** Above 0 to pay, below 0 to receive; none for a return without payment. */
  readonly payable: number | null;
  /** Of an annual return, the forms that hold data. */
  readonly visibleForms: readonly string[] | null;
}

/** Where a form asks money back. */
const refunds: Readonly<Record<string, string>> = { CA3: "26_TAXE", CA12: "50_TAXE", "2572": "14" };

export function summarize(
  form: { readonly code: string; readonly payable_cell: string | null },
  members: readonly string[],
  cells: readonly FormCell[],
): ReturnSummary {
  const filled = cells.filter((cell) => isFilled(cell) && cell.column !== "CHECKBOX");
  const refund = refunds[form.code];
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
    visibleForms:
      members.length > 1
        ? members.filter((member) => filled.some(({ form_code }) => form_code === member))
        : null,
  };
}
