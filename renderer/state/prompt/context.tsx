import { useLocation, useParams } from "@solidjs/router";
import { createMemo } from "solid-js";
import { createSimpleContext } from "../../kit/context";
import { useServerSDK } from "../../sync/bundles/contexts";
import { createLiveState, following } from "../live-state";
import { createPromptSession, type PromptScope, scopeKey } from "./draft";
import type { Prompt } from "./parts";

/** The prompt of the place that the route shows, and by name those of other places. */
export const { provider: PromptProvider, use: usePrompt } = createSimpleContext({
  name: "Prompt",
  gate: false,
  init: () => {
    const { scope: serverScope } = useServerSDK();
    const params = useParams<{ dir: string; id?: string }>();
    const location = useLocation();
    const load = createLiveState(scopeKey, (scope: PromptScope) =>
      createPromptSession(serverScope, scope),
    );
    const current = createMemo(() => {
      const { draftId } = location.query;
      return load(
        typeof draftId === "string" && draftId
          ? { draftID: draftId }
          : { dir: params.dir, id: params.id },
      );
    });
    const draftOf = (scope: PromptScope | undefined) => (scope ? load(scope) : current());

    return {
      /** The prompt of one place, whatever the route shows meanwhile. */
      at: load,
      /** The readiness of the current prompt itself: it carries the promise of its reading. */
      ready: () => current().ready,
      current: () => current().current(),
      cursor: () => current().cursor(),
      dirty: () => current().dirty(),
      context: following(() => current().context),
      arrivals: following(() => current().arrivals),
      set: (prompt: Prompt, cursor?: number, scope?: PromptScope) =>
        draftOf(scope).set(prompt, cursor),
      reset: (scope?: PromptScope) => draftOf(scope).reset(),
    };
  },
});
