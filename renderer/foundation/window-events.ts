import type { PiecesDetectedEvent, PostgresHealthEvent } from "../../bridge/companies";
import type {
  ProposedAsset,
  ProposedEntry,
} from "../../platform/accounting/records/workflow-actions";
import type { FiscalDeadline } from "./fiscal-deadline";
import type { Fields } from "./values";
import type { WorkContext } from "./work-context";

/** A window works for one company at a time. */
export interface CompanyScopeDetail {
  readonly mode: "company";
  readonly siren: string;
}

/** Who changed the books: the data layer has already read again what its own changes touched. */
interface DbChangedDetail {
  readonly source?: "mutation" | "session" | "settings" | "settings-periods" | "onboarding-periods";
  readonly tool?: string;
  readonly path?: string;
}

/**
 * What independent screens tell each other. A screen that owns the other calls it instead; a screen
 * that only wants something shown announces it here, and whoever shows it listens.
 */
interface WindowEvents {
  "companies-changed": undefined;
  "tolvo-company-scope-changed": CompanyScopeDetail;
  "tolvo-work-session-switch": CompanyScopeDetail;
  "tolvo-postgres-health": PostgresHealthEvent;
  "tolvo-pieces-detected": PiecesDetectedEvent;
  "tolvo-fiscal-deadlines": readonly FiscalDeadline[];

  "tolvo-db-changed": DbChangedDetail;
  /** A change takes long: how many pieces of how many were examined. Nothing once it has ended. */
  "tolvo-db-progress": { readonly tool?: string; readonly done?: number; readonly of?: number };
  "tolvo-views-changed": {
    readonly path: string;
    readonly action: "created" | "deleted" | "restored" | "reordered";
    readonly tool?: string;
  };

  "tolvo-work-context-changed": {
    /** None on the start page. */
    readonly sessionId: string | undefined;
    readonly context: WorkContext;
  };
  "tolvo-work-scope-switch": {
    readonly sessionId?: string;
    readonly kind: "global" | "period";
    readonly periodId?: string;
  };
  "tolvo-select-workflow-period": { readonly periodId?: string };

  /** Brings the conversation on screen before what was opened in its place. */
  "tolvo-show-conversation": undefined;
  /** Brings the side panel on screen, also where it takes the place of the conversation. */
  "tolvo-show-panel": undefined;
  "tolvo-open-workflow": unknown;
  "tolvo-open-document": {
    readonly doc_id: string | number;
    /** Or "asked": wherever a question holds it up. */
    readonly section?: string;
    /** Of a statement, the movement that it is opened for. */
    readonly movement?: string;
  };
  "tolvo-open-declarations": { readonly periodId?: string; readonly formCode?: string };
  "tolvo-open-review-item": { readonly target: string };
  "tolvo-open-view": {
    readonly name: string;
    readonly filters?: Readonly<Record<string, unknown>>;
  };
  "tolvo-open-analytics": {
    readonly path: string;
    readonly mode?: "code" | "view";
    readonly title?: string;
    readonly icon?: string;
  };
  /** Opens the form of entries made by hand, filled in. */
  "tolvo-write-entry": ProposedEntry;
  /** Opens the form of a fixed asset, filled in. */
  "tolvo-record-asset": ProposedAsset;
  /** Opens the form of a customer's invoice, filled in. */
  "tolvo-write-invoice": Fields;
  /** Opens the form in which a piece was written, of the view that lists it. */
  "tolvo-correct-piece": { readonly doc_id: string; readonly view: "factures" | "od" | "ik" };
  /** Lets the user choose files for the conversation. */
  "tolvo-attach-files": unknown;
  "tolvo-open-settings": {
    readonly tab?: string;
    /** Of a form that waits for something from there; any other dialog gives way. */
    readonly inFront?: boolean;
    /** At the form of a new record, not at the tab's list. */
    readonly isNew?: boolean;
    /** Among the periods, at the one that closed this day. */
    readonly day?: string | undefined;
    /** At the section of this title. */
    readonly section?: string;
  };
  /** Opens the company of the window again, which another one has closed. */
  "tolvo-reconnect": undefined;
  openfile: { readonly path: string };

  "tolvo-inject-prompt": { readonly prompt: string; readonly periodId?: string };
  "tolvo-toast": {
    readonly title: string;
    readonly description?: string;
    readonly variant?: "default" | "success" | "error" | "loading";
    /** In milliseconds. */
    readonly duration?: number | undefined;
  };
  "tolvo-route-content-ready": undefined;
  "tolvo:deep-link": { readonly urls: readonly string[] };
  "ferrolin:session-tabs-removed": {
    readonly directory: string;
    readonly sessionIDs: readonly string[];
  };
}

type Detail<Name extends keyof WindowEvents> = undefined extends WindowEvents[Name]
  ? [detail?: WindowEvents[Name]]
  : [detail: WindowEvents[Name]];

export function announce<Name extends keyof WindowEvents>(name: Name, ...[detail]: Detail<Name>) {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Hears an event until the returned function is called. */
export function listen<Name extends keyof WindowEvents>(
  name: Name,
  handler: (detail: WindowEvents[Name]) => void,
): () => void {
  const onEvent = (event: Event) => {
    if (event instanceof CustomEvent) handler(event.detail);
  };
  window.addEventListener(name, onEvent);
  return () => window.removeEventListener(name, onEvent);
}
