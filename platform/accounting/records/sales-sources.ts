import type { Day } from "./days";

/** What adds up a company's sales, by the kind of its papers. */
export const sourceKinds = {
  till: "Caisse",
  receipts: "Liste des encaissements",
  shop: "Boutique en ligne",
  platform: "Plateforme",
  cards: "Terminal de cartes",
  online: "Paiements en ligne",
  debits: "Prélèvements",
} as const;

export type SourceKind = keyof typeof sourceKinds;

/** Questions bear it. */
export const longestName = 80;

/** What a desk takes, and no card service nor platform. */
export const isDesk = (kind: SourceKind) => kind === "till" || kind === "receipts";

/**
 * Who may have rung up what a paper tells once more, the likeliest first. Platforms pay out by themselves, and no terminal
 * at a desk serves the shop on the net.
 */
export const heldBy: Readonly<Record<SourceKind, readonly SourceKind[]>> = {
  till: [],
  receipts: ["till"],
  shop: ["till", "receipts"],
  platform: ["till", "receipts"],
  cards: ["till", "receipts"],
  online: ["shop", "till", "receipts"],
  debits: ["till", "receipts"],
};

/** In SQL: no terminal of a till takes this money, and customers may have paid it weeks before they came. */
export const isPaidOnline = "own.kind IN ('platform', 'online', 'shop')";

/** Of the company's invoices: all, those that were paid there or by card, or none. */
export const invoicesCounted = ["all", "paid", "none"] as const;
export type InvoicesCounted = (typeof invoicesCounted)[number];

/** Deposits are in its totals on the day they are paid, or never. */
export const depositsCounted = ["counted", "apart"] as const;
export type DepositsCounted = (typeof depositsCounted)[number];

/** Another one counts the same sales, or these are others. */
export const salesShared = ["same", "other"] as const;
export type SalesShared = (typeof salesShared)[number];

/**
 * What its owner said of a till, a card service or a shop on the net: it follows from his programs, and all later papers
 * follow it. `source_says` in the database answers for a day.
 */
export interface SourceAnswer {
  /** "invoices", "deposits", or the id of another one. */
  readonly about: string;
  readonly answer: InvoicesCounted | DepositsCounted | SalesShared;
  /** From the start where it has none: he may change his program. */
  readonly since?: Day | undefined;
}

/** What can be said of the company's own invoices, of deposits, or of another one. */
export function answersTo(about: string): readonly SourceAnswer["answer"][] {
  if (about === "invoices") return invoicesCounted;
  return about === "deposits" ? depositsCounted : salesShared;
}

/** With a day, what was said before still holds for the days before it; without one it was a mistake. */
export const withAnswer = (
  told: readonly SourceAnswer[],
  answer: SourceAnswer,
): readonly SourceAnswer[] => [
  ...told.filter(
    ({ about, since = "" }) =>
      about !== answer.about || (answer.since !== undefined && since < answer.since),
  ),
  answer,
];
