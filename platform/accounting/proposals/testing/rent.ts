import type { PayablePiece } from "../known";

/** The rent leaves the bank. */
export const movement = {
  id: "m",
  amount: -120,
  label: "PRLV SCI DES QUAIS",
  operation_date: "2026-03-10",
};

/** What it may have paid: a bill of 120 €, unless told otherwise. */
export const piece = (id: string, more: Partial<PayablePiece>): PayablePiece => ({
  id,
  nature: "FACTURE_FOURNISSEUR",
  date: "2026-03-01",
  party: null,
  number: null,
  file: null,
  category: null,
  open: 120,
  is_foreign: false,
  is_overpaid: false,
  sign: -1,
  paid: 0,
  items: [],
  ...more,
});
