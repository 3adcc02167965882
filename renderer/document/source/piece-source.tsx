import { ErrorBoundary, type JSX, lazy, Show, Suspense } from "solid-js";
import type { DocumentDetail } from "../../../platform/accounting/records/document-detail";
import { fileTypeOf } from "../../../platform/file-types";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { PlaceState } from "../../kit/place-state/place-state";
import { SectionBody, SectionCard, SectionRow } from "../../kit/section/section";
import type { OpenedFile } from "../../state/files/shown-file";
import { ShownFile } from "../../viewers/shown-file";
import "./piece-source.css";
import { counted } from "../../foundation/plural";

// The reader of PDFs is large, and comes with the first one.
const TolvoPdfPages = lazy(async () => ({ default: (await import("./pdf-pages")).TolvoPdfPages }));

export interface PieceSourceProps {
  readonly file: OpenedFile;
  readonly filename: string;
  /** Where it is kept; "internal://" for what has no file. */
  readonly place: string;
  /** The piece, for what came from the books of another program. */
  readonly imported: DocumentDetail | undefined;
}

/**
 * A kind that isn't listed here has no label, and the messages then do without one.
 */
const names: Readonly<Record<string, string>> = { pdf: "PDF", csv: "CSV" };

/** The piece itself, or why it can't be shown. */
export function PieceSource(props: PieceSourceProps) {
  // A place without a known type looks up "" and finds nothing, so the texts become "Chargement du
  // fichier..." and "Le fichier est indisponible."
  const name = () => names[fileTypeOf(props.place)?.kind ?? ""];
  const isInternal = () => props.place.startsWith("internal://");
  // As long as the file has no state, `{}` takes its place and the file counts as loading. An
  // empty or internal place has nothing to load: without these two checks it would be announced as
  // loading with no end.
  const isWaiting = () => {
    const { loaded, error } = props.file.state() ?? {};
    return props.place !== "" && !isInternal() && !loaded && !error;
  };
  const Unavailable = (reason: { readonly message: string }) => (
    <WithoutPreview title="Aucun aperçu PDF" message={reason.message}>
      <Show when={props.filename}>{fact("Source", props.filename, true)}</Show>
    </WithoutPreview>
  );
  // `Show` hands on the value of the `&&`, which is how `detail` comes to be the imported piece.
  // An internal place without one takes the fallback, where `isWaiting` is false for it.
  return (
    <Show
      when={isInternal() && props.imported}
      fallback={
        <ShownFile
          path={props.place}
          name={props.filename}
          file={props.file}
          pdf={(src) => (
            <ErrorBoundary
              fallback={<PlaceState state="failed" message="Le fichier PDF est indisponible." />}
            >
              <Suspense>
                <TolvoPdfPages src={src()} />
              </Suspense>
            </ErrorBoundary>
          )}
          unknown={() => <Unavailable message="Cette source n'est pas un PDF prévisualisable." />}
        >
          <Show
            when={isWaiting()}
            fallback={
              <Unavailable message={`Le fichier${name() ? ` ${name()}` : ""} est indisponible.`} />
            }
          >
            <PlaceState state="waiting" message={`Chargement du ${name() ?? "fichier"}...`} />
          </Show>
        </ShownFile>
      }
    >
      {(detail) => (
        <WithoutPreview
          title="Source reconstruite depuis le FEC"
          message="Aucune pièce PDF n'est encore rattachée. La vue affiche les informations reconstituées depuis l'import comptable."
        >
          <ImportedFacts detail={detail()} />
        </WithoutPreview>
      )}
    </Show>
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

/**
 * Called as a function and not mounted as a component: its arguments are plain values, so a
 * changed value makes a new row.
 */
const fact = (label: string, value: string, mono = false) => (
  <SectionRow label={label} value={value} mono={mono} />
);

/** What the imported books tell of a piece that has no paper. */
function ImportedFacts(props: { readonly detail: DocumentDetail }) {
  const metadata = () => props.detail.document.metadata;
  const file = () => props.detail.source_file;
  // The first value that isn't null or undefined wins. An empty string also ends the search, and
  // the `Show` below then leaves the row out.
  const reference = () =>
    file()?.metadata.fec_piece_ref ?? metadata().fec_ecriture_num ?? file()?.filename;
  // What the piece itself says goes before what its file says, and in both `journal_code` goes
  // before `fec_journal`.
  const journal = () =>
    metadata().journal_code ??
    metadata().fec_journal ??
    file()?.metadata.journal_code ??
    file()?.metadata.fec_journal;
  const entries = () => props.detail.journal_entries;
  // Two entries with 2 and 3 lines are told as 2 entries and 5 lines. Without entries the sum is 0
  // and the waiting text stands instead.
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
