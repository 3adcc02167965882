import { ReactiveMap } from "@solid-primitives/map";
import { untrack } from "solid-js";
import { keepBooksOpen } from "../../foundation/database/changes-under-way";
import { untilRead } from "../../foundation/pause";
import { errorText, isRecord } from "../../foundation/values";
import { announce } from "../../foundation/window-events";
import { showToast, toaster } from "../../kit/toast/toast";
import { followOwnChange, leaveOwnChange } from "../../sync/events/own-changes";
import { forgetAnswers } from "../known";
import { changeError } from "../plain-reason";
import type { Queries, QueryKey } from "../queries/queries";
import { tellReturnsToCorrect } from "./returns-to-correct";

interface MutationOptions<Result> {
  /** Names the change, for screens that show it under way. */
  readonly key: QueryKey;
  readonly run: () => Promise<Result>;
  /** Beginnings of the keys of what is read again besides pieces, views and the work that is shown. */
  readonly invalidate?: readonly QueryKey[];
  /** Whoever looks at a piece or a statement needn't wait until the plan was read again, which takes longest. */
  readonly leavesPlan?: true;
  /** Titles of the toasts that tell how it goes. */
  readonly feedback?: {
    readonly loading?: string;
    readonly success?: string;
    readonly error?: string;
  };
}

interface Page {
  /** What any change may touch. */
  readonly followedKeys: () => readonly QueryKey[];
  /** Whether its screens are gone: others may have read before the change. */
  readonly closed: () => boolean;
}

const refusalOf = (result: unknown) =>
  isRecord(result) && (result.ok === false || result.status === "ERROR")
    ? String(result.message ?? result.error)
    : undefined;

/** A return that waits for entries holds nothing back from them. */
const lacksWork = (result: unknown) => isRecord(result) && result.code === "incomplete_books";

/** Carries out the changes that screens start, and reads again what they touch. */
export function createMutationRunner(
  { revalidateQueries }: Pick<Queries, "revalidateQueries">,
  page: Page,
) {
  const pending = new ReactiveMap<string, number>();
  /** What was sent and isn't answered yet, with whether the books took it; a refusal stays until it is read. */
  const sent = new Set<Promise<boolean>>();
  /** The name that calls of the running change go out under. */
  let currentChange: string | undefined;

  const count = (id: string, step: number) =>
    untrack(() => {
      const runs = (pending.get(id) ?? 0) + step;
      if (runs > 0) pending.set(id, runs);
      else pending.delete(id);
    });

  /** Calls made later than at once have no name: their news reads everything once more. */
  function start<Result>(run: () => Promise<Result>, change: string) {
    currentChange = change;
    try {
      const answer = keepBooksOpen(run());
      const taken = answer.then(
        (result) => refusalOf(result) === undefined || lacksWork(result),
        () => false,
      );
      sent.add(taken);
      void taken.then(async (isTaken) => {
        // The same click may have sent it, by leaving its field.
        if (!isTaken) await untilRead();
        sent.delete(taken);
      });
      return answer;
    } finally {
      currentChange = undefined;
    }
  }

  async function runMutation<Result>(options: MutationOptions<Result>): Promise<Result> {
    const { key, run, invalidate = [], leavesPlan, feedback = {} } = options;
    const id = JSON.stringify(key);
    const change = followOwnChange();
    const { loading } = feedback;
    const toast = loading && showToast({ variant: "loading", title: loading, persistent: true });
    count(id, 1);
    try {
      const result = await start(run, change).finally(() => toast && toaster.dismiss(toast));
      const refusal = refusalOf(result);
      if (refusal === undefined) tell("success", feedback.success);
      else tell("error", feedback.error, refusal);
      tellReturnsToCorrect(result);
      forgetAnswers();
      const touched = [...invalidate, ...page.followedKeys()];
      const left = leavesPlan ? touched.filter(([what]) => what === "workflow") : [];
      void revalidateQueries(left);
      await revalidateQueries(touched.filter((one) => !left.includes(one)));
      announce("tolvo-db-changed", page.closed() ? {} : { source: "mutation" });
      return result;
    } catch (failure) {
      const error = changeError(failure);
      tell("error", feedback.error, errorText(error));
      // A part of it may have been carried out.
      if (leaveOwnChange(change)) announce("tolvo-db-changed", {});
      throw error;
    } finally {
      count(id, -1);
    }
  }

  return {
    runMutation,
    isPending: (key: QueryKey) => pending.has(JSON.stringify(key)),
    anyPending: () => pending.size > 0,
    /** Whether the books took all that is on its way: what becomes final waits for that. */
    areSentTaken: async () => (await Promise.all(sent)).every(Boolean),
    currentChange: () => currentChange,
  };
}

function tell(variant: "success" | "error", title: string | undefined, description?: string) {
  if (title) showToast({ variant, title, description });
}

export type MutationRunner = ReturnType<typeof createMutationRunner>;
