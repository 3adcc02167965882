/*
 * Gives components the comment session that belongs to the current route. `load` finds or creates
 * a session for a place, and the memo picks another one when the folder or the session id in the
 * route changes. The same `load` is handed out as `at`.
 */
import { useParams } from "@solidjs/router";
import { createMemo } from "solid-js";
import { createSimpleContext } from "../../kit/context";
import { useServerSDK } from "../../sync/bundles/contexts";
import { textKey } from "../company-storage";
import { createLiveState, following } from "../live-state";
import { type CommentPlace, commentsTarget, createCommentSession } from "./session";

/** The line comments of the session that the route shows, and by `at` those of other places. */
export const { provider: CommentsProvider, use: useComments } = createSimpleContext({
  name: "Comments",
  gate: false,
  init: () => {
    const { scope } = useServerSDK();
    const params = useParams<{ dir: string; id?: string }>();
    const load = createLiveState(
      (place: CommentPlace) => textKey(commentsTarget(scope, place)),
      (place) => createCommentSession(scope, place),
    );
    return following(createMemo(() => ({ ...load({ dir: params.dir, id: params.id }), at: load })));
  },
});
