import type { Qualification } from "../records/qualification";

/** Part of the VAT that comes back, in percent; the rest is a part of the price. */
export function recoverableVat(
  qualification: Qualification | undefined,
  chargesVat: boolean,
): number {
  if (!chargesVat) return 0;
  if (!qualification) return 100;
  return qualification.tva_deductible ? qualification.vat_share : 0;
}
