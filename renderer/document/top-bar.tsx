/*
 * Draws the head of an open piece: its name and stage, the switches for source, full view and
 * history, and a menu of what can be done with it. The switches hold no state here; they show what
 * the props say and report clicks. The menu gathers three sources: the file on disk, the records
 * that can be attached, and the actions that the desk offers. A chosen entry opens the file,
 * begins a record, leads to a step, opens the dialog for reclassifying or starts an action.
 * Beginning a record also leaves a note in `begun`, which moves the focus into its form once the
 * menu has closed.
 */
import { For, Show } from "solid-js";
import { natureLabel } from "../../platform/accounting/records/labels";
import { resolveDocumentTotalPages } from "../forms/document-values";
import { TolvoIconButton } from "../kit/button/tolvo-icon-button";
import { useDialog } from "../kit/dialog/stack";
import { enterControl, firstFocusable } from "../kit/focusable";
import { DropdownMenu } from "../kit/menu/menus";
import { TolvoTag } from "../kit/tag/tag";
import { useFileOpener, useFolderOpener } from "../state/files/open-folder";
import type { PieceActions } from "./actions";
import { attachable, type RecordsLeaf, recordsLeaves } from "./new-records";
import type { PieceDesk } from "./piece-desk";
import { ReclassifyDialog } from "./reclassify-dialog";
import { stageChip } from "./rules/stage-chip";

/** What a piece is, how it is looked at, and what can be done with it as a whole. */
export function TopBar(props: {
  readonly desk: PieceDesk;
  readonly actions: PieceActions;
  readonly hasSource: boolean;
  readonly isSourceShown: boolean;
  readonly onToggleSource: () => void;
  readonly isWhole: boolean;
  readonly onToggleWhole: () => void;
  readonly showsHistory: boolean;
  readonly onToggleHistory: () => void;
}) {
  const openFile = useFileOpener();
  const openFolder = useFolderOpener();
  const dialog = useDialog();
  // A kind of record is offered if its section applies, the desk takes such records or there are
  // some already, and the leaf can be edited. Before the piece is read, `status` is undefined and
  // the first test passes, so the other two decide.
  const attachments = () =>
    recordsLeaves.filter((leaf) => {
      const { status } = props.desk.detail()?.sections[attachable[leaf].section] ?? {};
      const isPossible = props.desk.takesRecords(leaf) || props.actions.hasRecords(leaf);
      return status !== "not_applicable" && isPossible && props.desk.capability(leaf).editable;
    });
  const file = () => {
    const place = props.desk.detail()?.source_file?.storage_url;
    return place && !place.includes("://") ? place : undefined;
  };
  // The piece is taken once, at the click, so the dialog keeps to that one. Without a piece there
  // is nothing to reclassify and no dialog opens.
  function reclassify() {
    const detail = props.desk.detail();
    if (!detail) return;
    dialog.show(() => (
      <ReclassifyDialog
        docId={detail.document.id}
        nature={detail.document.nature}
        isPdf={detail.source_file?.type === "PDF"}
        totalPages={resolveDocumentTotalPages(detail.source_file)}
        onDone={(isUnread) => {
          // Corrections of what is gone would count as all that was read.
          if (isUnread) props.desk.data.controller.cancel();
          // Runs in both cases, and after the cancelling, so that the new reading doesn't meet
          // corrections typed for the old one.
          props.desk.refresh();
        }}
      />
    ));
  }
  // The way from the bar to the rows: they lie outside this header, so the search starts from its
  // parent.
  let head: HTMLElement | undefined;
  // Set when a record is begun from the menu and cleared as soon as the menu has closed. No signal
  // is needed, since nothing on the screen depends on it.
  let begun: RecordsLeaf | undefined;
  /** A menu gives the focus back to its button: whoever began a record there goes on in that. */
  function enterBegun() {
    // The attribute is the one that each row of the timeline carries. If nothing was begun, the
    // selector asks for a row called "undefined", finds none, and the focus stays on the button of
    // the menu.
    const row = `[data-document-section-id="${begun}"]`;
    const form = head?.parentElement?.querySelector(`${row} .piece-new-record`);
    // Cleared whether or not a form was found, else the next closing of the menu would jump into
    // the same row again.
    begun = undefined;
    if (form) enterControl(firstFocusable(form));
  }
  // The label names what a click will do, not how things stand; `aria-pressed` tells the latter.
  const history = () => (props.showsHistory ? "Fermer l'historique" : "Historique");
  const source = () => (props.isSourceShown ? "Masquer la source" : "Afficher la source");
  return (
    <Show when={props.desk.detail()}>
      {(detail) => (
        <header class="document-view-head" ref={head}>
          <div>
            <h2>
              <span>{natureLabel(detail().document.nature)}</span>
              <TolvoTag variant={stageChip(detail()).tone}>{stageChip(detail()).label}</TolvoTag>
            </h2>
            <p>{detail().source_file?.filename}</p>
          </div>
          <Show when={props.hasSource}>
            <TolvoIconButton
              icon={props.isWhole ? "minimize-2" : "maximize-2"}
              aria-pressed={props.isWhole}
              aria-label="Voir la pièce"
              title="Voir la pièce"
              onClick={props.onToggleWhole}
            />
            <TolvoIconButton
              icon={props.isSourceShown ? "eye" : "eye-off"}
              aria-pressed={!props.isSourceShown}
              aria-label={source()}
              title={source()}
              onClick={props.onToggleSource}
            />
          </Show>
          <TolvoIconButton
            icon="history"
            aria-pressed={props.showsHistory}
            aria-label={history()}
            title={history()}
            onClick={props.onToggleHistory}
          />
          <Show
            when={props.desk.offered().length + attachments().length > 0 || file()}
            // Nothing else moves to where one has just clicked.
            fallback={<TolvoIconButton icon="ellipsis" aria-label="Actions du document" disabled />}
          >
            <DropdownMenu>
              <DropdownMenu.Trigger
                as={TolvoIconButton}
                icon="ellipsis"
                aria-label="Actions du document"
                disabled={props.actions.isRunning()}
              />
              <DropdownMenu.Portal>
                <DropdownMenu.Content onCloseAutoFocus={() => queueMicrotask(enterBegun)}>
                  <Show when={file()}>
                    {(path) => (
                      <>
                        <DropdownMenu.Item onSelect={() => void openFile(path())}>
                          Imprimer ou enregistrer
                        </DropdownMenu.Item>
                        <DropdownMenu.Item onSelect={() => void openFolder(path())}>
                          Ouvrir le dossier
                        </DropdownMenu.Item>
                      </>
                    )}
                  </Show>
                  <Show when={file() && props.desk.offered().length + attachments().length > 0}>
                    <DropdownMenu.Separator />
                  </Show>
                  <For each={attachments()}>
                    {(leaf) => (
                      <DropdownMenu.Item
                        onSelect={() => {
                          // Attaching comes first so that the form can be drawn. `enterBegun`
                          // looks for it one microtask after the menu has dealt with the focus:
                          // run any earlier, it would lose the focus to the button again.
                          props.actions.attach(leaf);
                          begun = leaf;
                        }}
                      >
                        {props.actions.attachLabel(leaf)}
                      </DropdownMenu.Item>
                    )}
                  </For>
                  <For each={props.desk.offered()}>
                    {({ id, label, danger, after }) => (
                      <DropdownMenu.Item
                        data-tone={danger && !after && "critical"}
                        onSelect={() => {
                          // An action with `after` isn't started: the click leads to the step that
                          // has to be finished first, which is also why such an entry isn't marked
                          // as critical. Reclassifying needs its dialog, and any other id goes
                          // straight to `start`.
                          if (after) props.desk.focusSection(after.leaf);
                          else if (id === "reclassify") reclassify();
                          else props.actions.start(id);
                        }}
                      >
                        {label}
                        <Show when={after}>
                          {(first) => (
                            <DropdownMenu.ItemDescription>
                              {first().text}
                            </DropdownMenu.ItemDescription>
                          )}
                        </Show>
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
