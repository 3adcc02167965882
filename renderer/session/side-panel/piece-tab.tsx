import { createEffect, createSignal, onCleanup } from "solid-js";
import { isStatement } from "../../../platform/accounting/records/pieces";
import { useDatabase } from "../../data/context";
import { normalizeTolvoPiecePath } from "../../data/pieces/navigator-path";
import { docTab } from "../../data/tabs";
import { createShownFile } from "../../state/files/shown-file";
import { getFilename } from "../../sync/requests/path-names";
import type { OpenTab } from "./panel-tabs";
import { screens } from "./screens";

/** Sources that were drawn from the legal entries file have no file of their own. */
const WITHOUT_FILE = "internal://fec/";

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
  const [isWhole, setWhole] = props.tab
    ? [props.tab.isWhole, props.tab.setWhole]
    : createSignal(false);
  onCleanup(() => setWhole(false));
  createEffect(() => {
    const nature = database.documentDetail(props.docId)?.document?.nature;
    const hasPage = !isStatement(nature) && source()?.storage_url;
    if (nature) props.tab?.setContent(hasPage ? "piece" : "table");
  });

  const path = () => {
    const url = source()?.storage_url;
    return url && !url.startsWith(WITHOUT_FILE) ? url : undefined;
  };
  const file = createShownFile(path);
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

/** However a piece was found, and wherever it is filed by now: its tab is the one that the sidebar opens. */
function nameAfterPiece(tab: OpenTab, docId: () => string) {
  const database = useDatabase();
  createEffect(async () => {
    let isLate = false;
    onCleanup(() => {
      isLate = true;
    });
    const { storage_url, filename } = database.documentDetail(docId())?.source_file ?? {};
    if (!storage_url || storage_url.startsWith(WITHOUT_FILE)) return;
    const path = normalizeTolvoPiecePath(storage_url);
    // Several pieces can have come in one file, and a former path still leads to its piece.
    const piece = await database.resolveDocumentByPath(path);
    if (!isLate && piece?.id === docId()) tab.rename(docTab(path, filename || getFilename(path)));
  });
}
