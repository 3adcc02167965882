/*
 * Looks up what the database knows a path as and picks the screen for it: a piece, a declaration's
 * artifact or the file itself. The answer is held in one signal, and the waiting state shows until
 * it is set. The lookup runs on mount and again on database changes as long as neither a piece nor
 * a declaration was found, so an open tab can turn into one later. A PDF that stays a plain file
 * gets a heading and a print button.
 */
import { createSignal, type JSX, Match, onCleanup, onMount, Show, Switch } from "solid-js";
import { useDatabase } from "../../data/context";
import { listen } from "../../foundation/window-events";
import { PlaceState } from "../../kit/place-state/place-state";
import { createShownFile } from "../../state/files/shown-file";
import { getOwnName } from "../../sync/requests/path-names";
import { ShownFile } from "../../viewers/shown-file";
import { DeclarationArtifactTab } from "./declaration-artifact-tab";
import type { OpenTab } from "./panel-tabs";
import { PieceTab } from "./piece-tab";
import { PrintButton } from "./print-button";

/** What the books know a file as. */
type Record =
  | { readonly kind: "declaration"; readonly id: string }
  | { readonly kind: "piece"; readonly id: string }
  | { readonly kind: "file" };

/**
 * Goes by the end of the path in either letter case, so "A.PDF" counts; the contents aren't read.
 */
const isPdf = (path: string) => /\.pdf$/i.test(path);

interface KnownFileProps {
  readonly path: string;
  readonly tab: OpenTab;
  /** Shows a file that the books don't know, where more can be done with it than to look at it. */
  readonly own?: (() => JSX.Element) | undefined;
}

/** A file that may be a piece, or the return that was printed for a declaration; else it is shown as it is. */
export function KnownFile(props: KnownFileProps) {
  const database = useDatabase();
  const [record, setRecord] = createSignal<Record>();
  // The piece is asked for first, so a path that is known as both is shown as a piece, and the
  // second request is saved.
  async function look() {
    const piece = await database.resolveDocumentByPath(props.path);
    if (piece) return setRecord({ kind: "piece", id: piece.id });
    const declaration = await database.resolveDeclarationArtifactByPath(props.path);
    if (declaration) return setRecord({ kind: "declaration", id: declaration.declarationId });
    // Lookups can overlap. Keeping what is known stops a late miss from turning a piece back into
    // a file. If the record is a file already, the same object is returned and the signal notifies
    // nobody.
    return setRecord((known) => known ?? { kind: "file" });
  }
  onMount(look);
  // It may be a piece by now, or its company was closed when it was looked up.
  onCleanup(
    listen("tolvo-db-changed", () => {
      const known = record();
      // Once a piece or declaration is found, its id is kept and the path isn't looked up again.
      if (!known || known.kind === "file") void look();
    }),
  );
  // Gives the id for the matching kind alone: with { kind: "piece", id: "d1" }, idOf("piece") is
  // "d1" and idOf("declaration") is undefined, so just one Match applies.
  const idOf = (kind: Record["kind"]) => {
    const known = record();
    return known && known.kind === kind && "id" in known ? known.id : undefined;
  };
  // Solid reads JSX props lazily, so of the two places that call this, the one that Show picks
  // builds the screen.
  const plain = () => props.own?.() ?? <PlainFile path={props.path} />;
  return (
    <Switch fallback={<PlaceState state="waiting" message="Chargement..." />}>
      <Match when={idOf("declaration")}>
        {(id) => <DeclarationArtifactTab declarationId={id()} />}
      </Match>
      <Match when={idOf("piece")}>{(id) => <PieceTab docId={id()} tab={props.tab} />}</Match>
      <Match when={record()?.kind === "file"}>
        <Show when={isPdf(props.path)} fallback={plain()}>
          <div data-component="known-file" lang="fr">
            <header>
              <div data-slot="artifact-name">
                <h2>{getOwnName(props.path).replace(/\.pdf$/i, "")}</h2>
              </div>
              <PrintButton path={props.path} />
            </header>
            {plain()}
          </div>
        </Show>
      </Match>
    </Switch>
  );
}

/**
 * The first Match that holds wins: a missing file is reported as such even if it has an error, and
 * an error comes before the message for a loaded file.
 */
function PlainFile(props: { path: string }) {
  const file = createShownFile(() => props.path);
  return (
    <ShownFile path={props.path} file={file}>
      <Switch fallback={<PlaceState state="waiting" message="Chargement..." />}>
        <Match when={file.state()?.isMissing}>
          <PlaceState state="empty" message="Document introuvable." />
        </Match>
        <Match when={file.state()?.error}>
          {(error) => <PlaceState state="failed" message={error()} />}
        </Match>
        <Match when={file.state()?.loaded}>
          <PlaceState
            state="empty"
            message={isPdf(props.path) ? "PDF introuvable." : "Document introuvable."}
          />
        </Match>
      </Switch>
    </ShownFile>
  );
}
