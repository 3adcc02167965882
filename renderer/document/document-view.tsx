import { createEffect, createSignal, Match, onCleanup, Show, Switch, untrack } from "solid-js";
import { isStatement } from "../../platform/accounting/records/pieces";
import { useDatabase } from "../data/context";
import { plainReason } from "../data/plain-reason";
import { announce } from "../foundation/window-events";
import { createMeasuredWidth } from "../kit/measured-width";
import { PlaceState } from "../kit/place-state/place-state";
import { ResizeHandle } from "../kit/resize-handle/resize-handle";
import { createUnsavedWork, type UnsavedWork } from "../state/unsaved-work";
import { createPieceActions } from "./actions";
import { takeAskedPlace } from "./asked-place";
import { EditLockedBanner, ParentPilotedBanner, RejectedBanner, ReversedBanner } from "./banners";
import { DocumentHistory } from "./document-history";
import { DraftBar, saveByEnter } from "./draft-bar";
import { keepFocus } from "./keep-focus";
import { leadToRow } from "./lead-to-row";
import { LeafBody } from "./leaf-body";
import { MissingPiece } from "./missing-piece";
import { type PieceDesk, usePieceDesk } from "./piece-desk";
import { replacementSql } from "./replacement-sql";
import { isBookableAgain, isReplaceable } from "./rules/capabilities";
import type { LeafId } from "./rules/navigation";
import { PieceSource, type PieceSourceProps } from "./source/piece-source";
import { useSourceChoice } from "./source/source-choice";
import { DocumentTimeline } from "./timeline";
import { TopBar } from "./top-bar";
import "./document-view.css";

interface DocumentViewProps extends Pick<PieceSourceProps, "file"> {
  readonly docId: string;
  readonly onDeleted: () => void;
  /** The piece has the room of the conversation too. */
  readonly isWhole: boolean;
  readonly onWhole: (isWhole: boolean) => void;
}

const COLUMN = { min: 280, max: 600 };
/** Up to here a page stands above the steps; the style sheet knows it too. */
const TOO_NARROW = 720;

/** A piece beside all that the books make of it. */
export const DocumentView = (props: DocumentViewProps) => (
  <Show when={props.docId} keyed>
    {(docId) => {
      const unsaved = createUnsavedWork(docId);
      return (
        <Show when={unsaved.ready()}>
          <Piece {...props} docId={docId} unsaved={unsaved} />
        </Show>
      );
    }}
  </Show>
);

/** A record of equipment can be changed as long as no depreciation rests on it, whatever its bill says. */
const toRegister = {
  label: "Corriger sa fiche dans «\u00a0Immobilisations\u00a0»",
  start: () => announce("tolvo-open-view", { name: "immobilisations" }),
};

/** An IBAN that a statement was misread with stands in its account, on which approved entries rest. */
const toAccount = {
  label: "Corriger l’IBAN du compte",
  start: () => announce("tolvo-open-settings", { tab: "banks" }),
};

const ways: Partial<Readonly<Record<LeafId, typeof toAccount>>> = {
  "qualification-immobilisation": toRegister,
  "annotation-banque": toAccount,
};

function Piece(props: DocumentViewProps & { readonly unsaved: UnsavedWork }) {
  const desk = usePieceDesk(props.docId, props.unsaved);
  const actions = createPieceActions(desk, () => props.onDeleted());
  const replacement = useDatabase().rows(() => {
    const facts = desk.facts();
    return facts && isReplaceable(facts) ? replacementSql(desk.docId) : undefined;
  });
  /** What is left to do where nothing can be changed. */
  const way = () => {
    for (const { id, label } of desk.offered()) {
      if (id === "reclassify" || id === "delete_document") continue;
      const isReplaced = id === "replace_invoice" && replacement.value()?.[0] !== undefined;
      return {
        label: isReplaced ? "Ouvrir la facture qui la remplace" : label,
        start: () => actions.start(id),
      };
    }
    return undefined;
  };
  /** The steps say the same, line by line. */
  const isList = () => {
    const { document, source_file } = desk.detail() ?? {};
    return isStatement(document?.nature) && /\.csv$/i.test(source_file?.filename ?? "");
  };
  const file = () => desk.detail()?.source_file;
  /** Entries that were written by hand have no paper to look at, nor has a piece that is gone. */
  const hasSource = () =>
    desk.detail() ? Boolean(file()?.storage_url) : !desk.state()?.errorStatus;
  const source = useSourceChoice(isList);
  const room = createMeasuredWidth();
  /** Movements need the height of a narrow room themselves. */
  const leavesNoRoom = () =>
    !props.isWhole && isStatement(desk.detail()?.document.nature) && room.width() <= TOO_NARROW;
  const isSourceShown = () =>
    hasSource() && !leavesNoRoom() && (source.isShown() || (isList() && props.isWhole));
  const column = createMeasuredWidth();
  /** Once the user has dragged its edge. */
  const [width, setWidth] = createSignal<number>();
  const [showsHistory, showHistory] = createSignal(false);
  // Whoever is led to a row or a field sees it, also where the page stood in its place.
  createEffect(() => {
    if (!desk.focused() && !desk.data.met()) return;
    showHistory(false);
    if (untrack(room.width) <= TOO_NARROW) props.onWhole(false);
  });
  function toggleWhole() {
    if (!props.isWhole && !isList()) source.show(true);
    props.onWhole(!props.isWhole);
  }
  function toggleSource() {
    if (leavesNoRoom()) return toggleWhole();
    if (isSourceShown()) props.onWhole(false);
    source.show(!isSourceShown());
  }
  /** A click on a page makes it legible; whoever marks its text goes on with that. */
  function onSourceClick(event: MouseEvent) {
    const [target] = event.composedPath();
    const isPage = target instanceof Element && target.closest(".pdf-page, img") !== null;
    if (isPage && event.detail <= 1 && getSelection()?.type !== "Range") toggleWhole();
  }
  let pane: HTMLElement | undefined;
  /** Fields that save themselves do so when they are left: nobody leaves one as the window closes. */
  function leaveField() {
    const field = document.activeElement;
    if (field instanceof HTMLElement && pane?.contains(field)) field.blur();
  }
  window.addEventListener("beforeunload", leaveField);
  onCleanup(() => window.removeEventListener("beforeunload", leaveField));
  createEffect(() => {
    const place = desk.detail() && takeAskedPlace(props.docId);
    if (!place) return;
    const lead = () => desk.focusSection(place.section, place.movement);
    // A tab that was open in the background may still have the piece as it was.
    if (!untrack(lead)) void desk.readAgain().then(lead);
  });
  return (
    <div class="document-view" lang="fr" ref={room.ref} data-whole={props.isWhole ? "" : undefined}>
      <TopBar
        desk={desk}
        actions={actions}
        hasSource={hasSource()}
        isSourceShown={isSourceShown()}
        onToggleSource={toggleSource}
        isWhole={props.isWhole}
        onToggleWhole={toggleWhole}
        showsHistory={showsHistory()}
        onToggleHistory={() => showHistory((shown) => !shown)}
      />
      <div class="document-view-panes">
        <Show when={isSourceShown() && desk.detail()}>
          <div class="document-view-source" on:click={onSourceClick}>
            <PieceSource
              file={props.file}
              filename={file()?.filename ?? ""}
              place={file()?.storage_url ?? ""}
              imported={desk.detail()}
            />
          </div>
        </Show>
        <div
          class="document-view-detail"
          ref={(element) => {
            pane = element;
            column.ref(element);
            onCleanup(keepFocus(element));
          }}
          // Dialogs that were opened from here have keys of their own.
          on:keydown={(event: KeyboardEvent) => saveByEnter(event, desk.data.controller)}
          data-alone={isSourceShown() ? undefined : ""}
          style={width() === undefined ? undefined : { "--dragged": `${width()}px` }}
          data-dragged={width() === undefined ? undefined : ""}
        >
          <Show when={isSourceShown()}>
            <ResizeHandle
              direction="horizontal"
              edge="start"
              size={column.width()}
              min={COLUMN.min}
              max={COLUMN.max}
              onResize={setWidth}
            />
          </Show>
          <Detail
            desk={desk}
            showsHistory={showsHistory()}
            way={way()}
            onBookAgain={actions.bookAgain}
            isBusy={actions.isRunning()}
          />
          <Show when={desk.draft()}>{(draft) => <DraftBar controller={draft()} />}</Show>
        </div>
      </div>
    </div>
  );
}

function Detail(props: {
  readonly desk: PieceDesk;
  readonly showsHistory: boolean;
  /** Leads on from what can't be changed. */
  readonly way: { readonly label: string; readonly start: () => void } | undefined;
  readonly onBookAgain: () => void;
  readonly isBusy: boolean;
}) {
  let pane: HTMLDivElement | undefined;
  const state = () => props.desk.state();
  /** What a piece that was taken back still needs. */
  const after = () => {
    const facts = props.desk.facts();
    const replacement = facts && isReplaceable(facts) ? props.way : undefined;
    const onBookAgain = facts && isBookableAgain(facts) ? props.onBookAgain : undefined;
    return (replacement || onBookAgain) && { replacement, onBookAgain };
  };
  leadToRow(props.desk, () => pane);
  return (
    <div class="document-view-scroll tolvo-scroll-fade" ref={pane}>
      <Switch fallback={<PlaceState state="waiting" message="Chargement du document..." />}>
        <Match when={props.desk.detail()}>
          {(detail) => (
            <>
              <Show when={detail().document.stage === "rejected"}>
                <RejectedBanner document={detail().document} />
              </Show>
              <Show when={detail().source_file && after()}>
                {(ways) => <ReversedBanner {...ways()} />}
              </Show>
              {/* What waits for its own validation isn't sent elsewhere. */}
              <Show
                when={
                  detail().linked_ods.parents.length > 0 &&
                  detail().journal_entries.every(({ header }) => header.decision)
                }
              >
                <ParentPilotedBanner parents={detail().linked_ods.parents} />
              </Show>
              <Show
                when={props.showsHistory}
                fallback={
                  <DocumentTimeline
                    desk={props.desk}
                    renderBody={(leaf) => (
                      <LeafBody desk={props.desk} leaf={leaf}>
                        <Show when={props.desk.capability(leaf).reason}>
                          {(reason) => (
                            <EditLockedBanner reason={reason()} way={ways[leaf] ?? props.way} />
                          )}
                        </Show>
                      </LeafBody>
                    )}
                  />
                }
              >
                <DocumentHistory docId={props.desk.docId} />
              </Show>
            </>
          )}
        </Match>
        {/* Whoever deletes it sees it go, not that it is missing. */}
        <Match when={state()?.errorStatus === 404 && props.isBusy}>{null}</Match>
        <Match when={state()?.errorStatus === 404}>
          <MissingPiece docId={props.desk.docId} />
        </Match>
        <Match when={state()?.error}>
          {(error) => (
            <PlaceState state="failed" title="Pièce illisible" message={plainReason(error())} />
          )}
        </Match>
      </Switch>
    </div>
  );
}
