import { createEffect, createSignal, Match, onMount, Switch } from "solid-js";
import { useDatabase } from "../../data/context";
import { PlaceState } from "../../kit/place-state/place-state";
import { useFile } from "../../state/files/context";
import { CsvViewer } from "../../viewers/csv/csv-viewer";
import { PdfViewer } from "../../viewers/pdf/pdf-viewer";
import { DeclarationArtifactTab } from "./declaration-artifact-tab";
import { pdfDataUrl } from "./pdf";
import { PieceTab } from "./piece-tab";

/** What the books know a file as. */
type Record =
  | { readonly kind: "declaration"; readonly id: string }
  | { readonly kind: "piece"; readonly id: string }
  | { readonly kind: "file" };

/** A file that may be a piece, or the return that was printed for a declaration; else it is shown as it is. */
export function KnownFile(props: { path: string; onDeleted: () => void }) {
  const database = useDatabase();
  const [record, setRecord] = createSignal<Record>();
  onMount(async () => {
    const [declaration, piece] = await Promise.all([
      database.resolveDeclarationArtifactByPath(props.path),
      database.resolveDocumentByPath(props.path),
    ]);
    if (declaration) setRecord({ kind: "declaration", id: declaration.declarationId });
    else setRecord(piece ? { kind: "piece", id: piece.id } : { kind: "file" });
  });
  const idOf = (kind: Record["kind"]) => {
    const known = record();
    return known && known.kind === kind && "id" in known ? known.id : undefined;
  };
  return (
    <Switch fallback={<PlaceState state="waiting" message="Chargement..." />}>
      <Match when={idOf("declaration")}>
        {(id) => <DeclarationArtifactTab declarationId={id()} />}
      </Match>
      <Match when={idOf("piece")}>
        {(id) => <PieceTab docId={id()} onDeleted={props.onDeleted} />}
      </Match>
      <Match when={record()?.kind === "file"}>
        <PlainFile path={props.path} />
      </Match>
    </Switch>
  );
}

function PlainFile(props: { path: string }) {
  const file = useFile();
  createEffect(() => void file.load(props.path));
  const state = () => file.get(props.path);
  const text = () => {
    const content = state()?.content;
    return content?.type === "text" && /\.csv$/i.test(props.path) ? content : undefined;
  };
  return (
    <Switch fallback={<PlaceState state="waiting" message="Chargement..." />}>
      <Match when={pdfDataUrl(state()?.content)}>{(src) => <PdfViewer src={src()} />}</Match>
      <Match when={text()}>{(csv) => <CsvViewer source={csv().content} path={props.path} />}</Match>
      <Match when={state()?.error}>
        {(error) => <PlaceState state="failed" message={error()} />}
      </Match>
      <Match when={state()?.loaded}>
        <PlaceState
          state="empty"
          message={/\.pdf$/i.test(props.path) ? "PDF introuvable." : "Document introuvable."}
        />
      </Match>
    </Switch>
  );
}
