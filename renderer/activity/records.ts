import type { BlockingCode } from "../../platform/accounting/records/blockings";
import type { Day } from "../../platform/accounting/records/days";
import type { ActivityTypology } from "./events/typologies";

/** A call of the agent that changed the books, as it can be taken back. */
export interface BookChange {
  readonly correlationId: string;
  readonly periodId: string | null;
}

/** An open question that the agent's work left on a piece or a period, or settled. */
export interface ActivityEffect {
  readonly kind: "added" | "resolved";
  readonly entityId: string;
  readonly code: BlockingCode;
  /** Somebody has settled it since. */
  readonly isAnswered?: boolean;
}

/** How work ended, the worst first. */
export const tones = ["critical", "warning", "success", "neutral"] as const;
export type ActivityTone = (typeof tones)[number];

/** What became of one record of the books. */
export interface ActivityFact {
  readonly text: string;
  /** What it opens, where the event opens something else. */
  readonly target?: string | undefined;
}

/** All that the agent did to one piece, payment or return in a session, as people would say it. */
export interface ActivityEvent {
  readonly key: string;
  /** On which it was done last; older records don't know. */
  readonly day: Day;
  readonly typology: ActivityTypology;
  /** Name of the record. */
  readonly title: string;
  /** "Pièce importée, annotée" */
  readonly done: string;
  /** What else is known of the record: whom it concerns, its amount. */
  readonly detail?: string | undefined;
  /** How its last call left it, beside its open questions. */
  readonly tone: ActivityTone;
  /** "document://…", "declaration://…" or "file://…". */
  readonly target?: string | undefined;
  /** Why the agent did it, each reason once. */
  readonly reasons: readonly string[];
  readonly facts: readonly ActivityFact[];
  readonly effects: readonly ActivityEffect[];
  /** The calls that did it, the last one at the end. */
  readonly changes: readonly BookChange[];
  /** All of them were taken back. */
  readonly isUndone?: boolean;
}
