/*
 * Builds a sidebar as one flat list of tree rows derived from state. Nesting is not held in a
 * structure: it shows in each row's level and in the order, since a folder's rows follow it
 * directly and only while it is open. Presses, menu choices and the rename editor write to the
 * store or a signal; the memo then rebuilds the rows and Tree receives the new list.
 */
import { createMemo, createSignal } from "solid-js";
import { createStore } from "solid-js/store";
import { CutName } from "../../kit/cut-name/cut-name";
import { FileIcon } from "../../kit/icons/file-icon";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { DropdownMenu } from "../../kit/menu/menus";
import type { TreeRow } from "../../kit/tree/rows";
import { Tree } from "../../kit/tree/tree";
import type { Section } from "../section";
import "./sidebar.css";

const folderIcons = {
  open: () => <OutlineIcon name="folder-open" />,
  closed: () => <OutlineIcon name="folder" />,
};
const fileIcon = () => <FileIcon node={{ path: "a.pdf", type: "file" }} mono />;
const viewIcon = () => <OutlineIcon name="chart-column" />;

const months = ["Septembre", "Octobre", "Novembre"];
/**
 * The three months share this one array, so opening all of them gives 9,000 file rows.
 */
const files = Array.from(
  { length: 3000 },
  (_, index) => `Grands Moulins de Corbeil F-${index}.pdf`,
);

function Sidebar() {
  // Keys are folder ids. A month or "sessions" has no entry at first and reads as undefined, which
  // counts as closed.
  const [isOpen, setOpen] = createStore<Record<string, boolean>>({ pieces: true, views: true });
  const [active, setActive] = createSignal("file-2");
  const [views, setViews] = createSignal(["Marge par produit", "Trésorerie à douze mois"]);
  const [editing, setEditing] = createSignal<{ index: number; text: string }>();

  const folder = (id: string, level: number, label: string, count?: number): TreeRow => ({
    id,
    level,
    kind: level === 0 ? "section" : "folder",
    label,
    count,
    icon: isOpen[id] ? folderIcons.open : folderIcons.closed,
    isOpen: isOpen[id] ?? false,
    // The updater form also handles a folder with no entry yet: !undefined is true, so the first
    // press opens it.
    onPress: () => setOpen(id, (open) => !open),
  });

  // Closed folders contribute an empty array, so their file rows are never created. File ids carry
  // the month because the same names and indexes recur in each one: "Octobre-file-2" and
  // "Mars-file-2" style prefixes keep rows distinct and let only one be active.
  const pieces = () => [
    folder("pieces", 0, "Pièces (Global)", files.length),
    ...(isOpen.pieces ? months : []).flatMap((month) => [
      folder(month, 1, month, files.length),
      ...(isOpen[month] ? files : []).map(
        (name, index): TreeRow => ({
          id: `${month}-file-${index}`,
          level: 2,
          label: name,
          text: () => <CutName>{name}</CutName>,
          icon: fileIcon,
          isActive: active() === `${month}-file-${index}`,
          onPress: () => setActive(`${month}-file-${index}`),
        }),
      ),
    ]),
  ];

  // Commits the text under edit to the view at its index, then closes the editor. Once editing is
  // cleared a further call returns early, so a repeated save changes nothing.
  function save() {
    const edited = editing();
    if (!edited) return;
    setViews(views().map((view, index) => (index === edited.index ? edited.text : view)));
    setEditing(undefined);
  }
  // A view is known by its index, which ties the row, its menu and its editor together. Choosing
  // "Renommer" on the second view sets editing to index 1 with its label as text; only that row
  // then gets an editor. Typing writes to editing alone, so the label stays unchanged until save,
  // and cancelling just drops the text.
  const view = (label: string, index: number): TreeRow => ({
    id: `view-${index}`,
    level: 1,
    label,
    icon: viewIcon,
    isActive: active() === `view-${index}`,
    onPress: () => setActive(`view-${index}`),
    menu: () => (
      <>
        <DropdownMenu.Item onSelect={() => setEditing({ index, text: label })}>
          Renommer
        </DropdownMenu.Item>
        <DropdownMenu.Separator />
        <DropdownMenu.Item
          data-tone="critical"
          onSelect={() => setViews(views().filter((_, place) => place !== index))}
        >
          Supprimer
        </DropdownMenu.Item>
      </>
    ),
    editor:
      editing()?.index === index
        ? {
            value: editing()?.text ?? "",
            onInput: (text) => setEditing({ index, text }),
            onSave: save,
            onCancel: () => setEditing(undefined),
          }
        : undefined,
  });

  // Reading the store and signals inside the memo is what makes it rerun when they change. The
  // views folder replaces its open or closed icon after the spread, and an open "Sessions" shows a
  // note since it has no rows.
  const rows = createMemo((): TreeRow[] => [
    ...pieces(),
    { ...folder("views", 0, "Vues", views().length), icon: viewIcon },
    ...(isOpen.views ? views().map(view) : []),
    folder("sessions", 0, "Sessions"),
    ...(isOpen.sessions
      ? [{ id: "none", level: 1, kind: "note", label: "Aucune session" } as const]
      : []),
  ]);

  return (
    <div class="sidebar-panes">
      <div class="sidebar-pane">
        <label class="tolvo-canon-sidebar-search">
          <OutlineIcon name="search" />
          <input type="search" placeholder="Rechercher..." />
        </label>
        <div class="sidebar-scroll tolvo-scroll-fade">
          <Tree aria-label="Société" rows={rows()} />
        </div>
        <button type="button" class="tolvo-canon-sidebar-row" data-muted="true">
          <OutlineIcon name="settings" />
          <span class="tolvo-canon-sidebar-label">Paramètres</span>
        </button>
      </div>
    </div>
  );
}

export default { title: "Sidebar", component: Sidebar } satisfies Section;
