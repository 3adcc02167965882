import { plainWords } from "../records/names";
import type { Movement, SuretyMove } from "./known";
import { nameTheSame } from "./same-name";

/** Banks take a fee for their guarantee under the words that they have for what is pledged for it: only that is round. */
export const isGuaranteesFee = ({ label, amount }: Pick<Movement, "label" | "amount">) =>
  amount < 0 &&
  !Number.isInteger(amount / 10) &&
  /\b(caution|garantie) bancaire\b/.test(plainWords(label));

/**
 * Whether it is the company's own deposit that comes back, or a customer's that goes back to him: both bear the words
 * with which they came, so that only the way of the first one tells.
 */
export const isReturnedSurety = (
  moves: readonly SuretyMove[],
  { label, amount, operation_date: day }: Pick<Movement, "label" | "amount"> & Partial<Movement>,
) =>
  moves.some(
    (one) =>
      one.amount * amount < 0 &&
      Math.abs(one.amount) >= Math.abs(amount) &&
      (one.date ?? "") <= (day ?? "") &&
      (one.label === label || nameTheSame(one.label, label)),
  );
