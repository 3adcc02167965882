import { isDeepStrictEqual } from "node:util";
import type { Row, RowChange } from "../core/recorded";
import {
  type Blocking,
  type BlockingCode,
  blockingPhase,
  type SkippedBlocking,
} from "../records/blockings";

interface BlockedEntity {
  readonly entityType: "document" | "period";
  readonly entityId: string;
}

export interface AddedBlocking extends BlockedEntity {
  readonly blocking: Blocking;
}

interface EndedBlocking extends AddedBlocking {
  /** Answered by someone, put aside, or gone with the data that raised it. */
  readonly outcome: "resolved" | "skipped" | "lifted";
}

export interface BlockingChanges {
  readonly ended: readonly EndedBlocking[];
  readonly added: readonly AddedBlocking[];
  /** Skipped earlier, asked again now. */
  readonly reopened: readonly (BlockedEntity & { readonly code: BlockingCode })[];
}

/** `answered` is the code that the action was asked to resolve, if any. */
export function blockingChanges(
  changes: readonly RowChange[],
  answered: string | undefined,
): BlockingChanges {
  const ended: EndedBlocking[] = [];
  const added: AddedBlocking[] = [];
  const reopened: BlockingChanges["reopened"][number][] = [];
  for (const change of changes) {
    if ((change.table !== "document" && change.table !== "period") || change.op === "delete")
      continue;
    const entity = { entityType: change.table, entityId: change.id } as const;
    const before = change.op === "update" ? change.before : {};
    const open = blockingsOf(before);
    const left = blockingsOf(change.after);
    const skipped = skippedCodes(change.after);
    const putAside = newlySkipped(before, change.after);
    for (const blocking of without(open, left)) {
      const { code } = blocking;
      if (putAside.has(code)) ended.push({ ...entity, blocking, outcome: "skipped" });
      else if (code === answered) ended.push({ ...entity, blocking, outcome: "resolved" });
      else if (!isStillTrue(blocking, left, change.after.stage)) {
        ended.push({ ...entity, blocking, outcome: "lifted" });
      }
    }
    for (const blocking of without(left, open)) added.push({ ...entity, blocking });
    for (const code of skippedCodes(before)) {
      if (!skipped.has(code)) reopened.push({ ...entity, code });
    }
  }
  return { ended, added, reopened };
}

/** Whether a piece was paid and whether its entries are right is asked at the same time. */
function stepOf({ section }: Blocking): number {
  return ["validation", "qualification"].indexOf(blockingPhase(section)) + 1 || 3;
}

/**
 * Whether a question only went out of sight: a piece that went back a step is asked that step's
 * questions first, and one that was approved while unpaid is left so.
 */
function isStillTrue(blocking: Blocking, left: readonly Blocking[], stage: unknown): boolean {
  if (left.some((other) => stepOf(other) < stepOf(blocking))) return true;
  return stage === "done" && unpaid.has(blocking.code);
}

const unpaid: ReadonlySet<BlockingCode> = new Set([
  "no_match",
  "ambiguous_match",
  "partial_payment",
  "payment_method_undetermined",
]);

function without(blockings: readonly Blocking[], others: readonly Blocking[]): Blocking[] {
  return blockings.filter(({ code }) => !others.some((other) => other.code === code));
}

function blockingsOf(row: Row): readonly Blocking[] {
  return (row.blocking_reasons as readonly Blocking[] | null | undefined) ?? [];
}

const skipsOf = ({ metadata }: Row): readonly SkippedBlocking[] =>
  (metadata as { skipped_blockings?: readonly SkippedBlocking[] } | undefined)?.skipped_blockings ??
  [];

const skippedCodes = (row: Row): ReadonlySet<BlockingCode> =>
  new Set(skipsOf(row).map(({ code }) => code));

/** One that was put aside before, and asked again since, may be answered now. */
function newlySkipped(before: Row, after: Row): ReadonlySet<BlockingCode> {
  const known = skipsOf(before);
  const added = skipsOf(after).filter((one) => !known.some((old) => isDeepStrictEqual(old, one)));
  return new Set(added.map(({ code }) => code));
}
