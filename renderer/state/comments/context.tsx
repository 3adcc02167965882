import { useParams } from "@solidjs/router";
import { createMemo } from "solid-js";
import { createSimpleContext } from "../../kit/context";
import { useServerSDK } from "../../sync/bundles/contexts";
import { createLiveState, following, WORKSPACE_KEY } from "../live-state";
import { createCommentSession } from "./session";

interface Place {
  readonly dir: string;
  readonly id?: string;
}

/** The line comments of the session that the route shows, and by `at` those of other places. */
export const { provider: CommentsProvider, use: useComments } = createSimpleContext({
  name: "Comments",
  gate: false,
  init: () => {
    const { scope } = useServerSDK();
    const params = useParams<{ dir: string; id?: string }>();
    const load = createLiveState(
      ({ dir, id = WORKSPACE_KEY }: Place) => `${dir}\n${id}`,
      ({ dir, id }) => createCommentSession(scope, dir, id),
    );
    return following(createMemo(() => ({ ...load({ dir: params.dir, id: params.id }), at: load })));
  },
});
