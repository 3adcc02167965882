/*
 * Holds the options for an asset's depreciation method and for its useful life, from one to ten
 * years.
 */
import { depreciationMethodLabels } from "../../../platform/accounting/records/labels";
import { counted } from "../../foundation/plural";
import { choices } from "../company/fiscal-tables";

export const DEPRECIATION_METHODS = choices(depreciationMethodLabels);

/** Useful lives on offer, in months. */
export const DURATIONS = Array.from({ length: 10 }, (_, index) => {
  // Index 2 is 3 years: the value is "36", a string, and the label ends in "(36 mois)".
  const years = index + 1;
  const months = String(years * 12);
  return { value: months, label: `${counted(years, "an")} (${months} mois)` };
});
