import { plainName } from "./names";

/**
 * By what a notice is about. A fine (6582) is no tax: it counts in the taxable profit all the same, and so does
 * what is paid for being late.
 */
export const isFine = (tax = "") =>
  /\b(amendes?|contraventions?)\b|^(majorations?|penalites?|interets? de retard)\b/.test(
    plainName(tax),
  );
