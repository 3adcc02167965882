import { createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import { useDatabase } from "../../data/context";
import type { SessionActivity } from "../activity";
import type { ActivityEvent } from "../records";

/** Takes back what the agent did to a record: its last action first, until the books refuse one. */
export function createTakeBack({ isUndone, undoneArrived }: SessionActivity) {
  const database = useDatabase();
  const [running, setRunning] = createSignal<string>();
  const [refusals, setRefusals] = createStore<Record<string, string | undefined>>({});

  async function run({ key, changes }: ActivityEvent) {
    setRunning(key);
    setRefusals(key, undefined);
    for (const change of changes.toReversed()) {
      if (isUndone(change)) continue;
      const result = await database.undoAction(change.correlationId, change.periodId);
      if (result.ok) continue;
      setRefusals(key, result.error);
      break;
    }
    await undoneArrived();
    setRunning(undefined);
  }

  return {
    run,
    isBusy: () => running() !== undefined,
    refusalOf: ({ key }: ActivityEvent) => refusals[key],
  };
}

export type TakeBack = ReturnType<typeof createTakeBack>;
