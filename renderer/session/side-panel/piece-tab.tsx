import { createEffect } from "solid-js";
import { useDatabase } from "../../data/context";
import { useFile } from "../../state/files/context";
import { pdfDataUrl } from "./pdf";
import { screens } from "./screens";

/** Sources that were drawn from the legal entries file have no file of their own. */
const WITHOUT_FILE = "internal://fec/";

/** A piece, with its file made ready to be shown. */
export function PieceTab(props: { docId: string; onDeleted: () => void }) {
  const database = useDatabase();
  const file = useFile();
  createEffect(() => void database.loadDocument(props.docId));

  const source = () => database.documentDetail(props.docId)?.source_file;
  const path = () => {
    const url = source()?.storage_url;
    return url && !url.startsWith(WITHOUT_FILE) ? url : undefined;
  };
  createEffect(() => {
    const wanted = path();
    if (wanted) void file.load(wanted);
  });
  const state = () => {
    const wanted = path();
    return wanted ? file.get(wanted) : undefined;
  };
  const loadState = () => {
    if (!path() || state()?.content) return "ready";
    return state()?.error || state()?.loaded ? "error" : "pending";
  };
  const csv = () => {
    const content = state()?.content;
    const isCsv = source()?.type === "CSV" || /\.csv$/i.test(path() ?? "");
    return isCsv && content?.type === "text" ? content.content : "";
  };

  return (
    <screens.piece
      docId={props.docId}
      pdfDataUrl={pdfDataUrl(state()?.content)}
      csvSource={csv()}
      sourceLoadState={loadState()}
      onDeleted={props.onDeleted}
    />
  );
}
