import type { PieceBlockingCode, SkippedBlocking } from "../records/blockings";
import type { CommitmentRecord } from "../records/commitments";
import type { Day } from "../records/days";
import type { CommitmentTerms } from "../records/instalments";
import type { Nature } from "../records/labels";
import type { Cents } from "../records/money";
import type { DocumentStage } from "../records/pieces";
import type { Qualification } from "../records/qualification";
import type { SourceKind } from "../records/sales-sources";

export type Stage = DocumentStage;

/** What was read from a paper, by the names of its fields. */
export type Data = Readonly<Record<string, unknown>>;

/** A piece as the rules take it; `loadPieces` reads it. */
export interface Piece {
  readonly id: string;
  readonly nature: Nature;
  readonly stage: Stage;
  readonly thirdPartyId: string | null;
  /** Whom the data named when this third party was found. */
  readonly counterparty: string | undefined;
  /** What of a purchase may be deducted; absent until the piece got so far. */
  readonly qualification: Qualification | undefined;
  readonly skipped: readonly SkippedBlocking[];
  readonly answers: Answers;
  /** The question whose answer put it aside. */
  readonly asideFor: PieceBlockingCode | undefined;
  /** Whether a fixed asset was recorded from it. */
  readonly hasAsset: boolean;
  /** The places of the lines that these are. */
  readonly recorded: readonly number[];
  readonly facts: Facts;
  /** What the paper alone says, without what was answered since. */
  readonly read: Facts;
  /** The data themselves, answers included, for rules that people write on any field. */
  readonly data: Data | null;
}

/** What somebody answered to a question of a piece; it counts while what was asked is still so. */
export interface Answer {
  readonly answer: string;
  /** Facts of the piece, and ids of others. Former versions kept none: their answers always count. */
  readonly about?: readonly string[];
  /** Ids of those that were asked about too, and are none of it. */
  readonly others?: readonly string[];
  /** By the ids of movements: what card services kept of deposits, in euros. */
  readonly kept?: Readonly<Record<string, number>> | undefined;
  /** Of second-hand goods: what they cost in euros, and the rate of the VAT on their margin in percent. */
  readonly margin?: { readonly cost: number; readonly vatRate: number };
  /** Of an invoice that a till counts: whether its customer paid there. Nothing where it doesn't say. */
  readonly paidThere?: boolean | undefined;
  /** What the piece says since then, over what was read from it. */
  readonly data?: Data;
}

/**
 * A purchase of a closed year is asked about by its date, and counted later by this answer. Equipment that
 * somebody added to a bill says, without a question, what that one bought, and the bank its rate. What was called a
 * double is known as one after the bank brought it back. Of sales that others tell too, or that were sent back, only
 * the rest counts.
 */
export type AnswerCode =
  | PieceBlockingCode
  | "counted_later"
  | "equipment_added"
  | "bank_rate"
  | "called_double"
  | "partly_told";

export type Answers = Readonly<Partial<Record<AnswerCode, Answer>>>;

/** What a piece says, read once from its extracted data. Amounts are in euros unless told. */
export type Facts =
  | InvoiceFacts
  | PayslipFacts
  | TaxNoticeFacts
  | CommitmentFacts
  | StatementFacts
  | EntryFacts
  | NoFacts;

interface Dated {
  readonly date: Day | undefined;
  readonly dueDate: Day | undefined;
  readonly label: string | undefined;
}

/** Invoices, credit notes, advances and expense notes. */
export interface InvoiceFacts extends Dated {
  readonly kind: "invoice";
  readonly side: "purchase" | "sale";
  readonly variant: "invoice" | "credit_note" | "advance" | "expense";
  readonly number: string | undefined;
  readonly sender: Party | undefined;
  readonly receiver: Party | undefined;
  /** With VAT, always above zero; undefined until a foreign piece has its rate. */
  readonly total: Cents | undefined;
  /** Net amounts and VAT; they add up to the total, unless `gap` says by how much not. */
  readonly lines: readonly AmountLine[];
  /** Total less lines, beyond what rounding explains. */
  readonly gap: Cents;
  /** The gap is VAT that no rate explains. */
  readonly isOverbilled: boolean;
  /** Places of the net amounts whose rate of VAT nothing tells. */
  readonly unrated: readonly number[];
  /** Nobody can tell by its data whether its totals know the deposit that it takes off. */
  readonly isDepositAlone: boolean;
  readonly category: string | undefined;
  /** VAT owed by the buyer: the lines bear their rate but no VAT. */
  readonly reverseCharge: boolean;
  readonly intraEu: boolean;
  readonly settlementChannel: SettlementChannel;
  /** Of sales that were added up: where, and for which days, as far as that was read. */
  readonly source: ToldSource;
  /** Of a till that takes cards and cheques too. */
  readonly paidInCash: Cents | undefined;
  /** The same till's cards, vouchers and cheques, and what it sold on account. */
  readonly paidOtherwise: Cents;
  readonly foreign: ForeignAmount | undefined;
  readonly fiscalCategories: readonly FiscalCategory[];
}

export interface ToldSource {
  readonly kind: SourceKind | undefined;
  readonly name: string | undefined;
  readonly from: Day | undefined;
  readonly until: Day | undefined;
}

/** A part of an invoice with one category and one rate of VAT. */
export interface AmountLine {
  readonly description: string | undefined;
  readonly category: string | undefined;
  readonly net: Cents;
  /** In percent; 0 for what bears no VAT. */
  readonly vatRate: number;
  readonly vat: Cents;
  /** Category of what was paid ahead, on a line that takes its deposit off. */
  readonly ordered?: string | undefined;
}

type SettlementChannel =
  "bank" | "company_cash_530" | "manager_personal_455" | "billed_later" | "unknown";

export interface Party {
  readonly name: string;
  readonly registrationNumber: string | undefined;
  readonly vatNumber: string | undefined;
  readonly country: string | undefined;
  readonly address: Readonly<Record<string, string>>;
}

export interface ForeignAmount {
  readonly currency: string;
  /** Less the deposits that it takes off. */
  readonly total: Cents;
  /** Euros for one unit of the currency. */
  readonly rate: number | undefined;
}

interface FiscalCategory {
  readonly type: string;
  readonly value: string;
}

export interface PayslipFacts extends Dated {
  readonly kind: "payslip";
  readonly employee: string | undefined;
  readonly employer: string | undefined;
  readonly gross: Cents;
  readonly employeeContributions: Cents;
  readonly employerContributions: Cents;
  readonly withheldTax: Cents;
  /** Paid ahead, and taken off now. */
  readonly advances: Cents;
  /** Of customers: the company only passes them on. */
  readonly tips: Cents;
  readonly net: Cents;
}

export interface TaxNoticeFacts extends Dated {
  readonly kind: "tax_notice";
  readonly tax: string | undefined;
  readonly authority: string | undefined;
  readonly amount: Cents;
  readonly penalties: Cents;
}

interface CommitmentFacts extends Dated {
  readonly kind: "commitment";
  readonly type: CommitmentRecord["type"];
  readonly partner: string | undefined;
  readonly terms: Omit<CommitmentTerms, "start_date">;
  /** As the contract lists them; those of a loan with what each payment holds beside capital. */
  readonly instalments: readonly LoanInstalment[];
}

export interface LoanInstalment {
  readonly date: Day;
  readonly total: Cents;
  readonly interest: Cents;
  readonly insurance: Cents;
}

export interface StatementFacts extends Dated {
  readonly kind: "statement";
  readonly bank: string | undefined;
  readonly iban: string | undefined;
  readonly operations: readonly Operation[];
}

export interface Operation {
  /** Place in the statement, from 0. */
  readonly index: number;
  readonly type: "balance" | "movement";
  readonly date: Day | undefined;
  readonly label: string;
  /** Below zero for money that left. */
  readonly amount: Cents;
  /** The same in the currency of the statement. */
  readonly printed: Cents;
  /** False for foreign money whose worth in euros is unknown. */
  readonly converted: boolean;
  /** The part of the statement that it stands in. */
  readonly poste: string;
}

/** Entries written by hand and opening balances. */
export interface EntryFacts extends Dated {
  readonly kind: "entry";
  readonly entryKind: string | undefined;
  readonly lines: readonly EntryLine[];
}

interface EntryLine {
  readonly account: string;
  readonly label: string | undefined;
  readonly debit: Cents;
  readonly credit: Cents;
  readonly thirdParty: string | undefined;
  /** Id of the invoice that it ends without a payment. */
  readonly settles: string | undefined;
}

/** Imports of other books: nothing to read from the file itself. */
interface NoFacts extends Dated {
  readonly kind: "none";
}
