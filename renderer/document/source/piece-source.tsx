import { lazy, Match, Suspense, Switch } from "solid-js";
import { previewOf } from "../../../platform/agent-server/client/previews";
import type { FileContents } from "../../../platform/agent-server/client/records";
import { useFileComponent } from "../../foundation/file-component";
import { PlaceState } from "../../kit/place-state/place-state";
import { ScrollView } from "../../kit/scroll-view/scroll-view";
import { CsvViewer } from "../../viewers/csv/csv-viewer";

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
    <Switch fallback={<PlaceState state="empty" title="Aucun aperçu PDF" message={reason()} />}>
      <Match when={props.place.startsWith("internal://")}>
        <PlaceState
          state="empty"
          title="Source reconstruite depuis le FEC"
          message="Aucune pièce PDF n'est encore rattachée. La vue affiche les informations reconstituées depuis l'import comptable."
        />
      </Match>
      <Match when={props.pdfDataUrl}>
        {(src) => (
          <Suspense>
            <TolvoPdfPages src={src()} />
          </Suspense>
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
