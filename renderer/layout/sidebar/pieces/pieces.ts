import { createEffect, createMemo, createSignal, onCleanup, untrack } from "solid-js";
import { useAuthFetcher } from "../../../data/calls/auth-fetcher";
import { callTool } from "../../../data/calls/tool-calls";
import {
  shouldResetTolvoPiecesLoading,
  tolvoPiecesContextKey,
} from "../../../data/pieces/navigator-path";
import { buildTolvoPiecesNavigatorQuery } from "../../../data/pieces/pieces-sql";
import type { WorkContext } from "../../../data/work-context/work-context";
import { usePlatform } from "../../../foundation/platform/context";
import { listen } from "../../../foundation/window-events";
import { useGlobalSDK } from "../../../sync/bundles/contexts";
import { type PieceRow, readPieces } from "./piece-tree";

export type PiecesState =
  | { readonly status: "loading" | "failed" }
  | { readonly status: "ready"; readonly pieces: readonly PieceRow[] };

/** The pieces of a scope, read again whenever the books change. */
export function createPieces(directory: string, context: () => WorkContext) {
  const platform = usePlatform();
  const fetch = useAuthFetcher();
  const { url } = useGlobalSDK();
  const [state, setState] = createSignal<PiecesState>({ status: "loading" });
  const [changes, setChanges] = createSignal(0);
  let shownKey = "";
  let latest = 0;

  // Told anew with each session, though most look at the same pieces.
  const query = createMemo(() => buildTolvoPiecesNavigatorQuery(context()));

  async function load(sql: string) {
    const key = `${directory}:${tolvoPiecesContextKey(untrack(context))}`;
    if (shouldResetTolvoPiecesLoading(shownKey, key)) setState({ status: "loading" });
    shownKey = key;
    const own = ++latest;
    const answer = await callTool(
      { fetch, platform, sdk: { directory, url } },
      { tool: "query", args: { sql, limit: 0 } },
      1,
    ).catch(() => undefined);
    if (own !== latest) return;
    if (answer?.status === "OK") {
      setState({ status: "ready", pieces: readPieces(answer.rows) });
    } else {
      // To somebody with pieces an empty list would read as their loss: what was shown stays.
      setState((shown) => (shown.status === "ready" ? shown : { status: "failed" }));
    }
  }

  createEffect(() => {
    changes();
    void load(query());
  });
  onCleanup(listen("tolvo-db-changed", () => setChanges((count) => count + 1)));
  onCleanup(() => {
    latest++;
  });
  return state;
}
