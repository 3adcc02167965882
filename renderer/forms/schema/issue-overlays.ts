import type { Blocking } from "../../../platform/accounting/records/blockings";
import type { Tone } from "../../kit/tone";
import { formattedError, type ParsedBlockingError, parsedBlockingErrors } from "./blocking-errors";
import { blockingDisplayMessage, blockingDisplayTitle } from "./blocking-text";
import { distinctPaths, draftPathKey, type FieldPath, hasPathOverlap } from "./field-path";

/** One message of a question, on the field that it concerns, or on none. */
interface IssueOverlay {
  readonly id: string;
  readonly code: Blocking["code"];
  readonly severity: Extract<Tone, "critical" | "warning">;
  readonly target?: FieldPath;
  readonly message: string;
  readonly expected?: unknown;
  readonly actual?: unknown;
}

export const buildIssueOverlaysFromBlockings = (
  blockings: readonly Blocking[],
): readonly IssueOverlay[] => blockings.flatMap(overlaysOf);

function overlaysOf(blocking: Blocking, index: number): readonly IssueOverlay[] {
  const { code, details, created_at = index } = blocking;
  const errors = parsedBlockingErrors(blocking);
  const told = blocking.resolution_schema?.targets ?? details?.targets ?? [];
  const targets = distinctPaths(
    [...told, ...errors.flatMap(({ path }) => (path ? [path] : []))].filter(
      (path) => path.length > 0,
    ),
  );
  const id = `${code}:${created_at}`;
  const common = {
    code,
    severity: blocking.kind === "hard" ? "critical" : "warning",
    expected: details?.expected,
    actual: details?.actual,
  } as const;
  const general = blockingDisplayMessage(blocking) ?? blockingDisplayTitle(blocking);

  if (targets.length === 0) {
    return [{ ...common, id, message: errors[0] ? formattedError(errors[0]) : general }];
  }
  return targets.flatMap((target, place) =>
    messagesFor(target, errors, general).map((message, turn) => ({
      ...common,
      id: [id, draftPathKey(target), place, turn].join(":"),
      target,
      message,
    })),
  );
}

function messagesFor(
  target: FieldPath,
  errors: readonly ParsedBlockingError[],
  general: string,
): readonly string[] {
  const isNamed = ({ path }: ParsedBlockingError) =>
    path && draftPathKey(path) === draftPathKey(target);
  const own = errors
    .filter(({ path }) => path && hasPathOverlap(path, target))
    // Beside its own field, a message needn't name it.
    .map((error) => (isNamed(error) ? error.message : formattedError(error)).trim());
  return own.length > 0 ? [...new Set(own)] : [general];
}

/** Messages by the key of their field, each once. */
export function buildMessagesByPathFromIssueOverlays(
  overlays: readonly IssueOverlay[],
): ReadonlyMap<string, readonly string[]> {
  const messages = new Map<string, string[]>();
  for (const { target, message } of overlays) {
    if (!target) continue;
    const key = draftPathKey(target);
    const there = messages.get(key) ?? [];
    if (!there.includes(message)) messages.set(key, [...there, message]);
  }
  return messages;
}

export const collectIssueTargets = (overlays: readonly IssueOverlay[]): readonly FieldPath[] =>
  distinctPaths(overlays.flatMap(({ target }) => (target ? [target] : [])));
