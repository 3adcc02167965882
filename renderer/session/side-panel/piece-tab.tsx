import { createEffect } from "solid-js";
import { previewOf } from "../../../platform/agent-server/client/previews";
import { useDatabase } from "../../data/context";
import { screens } from "./screens";
import { createShownFile } from "./shown-file";

/** Sources that were drawn from the legal entries file have no file of their own. */
const WITHOUT_FILE = "internal://fec/";

/** A piece, with its file made ready to be shown. */
export function PieceTab(props: { docId: string; onDeleted: () => void }) {
  const database = useDatabase();
  createEffect(() => void database.loadDocument(props.docId));

  const source = () => database.documentDetail(props.docId)?.source_file;
  const path = () => {
    const url = source()?.storage_url;
    return url && !url.startsWith(WITHOUT_FILE) ? url : undefined;
  };
  const { state, content, pdf } = createShownFile(path);
  const loadState = () => {
    if (!path() || content()) return "ready";
    return state()?.error || state()?.loaded ? "error" : "pending";
  };
  const csv = () => {
    const shown = content();
    const isCsv = source()?.type === "CSV" || previewOf(path() ?? "")?.kind === "csv";
    return isCsv && shown?.type === "text" ? shown.content : "";
  };

  return (
    <screens.piece
      docId={props.docId}
      pdfDataUrl={pdf()}
      csvSource={csv()}
      sourceContent={content()}
      sourceLoadState={loadState()}
      onDeleted={props.onDeleted}
    />
  );
}
