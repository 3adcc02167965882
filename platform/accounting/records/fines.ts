import { plainName } from "./names";

/** By what a notice is about. A fine (6582) is no tax: it counts in the taxable profit all the same. */
export const isFine = (tax = "") => /\b(amendes?|contraventions?)\b/.test(plainName(tax));
