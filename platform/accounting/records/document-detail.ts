import type { BankAccountReference, BankTransactionRecord } from "./bank";
import type { CommitmentRecord } from "./commitments";
import type { JournalEntry } from "./entries";
import type { FixedAssetRecord } from "./fixed-assets";
import type {
  DocumentRecord,
  DocumentSections,
  LinkedPiece,
  SourceAttachment,
  SourceFileRecord,
} from "./pieces";
import type { ReconciliationGroup } from "./reconciliation";
import type { ThirdPartyRecord } from "./third-parties";

/** A piece with all that hangs on it. Every field is always sent. */
export interface DocumentDetail {
  readonly document: DocumentRecord;
  readonly source_file: SourceFileRecord | null;
  readonly third_party: ThirdPartyRecord | null;
  readonly bank_account: BankAccountReference | null;
  readonly journal_entries: readonly JournalEntry[];
  readonly bank_transactions: readonly BankTransactionRecord[];
  readonly commitments: readonly CommitmentRecord[];
  readonly fixed_assets: readonly FixedAssetRecord[];
  /** Equipment that left with this invoice. */
  readonly sold_assets: readonly Pick<FixedAssetRecord, "id" | "label">[];
  /** For a statement those of all its movements. */
  readonly reconciliation_groups: readonly ReconciliationGroup[];
  readonly source_attachments: readonly SourceAttachment[];
  readonly linked_ods: {
    readonly parents: readonly LinkedPiece[];
    readonly children: readonly LinkedPiece[];
  };
  readonly sections: DocumentSections;
}
