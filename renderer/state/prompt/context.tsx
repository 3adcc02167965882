import { useLocation, useParams } from "@solidjs/router";
import { createMemo, onCleanup } from "solid-js";
import { createSimpleContext } from "../../kit/context";
import { useServerSDK } from "../../sync/bundles/contexts";
import { textKey } from "../company-storage";
import { createLiveState, following } from "../live-state";
import { createPromptSession, type PromptScope, promptTarget } from "./draft";
import { joinedPrompts, type Prompt } from "./parts";

/** The prompt of the place that the route shows, and by name those of other places. */
export const { provider: PromptProvider, use: usePrompt } = createSimpleContext({
  name: "Prompt",
  gate: false,
  init: () => {
    const { scope: serverScope, event } = useServerSDK();
    const params = useParams<{ dir: string; id?: string }>();
    const location = useLocation();
    const load = createLiveState(
      (scope: PromptScope) => textKey(promptTarget(serverScope, scope)),
      (scope) => createPromptSession(serverScope, scope),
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

    /** What was half written in a conversation that is deleted begins the next one. */
    async function takeOver(sessionID: string) {
      const { dir } = params;
      const [left, next] = [load({ dir, id: sessionID }), load({ dir })];
      await Promise.all([left.ready.promise, next.ready.promise]);
      if (!left.dirty()) return;
      const prompt = left.current();
      left.reset();
      next.set(joinedPrompts([next.current(), prompt]));
    }
    onCleanup(
      event.listen(({ details }) => {
        if (details.type === "session.deleted") void takeOver(details.properties.info.id);
      }),
    );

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
