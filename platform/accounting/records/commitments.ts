/** A lease, a loan, a guarantee: what the company will have to pay. */
export interface CommitmentRecord {
  readonly id: string;
  readonly type: "LEASE" | "LOAN" | "GUARANTEE" | "OTHER";
  readonly label: string;
  readonly start_date: string;
  readonly end_date: string | null;
  readonly third_party_id: string | null;
  readonly source_doc_id: string | null;
  readonly frequency: "MONTHLY" | "QUARTERLY" | "SEMIANNUAL" | "ANNUAL" | "ONE_TIME" | null;
  readonly period_amount: number | null;
  readonly total_amount: number;
  readonly status: "ACTIVE" | "COMPLETED" | "CANCELLED";
  /** The same list under both names. */
  readonly schedule: readonly Instalment[];
  readonly echeances: readonly Instalment[];
}

export interface Instalment {
  readonly due_date: string;
  readonly amount: number;
  readonly paid_at: string | null;
}
