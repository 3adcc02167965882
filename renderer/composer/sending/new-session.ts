/*
 * Creates a session on the agent server and moves the choices of the new-session view over to it.
 * The hook collects its contexts at setup, and the function it returns does the work later, on
 * demand. Everything after the creation needs the new id, so a creation that fails for good throws
 * before anything is bound or handed over.
 */
import type { Session } from "../../../platform/agent-server/client";
import { useDatabase } from "../../data/context";
import { mergeTolvoSessionWorkContextMetadata } from "../../data/work-context/session-record";
import type { WorkContext } from "../../data/work-context/work-context";
import { base64Encode } from "../../foundation/base64";
import { useLayout } from "../../state/layout/context";
import { useLocal } from "../../state/models/local";
import { usePermission } from "../../state/permissions/context";
import { useSDK, useSync } from "../../sync/bundles/contexts";
import { retry } from "../../sync/requests/retry";
import { mergeSession } from "../../sync/stores/session-list";
import { noteNewSession } from "./empty-session";
import { outage } from "./send-draft";

interface Choice {
  readonly model: { readonly id: string; readonly providerID: string; readonly variant?: string };
  readonly context: WorkContext;
}

/** Begins a session that takes over what was chosen for it on the new-session view. */
export function useNewSession() {
  const { client, directory } = useSDK();
  const sync = useSync();
  const database = useDatabase();
  const permission = usePermission();
  const local = useLocal();
  const layout = useLayout();

  return async function begin({ model, context }: Choice): Promise<Session> {
    const isPeriod = context.kind === "period";
    const metadata = isPeriod && mergeTolvoSessionWorkContextMetadata(undefined, context);
    // Has to come before the creation: `removeEmptySession` looks for sessions created at or after
    // this time, and a later note would miss this one.
    noteNewSession();
    const create = () =>
      client.session.create({ model: { ...model }, ...(metadata && { metadata }) });
    const { data: session } = await retry(create, outage);
    // Puts the session into the local store directly, without waiting for the server to tell of
    // it.
    mergeSession({ store: sync.data, setStore: sync.set }, session);
    if (permission.isAutoAcceptingDirectory(directory)) {
      permission.enableAutoAccept(session.id, directory);
    }
    // Only a period is bound to the session; for other kinds of context neither call is made, and
    // no metadata was sent either.
    if (isPeriod) {
      database.bindWorkflowSession(session.id);
      database.persistInventoryPeriodId(context.periodId);
    }
    local.session.promote(directory, session.id);
    layout.handoff.setTabs(base64Encode(directory), session.id);
    return session;
  };
}
