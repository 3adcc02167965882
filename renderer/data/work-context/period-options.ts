import { createSignal, untrack } from "solid-js";
import { errorText } from "../../foundation/values";
import { sameCompany } from "../answers-in-order";
import type { Books } from "../books";
import { toldOrThrow } from "../calls/answers";
import { isReloading, runTolvoQueryReload } from "../queries/registry";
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
  const [loading, setLoading] = createSignal(0);

  async function read(includeClosed: boolean): Promise<void> {
    const query = queryOf(includeClosed);
    const isSameCompany = sameCompany(company);
    queries.started(query, untrack(options).length > 0);
    setLoading((count) => count + 1);
    try {
      const answer = await calls.mcpCall("work_contexts", {
        read_only: true,
        include_closed: includeClosed,
      });
      const loaded = toWorkContextOptions(toldOrThrow(answer).contexts);
      if (!isSameCompany()) return;
      const previous = untrack(options);
      const current = untrack(workContext);
      const next = reconcileLoadedWorkContextOptions({ previous, loaded, current, includeClosed });
      if (!sameOptions(previous, next.options)) {
        periods.removed(next.removedPeriodIds);
        setOptions(next.options);
        if (next.shouldResetCurrent) periods.currentRemoved();
      }
      queries.succeeded(query);
    } catch (error) {
      if (isSameCompany()) queries.failed(query, errorText(error));
    } finally {
      setLoading((count) => count - 1);
    }
  }

  const queryOf = (includeClosed: boolean) => ["work-contexts", includeClosed ? "all" : "open"];

  return {
    workContextOptions: options,
    workContextOptionsLoading: () => loading() > 0,
    /** Until the first answer an empty list tells nothing, nor that of a company that was left. */
    hasReadPeriods: () =>
      options().length > 0 ||
      [false, true].some((includeClosed) => {
        const { updatedAt, error } = queries.queryState(queryOf(includeClosed)) ?? {};
        return Boolean(updatedAt || error);
      }),
    periodLabel: (id: string | null | undefined) =>
      options().find(({ periodId }) => periodId === id)?.label,
    async loadWorkContextOptions({ includeClosed = false, force = false }: LoadOptions = {}) {
      const query = queryOf(includeClosed);
      const entry = queries.registerQuery(query, () => read(includeClosed));
      const loaded = untrack(() => queries.queryState(query)?.updatedAt) ?? 0;
      const fresh = Date.now() - loaded < WORK_CONTEXT_OPTIONS_FRESH_MS;
      if (!isReloading(entry) && !force && fresh && untrack(options).length > 0) return;
      await runTolvoQueryReload(entry, { revalidate: force });
    },
    /** Nobody knows it while the whole list can't be read. */
    isPeriodGone(periodId: string): boolean {
      const { updatedAt, error } = untrack(() => queries.queryState(queryOf(true))) ?? {};
      if (!updatedAt || error !== undefined) return false;
      return !untrack(options).some((option) => option.periodId === periodId);
    },
  };
}
