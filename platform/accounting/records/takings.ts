import type { Cents } from "./money";
import { plainName, plainWords } from "./names";
import { commonWords, namedBy } from "./settling";

/** What the books say of who sent money: `payer_known` in the database. */
export interface Payer {
  readonly told: "takings" | "other" | null;
  /** What the closing says of itself that counted his last payment. */
  readonly last_closing: string | null;
  /** Who bills fees or commissions. */
  readonly billers: readonly string[];
  /** Who else sends money, as the bank words it. */
  readonly others: readonly string[];
  /** What he keeps at least of a sale, as his last payouts were told: 0.015 are 1,5 %. */
  readonly kept: number | null;
  /** What bills of fees come to, were they for his payouts of that month. */
  readonly billed: readonly { readonly name: string; readonly share: number }[];
}

export const unknownPayer: Payer = {
  told: null,
  last_closing: null,
  billers: [],
  others: [],
  kept: null,
  billed: [],
};

const says = (text: string, words: RegExp) => words.test(plainWords(text));

/** "REMISE CB 0012", "REMISE DE CHEQUES", "VIR CENTRALE TITRES RESTAURANT": the bank names none of those who paid. */
export const isRemittance = (label: string) =>
  says(
    label,
    /\b(remises?|rem ?(cb|carte|chq)|encaissements? (cb|cartes?)|tpe|(titres?|tickets?|cheques?) (resto?|restaurants?|dejeuner|vacances))\b/,
  );

const vouchers =
  /\b((titres?|tickets?|cheques?|cartes?) (resto?|restaurants?|dejeuner|vacances)|edenred|pluxee|sodexo|swile|bimpli|up ?dejeuner|ancv)\b/;

/** They pay a part of what chemists, opticians and practices sell, beside the patients' own cards and cheques. */
const insurers =
  /\b(cpam\d*|cnam|ameli|msa|caisse primaire|assurance maladie|tiers payant|mutuelles?|sante|mgen|almerys|viamedis)\b/;

/** Card services and platforms that send customers. New ones come up each month: those are known by their bills. */
export const services =
  /\b(payouts?|payments|paiements|sumup|stripe|i?zettle|paypal|payplug|adyen|mollie|worldline|lyra|square(up)?|smile ?(and )?pay|sunday ?app|american express|amex|uber ?eats|deliveroo|just ?eat|too good to go|amazon|cdiscount|ebay|etsy|vinted|leboncoin|fnac|airbnb|booking|abritel|planity|treatwell|shopify)\b/;

/** The same as below, known from the books or from the bank: which closing counts these sales needs no question. */
export function isKnownToPayOut(label: string, { told, billers }: Payer): boolean {
  if (told) return told === "takings";
  return (
    isRemittance(label) ||
    billers.some((thirdParty) => namedBy(label, { thirdParty }) !== undefined)
  );
}

/**
 * Whether money comes from who pays out sales that a till or a platform counts. What the owner said of his last
 * payment weighs most.
 */
export const paysOutTakings = (label: string, payer: Payer): boolean =>
  isKnownToPayOut(label, payer) ||
  (!payer.told && (says(label, services) || says(label, vouchers)));

/** How customers paid at a till. */
export type Means = "card" | "vouchers" | "cheque" | "insurer";

export function meansOf(label: string): Means {
  if (says(label, vouchers)) return "vouchers";
  if (says(label, /\b(cheques?|chqs?)\b/)) return "cheque";
  return says(label, insurers) && !isRemittance(label) ? "insurer" : "card";
}

/** What a closing tells of its customers' payments, and what came in of them: `closing_means` in the database. */
export type ToldMeans = Readonly<Record<Exclude<Means, "insurer">, number | null>> & {
  /** No closing prints it: it is what the others leave. */
  readonly insurer?: null;
  readonly payouts: readonly { readonly label: string; readonly amount: number }[];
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
export function usualFee(label: string, { kept, billed }: Payer): number {
  const own = billed.filter(({ name }) => namedBy(label, { thirdParty: name }));
  if (own.length > 0) return mostAround(Math.max(...own.map(({ share }) => share)));
  const usual = highestFee[meansOf(label)];
  // Vouchers may have been taken for a fee before: that mustn't let more of them pass.
  return kept === null ? usual : Math.max(kept * 1.1, Math.min(usual, mostAround(kept)));
}

export const isUsualFee = (fee: Cents, sold: Cents, most = highestFee.card) =>
  fee >= 0 && fee <= sold * most;

/** They tell no closing from others, nor who paid. */
const usualWords = new Set(
  `vente ventes recette recettes releve releves recap recapitulatif journal rapport cloture etat total mensuel
  mensuelle mois semaine jour journee client clients clientele passage payout payouts paiement paiements payments virement vir
  versement versements encaissement encaissements remise remises cb carte cartes especes cheque cheques bancaire
  bancaires paye payee payes payees regle reglee regles reglees verse versee verses versees sepa solde frais
  commission commissions ref scan photo img image document pdf jpg jpeg png csv de du en et la le au janvier fevrier
  mars avril mai juin juillet aout septembre octobre novembre decembre janv fevr avr juil sept oct nov dec`.split(
    /\s+/,
  ),
);

/** The words of a text that may name one till, service or platform among others. */
export const signsOf = (text: string | null | undefined) =>
  plainName((text ?? "").replaceAll(".", " "))
    .split(" ")
    .filter((word) => /^(z|\p{L}{2,})$/u.test(word))
    .filter((word) => !usualWords.has(word) && !commonWords.has(word));

/** Whether a closing bears the name of who sent money. */
export const isNamedBy = (label: string, says: string | null | undefined) => {
  const signs = signsOf(says);
  return signsOf(label).some((sign) => signs.includes(sign));
};
