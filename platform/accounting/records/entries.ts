/** An entry of the books with its lines. */
export interface JournalEntry {
  readonly header: EntryHeader;
  readonly lines: readonly EntryLine[];
}

export interface EntryHeader {
  readonly id: string;
  /** Null as long as nobody decided. */
  readonly decision: "APPROVED" | "REJECTED" | null;
  /** The movement that it records, if any. */
  readonly source_txn_id: string | null;
  /** The entry that it takes back, if any. */
  readonly reversal_of_header_id: string | null;
  readonly journal_code: string;
  readonly label: string;
  readonly entry_date: string;
  readonly ecriture_num: string | null;
  readonly total_debit: number;
  readonly total_credit: number;
}

export interface EntryLine {
  readonly id: string;
  readonly account_code: string;
  readonly account_label: string;
  readonly label: string;
  readonly debit: number;
  readonly credit: number;
  readonly third_party_name: string | null;
}
