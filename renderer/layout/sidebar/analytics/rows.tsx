/*
 * Turns one directory's documents into the flat list of lines that the sidebar tree shows. The
 * function it returns reads the documents, the open rows and the name editor at each call, filters
 * by the query, and gives the section's head, then folders with their entries, then entries
 * outside folders. Menus and name fields act on the files or on the order; a new order shows at
 * once, other changes when the documents are read again.
 */
import { createEffect, For, Show } from "solid-js";
import { loadFactoryRows } from "../../../analytics/factory/factory";
import type { AnalyticsDirectory } from "../../../analytics/factory/records";
import { type AnalyticsEntry, analyticsDisplayTitle } from "../../../analytics/files/files";
import { IconPicker } from "../../../analytics/files/icon-picker";
import { analyticsTab } from "../../../data/tabs";
import { announce } from "../../../foundation/window-events";
import { useDialog } from "../../../kit/dialog/stack";
import { TolvoDialog } from "../../../kit/dialog/tolvo-dialog";
import { OutlineIcon } from "../../../kit/icons/outline-icon";
import { resolveIcon } from "../../../kit/icons/outline-icons";
import { DropdownMenu } from "../../../kit/menu/menus";
import { findsWords, wordsText } from "../../../kit/plain-text";
import type { TreeRow } from "../../../kit/tree/rows";
import type { NameEditor } from "../editor";
import type { OpenRows } from "../open-rows";
import { folderIcon } from "../pieces/rows";
import type { SidebarTarget } from "../target";
import { createAnalyticsDocuments } from "./documents";
import { DialogRestoreFactory } from "./restore-factory";
import { analyticsSections } from "./sections";

/** The section of a company's views, or that of its reports, as the lines that are on show. */
export function createAnalyticsRows(input: {
  worktree: string;
  directory: AnalyticsDirectory;
  open: OpenRows;
  editor: NameEditor;
  target: SidebarTarget;
}) {
  const { directory, open, editor, target } = input;
  const section = analyticsSections[directory];
  const documents = createAnalyticsDocuments(input.worktree, directory);
  const { files, listed } = documents;
  const dialog = useDialog();
  // Serves both as the editor's key and as the id of the temporary row. The directory in it keeps
  // the views' field apart from that of the reports.
  const newFolder = `new-folder:${directory}`;
  // The one place that makes an entry's tab, so the name given to the target, the active check and
  // the opened tab rest on the same path, title and icon.
  const tabOf = (entry: AnalyticsEntry) =>
    analyticsTab(entry.path, analyticsDisplayTitle(entry), entry.icon);
  // Runs for each new list, so a changed title or icon reaches the target even when the entry's
  // row is folded away or left out by a search.
  createEffect(() => {
    for (const entry of listed().entries) target.nameView(tabOf(entry));
  });

  const chooseIcon = (entry: AnalyticsEntry) =>
    dialog.show(() => (
      <TolvoDialog lang="fr" title="Changer l'icône" variant="picker" fit>
        <IconPicker
          value={entry.icon}
          onSelect={(icon) => {
            // Closes without waiting for the file to be changed.
            dialog.close();
            void files.changeIcon(entry, icon);
          }}
        />
      </TolvoDialog>
    ));

  function EntryMenu(props: { entry: AnalyticsEntry }) {
    // The entry's present folder is left out, as a move there would change nothing. The root has
    // its own item, shown only to an entry that is in a folder.
    const others = () => listed().folders.filter((folder) => folder !== props.entry.folder);
    return (
      <>
        <DropdownMenu.Item
          onSelect={() => editor.open(`entry:${props.entry.path}`, props.entry.title)}
        >
          Renommer
        </DropdownMenu.Item>
        <DropdownMenu.Item
          onSelect={() =>
            announce("tolvo-open-analytics", { path: props.entry.path, mode: "code" })
          }
        >
          Modifier le code
        </DropdownMenu.Item>
        <DropdownMenu.Item onSelect={() => chooseIcon(props.entry)}>
          Changer l'icône
        </DropdownMenu.Item>
        <Show when={listed().folders.length > 0}>
          <DropdownMenu.Separator />
          <DropdownMenu.Sub>
            <DropdownMenu.SubTrigger>
              Déplacer vers
              <OutlineIcon name="chevron-right" size={14} class="tolvo-canon-menu-end" />
            </DropdownMenu.SubTrigger>
            <DropdownMenu.Portal>
              <DropdownMenu.SubContent>
                <Show when={props.entry.folder}>
                  <DropdownMenu.Item onSelect={() => void files.move(props.entry, "")}>
                    (Racine)
                  </DropdownMenu.Item>
                </Show>
                <For each={others()}>
                  {(folder) => (
                    <DropdownMenu.Item onSelect={() => void files.move(props.entry, folder)}>
                      {folder}
                    </DropdownMenu.Item>
                  )}
                </For>
              </DropdownMenu.SubContent>
            </DropdownMenu.Portal>
          </DropdownMenu.Sub>
        </Show>
        <MoveItems onMove={(direction) => documents.moveEntry(props.entry, direction)} />
        <DropdownMenu.Item data-tone="critical" onSelect={() => void files.remove(props.entry)}>
          Supprimer
        </DropdownMenu.Item>
      </>
    );
  }

  function entryRow(entry: AnalyticsEntry, level: number): TreeRow {
    // `Renommer` in `EntryMenu` builds this same id from the path, which is how it opens the field
    // of this row. The two must stay alike.
    const id = `entry:${entry.path}`;
    const title = analyticsDisplayTitle(entry);
    const tab = tabOf(entry);
    return {
      id,
      level,
      label: title,
      // Falls back to the section's icon when the entry's own cannot be resolved.
      icon: () => <OutlineIcon name={resolveIcon(entry.icon) ?? section.entryIcon} />,
      isActive: target.activeTab() === tab,
      onPress: () => void target.openTab(tab),
      menu: () => <EntryMenu entry={entry} />,
      editor: editor.fieldOf(id, (text) => void files.rename(entry, text)),
    };
  }

  function folderRows(folder: string, entries: readonly AnalyticsEntry[]): TreeRow[] {
    // Holds the directory, so folders of the same name among views and reports open and close
    // separately.
    const id = `folder:${directory}:${folder}`;
    const isOpen = open.isOpen(id);
    // Gets the whole list, not the `entries` passed in, which a search may have thinned out.
    // Deleting the folder takes this path too, with an empty name.
    const rename = (next: string) => void files.renameFolder(folder, next, listed().entries);
    const row: TreeRow = {
      id,
      level: 1,
      kind: "folder",
      label: folder,
      icon: folderIcon(isOpen),
      count: entries.length,
      isOpen,
      onPress: () => open.toggle(id),
      editor: editor.fieldOf(id, rename),
      menu: () => (
        <>
          <DropdownMenu.Item onSelect={() => editor.open(id, folder)}>Renommer</DropdownMenu.Item>
          <MoveItems onMove={(direction) => documents.moveFolder(folder, direction)} />
          <DropdownMenu.Item data-tone="critical" onSelect={() => rename("")}>
            Supprimer le dossier
          </DropdownMenu.Item>
        </>
      ),
    };
    // Entries follow their folder as lines of level 2 and are not nested in it. A closed folder
    // gives its own line alone, still with the count.
    return isOpen ? [row, ...entries.map((entry) => entryRow(entry, 2))] : [row];
  }

  return (query: string): TreeRow[] => {
    const { isRead, entries, folders } = listed();
    // The query `vue` is part of `vues`, so it names that section and keeps all its entries. An
    // empty query does the same, since every string contains it.
    const isNamed = section.word.includes(query);
    const isFound = findsWords(query);
    const kept = isNamed
      ? entries
      : entries.filter(({ title, folder, path, description = "" }) =>
          isFound(wordsText(`${title} ${folder} ${path} ${description}`)),
        );
    // A search that neither names the section nor finds a document in it hides the head as well.
    if (!isNamed && kept.length === 0) return [];

    const isOpen = open.isOpen(directory);
    const head: TreeRow = {
      id: directory,
      level: 0,
      kind: "section",
      label: section.label,
      icon: () => <OutlineIcon name={section.icon} />,
      count: kept.length,
      isOpen,
      onPress: () => open.toggle(directory),
      menu: () => (
        <>
          <DropdownMenu.Item
            onSelect={() => {
              // The section has to be open first: a closed one returns its head alone, and the
              // field for the name would not be shown.
              open.open(directory);
              editor.open(newFolder);
            }}
          >
            Nouveau dossier
          </DropdownMenu.Item>
          <DropdownMenu.Item
            onSelect={async () => {
              const factory = await loadFactoryRows(directory);
              // Read after the wait, so the dialog compares the factory rows with the documents as
              // they are by then.
              const { entries } = listed();
              dialog.show(() => (
                <DialogRestoreFactory files={files} entries={entries} factory={factory} />
              ));
            }}
          >
            {section.restore.menu}
          </DropdownMenu.Item>
        </>
      ),
    };
    // A closed section stays closed during a search, but the count in its head tells how many
    // documents were kept.
    if (!isOpen) return [head];
    const content = [
      // A search leaves out folders in which it found nothing: they would hide what it found.
      ...folders
        .map((folder) => [folder, kept.filter((entry) => entry.folder === folder)] as const)
        .filter(([, held]) => isNamed || held.length > 0)
        .flatMap(([folder, held]) => folderRows(folder, held)),
      ...kept.filter(({ folder }) => !folder).map((entry) => entryRow(entry, 1)),
    ];
    const field = editor.fieldOf(
      newFolder,
      (name) => void files.createFolder(name),
      "Nom du dossier",
    );
    // The row for a new folder lasts as long as the editor gives a field for it. It comes after
    // the content and also stands in for the note of an empty section.
    if (field) {
      const icon = folderIcon(true);
      return [head, ...content, { id: newFolder, level: 1, label: "", icon, editor: field }];
    }
    const note: TreeRow = { id: `${directory}:note`, level: 1, kind: "note", label: section.empty };
    // The note needs a finished reading: until `isRead` is true, an empty section shows its head
    // alone and does not claim to have no documents.
    return [head, ...(content.length > 0 || !isRead ? content : [note])];
  };
}

/**
 * Used by the menus of entries and folders alike. The separators set moving apart from the items
 * above and from the deletion below.
 */
function MoveItems(props: { onMove: (direction: "up" | "down") => void }) {
  return (
    <>
      <DropdownMenu.Separator />
      <DropdownMenu.Item onSelect={() => props.onMove("up")}>Monter</DropdownMenu.Item>
      <DropdownMenu.Item onSelect={() => props.onMove("down")}>Descendre</DropdownMenu.Item>
      <DropdownMenu.Separator />
    </>
  );
}
