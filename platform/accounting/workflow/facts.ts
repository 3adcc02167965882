import type { UntoldVat } from "../declarations/franchise";
import type { VatToDeduct } from "../declarations/vat-to-deduct";
import type { CarriedAccrual } from "../entries/carried-accruals";
import type { TimedBill } from "../manual-entries/prepaid-charges";
import type { HeldCapital } from "../manual-entries/proposed-entries";
import type { VatRegime } from "../periods/calendar";
import type { PeriodRecord } from "../periods/load";
import type { MissingWork } from "../periods/missing-work";
import type { FiscalSettingsRecord } from "../records/company";
import type { Day } from "../records/days";
import type { FiscalDeclarationRow } from "../records/declarations";
import type { VatPart } from "../records/given-up";
import type { Law } from "../records/law";
import type { CountedStock, HeldStock } from "../records/stock";
import type { IssueCode } from "../records/workflow-actions";

/** Something that the books lack: returns and closings wait for it. */
interface BlockingMatter extends MissingWork {
  readonly blocking: true;
}

/** A question on what is booked already, or a statement that never came. */
interface OpenMatter extends Omit<MissingWork, "kind" | "code"> {
  readonly kind: "piece" | "movement" | "statement";
  readonly code: IssueCode;
  /** In place of what its code is called. */
  readonly title?: string;
  /** Of an invoice that its customer may never pay, what comes back of its VAT as of today. */
  readonly lost?: { readonly day: Day; readonly vat: readonly VatPart[] } | null;
  /** What a platform or a card service left of the sales that it paid out. */
  readonly is_kept?: boolean;
  readonly blocking: false;
}

/** Something that waits for someone. */
export type Matter = BlockingMatter | OpenMatter;

export interface CompanyRecord {
  readonly siren: string | null;
  readonly has_address: boolean;
  readonly legal_form: string | null;
  /** A sole trader whose own name isn't known: his invoices must bear it. */
  readonly is_nameless: boolean;
  readonly creation_date: Day | null;
  readonly vehicles: number;
  /** None for a sole trader. */
  readonly capital?: HeldCapital | null;
  /** The first day with VAT of a company that was in franchise before. */
  readonly vat_since?: Day | null;
  /** None before the fiscal settings are filled in. */
  readonly regime: {
    readonly vat: VatRegime;
    readonly corporate_tax: boolean;
    readonly annual_return: "RN" | "RSI" | "MICRO" | null;
    readonly activity?: FiscalSettingsRecord["categorie_activite"] | null;
    /** Care and lessons owe no VAT, whatever they come to. */
    readonly exempt?: boolean | null;
  } | null;
}

/** What may change from one exercise to the next. */
export type ExerciseSettings = Pick<CompanyRecord, "legal_form" | "regime">;

/** The company as it was when an exercise ended, or will be. */
export function companyIn(
  { id }: Pick<PeriodRecord, "id">,
  { company, settings }: WorkFacts,
): CompanyRecord | undefined {
  return company && { ...company, ...settings.get(id) };
}

export interface Form {
  readonly code: string;
  readonly label: string;
  readonly form_type: string;
}

export interface DeclarationRecord extends FiscalDeclarationRow {
  readonly source_file_id: string | null;
}

export interface StatementRecord {
  /** Days of its first and its last movement. */
  readonly first: Day;
  readonly last: Day;
  /** Of an account's last statement, the day of the last balance that it prints. */
  readonly balance_on?: Day | null;
  /** Euros before its first movement, of an account's first statement that prints a balance. */
  readonly opens_with?: number | null;
  /** As printed, in euros; read only where months lie between it and another statement. */
  readonly balances?:
    | readonly { readonly poste: string; readonly label: string; readonly amount: number }[]
    | null;
}

export interface AccountRecord {
  readonly id: string;
  readonly label: string;
  /** Its own number in the books, if it has one. */
  readonly code?: string;
  /** First day without the account; its statements are asked for until then. */
  readonly off_since: Day | null;
  /** Its first day, as somebody said; else when it was told, if it took the place of one whose statements the books held by then. */
  readonly told_since: Day | null;
  /** Days between two movements of its last three months, at most; none where it has few. */
  readonly longest_pause?: number | null;
  /** In the order of their days. */
  readonly statements: readonly StatementRecord[];
}

/** An entry written by hand, with the piece that stands for it. */
export interface ManualEntry {
  readonly kind: string;
  readonly date: Day;
  /** Month of a mileage claim, "2026-03". */
  readonly month: string | null;
  /** Of a tax that was computed here: the profit in euros that it was computed on. */
  readonly taxed: number | null;
  /** And the tax, in euros. */
  readonly tax: number | null;
}

/**
 * Debits less credits in euros, refused entries left out. Of an exercise in work only the accounts that
 * reminders look at.
 */
export interface AccountBalance {
  readonly exercise_id: string;
  readonly account: string;
  readonly amount: number;
  /** What the exercise began with. */
  readonly opened?: number;
  /** More than that. */
  readonly moved: boolean;
  /** The part that belongs to no third party. */
  readonly nameless: number;
  /** As the chart of accounts calls it. */
  readonly name?: string | null;
  /** Of clients' deposits: their invoices came after the exercise, or are still to come. */
  readonly taken_off_later?: number | null;
}

/** Euros without VAT. */
export interface ExerciseSales {
  readonly exercise_id: string;
  readonly all: number;
  readonly services: number;
  /** First day with VAT of who outgrew the franchise in it: one of its own, or the one after it. */
  readonly franchise_ended: Day | null;
}

/** A loan that bears interest. */
export interface Loan {
  readonly label: string;
  /** On which it began and is paid back, in their order. */
  readonly days: readonly Day[];
  /** Euros of interest in what is paid on a day. */
  readonly interest: Readonly<Record<Day, number>>;
}

/** Of an open exercise whose profit depends on it. */
export interface ExerciseStock {
  readonly exercise_id: string;
  /** On its first day, where it began with goods that nobody told. */
  readonly first: readonly HeldStock[] | null;
  /** On its last day, once that is over. */
  readonly held: readonly HeldStock[] | null;
  /** What somebody counted then. */
  readonly counted: readonly CountedStock[] | null;
}

/** Everything that the plan follows from. */
export interface WorkFacts {
  readonly today: Day;
  readonly law: Law;
  /** First day without the simplified regime of VAT. */
  readonly simplifiedVatEnds: Day;
  readonly company: CompanyRecord | undefined;
  /** By the id of the exercise. */
  readonly settings: ReadonlyMap<string, ExerciseSettings>;
  readonly periods: readonly PeriodRecord[];
  /** What lies before was kept elsewhere, and came as opening balances. */
  readonly booksBegin: Day;
  readonly matters: readonly Matter[];
  /** Hard questions on periods themselves. */
  readonly questions: readonly { readonly period_id: string; readonly code: string }[];
  readonly forms: ReadonlyMap<string, Form>;
  /** Oldest first. */
  readonly declarations: readonly DeclarationRecord[];
  readonly accounts: readonly AccountRecord[];
  readonly balances: readonly AccountBalance[];
  /** Of closed exercises too. */
  readonly sales: readonly ExerciseSales[];
  /** Bank accounts whose last statement of an ended exercise says something else than the books. */
  readonly bankGaps: readonly {
    readonly exercise_id: string;
    readonly label: string;
    readonly day: Day;
    readonly told: number;
    readonly booked: number;
  }[];
  /** Equipment that is recorded with its depreciation. */
  readonly assets: readonly {
    readonly account: string;
    readonly amount: number;
    readonly bought: Day;
    /** No piece tells of it. */
    readonly paperless?: boolean;
    /** Since then the accounts hold it no more. */
    readonly gone: Day | null;
  }[];
  readonly manualEntries: readonly ManualEntry[];
  /** Euros of tax by the return of an exercise for which somebody told boxes. */
  readonly taxOwed: readonly { readonly exercise_id: string; readonly amount: number }[];
  /** Exercises whose exempt dividends somebody told. */
  readonly dividendsTold: readonly string[];
  readonly carried: readonly CarriedAccrual[];
  readonly stock: readonly ExerciseStock[];
  readonly vatToGiveBack: UntoldVat | undefined;
  readonly vatToDeduct: VatToDeduct | undefined;
  /** Firms elsewhere in the Union bought something last month. */
  readonly owesUnionStatement: boolean;
  /** VAT periods whose return has an entry that settles it. */
  readonly settledVat: readonly string[];
  readonly loans: readonly Loan[];
  /** Paid beyond an exercise that is over, where no entry has set such a charge aside. */
  readonly timedBills: readonly TimedBill[];
  /** Exercises in which a till sold services: it doesn't tell for how long. */
  readonly soldAtTill: readonly string[];
  /** Euros that notices for staff ask for, and former versions booked as taxes. */
  readonly contributionsAsTaxes: readonly {
    readonly exercise_id: string;
    readonly amount: number;
  }[];
  readonly opening: {
    /** The first exercise that is kept here begins with the balances of the one before. */
    readonly there: boolean;
    /** Another program's entries came as a whole, and newer ones can follow them. */
    readonly from_file: boolean;
    /** Debts and claims in it that no payment settled yet. */
    readonly unsettled: readonly { readonly name: string; readonly amount: number }[];
  };
  /** How many pieces each day has. */
  readonly pieces: readonly { readonly day: Day | null; readonly count: number }[];
  /** Some don't stand for former books that came along. */
  readonly hasOwnPieces: boolean;
  /** How many bank movements each day has, with and without explanation. */
  readonly movements: readonly {
    readonly day: Day | null;
    readonly is_reconciled: boolean;
    readonly count: number;
  }[];
}

/** A period with what waits in it; matters without known day belong to none. */
export interface PeriodWork {
  readonly period: PeriodRecord;
  readonly matters: readonly Matter[];
}
