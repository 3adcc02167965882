import { type Accessor, createEffect, createMemo, on, onCleanup, untrack } from "solid-js";
import { declarationPresentationFormCode } from "../../activity/form-code";
import type { WorkScope } from "../../data/work-context/work-context";
import { announce } from "../../foundation/window-events";
import { latestReviewTarget, opensDeclarations } from "../review/latest-target";
import type { ReviewState } from "../review/review-state";
import type { SessionScope } from "../scope/session-scope";
import type { ShownSession } from "../shown-session";
import type { AgentCall } from "./calls";

interface Following {
  readonly shown: ShownSession;
  readonly calls: Accessor<readonly AgentCall[]>;
  readonly scope: SessionScope;
  readonly loadDocument: (id: string) => Promise<unknown>;
  readonly openDeclarations: (periodId: string | null, formCode: string | null) => void;
  /** Waits for the user to finish what they are typing. */
  readonly whenFree: (act: () => void) => void;
}

/** A view or report that the agent wrote for the user. */
const isWrittenFile = ({ presentation }: AgentCall) =>
  presentation?.component === "mdx" && Boolean(presentation.path) && !presentation.name;

/** When this window went on from a session. */
const leftAt = new Map<string, number>();

/**
 * Does once what each call asks of the page. Calls that ended before the session was shown are history, but
 * for files that the agent wrote for the user since the session was left.
 */
export function actOnAgentCalls({
  shown,
  calls,
  scope,
  loadDocument,
  openDeclarations,
  whenFree,
}: Following): void {
  let sessionID = shown.id();
  let liveSince = Date.now();
  const known = new Set<string>();
  const leave = () => sessionID && leftAt.set(sessionID, Date.now());
  onCleanup(leave);

  function loadWorkflow(target: WorkScope) {
    if (!scope.restoring() && !scope.hasWorkflow(target)) void scope.loadWorkflow(target);
  }

  /** Whoever went on to another session doesn't want it there. */
  function show(open: () => void) {
    const asked = shown.sessionKey();
    whenFree(() => shown.sessionKey() === asked && open());
  }

  function act(call: AgentCall) {
    const { presentation } = call;
    if (!presentation) return;
    const { action, component, period_id: periodId, path, label, icon } = presentation;
    const { mode, siren, doc_id: docId } = presentation;
    const period = periodId ? ({ kind: "period", periodId } as const) : undefined;
    if (isWrittenFile(call) && path) {
      show(() => announce("tolvo-open-analytics", { path, title: label, icon }));
    } else if (opensDeclarations(call)) {
      if (period) loadWorkflow(period);
      const formCode = declarationPresentationFormCode(presentation);
      show(() => openDeclarations(periodId ?? null, formCode));
    } else if (component === "workflow") {
      loadWorkflow(period ?? { kind: "global" });
    } else if (action === "set_work_context" && period) {
      // The session's record tells the rest.
      loadWorkflow(period);
    } else if (action === "set_work_session" && mode === "company" && siren) {
      show(() => announce("tolvo-work-session-switch", { mode, siren }));
    } else if (action === "open_document" && docId) {
      // Read ahead: no tab opens.
      void loadDocument(docId);
    }
  }

  createEffect(
    on([shown.id, calls], ([id, current]) => {
      if (id !== sessionID) {
        leave();
        sessionID = id;
        liveSince = Date.now();
        known.clear();
      }
      for (const call of current) {
        if (call.status !== "completed" || !call.presentation || known.has(call.key)) continue;
        known.add(call.key);
        const since = (isWrittenFile(call) && leftAt.get(id ?? "")) || liveSince;
        if (call.at === 0 || call.at >= since) untrack(() => act(call));
      }
    }),
  );
}

/** The review area goes along with what the agent shows. */
export function showAgentWork({
  shown,
  calls,
  scope,
  review,
  whenFree,
}: Omit<Following, "loadDocument" | "openDeclarations"> & { readonly review: ReviewState }): void {
  const target = createMemo(() =>
    scope.isCompanySession() && review.ready() ? latestReviewTarget(calls()) : undefined,
  );
  const place = createMemo(() => `${shown.id()} ${JSON.stringify(target())}`);
  createEffect(
    on(place, () => {
      const asked = place();
      whenFree(() => {
        const next = target();
        if (next && place() === asked && review.isNews(asked)) review.show(next);
      });
    }),
  );
}
