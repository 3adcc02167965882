import { type Accessor, batch, createEffect, createSignal, on, onCleanup, untrack } from "solid-js";
import { useDatabase } from "../../data/context";
import {
  resolveTolvoWorkflowContextSync,
  type WorkContext,
  type WorkScope,
} from "../../data/work-context/work-context";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { announce } from "../../foundation/window-events";
import { showToast } from "../../kit/toast/toast";
import { useSync } from "../../sync/bundles/contexts";
import { formatServerError } from "../../sync/requests/server-error";
import type { ShownSession } from "../shown-session";
import { createScopeWork } from "./scope-work";
import { createStoredScope } from "./stored-scope";
import { resolveWorkContext, sameWorkContext } from "./work-context";

const wholeCompany: WorkContext = { kind: "global" };

/** What the session on screen works on, kept in step with its records and with the accounting tools. */
export function createSessionScope(
  shown: ShownSession,
  company: Accessor<string | null | undefined>,
) {
  const database = useDatabase();
  const { data } = useSync();
  const { t } = useLanguage();
  const platform = usePlatform();
  const stored = createStoredScope();

  /** The scope, and the session that it was found for; the next session's takes a moment to be known. */
  const [held, hold] = createSignal<{ sessionID?: string; context: WorkContext }>({
    context: wholeCompany,
  });
  const context = () => held().context;
  const isFound = () => held().sessionID === shown.id();
  const isCompanySession = () => typeof company() === "string";
  const work = createScopeWork(shown.id, isCompanySession);

  // First of all: what is read from now on is read for this session.
  createEffect(() => database.bindWorkflowSession(shown.id() ?? null));

  const [restoring, setRestoring] = createSignal(true);
  const [awaitsSession, setAwaitsSession] = createSignal(false);
  /** Goes up with each restoring and each choice: what began before has nothing more to say. */
  let turn = 0;
  // The company may have been left, and its books closed.
  onCleanup(() => {
    turn++;
  });

  function take(requested: WorkContext): WorkContext {
    const resolved = resolveWorkContext(requested, untrack(database.workContextOptions));
    batch(() => {
      hold({ ...(shown.id() && { sessionID: shown.id() }), context: resolved });
      database.setCurrentWorkContext(resolved);
      database.persistInventoryPeriodId(resolved.kind === "period" ? resolved.periodId : null);
    });
    return resolved;
  }

  /** Makes it the session's own, also for its next opening. */
  function choose(requested: WorkContext): WorkContext {
    turn++;
    const resolved = take(requested);
    setRestoring(false);
    const sessionID = shown.id();
    if (sessionID) stored.keepLocally(sessionID, resolved);
    return resolved;
  }

  /** False after a notice that it failed. */
  async function keepWithSession(chosen: WorkContext): Promise<boolean> {
    const sessionID = shown.id();
    return !sessionID || stored.keepWithSession(sessionID, chosen);
  }

  async function tellTools(scope: WorkScope): Promise<boolean> {
    const own = turn;
    try {
      await database.ensureRemoteWorkContextSynced(scope, { sessionId: shown.id() ?? null });
      return true;
    } catch (error) {
      // Books that are closed or gone are told where their state stands.
      if (own !== turn || !platform.dbReady()) return false;
      const description = formatServerError(error, t);
      showToast({ variant: "error", title: "Contexte MCP non synchronise", description });
      return false;
    }
  }

  /** The user's choice. A sub-agent's session keeps the scope of its parent. */
  async function switchTo(next: WorkScope): Promise<void> {
    if (shown.isChild()) return;
    const { shouldSyncMcpContext, shouldLoadWorkflow } = resolveTolvoWorkflowContextSync(
      untrack(context),
      next,
      work.has(next),
    );
    const chosen = choose(next);
    const own = turn;
    await keepWithSession(chosen);
    if (own !== turn) return;
    if (shouldSyncMcpContext && !(await tellTools(chosen))) return;
    if (shouldLoadWorkflow) await work.load(chosen);
  }

  async function restore(isCurrent: () => boolean): Promise<void> {
    if (company() === undefined) return;
    if (company() === null) return void take(wholeCompany);
    const found = stored.read(shown.id());
    setAwaitsSession(found.status === "pending");
    if (found.status === "pending") return;
    const restored = take(found.status === "resolved" ? found.context : wholeCompany);
    void keepWithSession(restored);
    if (!(await tellTools(restored)) || !isCurrent()) return;
    // Returns of a closed exercise are work too: they count from the start.
    await database.loadWorkContextOptions({ includeClosed: true });
    if (!isCurrent()) return;
    // Now its name and days are known.
    await work.load(take(restored));
  }
  createEffect(
    on(
      [
        shown.id,
        company,
        () => shown.info()?.id,
        shown.parentID,
        () => awaitsSession() && data.session.length,
      ],
      () => {
        const own = ++turn;
        setRestoring(true);
        void restore(() => own === turn).finally(() => {
          if (own === turn) setRestoring(false);
        });
      },
    ),
  );

  // A closed period is listed only with all others; what is shown of it needs its days.
  createEffect(() => {
    const current = context();
    if (current.kind === "period" && !current.startDate) {
      void database.loadWorkContextOptions({ includeClosed: true });
    }
  });

  // The list of periods tells more of this one; one that is no more leaves the whole company.
  createEffect(() => {
    const periods = database.workContextOptions();
    const resolved = resolveWorkContext(database.currentWorkContext(), periods);
    // Without any, the data layer has just forgotten a company, and the session keeps its scope.
    if (restoring() || !isFound() || periods.length === 0) return;
    untrack(() => {
      if (!sameWorkContext(resolved, context())) void keepWithSession(choose(resolved));
    });
  });

  createEffect(() => {
    const { sessionID, context } = held();
    if (sessionID && isFound())
      announce("tolvo-work-context-changed", { sessionId: sessionID, context });
  });

  return {
    context,
    isCompanySession,
    restoring,
    selectedPeriodId: () => {
      const current = context();
      return current.kind === "period" ? current.periodId : null;
    },
    viewMode: () => context().kind,
    choose,
    keepWithSession,
    tellTools,
    switchTo,
    loadWorkflow: work.load,
    hasWorkflow: work.has,
  };
}

export type SessionScope = ReturnType<typeof createSessionScope>;
