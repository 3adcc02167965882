/*
 * Names fiscal forms for display. Codes are trimmed and uppercased before the lookup, so " ca3 "
 * finds CA3; for short and group labels an unknown code stands for itself and an absent one gives
 * an empty text.
 */
import {
  FISCAL_FORM_DISPLAY,
  type FiscalForm,
  formTarget,
} from "../../../platform/accounting/records/fiscal-forms";

type Code = string | null | undefined;

const normalizeFiscalFormCode = (code: Code): string => (code ?? "").trim().toUpperCase();

/**
 * Counts the table's own keys, not what objects inherit.
 */
const formOf = (code: string): FiscalForm | undefined =>
  Object.hasOwn(FISCAL_FORM_DISPLAY, code) ? FISCAL_FORM_DISPLAY[code] : undefined;

export function getFiscalFormShortLabel(code: Code): string {
  const known = normalizeFiscalFormCode(code);
  return formOf(known)?.short ?? known;
}

export function getFiscalFormGroupLabel(code: Code): string {
  const known = normalizeFiscalFormCode(code);
  return formOf(known)?.group ?? known;
}

export function getFiscalFormActionTargetLabel(code: Code): string {
  return formTarget(normalizeFiscalFormCode(code));
}

/**
 * Absent codes yield "", which the filter drops; the set keeps the first of equal groups.
 */
export const summarizeFiscalFormCodes = (codes: readonly Code[]): string[] => [
  ...new Set(codes.map(getFiscalFormGroupLabel).filter(Boolean)),
];
