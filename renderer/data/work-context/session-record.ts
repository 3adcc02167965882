import { type Fields, isRecord, recordOf } from "../../foundation/values";
import type { WorkContext } from "./work-context";

/** The work context as a session's metadata hold it on the agent server. */
type StoredWorkContext =
  | { readonly kind: "global"; readonly label: string }
  | {
      readonly kind: "period";
      readonly period_id: string;
      readonly label: string;
      readonly start_date: string | null;
      readonly end_date: string | null;
      readonly exercise_id: string | null;
      readonly period_type: string | null;
    };

const textOf = (value: unknown) => (typeof value === "string" && value ? value : null);

function encodeTolvoSessionWorkContext(context: WorkContext): StoredWorkContext {
  if (context.kind === "global") return { kind: "global", label: context.label ?? "Global" };
  return {
    kind: "period",
    period_id: context.periodId,
    label: context.label ?? context.periodId,
    start_date: context.startDate ?? null,
    end_date: context.endDate ?? null,
    exercise_id: context.exerciseId ?? null,
    period_type: context.periodType ?? null,
  };
}

/** The session's metadata with this work context; what others keep there stays. */
export function mergeTolvoSessionWorkContextMetadata(
  metadata: Fields | undefined,
  context: WorkContext,
): Record<string, unknown> {
  const work_context = encodeTolvoSessionWorkContext(context);
  return { ...metadata, tolvo: { ...recordOf(metadata?.tolvo), work_context } };
}

export function decodeTolvoSessionWorkContextMetadata(metadata: unknown): WorkContext | null {
  if (!isRecord(metadata) || !isRecord(metadata.tolvo)) return null;
  const stored = metadata.tolvo.work_context;
  if (!isRecord(stored)) return null;
  if (stored.kind === "global") return { kind: "global", label: textOf(stored.label) ?? "Global" };
  const periodId = textOf(stored.period_id);
  if (stored.kind !== "period" || !periodId) return null;
  return {
    kind: "period",
    periodId,
    label: textOf(stored.label) ?? periodId,
    startDate: textOf(stored.start_date),
    endDate: textOf(stored.end_date),
    exerciseId: textOf(stored.exercise_id),
    periodType: textOf(stored.period_type),
  };
}

interface ContextSession {
  readonly id: string;
  readonly parentID?: string;
  readonly metadata?: unknown;
}

type SessionWorkContextState =
  | { readonly status: "resolved"; readonly context: WorkContext }
  /** A session that the answer hangs on isn't loaded yet. */
  | { readonly status: "pending" }
  | { readonly status: "missing" };

/**
 * The work context of a session, its own or that of its nearest ancestor. A whole-company context in
 * metadata gives way to any other above it: every new session begins with one.
 */
export function resolveTolvoSessionWorkContextState(input: {
  readonly sessionId?: string;
  readonly sessions?: readonly ContextSession[];
}): SessionWorkContextState {
  const sessions = new Map(input.sessions?.map((session) => [session.id, session]));
  const visited = new Set<string>();
  let global: WorkContext | undefined;
  let id = input.sessionId;

  while (id && !visited.has(id)) {
    visited.add(id);
    const session = sessions.get(id);
    if (!session) return { status: "pending" };
    const context = decodeTolvoSessionWorkContextMetadata(session.metadata);
    if (context?.kind === "period") return { status: "resolved", context };
    if (context) global ??= context;
    id = session.parentID;
  }
  return global ? { status: "resolved", context: global } : { status: "missing" };
}
