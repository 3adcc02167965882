import type { BlockingCode } from "./blockings";

/** Stages of the work on a period, in their order. */
export const PROJECTION_STAGES = [
  "bank",
  "documents",
  "qualification",
  "reconciliation",
  "entries",
  "closing",
  "declaration",
] as const;

export type ProjectionStage = (typeof PROJECTION_STAGES)[number];

export const PROJECTION_STAGE_LABELS: Readonly<Record<ProjectionStage, string>> = {
  bank: "banque",
  documents: "pièces",
  qualification: "qualification",
  reconciliation: "rapprochement",
  entries: "écritures",
  closing: "clôture",
  declaration: "déclaration",
};

export type WorkflowFamily =
  | `company.${"identity" | "tax_setup"}`
  | `bank.${"setup" | "import_statements"}`
  | `opening_balances.${"init" | "import_fec" | "manual" | "review_open_items"}`
  | `document.${"import" | "collect" | "validate"}`
  | "workflow.resolve_documents"
  | "reconciliation.resolve"
  | "mobility.review_allowances"
  | "closing.review_checks"
  | `closing_operations.${ClosingOperation}`
  | `declaration.${"prepare" | "submit" | "revise" | "special_cases"}`
  | `declaration.service_backed.${"das2" | "decloyer" | "depot_comptes" | "revenu_dirigeant"}`
  | `period.${"reopen_decision" | "close_previous"}`
  | "regime.review_thresholds";

type ClosingOperation =
  | "post_amort"
  | "post_icne"
  | "post_prepaid"
  | "post_dividends"
  | "post_first_money"
  | "post_stock"
  | "compute_tax"
  | "compute_tva_liquidation"
  | "generate_closing"
  | "post_reversals"
  | "compute_affectation"
  | "pass_capital";

/** Something to do next, for a period or the whole company. */
export interface WorkflowAction {
  /** The same in every snapshot. */
  readonly id: string;
  readonly family: WorkflowFamily;
  readonly key?: WorkflowActionKey;
  /** Shared by actions on the same subject in several periods. */
  readonly subject_key: string;
  /** Actions of one group are alternatives of each other. */
  readonly alternative_group?: "opening_balances" | null;
  readonly title: string;
  readonly summary: string;
  readonly impact: string;
  readonly stage: ProjectionStage;
  readonly severity: "blocking" | "soft";
  readonly readiness: "ready" | "blocked" | "scheduled" | "done" | "not_applicable";
  readonly execution: {
    readonly kind: "none" | "prompt_agent";
    readonly prompt: string;
    readonly period_id: string | null;
  };
  readonly caused_by: readonly WorkflowIssue[];
  /** Ids of actions to do first. */
  readonly blocked_by: readonly string[];
  readonly unlocks: readonly string[];
  readonly due_date: string | null;
  readonly carry_forward: boolean;
  readonly business_scope: {
    readonly type: "company" | "period";
    readonly period_id: string | null;
    readonly label: string | null;
  };
  /** Higher numbers come first. */
  readonly priority: {
    readonly score: number;
    readonly urgency: number;
    readonly workflow_weight: number;
    readonly actionability: number;
    readonly materiality: number;
  };
  /** What settles it once somebody has decided on it. */
  readonly entry?: ProposedEntry;
  /** What may have to be written before it, one kind each. */
  readonly entry_choices?: readonly ProposedEntry[];
  /** Equipment to record, as far as the accounts tell of it. */
  readonly asset?: ProposedAsset;
  /** What may be said of all its pieces at once. */
  readonly answers?: SharedAnswers;
  /** "2026-10": up to which one it may be so, the last one first. */
  readonly months?: readonly string[];
  /** What lowers the tax if the owner says so. */
  readonly deductions?: readonly TaxDeduction[];
}

export interface TaxDeduction {
  /** By which the tool is told. */
  readonly name: "former_losses" | "exempt_dividends";
  readonly label: string;
  /** In euros. */
  readonly amount: number;
}

/** To a question that several pieces ask alike. */
export interface SharedAnswers {
  readonly code: BlockingCode;
  readonly choices: readonly Choice[];
}

export interface Choice {
  readonly value: string;
  readonly label: string;
}

export interface ProposedAsset {
  readonly label: string;
  readonly account_code: string;
  /** In euros. */
  readonly acquisition_amount: number;
}

/** An entry to look over, with the parameters of the tool that writes entries by hand. */
export interface ProposedEntry {
  readonly type_od: string;
  readonly date_piece: string;
  readonly libelle: string;
  readonly justification: string;
  /** The next exercise begins by taking it back. */
  readonly needs_reversal?: boolean;
  /** What was counted, or is to be; its lines follow from that. */
  readonly stock?: readonly { readonly compte: string; readonly montant: number | null }[];
  /** None where people alone know them. */
  readonly lignes?: readonly {
    /** Empty where people alone know it. */
    readonly compte: string;
    readonly third_party_id?: string;
    /** The invoice that it ends. */
    readonly document_id?: string;
    readonly debit: number | null;
    readonly credit: number | null;
  }[];
}

interface WorkflowActionKey {
  readonly scope_type: "period" | "company" | "document";
  readonly scope_id: string | null;
  readonly qualifiers: readonly { readonly key: "form" | "period"; readonly value: string }[];
}

export type IssueCode =
  | BlockingCode
  | "unreconciled_documents"
  | "unreconciled_inflows"
  | "unreconciled_outflows"
  | "statement_missing"
  | "month_missing"
  | "equipment_unbooked"
  | "cash_unexplained"
  | "former_payment"
  | "account_to_check";

/** Why an action is there. */
export interface WorkflowIssue {
  readonly code: IssueCode;
  readonly entity_ids: readonly string[];
  /** Entries that wait for approval; their pieces may have others, which another action lists. */
  readonly entry_ids?: readonly string[];
  readonly preview?: string;
  readonly examples?: readonly IssueExample[];
}

export interface IssueExample {
  readonly text: string;
  readonly entity_type?: "document" | "period" | "bank_account";
  readonly entity_id?: string;
  readonly view_name?: IssueView;
  readonly filters?: Readonly<Record<string, string>>;
  readonly subject?: IssueSubject;
}

export type IssueView =
  | "plan-comptable"
  | "balance"
  | "brouillard-comptable"
  | "grand-livre"
  | "journal"
  | "rapprochement"
  | "documents"
  | "declarations"
  | "tiers"
  | "engagements"
  | "immobilisations"
  | "factures";

/** What an example is about, so that pages can word it themselves. */
export interface IssueSubject {
  readonly kind?: "bank_transaction" | "document";
  readonly nature?: string;
  readonly nature_label?: string;
  readonly third_party?: string;
  readonly description?: string;
  readonly label?: string;
  readonly date?: string;
  readonly date_label?: string;
  readonly amount_label?: string;
  readonly direction?: "outflow" | "inflow";
  /** The statement that holds the movement. */
  readonly statement_id?: string;
}

/** An action stands in one list only. */
export interface ActionPlan {
  readonly quick_actions: readonly WorkflowAction[];
  readonly soon: readonly WorkflowAction[];
  readonly later: readonly WorkflowAction[];
  readonly watch: readonly WorkflowAction[];
  readonly blocked: readonly WorkflowAction[];
  readonly diagnostics_summary: {
    readonly total_issues: number;
    readonly hard: number;
    readonly soft: number;
    readonly missing_capabilities: readonly string[];
  };
}
