import {
  isOfService,
  isOfTreasury,
  isRemittance,
  type Means,
  meansOf,
  namedBy,
} from "./bank-texts";
import type { Cents } from "./money";

/** What the books say of who sent money: `payer_known` and `other_senders` in the database. */
export interface Payer {
  readonly told: "takings" | "other" | null;
  /** What the closing says of itself that counted his last payment. */
  readonly last_closing: string | null;
  /** Who bills fees or commissions. */
  readonly billers: readonly string[];
  /** Who else sends money, as the bank words it. */
  readonly others: readonly string[];
  /** What he usually keeps of a sale, as his last payouts were told: 0.015 are 1,5 %. */
  readonly kept: number | null;
  /** What bills of fees come to, were they for his payouts of that month. */
  readonly billed: readonly { readonly name: string; readonly share: number }[];
  /** His fees leave the account by themselves: he pays out all that was sold. */
  readonly debits: boolean;
  /** Days from a sale until his money, at the least: invoices of fewer days before a payout came with his next one. */
  readonly delay?: number | null;
  /** And at the most, as nearly all of those that he paid out took. */
  readonly slowest?: number | null;
  /** How those paid whose money he sends, where his bills tell it and the bank doesn't. */
  readonly means?: Means;
}

export const unknownPayer: Payer = {
  told: null,
  last_closing: null,
  billers: [],
  others: [],
  kept: null,
  billed: [],
  debits: false,
};

export const meansBy = (label: string, { means }: Pick<Payer, "means">): Means =>
  means ?? meansOf(label);

/** The same as below, known from the books or from the bank: which closing counts these sales needs no question. */
export function isKnownToPayOut(label: string, { told, billers, means }: Payer): boolean {
  if (told) return told === "takings";
  return (
    means !== undefined ||
    isRemittance(label) ||
    // "DDFIP DU MORBIHAN" bears the name of a bank there.
    (!isOfTreasury(label) &&
      billers.some((thirdParty) => namedBy(label, { thirdParty }) !== undefined))
  );
}

/**
 * Whether money comes from who pays out sales that a till or a platform counts. What the owner said of his last
 * payment weighs most.
 */
export const paysOutTakings = (label: string, payer: Payer): boolean =>
  isKnownToPayOut(label, payer) ||
  (!payer.told && (isOfService(label) || meansOf(label) === "vouchers"));

/** Whether it may be what customers with invoices paid by card: no till or platform counts what he paid out before. */
export const paysOutInvoices = (label: string, payer: Payer): boolean =>
  payer.told !== "takings" &&
  (payer.kept !== null || paysOutTakings(label, { ...payer, told: null }));

/** What a closing tells of its customers' payments, and what came in of them: `closing_means` in the database. */
export type ToldMeans = Readonly<Record<Exclude<Means, "insurer">, number | null>> & {
  /** No closing prints it: it is what the others leave. */
  readonly insurer?: null;
  /** "En compte", to be billed. */
  readonly later?: number | null;
  readonly payouts: readonly (Pick<Payer, "means"> & {
    readonly label: string;
    readonly amount: number;
  })[];
};

/** What is kept of a sale, at most, by whoever isn't known better. */
const highestFee: Readonly<Record<Means, number>> = {
  card: 0.035,
  vouchers: 0.05,
  cheque: 0,
  insurer: 0,
};

const mostAround = (share: number) => share * 1.25 + 0.005;

/** The same of this one: its share differs from week to week, with the cards that customers pay by. */
export function usualFee(label: string, payer: Payer): number {
  const { kept, billed } = payer;
  const own = billed.filter(({ name }) => namedBy(label, { thirdParty: name }));
  // Where a month's statement is missing, its bill seems to take most of the few payouts that are there.
  const shares = own.map(({ share }) => share).toSorted((a, b) => a - b);
  const billedShare = shares[Math.floor((shares.length - 1) / 2)];
  const usual = highestFee[meansBy(label, payer)];
  // A platform's first bill is for few of its payouts.
  const commission = kept !== null && kept > usual ? kept : 0;
  if (billedShare !== undefined) return mostAround(Math.max(billedShare, commission));
  // Vouchers may have been taken for a fee before: that mustn't let more of them pass.
  return kept === null ? usual : Math.max(kept * 1.1, Math.min(usual, mostAround(kept)));
}

export const isUsualFee = (fee: Cents, sold: Cents, most = highestFee.card) =>
  fee >= 0 && fee <= sold * most;
