import { untrack } from "solid-js";
import type { Books } from "../books";
import { answerOrThrow } from "../calls/answers";
import { reconcileLoadedWorkContextOptions, sameOptions, toWorkContextOptions } from "./options";

const WORK_CONTEXT_OPTIONS_FRESH_MS = 10_000;

interface LoadOptions {
  readonly includeClosed?: boolean;
  /** Also when the list is fresh. */
  readonly force?: boolean;
}

/** The periods that a session may work on: one list for the page. */
export function createPeriodOptions(
  { calls, company, queries }: Books,
  periods: {
    /** Some periods exist no more. */
    removed(periodIds: ReadonlySet<string>): void;
    /** Neither does the one worked on. */
    currentRemoved(): void;
  },
) {
  const [options, setOptions] = company.options;
  const [workContext] = company.workContext;

  async function read(which: string) {
    const answer = await calls.mcpCall("work_contexts", {
      read_only: true,
      include_closed: which === "all",
    });
    return toWorkContextOptions(answerOrThrow(answer).contexts);
  }
  const listOf = queries.createKind("work-contexts", read, {
    onAnswer(loaded, which) {
      const previous = untrack(options);
      const current = untrack(workContext);
      const includeClosed = which === "all";
      const next = reconcileLoadedWorkContextOptions({ previous, loaded, current, includeClosed });
      if (sameOptions(previous, next.options)) return;
      periods.removed(next.removedPeriodIds);
      setOptions(next.options);
      if (next.shouldResetCurrent) periods.currentRemoved();
    },
  });
  const [all, open] = [listOf("all"), listOf("open")];

  return {
    workContextOptions: options,
    workContextOptionsLoading: () => all.status().isReading || open.status().isReading,
    /** Until the first answer an empty list tells nothing, nor that of a company that was left. */
    hasReadPeriods: () =>
      options().length > 0 ||
      [open, all].some((list) => {
        const { readAt, failure } = list.status();
        return Boolean(readAt || failure);
      }),
    periodLabel: (id: string | null | undefined) =>
      options().find(({ periodId }) => periodId === id)?.label,
    async loadWorkContextOptions({ includeClosed = false, force = false }: LoadOptions = {}) {
      const list = includeClosed ? all : open;
      const { isReading, readAt = 0 } = untrack(list.status);
      const isFresh = Date.now() - readAt < WORK_CONTEXT_OPTIONS_FRESH_MS;
      if (!isReading && !force && isFresh && untrack(options).length > 0) return;
      await queries.renew(list, force);
    },
    /** Nobody knows it while the whole list can't be read. */
    isPeriodGone(periodId: string): boolean {
      const { readAt, failure } = untrack(all.status);
      if (!readAt || failure) return false;
      return !untrack(options).some((option) => option.periodId === periodId);
    },
  };
}
