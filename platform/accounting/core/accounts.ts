import type { Cents } from "../records/money";

/** Accounts that the rules name themselves. Those of charges and income follow from the category. */
export const accounts = {
  carriedProfit: "110",
  loan: "164",
  accruedInterest: "1688",
  supplier: "401",
  assetSupplier: "404",
  supplierAdvance: "4091",
  softwareAdvance: "237",
  equipmentAdvance: "238",
  client: "411",
  clientAdvance: "4191",
  staff: "421",
  staffAdvance: "425",
  socialSecurity: "431",
  withheldTax: "4421",
  corporateTax: "444",
  vatOwedWithinEu: "4452",
  vatToPay: "44551",
  vatCarried: "44567",
  vatAskedBack: "44583",
  vatOnAssets: "44562",
  vatOnPurchases: "44566",
  vatCollected: "44571",
  /** Of other countries, which no French return on VAT counts. */
  vatOwedAbroad: "44578",
  /** VAT that falls due with the payment waits here. */
  vatWaiting: "4458",
  otherTaxes: "447",
  partner: "455",
  dividends: "457",
  waiting: "471",
  bank: "512",
  cash: "530",
  transfers: "580",
  importDuties: "6087",
  insurance: "616",
  bankFees: "627",
  vehicleTax: "63514",
  /** What was deducted in part only, since some sales bear none. */
  vatNotDeducted: "6352",
  wages: "641",
  socialCharges: "645",
  managerContributions: "646",
  staffBenefits: "647",
  otherStaffCosts: "648",
  interest: "661",
  exchangeLoss: "656",
  exchangeGain: "756",
  servicesSold: "706",
  goodsSold: "707",
  assetSold: "757",
  assetLeft: "657",
  depreciationBack: "7811",
  otherCharges: "658",
  /** Of the state, which no tax ever takes off. */
  fines: "6582",
  /** Without any paper: added back to the taxable profit, as fines are. */
  unproven: "6589",
  otherIncome: "758",
  provisionBack: "7817",
  depreciation: "6811",
} as const;

/**
 * Other programs keep what partners lent one digit further down, and pension funds apart from URSSAF: split in
 * two, it would seem both owed and due. VAT that waits for its payment stands there on 44564 or 44574, next to
 * what is due already. Awaited bills are taken back on 408 and 418, and not below.
 */
export function ourAccount(code: string): string {
  if (code.startsWith("437")) return accounts.socialSecurity;
  if (/^445[67]4/.test(code)) return accounts.vatWaiting;
  if (/^4[01]81/.test(code)) return code.slice(0, 3);
  return code === "4551" ? accounts.partner : code;
}

/** Where the result of a year goes: more charges than income is a loss. */
export function resultAccount(balance: Cents): string {
  return balance > 0 ? "129" : "120";
}

/** What the owner pays in or takes out: a sole trader is nobody's partner. */
export function ownerAccount(company: { readonly soleTrader: boolean } | undefined): string {
  return company?.soleTrader ? "108" : accounts.partner;
}

export type Journal = "AC" | "VE" | "BQ" | "CA" | "OD" | "PA" | "AN";

/** Equipment, as a pattern. Land, shares, deposits and work in progress are never written off over years. */
export const writtenOffAccounts = "^2(0|1[2-8])";
/** Of these a lease right, a business or a licence that was bought: it keeps its value unless somebody records it. */
export const keepsValue = (account: string) => /^20[67]/.test(account);

/** Clients and suppliers, as a pattern, without advances and what isn't billed yet (408, 409, 418, 419). */
export const billedAccounts = "^4[01]($|[^89])";

/** What is awaited without a bill, as a pattern. Nobody pays it: the bill comes, and asks for the money. */
export const unbilledAccounts = "^4[01]8";

/** The accounts of its VAT. */
export const unbilledVat = { 408: "44586", 418: "44587" } as const;

/** What a year leaves to the next one to take back: bills that it awaits, what was paid ahead. */
export const accruedAccounts = ["1688", "408", "418", "428", "438", "448", "468", "486", "487"];

/** Accounts that are kept by third party, and lettered. */
export function isKeptByThirdParty(account: string): boolean {
  return /^(40|41|42|455|467)/.test(account);
}

/** Of the sales (70) those of goods, with what was taken off their price; all others are services. */
const goodsOf70 = "([1237]|9[127])";

/** In SQL. */
export const isGoodsSold = (account: string) => `${account} ~ '^70${goodsOf70}'`;
export const isServiceSold = (account: string) => `${account} ~ '^70(?!${goodsOf70})'`;

/** On land and buildings (212 to 214), or their fittings. */
const works = "(1[234]|181)";
export const isWorks = (account: string) => new RegExp(`^2${works}`).test(account);

/**
 * Goods bear VAT from their delivery; the rest are services, which bear it from their payment. What is bought
 * to be given away (6238) is goods too, and works are services.
 */
export const goods = new RegExp(`^(2(?!${works})[1-9]|60[1-3678]|6238|70${goodsOf70}|757)`);
