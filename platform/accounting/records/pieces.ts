import type { Blocking, BlockingSection, SkippedBlocking } from "./blockings";
import type { Nature } from "./labels";
import type { Qualification } from "./qualification";
import type { stages } from "./stages";

export type DocumentStage = (typeof stages)[number];

/** An invoice, a statement, an expense: one piece of the books. */
export interface DocumentRecord {
  readonly id: string;
  readonly nature: Nature;
  readonly stage: DocumentStage;
  readonly label: string | null;
  readonly doc_date: string | null;
  readonly due_date: string | null;
  readonly third_party_id: string | null;
  readonly amount: number | null;
  readonly amount_eur: number | null;
  /** Below zero when too much was paid; null while it asks for nothing, and where nobody pays anything. */
  readonly left_to_pay: number | null;
  /** It was put aside, since another piece tells the same. */
  readonly counts_elsewhere: boolean;
  readonly amount_currency: string;
  readonly original_amount: number | null;
  readonly original_currency: string | null;
  readonly booking_rate: number | null;
  readonly booking_rate_date: string | null;
  readonly booking_rate_source: string | null;
  readonly settlement_rate: number | null;
  readonly settlement_rate_date: string | null;
  readonly settlement_rate_source: string | null;
  readonly blocking_reasons: readonly Blocking[];
  readonly metadata: DocumentMetadata;
}

/** A bank statement: a piece of many movements, each with entries of its own. */
export const isStatement = (nature: unknown) => nature === "RELEVE_BANCAIRE";

/** The file of another program's entries: it stands for what was owed in them. */
export const isOfFormerBooks = (nature: unknown) => String(nature).startsWith("FEC_");

export interface DocumentMetadata {
  readonly qualification?: Qualification;
  readonly skipped_blockings?: readonly SkippedBlocking[];
  readonly rejection_reason?: string;
  /** Of the entry that settles a return on VAT, its period. */
  readonly settles?: string;
  /** Of an entry that takes another one back in the next exercise, that one's piece. */
  readonly mirrors?: string;
  /** Of the entry that takes equipment out of the books, its record. */
  readonly removes?: string;
  /** Of mileage that was claimed. */
  readonly vehicle_id?: string;
  /** What was answered, by question. */
  readonly answers?: Readonly<Record<string, unknown>>;
  /** Of pieces that came with the books of another program. */
  readonly fec_ecriture_num?: string;
  readonly fec_journal?: string;
  readonly journal_code?: string;
}

export interface SourceFileRecord {
  readonly id: string;
  readonly filename: string;
  readonly type: "PDF" | "CSV" | "IMAGE" | "FEC" | "OTHER";
  readonly storage_url: string | null;
  readonly page_count: number | null;
  readonly metadata: SourceFileMetadata;
  /** What was read in the file; its form depends on the nature. */
  readonly extract_json: Readonly<Record<string, unknown>> | null;
}

export interface SourceFileMetadata {
  /** Whether the application wrote the file itself. */
  readonly generated?: boolean;
  readonly segmentation_plan?: { readonly total_pages: number };
  readonly fec_piece_ref?: string;
  readonly fec_journal?: string;
  readonly journal_code?: string;
}

/** The file that a piece was cut out of. */
export interface SourceAttachment {
  readonly filename: string;
  readonly storage_url: string;
  readonly kind: string;
  readonly type: string;
  readonly created_at: string;
}

/** A piece that this one follows from, or that follows from it. */
export interface LinkedPiece {
  readonly id: string;
  readonly nature: Nature;
  readonly kind: "ATTACHMENT" | "CLEARING" | "REVERSAL" | "ADJUSTMENT";
  readonly stage: DocumentStage;
  readonly decision: "APPROVED" | "REJECTED" | null;
  readonly doc_date: string | null;
  readonly amount: number | null;
  readonly reversal_of_header_id: string | null;
}

/** The state of each step of the work on a piece. */
export type DocumentSections = Readonly<Record<BlockingSection, SectionState>>;

export interface SectionState {
  readonly status: "applicable" | "not_yet" | "not_applicable";
  readonly has_data: boolean;
  readonly skipped: boolean;
  readonly skipped_codes: readonly string[];
}

/** Condition in SQL on `statement`: nobody has said yet whether it is another one brought in again. */
export const mayBeTwin = `coalesce(
  statement.blocking_reasons @> '[{"code": "bank_statement_duplicate"}]', false)`;
