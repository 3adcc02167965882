/*
 * Turns window events into calls on the session's tabs, review area, work scope, forms and agent.
 * In a sub-agent's session, what is to be shown goes to the parent instead: the action is stored,
 * the route changes, and the parent's page takes it up through takePendingRequests and runs it
 * with perform. The openers for tabs, pieces, reviews and declarations ask handToParent
 * themselves; a change of period doesn't, so it is asked here first. It has to be called while a
 * component is set up, since it reads contexts and registers a cleanup.
 */
import { onCleanup } from "solid-js";
import { useDatabase } from "../../data/context";
import { analyticsTab, viewTab } from "../../data/tabs";
import type { WorkScope } from "../../data/work-context/work-context";
import { createTask } from "../../forms/task";
import type { Fields } from "../../foundation/values";
import { listen } from "../../foundation/window-events";
import { useDialog } from "../../kit/dialog/stack";
import { useFile } from "../../state/files/context";
import { CODE_MODE } from "../../state/tabs/session-tabs";
import type { SessionScope } from "../scope/session-scope";
import type { ShownSession } from "../shown-session";
import type { ReviewOpeners } from "./open-review";
import type { TabOpeners } from "./open-tab";
import { type HandToParent, type ParentSessionAction, takePendingRequests } from "./parent-session";

interface Desk {
  readonly shown: ShownSession;
  readonly scope: SessionScope;
  readonly tabs: TabOpeners;
  readonly review: ReviewOpeners;
  readonly handToParent: HandToParent;
  readonly askAgent: (prompt: string, periodId: string | null) => void;
}

/**
 * No period, be it null, undefined or an empty string, means the whole company.
 */
const scopeOf = (periodId: string | null | undefined): WorkScope =>
  periodId ? { kind: "period", periodId } : { kind: "global" };

/** Screens that only want something shown announce it; here is who shows it. */
export function answerRequests({ shown, scope, tabs, review, handToParent, askAgent }: Desk): void {
  const file = useFile();
  const dialog = useDialog();
  const database = useDatabase();

  // Runs an action that a sub-agent's session left for this one, and a period opened right here.
  function perform(action: ParentSessionAction) {
    switch (action.type) {
      case "tab":
        return tabs.openTab(action.tab);
      case "review":
        return review.openReview(action.target);
      case "document":
        return void tabs.openPiece(action.docID, action.section);
      case "declarations":
        return void review.openDeclarations(action.periodId, action.formCode);
      case "workflow-period":
        return void review.openScope(scopeOf(action.periodId));
    }
  }
  // openScope never looks for a parent, so without this check a sub-agent's session would switch
  // its own scope.
  const openPeriod = (periodId: string | null) => {
    const action = { type: "workflow-period", periodId } as const;
    if (!handToParent(action)) perform(action);
  };
  // Both kinds of form start through this one task.
  const opening = createTask();
  const showForm = (view: "od" | "factures" | "immobilisations", proposed: Fields) =>
    opening.start(async () => {
      // The form code is imported only when a form is asked for.
      const { loadProposedForm } = await import("../../analytics/sources/shipped-form");
      await dialog.show(await loadProposedForm(view, proposed));
    });
  const correctPiece = (view: "factures" | "od" | "ik", id: string) =>
    opening.start(async () => {
      const { loadRecordForm } = await import("../../analytics/sources/shipped-form");
      const form = await loadRecordForm(view, database, id);
      // Where no form comes back for the record, no dialog opens.
      if (form) await dialog.show(form);
    });

  const stops = [
    listen("openfile", (asked) => asked?.path && tabs.openTab(file.tab(asked.path))),
    listen("tolvo-open-document", (asked) => {
      if (asked?.doc_id) void tabs.openPiece(String(asked.doc_id), asked.section, asked.movement);
    }),
    listen("tolvo-open-analytics", (asked) => {
      if (!asked?.path) return;
      const { path, mode, title, icon } = asked;
      // The file loads while its tab is drawn.
      void file.load(path);
      // The suffix keeps the source apart from the drawn view, so both can be open at once.
      tabs.openTab(mode === "code" ? file.tab(path) + CODE_MODE : analyticsTab(path, title, icon));
    }),
    listen("tolvo-open-view", (asked) => {
      if (!asked?.name?.trim()) return;
      // Filter values become text before they go into the tab: { year: 2026 } gives { year: "2026"
      // }.
      const filters = Object.entries(asked.filters ?? {}).map(([key, value]) => [
        key,
        String(value),
      ]);
      tabs.openTab(viewTab(asked.name, Object.fromEntries(filters)));
    }),
    listen("tolvo-write-entry", (entry) => showForm("od", { ...entry })),
    // The accounts hold it already.
    listen("tolvo-record-asset", (asset) =>
      showForm("immobilisations", { ...asset, brought_along: "false" }),
    ),
    listen("tolvo-write-invoice", (invoice) => showForm("factures", invoice)),
    listen("tolvo-correct-piece", ({ doc_id, view }) => correctPiece(view, doc_id)),
    listen("tolvo-views-changed", (changed) => {
      if (changed?.action === "deleted") tabs.closeView(changed.path);
      if (changed?.action === "restored") {
        // Cuts the path down to the part from its last views folder: "firm/views/sales.json"
        // becomes "views/sales.json". Without "/views/" in it, lastIndexOf gives -1, the cut
        // starts at 0 and the path stays whole.
        void file.load(changed.path.slice(changed.path.lastIndexOf("/views/") + 1), {
          force: true,
        });
      }
    }),
    listen("tolvo-open-review-item", (asked) => asked?.target && review.openReview(asked.target)),
    listen("tolvo-open-workflow", review.openWorkflow),
    listen("tolvo-open-declarations", (asked) => {
      void review.openDeclarations(asked?.periodId ?? null, asked?.formCode ?? null);
    }),
    listen("tolvo-select-workflow-period", (asked) => openPeriod(asked?.periodId ?? null)),
    listen("tolvo-work-scope-switch", (asked) => {
      // A request that names a session counts only while that one is on screen; one without a name
      // goes to whichever is shown.
      if (!asked?.kind || (asked.sessionId && asked.sessionId !== shown.id())) return;
      const periodId = asked.kind === "period" ? (asked.periodId ?? null) : null;
      if (handToParent({ type: "workflow-period", periodId })) return;
      // scopeOf would read a missing period as the whole company, so a period request without its
      // id must not get that far.
      if (asked.kind === "global" || periodId) void scope.switchTo(scopeOf(periodId));
    }),
    listen("tolvo-inject-prompt", (asked) => {
      if (asked?.prompt) askAgent(asked.prompt, asked.periodId ?? null);
    }),
  ];
  // Without this, a page that is gone would go on answering events beside its successor.
  onCleanup(() => {
    for (const stop of stops) stop();
  });

  takePendingRequests(shown, { action: perform, review: review.openReview });
}
