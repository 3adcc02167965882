import type { Qualification, QualifiedPart } from "../records/qualification";
import { chargesFrenchVat } from "../records/third-parties";
import type { InvoiceFacts } from "./facts";

type Counted = Omit<QualifiedPart, "category">;

/** Readers take 1 for the whole, so that one percent is kept as 0.01, and less below that. */
export const inPercent = (kept: number) => (kept <= 0.01 ? kept * 100 : kept);

/** The part of a purchase that concerns the company, in percent. */
export function percentOf(qualification: Qualification): number {
  const { deduction_mode, rate, deductible_amount, non_deductible_amount } = qualification;
  if (deduction_mode === "rate") return rate === null ? 100 : inPercent(rate);
  const whole = (deductible_amount ?? 0) + (non_deductible_amount ?? 0);
  return whole === 0 ? 100 : (100 * (deductible_amount ?? 0)) / whole;
}

/** How much of a kind of expense counts; each may have a rule of its own on one bill. */
export function countedOf(
  qualification: Qualification | undefined,
  category: string | undefined,
): Counted {
  if (!qualification) return { deduction_mode: "rate", rate: 100, vat_share: 100 };
  const { deduction_mode } = qualification;
  return (
    qualification.parts?.find((part) => part.category === category) ?? {
      deduction_mode,
      rate: percentOf(qualification),
      vat_share: qualification.tva_deductible ? qualification.vat_share : 0,
    }
  );
}

/**
 * Part of the VAT on a kind of expense that comes back, in percent; the rest is a part of the price.
 * What another country charged never does.
 */
export function recoverableVat(
  { sender, lines }: InvoiceFacts,
  qualification: Qualification | undefined,
  category: string | undefined,
  chargesVat: boolean,
): number {
  const isForeign = !chargesFrenchVat(sender) && lines.some(({ vat }) => vat !== 0);
  return chargesVat && !isForeign ? countedOf(qualification, category).vat_share : 0;
}
