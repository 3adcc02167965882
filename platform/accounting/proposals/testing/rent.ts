import type { Known, OpenMovement, PayablePiece } from "../known";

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

/** Who let the rooms. */
export const named = { party: "SCI des Quais" };

/** As much came in on another account. */
export const other: OpenMovement = {
  id: "o",
  date: "2026-03-12",
  label: "VIR",
  amount: 120,
  place: "b",
  bank: "Livret",
  waits: false,
};
export const own: OpenMovement = {
  ...other,
  id: "m",
  date: "2026-03-10",
  amount: -120,
  place: "a",
};

/** Such a movement was told before, without a piece. */
export const toldBefore: Pick<Known, "categories" | "usual"> = {
  categories: [{ category: "interets", label: "Intérêts" }],
  usual: [{ category: "interets", date: "2026-02-10", is_undone: false }],
};
