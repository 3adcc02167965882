/*
 * Puts the pieces, views, reports and conversations of one company into a single flat list of rows
 * for the tree. The typed filter becomes one normalised query that the row sources share, as they
 * share the record of what is opened. The target tells which session is open: its scope decides
 * which pieces are read, and its row is brought into view when it changes.
 */
import { createEffect, createMemo, untrack } from "solid-js";
import type { WorkContext } from "../../data/work-context/work-context";
import { base64Encode } from "../../foundation/base64";
import { plainText } from "../../kit/plain-text";
import type { TreeRow } from "../../kit/tree/rows";
import { Tree, type TreeHandle } from "../../kit/tree/tree";
import { createAnalyticsRows } from "./analytics/rows";
import { createNameEditor } from "./editor";
import { createOpenRows } from "./open-rows";
import { createPieces } from "./pieces/pieces";
import { pieceRows } from "./pieces/rows";
import { createSidebarScope } from "./scope";
import { createSessionRows, sessionRowID } from "./sessions/rows";
import { createSidebarTarget, useShownFolder } from "./target";

/** Pieces of other periods aren't looked for. */
const nothingFound = (context: WorkContext): TreeRow => ({
  id: "none",
  level: 0,
  kind: "note",
  label:
    context.kind === "period" && context.label
      ? `Aucun résultat. Pièces cherchées\u00a0: ${context.label} seulement.`
      : "Aucun résultat",
});

/** All that a company has: its pieces, its views and reports, its conversations. */
export function TolvoLocalWorkspace(props: { worktree: string; filter: string }) {
  // Read once, so a later change of folder isn't followed here. The panel shows this component
  // under a keyed condition, which builds a new one for another folder.
  const { worktree } = props;
  const slug = base64Encode(worktree);
  const query = () => plainText(props.filter.trim());
  const open = createOpenRows(worktree, query);
  const target = createSidebarTarget(worktree, useShownFolder(worktree));
  const context = createSidebarScope(target);
  const pieces = createPieces(worktree, context);
  const editor = createNameEditor();
  // A workspace has views and reports of its own, or none.
  const ownTarget = createSidebarTarget(worktree, () => worktree);
  const documents = { worktree, open, editor, target: ownTarget };
  const viewRows = createAnalyticsRows({ ...documents, directory: "views" });
  const reportRows = createAnalyticsRows({ ...documents, directory: "reports" });
  const sessionRows = createSessionRows(worktree, slug, open, query);

  const rows = createMemo(() => {
    const found = [
      ...pieceRows({ state: pieces(), context: context(), query: query(), open, target }),
      ...viewRows(query()),
      ...reportRows(query()),
      ...sessionRows(),
    ];
    // Without a query the pieces section always stands, so the note appears only in a search that
    // leaves all four sources empty.
    return found.length > 0 ? found : [nothingFound(context())];
  });
  let tree: TreeHandle | undefined;
  createEffect(() => {
    const row = sessionRowID(slug, target.sessionID());
    // Reading the rows untracked ties this to the session alone; otherwise a change in the rows
    // would scroll the tree back. The frame's delay lets new rows be drawn first.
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
