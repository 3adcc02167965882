import { createMemo, createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import {
  type UndoObstacle,
  whyNotUndone,
} from "../../../platform/accounting/records/undo-obstacles";
import { useDatabase } from "../../data/context";
import { groupBy } from "../../foundation/values";
import type { SessionActivity } from "../activity";
import { undoObstaclesSql } from "../activity-sql";
import type { ActivityEvent } from "../records";

/** What a refusal left, after so many actions were taken back. */
function outcomeOf(count: number): string {
  if (count === 0) return "Annulation impossible";
  const undone =
    count === 1
      ? "la dernière modification est annulée"
      : `les ${count} dernières modifications sont annulées`;
  return `Annulée en partie\u00a0: ${undone}, pas les précédentes.`;
}

/** Takes back what the agent did to a record: its last action first, until the books refuse one. */
export function createTakeBack(
  { events, isUndone, undoneArrived }: SessionActivity,
  isShown: () => boolean,
) {
  const database = useDatabase();
  const [running, setRunning] = createSignal<string>();
  const [refusals, setRefusals] = createStore<Record<string, string | undefined>>({});

  const found = database.rows(() => {
    const standing = events().filter(({ isUndone }) => !isUndone);
    const ids = standing.flatMap(({ changes }) =>
      changes.map(({ correlationId }) => correlationId),
    );
    return isShown() && ids.length > 0 ? undoObstaclesSql(ids) : undefined;
  });
  // While the agent works on, the former ones stay until the next are there.
  const obstacles = createMemo<ReadonlyMap<string, readonly UndoObstacle[]> | undefined>(
    (before) => {
      const rows = found.value();
      return rows ? groupBy(rows, ({ id }) => id) : before;
    },
  );

  const keysOf = createMemo(() => {
    const pairs = events().flatMap(({ key, changes }) =>
      changes.map(({ correlationId }) => ({ key, correlationId })),
    );
    return groupBy(pairs, ({ correlationId }) => correlationId);
  });

  async function run({ key, changes }: ActivityEvent) {
    setRunning(key);
    setRefusals(key, undefined);
    let count = 0;
    for (const change of changes.toReversed()) {
      const result = await database.undoAction(change.correlationId, change.periodId);
      if (result.ok) {
        count += 1;
        continue;
      }
      await undoneArrived();
      // Another window was faster.
      if (isUndone(change)) continue;
      setRefusals(key, `${outcomeOf(count)}\n${result.error}`);
      break;
    }
    await undoneArrived();
    setRunning(undefined);
  }

  /** Why an event can't be taken back. */
  function obstacleOf({ changes }: ActivityEvent): string | undefined {
    const own = changes.map(({ correlationId }) => correlationId);
    const [first] = own
      .flatMap((id) => obstacles()?.get(id) ?? [])
      .filter(({ kind, by }) => kind !== "later" || !own.includes(by))
      .sort((one, other) => Number(one.kind === "later") - Number(other.kind === "later"));
    return first && Object.values(whyNotUndone(first)).join("\n");
  }
  return {
    run,
    isBusy: () => running() !== undefined,
    refusalOf: ({ key }: ActivityEvent) => refusals[key],
    obstacleOf,
    /** How many events go together: some actions work on several records. */
    sizeOf: ({ changes }: ActivityEvent) =>
      new Set(
        changes.flatMap(({ correlationId }) =>
          (keysOf().get(correlationId) ?? []).map(({ key }) => key),
        ),
      ).size,
    /** Not before it is known what stands in the way; if that can't be asked, the undo itself says it. */
    isOffered: (event: ActivityEvent) =>
      event.changes.length > 0 &&
      (obstacles() !== undefined || found.failure() !== undefined) &&
      !obstacleOf(event),
  };
}

export type TakeBack = ReturnType<typeof createTakeBack>;
