import { useParams } from "@solidjs/router";
import { createEffect, createMemo, createSignal } from "solid-js";
import type { ArgsOf } from "../../../platform/agent-server/client";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { usePermission } from "../../state/permissions/context";
import { sessionPermissionRequest, sessionQuestionRequest } from "../../state/sessions/tree";
import { useSDK, useServerSync, useSync } from "../../sync/bundles/contexts";
import { errorMessage } from "../../sync/requests/server-error";

export type PermissionResponse = ArgsOf<"permission.respond">["response"];

/** What the agent asks or plans in the session of the route, or in one that works for it. */
export function createSessionComposerState() {
  const params = useParams<{ id?: string }>();
  const { client, directory } = useSDK();
  const { data, set } = useSync();
  const server = useServerSync();
  const permission = usePermission();
  const { t } = useLanguage();

  const questionRequest = createMemo(() =>
    sessionQuestionRequest(data.session, data.question, params.id),
  );
  const permissionRequest = createMemo(() =>
    sessionPermissionRequest(
      data.session,
      data.permission,
      params.id,
      (request) => !permission.autoResponds(request, directory),
    ),
  );
  const blocked = () => Boolean(questionRequest() || permissionRequest());

  const [responding, setResponding] = createSignal<string>();

  const todos = () => (params.id && server.data.session_todo[params.id]) || [];
  const isAtWork = () => blocked() || Boolean(params.id && data.session_working(params.id));
  // A plan that was left unfinished isn't that of the next turn. Until the folder is read, nobody
  // knows whether the agent has stopped.
  createEffect(() => {
    const { id } = params;
    if (!id || data.status !== "complete" || isAtWork() || todos().length === 0) return;
    server.todo.set(id, []);
    set("todo", id, []);
  });

  return {
    /** The agent waits for the user. */
    blocked,
    questionRequest,
    permissionRequest,
    permissionResponding: () => responding() === permissionRequest()?.id,
    async decide(response: PermissionResponse) {
      const request = permissionRequest();
      if (!request || responding() === request.id) return;
      const { id: permissionID, sessionID } = request;
      setResponding(permissionID);
      try {
        await client.permission.respond({ sessionID, permissionID, response });
      } catch (error) {
        const title = t("common.requestFailed");
        tellFailure(errorMessage(error, String(error), t), title);
      } finally {
        setResponding((current) => (current === permissionID ? undefined : current));
      }
    },
    todos,
    /** A plan is of interest while the agent still works on it. */
    hasPlan: () =>
      isAtWork() && todos().some(({ status }) => status === "pending" || status === "in_progress"),
  };
}

export type SessionComposerState = ReturnType<typeof createSessionComposerState>;
