import type { Day } from "./days";

/** Of the company's invoices: all, those that were paid there or by card, or none. */
export const invoicesCounted = ["all", "paid", "none"] as const;

/**
 * What the owner said of a till, a card service or a shop on the net: which invoices its sales hold too. Its third party
 * keeps it as `metadata.counts_invoices`, and `counts_invoices` in the database answers for a day.
 */
export interface CountsInvoices {
  readonly which: (typeof invoicesCounted)[number];
  /** From the start where it has none: he may change his program. */
  readonly since?: Day | undefined;
  /** Which one it is, where several share "Clients de passage": "caisse", "sumup". */
  readonly says?: string | undefined;
}

/**
 * What the owner said of the statements of a card service, a platform or a collector: their third party keeps it as
 * `metadata.in_till`.
 */
export interface InTill {
  /** The till counts the same sales, or these are others. */
  readonly answer: (typeof inTillAnswers)[number];
  /** The words of one of them: several services may share "Clients de passage". */
  readonly says: string;
  /** From the start where it has none. */
  readonly since?: Day | undefined;
}

export const inTillAnswers = ["same", "keep"] as const;

/** With a day, what was said before still holds for the days before it; without one it was a mistake. */
export const withAnswer = <One extends { readonly since?: Day | undefined }>(
  told: readonly One[],
  answer: One,
  isOfSame: (one: One) => boolean,
): readonly One[] => [
  ...told.filter(
    (one) => !isOfSame(one) || (answer.since !== undefined && (one.since ?? "") < answer.since),
  ),
  answer,
];
