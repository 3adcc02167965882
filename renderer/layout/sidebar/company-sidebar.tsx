import { createEffect, createMemo, untrack } from "solid-js";
import { plainText } from "../../kit/plain-text";
import type { TreeRow } from "../../kit/tree/rows";
import { Tree, type TreeHandle } from "../../kit/tree/tree";
import { useGlobalSync } from "../../sync/bundles/contexts";
import { createAnalyticsRows } from "./analytics/rows";
import { createNameEditor } from "./editor";
import { createOpenRows } from "./open-rows";
import { createPieces } from "./pieces/pieces";
import { pieceRows } from "./pieces/rows";
import { createSidebarScope } from "./scope";
import { createSessionRows, sessionRowID } from "./sessions/rows";
import { createSidebarTarget } from "./target";

const nothingFound: TreeRow = { id: "none", level: 0, kind: "note", label: "Aucun résultat" };

/** All that a company has: its pieces, its views and reports, its conversations. */
export function TolvoLocalWorkspace(props: { worktree: string; filter: string }) {
  const { worktree } = props;
  const [folder] = useGlobalSync().child(worktree);
  const query = () => plainText(props.filter.trim());
  const open = createOpenRows(query);
  const target = createSidebarTarget(worktree, folder);
  const context = createSidebarScope(target.sessionID, folder);
  const pieces = createPieces(worktree, context);
  const editor = createNameEditor();
  const documents = { worktree, open, editor, target };
  const viewRows = createAnalyticsRows({ ...documents, directory: "views" });
  const reportRows = createAnalyticsRows({ ...documents, directory: "reports" });
  const sessionRows = createSessionRows(worktree, target.slug, open, query);

  const rows = createMemo(() => {
    const found = [
      ...pieceRows({ state: pieces(), context: context(), query: query(), open, target }),
      ...viewRows(query()),
      ...reportRows(query()),
      ...sessionRows(),
    ];
    return found.length > 0 ? found : [nothingFound];
  });
  let tree: TreeHandle | undefined;
  createEffect(() => {
    const row = sessionRowID(target.slug, target.sessionID());
    if (untrack(rows).some(({ id }) => id === row)) requestAnimationFrame(() => tree?.reveal(row));
  });
  return (
    <Tree
      aria-label="Société"
      rows={rows()}
      ref={(handle) => {
        tree = handle;
      }}
    />
  );
}
