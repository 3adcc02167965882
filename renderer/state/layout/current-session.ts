import { useParams } from "@solidjs/router";
import { createMemo } from "solid-js";
import { SessionRouteKey, SessionStateKey } from "../../foundation/storage/keys";
import { useServer } from "../../sync/connections/context";
import { useLayout } from "./context";

/** Under which keys the session of the route files its state; without a session both are the same. */
export function useSessionKey() {
  const params = useParams<{ dir: string; id?: string }>();
  const server = useServer();
  const keyOf = (id?: string) =>
    SessionStateKey.from(server.scope(), SessionRouteKey.fromRoute(params.dir, id));
  return {
    params,
    sessionKey: createMemo(() => keyOf(params.id)),
    workspaceKey: createMemo(() => keyOf()),
  };
}

/** The tabs and the view of the session that the route shows. */
export function useSessionLayout() {
  const layout = useLayout();
  const keys = useSessionKey();
  const [tabs, view] = [layout.tabs(keys.sessionKey), layout.view(keys.sessionKey)];
  return { ...keys, tabs: () => tabs, view: () => view };
}
