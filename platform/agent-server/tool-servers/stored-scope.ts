import { recordOf } from "../../unknown";
import type { Session } from "../client/records";
import type { ToolRecord } from "./answer";

/** What a session works on, as its record holds it: the arguments that tell the tools. */
export function storedScope(
  session: Pick<Session, "metadata"> | undefined,
): Record<string, unknown> | undefined {
  const { kind, period_id } = recordOf(recordOf(session?.metadata?.tolvo).work_context);
  if (kind === "global") return { mode: "global" };
  return kind === "period" && typeof period_id === "string"
    ? { mode: "period", period_id }
    : undefined;
}

const fields = ["period_id", "label", "start_date", "end_date", "exercise_id", "period_type"];

/** The session's metadata with the scope that the tools have just taken; what others keep there stays. */
export function withScope(
  { metadata }: Session,
  answer: ToolRecord,
): Record<string, unknown> | undefined {
  const { kind } = answer;
  if (kind !== "period" && kind !== "global") return undefined;
  const period = Object.fromEntries(fields.map((field) => [field, answer[field] ?? null]));
  const work_context = kind === "global" ? { kind, label: "Global" } : { kind, ...period };
  return { ...metadata, tolvo: { ...recordOf(metadata?.tolvo), work_context } };
}
