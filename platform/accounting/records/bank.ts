import type { Nature } from "./labels";

export interface BankAccountReference {
  readonly id: string;
  readonly label: string;
  readonly bank_name: string | null;
  readonly iban: string | null;
}

export interface BankAccountRecord extends BankAccountReference {
  readonly bic: string | null;
  /** "512" and up to five digits; the account that its movements are posted to. */
  readonly fec_account: string | null;
  readonly is_active: boolean;
  /** Its statements are asked for from then on, until the first one has come. */
  readonly open_since: string | null;
  /** First day without it: its statements are asked for until then. */
  readonly off_since: string | null;
  /** Whether invoices ask to pay there: when it is closed, another one takes its place. */
  readonly is_printed?: boolean | null;
}

/** One movement of a statement. */
export interface BankTransactionRecord {
  readonly id: string;
  readonly header_id: string | null;
  readonly accounting_header_id: string | null;
  readonly accounting_workflow_status:
    | "unposted"
    /** The opening balances hold it, or entries of another program. */
    | "taken_over"
    | "direct_posted_pending_approval"
    | "waiting_471_pending_repostable"
    | "waiting_471_approved_clearable"
    | "approved"
    | "rejected";
  /** Negative for what leaves the account. */
  readonly amount: number;
  readonly label: string;
  readonly reference: string | null;
  readonly category: string | null;
  /** Its day, by two names. */
  readonly operation_date: string | null;
  readonly value_date: string | null;
  /** Its place among the operations read in the statement, from 0. */
  readonly extract_index: number;
  readonly group_id: string | null;
  readonly metadata: {
    readonly poste?: string;
    readonly unreconciled_inflow?: { readonly status: string };
  };
  /** Its piece still has to be understood before the movement gets its entry. */
  readonly unfinished_doc_id: string | null;
  readonly clearing_doc: { readonly id: string; readonly nature: Nature } | null;
}
