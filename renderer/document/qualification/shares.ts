import type { DocumentRecord } from "../../../platform/accounting/records/pieces";
import type { Qualification } from "../../../platform/accounting/records/qualification";
import { amountCents } from "../../ledger/records/amounts";
import { parseTypedNumber } from "../../tables/amount";

/** Rates up to 1 are parts of one, and 1 is the whole. A home office may count for 12.5 %. */
export const percentOf = (rate: number) => (rate <= 1 ? Math.round(rate * 10_000) / 100 : rate);

/** What of a purchase is a charge; a bill of several kinds is only divided by the books. */
export function shares(
  { amount }: Pick<DocumentRecord, "amount">,
  known: Pick<Qualification, "parts" | "deductible_amount" | "non_deductible_amount">,
  rate: string | undefined,
): { readonly deductible: number | null; readonly rest: number | null } {
  const percent = rate === undefined ? undefined : parseTypedNumber(rate || "0");
  if (known.parts?.length || percent === undefined || amount === null) {
    return { deductible: known.deductible_amount, rest: known.non_deductible_amount };
  }
  const cents = amountCents(amount);
  const deductible = Math.round((cents * percent) / 100);
  return { deductible: deductible / 100, rest: (cents - deductible) / 100 };
}
