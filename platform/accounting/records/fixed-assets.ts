export type DepreciationMethod = "LINEAR" | "DECLINING";

export interface FixedAssetRecord {
  readonly id: string;
  readonly label: string;
  readonly acquisition_date: string;
  readonly acquisition_amount: number;
  readonly account_code: string;
  readonly useful_life_months: number;
  readonly depreciation_method: DepreciationMethod;
  readonly residual_value: number;
  readonly source_doc_id: string | null;
  readonly status: "ACTIVE" | "DISPOSED" | "FULLY_DEPRECIATED";
  readonly disposal_date: string | null;
  readonly disposal_amount: number | null;
  readonly schedule: readonly DepreciationShare[];
}

/** What a new asset begins with, and from which amount (before tax) there is one. */
export interface FixedAssetDefaults {
  readonly depreciation_method: DepreciationMethod;
  readonly useful_life_months: number;
  /** Null for that of the law. */
  readonly capitalization_threshold: number | null;
}

export type DepreciationTerms = Omit<FixedAssetDefaults, "capitalization_threshold">;

/** Until the company says otherwise; the amount is that of the law. */
export const usualTerms: DepreciationTerms = {
  depreciation_method: "LINEAR",
  useful_life_months: 60,
};

const buildings = /^21(3(?!5)|4)/;

/** What new equipment on an account begins with: a building outlasts all else that a company buys. */
export const usualLife = (account: string, others: number): number =>
  buildings.test(account) ? 360 : others;

/** What an asset loses in one stretch of time. */
export interface DepreciationShare {
  readonly period_start: string;
  readonly period_end: string;
  readonly amount: number;
  readonly posted_header_id: string | null;
}
