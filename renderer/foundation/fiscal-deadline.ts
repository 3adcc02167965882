/** A return to file or a tax to pay, stored or expected by the rules. */
export interface FiscalDeadline {
  readonly id: string;
  readonly form_code: string;
  readonly label: string;
  readonly due_date: string;
  readonly prep_date: string;
  readonly prep_offset_days: number;
  readonly period_id: string;
  /** As the calendar names it: "Exercice 2026", "TVA mars 2026". */
  readonly period_label: string;
  readonly period_start: string;
  readonly period_end: string;
  /** "ASKED" while its owner hasn't said whether somebody else filed it, "TO_CORRECT" if it was filed with other figures. */
  readonly status: string;
}
