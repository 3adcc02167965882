import { createSignal, untrack } from "solid-js";
import { listOf, recordOf } from "../../foundation/values";
import { sameCompany } from "../answers-in-order";
import type { Books } from "../books";
import { isTolvoMcpError, type McpToolResult, throwTolvoMcpError } from "../calls/answers";
import { runTolvoQueryReload } from "../queries/registry";
import { reconcileLoadedWorkContextOptions, sameOptions, toWorkContextOptions } from "./options";

const WORK_CONTEXT_OPTIONS_FRESH_MS = 10_000;

interface LoadOptions {
  readonly includeClosed?: boolean;
  /** Also when the list is fresh. */
  readonly force?: boolean;
}

function contextsOf(answer: McpToolResult): readonly unknown[] {
  if (isTolvoMcpError(answer)) throwTolvoMcpError(answer, "Failed to load work contexts");
  const { contexts, output } = answer;
  return listOf(Array.isArray(contexts) ? contexts : recordOf(output).contexts);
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
      const args = { read_only: true, include_closed: includeClosed };
      const loaded = toWorkContextOptions(contextsOf(await calls.mcpCall("work_contexts", args)));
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
      const told = error instanceof Error ? error.message : "Failed to load work contexts";
      if (isSameCompany()) queries.failed(query, told);
    } finally {
      setLoading((count) => count - 1);
    }
  }

  const queryOf = (includeClosed: boolean) => ["work-contexts", includeClosed ? "all" : "open"];

  return {
    workContextOptions: options,
    workContextOptionsLoading: () => loading() > 0,
    async loadWorkContextOptions({ includeClosed = false, force = false }: LoadOptions = {}) {
      const query = queryOf(includeClosed);
      const entry = queries.registerQuery(query, () => read(includeClosed));
      const loaded = untrack(() => queries.queryState(query)?.updatedAt) ?? 0;
      const fresh = Date.now() - loaded < WORK_CONTEXT_OPTIONS_FRESH_MS;
      if (!entry.running && !force && fresh && untrack(options).length > 0) return;
      await runTolvoQueryReload(entry, { revalidate: false });
    },
  };
}
