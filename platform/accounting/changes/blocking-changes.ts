import type { Row, RowChange } from "../core/recorded";
import type { Blocking, BlockingCode, SkippedBlocking } from "../records/blockings";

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
    for (const blocking of without(open, left)) {
      const { code } = blocking;
      const outcome = skipped.has(code) ? "skipped" : code === answered ? "resolved" : "lifted";
      ended.push({ ...entity, blocking, outcome });
    }
    for (const blocking of without(left, open)) added.push({ ...entity, blocking });
    for (const code of skippedCodes(before)) {
      if (!skipped.has(code)) reopened.push({ ...entity, code });
    }
  }
  return { ended, added, reopened };
}

function without(blockings: readonly Blocking[], others: readonly Blocking[]): Blocking[] {
  return blockings.filter(({ code }) => !others.some((other) => other.code === code));
}

function blockingsOf(row: Row): readonly Blocking[] {
  return (row.blocking_reasons as readonly Blocking[] | null | undefined) ?? [];
}

function skippedCodes(row: Row): ReadonlySet<BlockingCode> {
  const metadata = row.metadata as { skipped_blockings?: readonly SkippedBlocking[] } | undefined;
  return new Set(metadata?.skipped_blockings?.map(({ code }) => code));
}
