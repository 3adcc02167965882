import type { PeriodRecord } from "../periods/load";
import type { Day } from "../records/days";
import type {
  ProjectionStage,
  ProposedAsset,
  ProposedEntry,
  SharedAnswers,
  TaxDeduction,
  WorkflowFamily,
  WorkflowIssue,
} from "../records/workflow-actions";
import type { Matter } from "./facts";

/** An action as its family's rule tells it: what to do and why, before its place in the plan. */
export interface Draft {
  readonly family: WorkflowFamily;
  readonly stage: ProjectionStage;
  /** The same for the same work in another period. */
  readonly subject: string;
  readonly title: string;
  readonly summary: string;
  readonly impact: string;
  /** None for what concerns the company as a whole. */
  readonly period?: PeriodRecord;
  readonly form?: string;
  readonly dueDate?: Day | null;
  /** Returns and closings wait for it. */
  readonly blocking?: boolean;
  /** Nothing has to be done now, but it should be kept in view. */
  readonly watched?: boolean;
  readonly alternatives?: "opening_balances";
  readonly matters?: readonly Matter[];
  readonly entry?: ProposedEntry;
  readonly entryChoices?: readonly ProposedEntry[];
  readonly asset?: ProposedAsset;
  readonly answers?: SharedAnswers | undefined;
  readonly months?: readonly string[];
  readonly deductions?: readonly TaxDeduction[];
  /** Why it is there, with examples. */
  issues?(): readonly WorkflowIssue[];
  /** What comes first in other periods. */
  readonly before?: readonly Draft[];
  /** Whether the other action comes first. */
  waitsFor?(other: Draft): boolean;
}
