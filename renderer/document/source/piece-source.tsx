import { ErrorBoundary, type JSX, lazy, Match, Show, Suspense, Switch } from "solid-js";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { previewOf } from "../../../platform/agent-server/client/previews";
import type { FileContents } from "../../../platform/agent-server/client/records";
import { useFileComponent } from "../../foundation/file-component";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { PlaceState } from "../../kit/place-state/place-state";
import { ScrollView } from "../../kit/scroll-view/scroll-view";
import { SectionBody, SectionCard, SectionRow } from "../../kit/section/section";
import { CsvViewer } from "../../viewers/csv/csv-viewer";
import "./piece-source.css";
import { counted } from "../../foundation/plural";

// The reader of PDFs is large, and comes with the first one.
const TolvoPdfPages = lazy(async () => ({ default: (await import("./pdf-pages")).TolvoPdfPages }));

export interface PieceSourceProps {
  readonly filename: string;
  /** Where it is kept; "internal://" for what has no file. */
  readonly place: string;
  readonly pdfDataUrl: string;
  readonly csvSource: string;
  readonly sourceContent: FileContents | undefined;
  readonly sourceLoadState: "ready" | "pending" | "error";
  /** The piece, for what came from the books of another program. */
  readonly imported: DocumentDetail | undefined;
}

const names: Readonly<Record<string, string>> = { pdf: "PDF", csv: "CSV" };

/** The piece itself, or why it can't be shown. */
export function PieceSource(props: PieceSourceProps) {
  const Viewer = useFileComponent();
  const preview = () => previewOf(props.place)?.kind ?? "";
  /** Bank files and mails are texts as well. */
  const legible = () => {
    const content = props.sourceContent;
    return content?.type === "text" || preview() === "image" ? content : undefined;
  };
  const reason = () => {
    const name = names[preview()];
    if (name) return `Le fichier ${name} est indisponible.`;
    return props.sourceLoadState === "error"
      ? "Le fichier est indisponible."
      : "Cette source n'est pas un PDF prévisualisable.";
  };
  return (
    <Switch
      fallback={
        <WithoutPreview title="Aucun aperçu PDF" message={reason()}>
          <Show when={props.filename}>{fact("Source", props.filename, true)}</Show>
        </WithoutPreview>
      }
    >
      <Match when={props.place.startsWith("internal://") && props.imported}>
        {(detail) => (
          <WithoutPreview
            title="Source reconstruite depuis le FEC"
            message="Aucune pièce PDF n'est encore rattachée. La vue affiche les informations reconstituées depuis l'import comptable."
          >
            <ImportedFacts detail={detail()} />
          </WithoutPreview>
        )}
      </Match>
      <Match when={props.pdfDataUrl}>
        {(src) => (
          <ErrorBoundary
            fallback={<PlaceState state="failed" message="Le fichier PDF est indisponible." />}
          >
            <Suspense>
              <TolvoPdfPages src={src()} />
            </Suspense>
          </ErrorBoundary>
        )}
      </Match>
      <Match when={props.csvSource}>
        {(source) => <CsvViewer source={source()} path={props.filename} />}
      </Match>
      <Match when={props.sourceLoadState === "pending"}>
        <PlaceState state="waiting" message={`Chargement du ${names[preview()] ?? "fichier"}...`} />
      </Match>
      <Match when={legible()}>
        {(content) => (
          <ScrollView>
            <Viewer
              mode="text"
              file={{ name: props.filename, contents: content().content }}
              media={{ mode: "auto", path: props.place, current: content() }}
            />
          </ScrollView>
        )}
      </Match>
    </Switch>
  );
}

const WithoutPreview = (props: {
  readonly title: string;
  readonly message: string;
  readonly children: JSX.Element;
}) => (
  <div class="piece-source-none">
    <OutlineIcon name="file-text" size={24} />
    <h3>{props.title}</h3>
    <p>{props.message}</p>
    <SectionCard>
      <SectionBody>{props.children}</SectionBody>
    </SectionCard>
  </div>
);

const fact = (label: string, value: string, mono = false) => (
  <SectionRow label={label} value={value} mono={mono} />
);

/** What the imported books tell of a piece that has no paper. */
function ImportedFacts(props: { readonly detail: DocumentDetail }) {
  const metadata = () => props.detail.document.metadata;
  const file = () => props.detail.source_file;
  const reference = () =>
    file()?.metadata.fec_piece_ref ?? metadata().fec_ecriture_num ?? file()?.filename;
  const journal = () =>
    metadata().journal_code ??
    metadata().fec_journal ??
    file()?.metadata.journal_code ??
    file()?.metadata.fec_journal;
  const entries = () => props.detail.journal_entries;
  const booked = () => {
    const lines = entries().reduce((count, entry) => count + entry.lines.length, 0);
    return entries().length > 0
      ? `${counted(entries().length, "écriture")}, ${counted(lines, "ligne")}`
      : "En attente de données d'écriture";
  };
  return (
    <>
      {fact("Étape source", "Import FEC sans pièce jointe")}
      <Show when={reference()}>{(text) => fact("Référence FEC", text(), true)}</Show>
      <Show when={journal()}>{(text) => fact("Journal repris", text(), true)}</Show>
      {fact("Comptabilisation", booked())}
    </>
  );
}
