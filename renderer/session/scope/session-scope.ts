import {
  type Accessor,
  createEffect,
  createMemo,
  createSignal,
  on,
  onCleanup,
  untrack,
} from "solid-js";
import { useDatabase } from "../../data/context";
import {
  resolveTolvoWorkflowContextSync,
  type WorkContext,
  type WorkScope,
} from "../../data/work-context/work-context";
import { hasTolvoWorkflowSnapshot } from "../../data/workflow/snapshot";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { usePlatform } from "../../foundation/platform/context";
import { announce, listen } from "../../foundation/window-events";
import { formatServerError } from "../../sync/requests/server-error";
import type { ShownSession } from "../shown-session";
import { createStoredScope } from "./stored-scope";
import { resolveWorkContext, sameWorkContext } from "./work-context";

const wholeCompany: WorkContext = { kind: "global" };

/**
 * What the session on screen works on. Its record on the agent server says it, whoever chose last: the
 * user, here or in another window, or the agent while nobody looked.
 */
export function createSessionScope(
  shown: ShownSession,
  company: Accessor<string | null | undefined>,
) {
  const database = useDatabase();
  const { t } = useLanguage();
  const platform = usePlatform();
  const stored = createStoredScope();
  const isCompanySession = () => typeof company() === "string";

  // First of all: what is read from now on is read for this session.
  createEffect(() => database.bindWorkflowSession(shown.id() ?? null));

  /** The next session has no record yet. */
  const [forNext, setForNext] = createSignal<WorkContext>(wholeCompany);
  const kept = createMemo(() => {
    const sessionID = shown.id();
    return sessionID ? stored.read(sessionID) : { status: "resolved" as const, context: forNext() };
  });
  /** The record of a session, or of its parent, takes a moment to be known. */
  const isKnown = createMemo(() => kept().status !== "pending");
  const context = createMemo<WorkContext>(
    () => {
      const found = kept();
      const requested =
        isCompanySession() && found.status === "resolved" ? found.context : wholeCompany;
      return resolveWorkContext(requested, database.workContextOptions());
    },
    wholeCompany,
    { equals: sameWorkContext },
  );
  const selectedPeriodId = () => {
    const current = context();
    return current.kind === "period" ? current.periodId : null;
  };

  // The data layer forgets it with a company's books.
  createEffect(
    on([context, company], ([current]) => {
      database.setCurrentWorkContext(current);
      database.persistInventoryPeriodId(selectedPeriodId());
    }),
  );

  createEffect(() => {
    const sessionId = shown.id();
    if (isKnown()) announce("tolvo-work-context-changed", { sessionId, context: context() });
  });

  async function tellTools(scope: WorkScope, sessionId: string | null): Promise<boolean> {
    try {
      // The agent may have chosen another one since.
      await database.ensureRemoteWorkContextSynced(scope, { sessionId, force: true });
      return true;
    } catch (error) {
      // Books that are closed or gone are told where their state stands.
      if ((shown.id() ?? null) !== sessionId || !platform.dbReady()) return false;
      const description = formatServerError(error, t);
      tellFailure(description, "Contexte MCP non synchronisé");
      return false;
    }
  }

  /** Makes it the scope of the session that is on screen now. False after a notice that it failed. */
  async function choose(scope: WorkScope): Promise<boolean> {
    const sessionID = shown.id();
    const chosen = resolveWorkContext(scope, untrack(database.workContextOptions));
    if (!sessionID) setForNext(chosen);
    else if (!(await stored.keep(sessionID, chosen))) return false;
    return tellTools(chosen, sessionID ?? null);
  }

  const hasWorkflow = (scope: WorkScope) =>
    untrack(() =>
      hasTolvoWorkflowSnapshot(
        scope.kind === "period"
          ? database.workflowDataForPeriod(scope.periodId)
          : database.globalWorkflowData(),
      ),
    );
  const loadWorkflow = (scope: WorkScope) =>
    scope.kind === "period"
      ? database.loadInventory(scope.periodId)
      : database.loadGlobalWorkflowSummary();

  /** The user's choice. A sub-agent's session keeps the scope of its parent. */
  async function switchTo(next: WorkScope): Promise<void> {
    if (shown.isChild()) return;
    const { sameScope, shouldLoadWorkflow } = resolveTolvoWorkflowContextSync(
      untrack(context),
      next,
      hasWorkflow(next),
    );
    if (!sameScope && !(await choose(next))) return;
    if (shouldLoadWorkflow) await loadWorkflow(next);
  }

  /** Goes up with each opening: what began before has nothing more to say. */
  let opening = 0;
  // The company may have been left, and its books closed.
  onCleanup(() => {
    opening++;
  });

  /** Reads the periods, then what there is to do in the one that is worked on. */
  async function refresh(): Promise<void> {
    const own = opening;
    const before = selectedPeriodId();
    // Returns of a closed exercise are work too: they count from the start.
    await database.loadWorkContextOptions({ includeClosed: true, force: true });
    if (own !== opening) return;
    const isGone = before && before === selectedPeriodId() && database.isPeriodGone(before);
    if (isGone && !shown.isChild() && !(await choose(wholeCompany))) return;
    if (own === opening) await loadWorkflow(context());
  }

  const [isOpening, setOpening] = createSignal(true);
  async function open(): Promise<void> {
    const own = ++opening;
    setOpening(true);
    if (!shown.id()) {
      setForNext(wholeCompany);
      if (isCompanySession()) await tellTools(wholeCompany, null);
    }
    if (own === opening && isCompanySession() && isKnown()) await refresh();
    if (own === opening) setOpening(false);
  }
  createEffect(on([shown.id, company, isKnown], () => void open()));

  onCleanup(
    listen("tolvo-db-changed", (news) => {
      if (news?.source !== "mutation" && isCompanySession()) void untrack(refresh);
    }),
  );

  return {
    context,
    isCompanySession,
    restoring: () => isOpening() || !isKnown(),
    selectedPeriodId,
    viewMode: () => context().kind,
    choose,
    switchTo,
    loadWorkflow,
    hasWorkflow,
  };
}

export type SessionScope = ReturnType<typeof createSessionScope>;
