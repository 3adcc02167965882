import type { NamedBy } from "./bank-texts";
import type { BlockingCode } from "./blockings";
import type { Nature } from "./labels";
import type { DocumentStage } from "./pieces";

/** Ways of settling that screens show apart; an ordinary group has none. */
export type ReconciliationMode =
  | "TXN_TO_TXN"
  | "SETTLEMENT_455"
  | "CASH_530"
  | "PAYMENT_455"
  | "PAID_BY_INSURER"
  | "LOST_DOC"
  | "PERSONAL_455"
  | "WAITING_471"
  | "ENGAGEMENT";

/** Where money came from: the bank, the till, the owner, or an insurer who paid for the company. */
export type MoneySource = "BANK" | "CASH" | "CCA" | "INSURER";

/** What a movement, or money outside of the bank, settles. */
export interface ReconciliationGroup {
  readonly id: string;
  readonly txn_id: string | null;
  readonly source_kind: MoneySource;
  readonly decision: "APPROVED" | "PROPOSED";
  readonly transaction: {
    readonly date: string | null;
    readonly label: string;
    readonly amount: number;
    readonly reference: string | null;
    readonly statement_id: string;
    readonly statement_label: string;
  } | null;
  readonly bank_account: { readonly bank_name: string | null; readonly iban: string | null } | null;
  /** Of a transfer between own accounts: where the other side stands. */
  readonly paired_bank: string | null;
  /** On which the books keep the owner's money: sole traders are nobody's partner. */
  readonly owner_account: "455" | "108";
  readonly items: readonly ReconciliationItem[];
  /** The approved entry that rests on it, and how many go with that: until it is taken back nothing changes here. */
  readonly booked: { readonly header_id: string; readonly count: number } | null;
  readonly metadata: {
    readonly mode?: ReconciliationMode;
    readonly direct_category?: string;
    readonly settlement_type?: string;
    readonly engagement_type?: string;
    readonly is_direct?: boolean;
    readonly lost_document?: boolean;
    readonly paired_txn_id?: string;
    readonly justification?: string;
    /** ISO day, as told of money outside of the bank. */
    readonly paid_on?: string;
  };
  readonly clearing_doc: ClearingDocument | null;
  readonly clearing_doc_id: string | null;
  readonly adjustment_doc_id: string | null;
}

export interface ReconciliationItem {
  readonly id: string;
  readonly item_no: number;
  readonly role: string;
  readonly amount: number;
  readonly doc_id: string | null;
  readonly doc_label: string | null;
  readonly is_current_document: boolean;
  /** Money that came back, or went back, for a piece. */
  readonly gives_back: boolean;
  /** What nobody told of its movement, and is open with the third party of this piece. */
  readonly untold: number;
  /** A credit note among the invoices that a movement paid. */
  readonly is_taken_off: boolean;
  readonly original_amount: number | null;
  readonly original_currency: string | null;
  readonly exchange_rate: number | null;
  readonly metadata: {
    readonly direct_category?: string;
    readonly paired_txn_id?: string;
    /** Whose debt it was, where a piece holds those of many: the opening balances. */
    readonly third_party_id?: string;
    readonly account?: string;
  };
}

/** The piece that carries a settlement into the books. */
export interface ClearingDocument {
  readonly id: string;
  readonly nature: Nature;
  readonly stage: DocumentStage;
  readonly blocking_reasons: readonly { readonly code: BlockingCode }[];
  readonly lignes: readonly {
    readonly account_code: string;
    readonly label: string;
    readonly debit: number;
    readonly credit: number;
  }[];
}

/** A movement that may settle a piece. */
export interface SettlementCandidate {
  readonly txn_id: string;
  readonly label: string;
  readonly value_date: string;
  readonly amount_eur: number;
  /** Signed gap to the piece. */
  readonly diff: number;
  readonly exact: boolean;
  readonly evidence_ok: boolean;
  readonly told_by?: NamedBy;
  /** The bank writes a name that the books don't know: it may be somebody else's. */
  readonly names_another?: true;
  /** Set where the third party paid, or got, more than it was for: ids of what it settles so far. */
  readonly credit_items?: readonly string[];
  /** Set while the movement waits for its piece on 471, the suspense account. */
  readonly regularizable_group_id?: string;
  readonly regularizable_mode?: "WAITING_471";
}

export interface DirectCategory {
  readonly category: string;
  readonly label: string;
  /** Only for money that comes in, or that goes out. */
  readonly side?: "IN" | "OUT";
  /** What it is for, where names alone mislead. */
  readonly meaning?: string;
}
