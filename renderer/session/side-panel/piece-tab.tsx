/*
 * Shows a piece by its id, loads its details and reports to its tab, if it has one, which room it
 * needs and under which name it is filed.
 */
import { createEffect, createSignal, onCleanup } from "solid-js";
import { isStatement } from "../../../platform/accounting/records/pieces";
import { useDatabase } from "../../data/context";
import { createShownFile } from "../../state/files/shown-file";
import { fileOfPiece, fileTabOf } from "../openers/piece-address";
import type { OpenTab } from "./panel-tabs";
import { screens } from "./screens";

interface PieceTabProps {
  readonly docId: string;
  /** In which it is shown, if it has one of its own. */
  readonly tab?: OpenTab;
}

/** A piece, with its file made ready to be shown. */
export function PieceTab(props: PieceTabProps) {
  const database = useDatabase();
  const source = () => database.documentDetail(props.docId)?.source_file;
  if (props.tab) nameAfterPiece(props.tab, () => props.docId);
  createEffect(() => void database.loadDocument(props.docId));
  // The tab's own flag lets the panel read it through isActiveWhole; without a tab, a local signal
  // does.
  const [isWhole, setWhole] = props.tab
    ? [props.tab.isWhole, props.tab.setWhole]
    : createSignal(false);
  // The OpenTab can outlive this screen, so the conversation must get its room back here.
  onCleanup(() => setWhole(false));
  createEffect(() => {
    const nature = database.documentDetail(props.docId)?.document?.nature;
    const hasPage = !isStatement(nature) && source()?.storage_url;
    // Until the nature is known, the tab keeps its former content kind. A statement counts as a
    // table even when it has a stored page.
    if (nature) props.tab?.setContent(hasPage ? "piece" : "table");
  });

  const file = createShownFile(() => fileOfPiece(database, props.docId));
  return (
    <screens.piece
      docId={props.docId}
      file={file}
      onDeleted={() => props.tab?.close()}
      isWhole={isWhole()}
      onWhole={setWhole}
    />
  );
}

/** A piece that is filed elsewhere takes its tab along. */
function nameAfterPiece(tab: OpenTab, docId: () => string) {
  const database = useDatabase();
  createEffect(async () => {
    // Belongs to this run alone. When the effect runs again during the wait, the cleanup marks the
    // older run, and its outdated name is dropped. It is registered before the await, since
    // Solid's owner is gone after it.
    let isLate = false;
    onCleanup(() => {
      isLate = true;
    });
    const name = await fileTabOf(database, docId());
    if (name && !isLate) tab.rename(name);
  });
}
