import { createMemo, type JSX, Match, type ParentProps, Switch } from "solid-js";
import type { FileContents } from "../../platform/agent-server/client/records";
import { fileTypeOf, workbookMime } from "../../platform/file-types";
import { useFileComponent } from "../foundation/file-component";
import { TolvoButton } from "../kit/button/tolvo-button";
import { PlaceState } from "../kit/place-state/place-state";
import { ScrollView } from "../kit/scroll-view/scroll-view";
import { useFolderOpener } from "../state/files/open-folder";
import type { OpenedFile } from "../state/files/shown-file";
import { CsvViewer } from "./csv/csv-viewer";
import { ElectronicInvoice } from "./electronic-invoice/electronic-invoice";
import { readElectronicInvoice } from "./electronic-invoice/read-invoice";
import { PdfViewer } from "./pdf/pdf-viewer";

interface ShownFileProps {
  readonly path: string;
  readonly file: OpenedFile;
  /** As people know it, where it isn't called so on disk. */
  readonly name?: string | undefined;
  /** Screens with a viewer of their own for PDFs, or for texts and pictures, draw these; a paper may be written anew. */
  readonly pdf?: ((src: () => string) => JSX.Element) | undefined;
  readonly text?: ((content: FileContents) => JSX.Element) | undefined;
  /** Instead of the card of a file that nobody can show. */
  readonly unknown?: (() => JSX.Element) | undefined;
}

/** A file in the viewer that fits what it holds; its children stand there until it was read. */
export function ShownFile(props: ParentProps<ShownFileProps>) {
  const content = () => props.file.content();
  const kind = () => {
    const shown = content();
    if (shown?.type === "text") return fileTypeOf(props.path)?.kind === "csv" ? "csv" : "text";
    if (shown?.mimeType === workbookMime) return "workbook";
    return shown && (/^(image|audio)\//.test(shown.mimeType) ? "media" : "unknown");
  };
  const refusal = () => {
    const shown = content();
    return shown?.type === "binary" ? shown.refusal : undefined;
  };
  // Read again under another path, the same table stays where it was scrolled to.
  const text = createMemo(() => content()?.content);
  const invoice = createMemo(() =>
    kind() === "text" && /\.xml$/i.test(props.path)
      ? readElectronicInvoice(text() ?? "")
      : undefined,
  );
  return (
    <Switch fallback={props.children}>
      {/* A scan of several pages comes as one. */}
      <Match when={props.file.pdf()}>
        {(src) => props.pdf?.(src) ?? <PdfViewer src={src()} />}
      </Match>
      <Match when={kind() === "csv" && text() !== undefined}>
        <CsvViewer source={text() ?? ""} path={props.path} />
      </Match>
      <Match when={invoice()}>{(read) => <ElectronicInvoice invoice={read()} />}</Match>
      <Match when={kind() === "workbook"}>
        <Workbook path={props.path} refusal={refusal()} />
      </Match>
      <Match when={kind() === "unknown" && props.unknown}>{(show) => show()()}</Match>
      <Match when={content()}>
        {(read) => props.text?.(read()) ?? <Legible {...props} content={read()} />}
      </Match>
    </Switch>
  );
}

/** Bank files and mails are texts as well. */
function Legible(props: ShownFileProps & { readonly content: FileContents }) {
  const Viewer = useFileComponent();
  const text = () => (props.content.type === "text" ? props.content.content : "");
  return (
    <ScrollView>
      <Viewer
        mode="text"
        file={{ name: props.name ?? props.path, contents: text() }}
        media={{ mode: "auto", path: props.path, current: props.content }}
      />
    </ScrollView>
  );
}

function Workbook(props: { readonly path: string; readonly refusal: string | undefined }) {
  const openFolder = useFolderOpener();
  return (
    <PlaceState
      state={props.refusal ? "failed" : "empty"}
      message={props.refusal ?? "Ce classeur n’a pas d’aperçu ici\u00a0; Tolvo peut le lire"}
    >
      <TolvoButton onClick={() => void openFolder(props.path)}>Ouvrir le dossier</TolvoButton>
    </PlaceState>
  );
}
