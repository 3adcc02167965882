import {
  createEffect,
  createMemo,
  createSignal,
  For,
  Match,
  onCleanup,
  Show,
  Switch,
} from "solid-js";
import { createStore } from "solid-js/store";
import { natureLabel } from "../../platform/accounting/records/labels";
import { plainReason } from "../data/plain-reason";
import { documentStageLabel, documentStageVariant } from "../forms/document-values";
import { persisted } from "../foundation/storage/persisted";
import { Persist } from "../foundation/storage/targets";
import { listen } from "../foundation/window-events";
import { OutlineIcon } from "../kit/icons/outline-icon";
import { DropdownMenu } from "../kit/menu/menus";
import { PlaceState } from "../kit/place-state/place-state";
import { ResizeHandle } from "../kit/resize-handle/resize-handle";
import { TolvoTag } from "../kit/tag/tag";
import { createPieceActions } from "./actions";
import { EditLockedBanner, ParentPilotedBanner, RejectedBanner } from "./banners";
import { DraftBar } from "./draft-bar";
import { LeafBody } from "./leaf-body";
import { createPieceDesk, type PieceDesk } from "./piece-desk";
import { type DocumentAction, getAvailableActions } from "./rules/capabilities";
import { PieceSource, type PieceSourceProps } from "./source/piece-source";
import { DocumentTimeline } from "./timeline";
import "./document-view.css";

interface DocumentViewProps extends Omit<PieceSourceProps, "filename" | "place"> {
  readonly docId: string;
  readonly onDeleted: () => void;
}

const COLUMN = { width: 380, min: 280, max: 600 };

/** A piece beside all that the books make of it. */
export function DocumentView(props: DocumentViewProps) {
  const desk = createPieceDesk(() => props.docId);
  const [view, setView] = persisted(
    Persist.global("tolvo.document-view", ["tolvo.document-view.v1"]),
    createStore({ pdfVisible: true }),
  );
  const [width, setWidth] = createSignal(COLUMN.width);
  const file = () => desk.detail()?.source_file;
  onCleanup(
    listen("tolvo-document-focus-section", ({ doc_id, section }) => {
      if (doc_id === props.docId) desk.focusSection(section);
    }),
  );
  return (
    <div class="document-view" lang="fr">
      <TopBar
        desk={desk}
        isSourceShown={view.pdfVisible}
        onToggleSource={() => setView("pdfVisible", (shown) => !shown)}
        onDeleted={props.onDeleted}
      />
      <div class="document-view-panes">
        <Show when={view.pdfVisible && desk.detail()}>
          <div class="document-view-source">
            <PieceSource
              {...props}
              filename={file()?.filename ?? ""}
              place={file()?.storage_url ?? ""}
            />
          </div>
        </Show>
        <div
          class="document-view-detail"
          style={view.pdfVisible ? { width: `${width()}px` } : { flex: "1" }}
        >
          <Show when={view.pdfVisible}>
            <ResizeHandle
              direction="horizontal"
              edge="start"
              size={width()}
              min={COLUMN.min}
              max={COLUMN.max}
              onResize={setWidth}
            />
          </Show>
          <Detail desk={desk} />
          <Show when={desk.draft()}>{(draft) => <DraftBar controller={draft()} />}</Show>
        </div>
      </div>
    </div>
  );
}

function Detail(props: { readonly desk: PieceDesk }) {
  let pane: HTMLDivElement | undefined;
  const state = () => props.desk.state();
  createEffect(() => {
    const focused = props.desk.focused();
    if (!focused) return;
    const row = pane?.querySelector(`[data-document-section-id="${focused}"]`);
    row?.scrollIntoView({ block: "center", behavior: "smooth" });
  });
  /** Why nothing can be corrected, said once for all rows. */
  const reasons = createMemo(() => {
    const leaves = props.desk.navigation().flatMap(({ children }) => children);
    return [...new Set(leaves.flatMap(({ id }) => props.desk.capability(id).reason ?? []))];
  });
  return (
    <div class="document-view-scroll tolvo-scroll-fade" ref={pane}>
      <Switch fallback={<PlaceState state="waiting" message="Chargement du document..." />}>
        <Match when={props.desk.detail()}>
          {(detail) => (
            <>
              <Show when={detail().document.stage === "rejected"}>
                <RejectedBanner document={detail().document} />
              </Show>
              <Show when={detail().linked_ods.parents.length > 0}>
                <ParentPilotedBanner parents={detail().linked_ods.parents} />
              </Show>
              <Show when={reasons().length > 0}>
                <EditLockedBanner reasons={reasons()} />
              </Show>
              <DocumentTimeline
                desk={props.desk}
                renderBody={(leaf) => <LeafBody desk={props.desk} leaf={leaf} />}
              />
            </>
          )}
        </Match>
        <Match when={state()?.errorStatus === 404}>
          <PlaceState state="empty" message="Document introuvable." />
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

function TopBar(props: {
  readonly desk: PieceDesk;
  readonly isSourceShown: boolean;
  readonly onToggleSource: () => void;
  readonly onDeleted: () => void;
}) {
  const actions = createPieceActions(props.desk, props.onDeleted);
  const offered = (): readonly DocumentAction[] => {
    const facts = props.desk.facts();
    return facts ? getAvailableActions(facts, props.desk.counts()) : [];
  };
  const source = () => (props.isSourceShown ? "Masquer la source" : "Afficher la source");
  return (
    <Show when={props.desk.detail()}>
      {(detail) => (
        <header class="document-view-head">
          <div>
            <h2>
              {natureLabel(detail().document.nature)}
              <TolvoTag variant={documentStageVariant(detail().document.stage)}>
                {documentStageLabel(detail().document.stage)}
              </TolvoTag>
            </h2>
            <p>{detail().source_file?.filename}</p>
          </div>
          <button
            type="button"
            class="tolvo-canon-iconbtn"
            data-variant="ghost"
            aria-pressed={!props.isSourceShown}
            aria-label={source()}
            title={source()}
            onClick={props.onToggleSource}
          >
            <OutlineIcon name={props.isSourceShown ? "eye" : "eye-off"} />
          </button>
          <Show when={offered().length > 0}>
            <DropdownMenu>
              <DropdownMenu.Trigger
                class="tolvo-canon-iconbtn"
                data-variant="ghost"
                aria-label="Actions du document"
                disabled={actions.isRunning()}
              >
                <OutlineIcon name="ellipsis" />
              </DropdownMenu.Trigger>
              <DropdownMenu.Portal>
                <DropdownMenu.Content>
                  <For each={offered()}>
                    {({ id, label, danger }) => (
                      <DropdownMenu.Item
                        data-tone={danger && "critical"}
                        onSelect={() => id !== "reclassify" && actions.start(id)}
                      >
                        {label}
                      </DropdownMenu.Item>
                    )}
                  </For>
                </DropdownMenu.Content>
              </DropdownMenu.Portal>
            </DropdownMenu>
          </Show>
        </header>
      )}
    </Show>
  );
}
