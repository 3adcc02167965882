/*
 * Shows a company's workspaces as foldable sections of one tree, below a button that creates
 * another. Each folder has its own source of rows: a head and, when it is open, a row for a new
 * session and then its conversations. The tree gets all of these joined in the order of the
 * workspace list. One name editor serves all sections, told apart by the row's id.
 */
import { createMemo, mapArray } from "solid-js";
import { base64Encode } from "../../foundation/base64";
import { useLanguage } from "../../foundation/language/context";
import { pathKey } from "../../foundation/storage/keys";
import { TolvoButton } from "../../kit/button/tolvo-button";
import { useDialog } from "../../kit/dialog/stack";
import { OutlineIcon } from "../../kit/icons/outline-icon";
import { DropdownMenu } from "../../kit/menu/menus";
import { Spinner } from "../../kit/spinner/spinner";
import type { TreeRow } from "../../kit/tree/rows";
import { Tree } from "../../kit/tree/tree";
import { useShell } from "../shell";
import { WorkspaceDialog } from "../workspaces/dialog";
import { createNameEditor, type NameEditor } from "./editor";
import { createSessionList } from "./sessions/rows";

/** In place of all that a company has: its folder and its workspaces, each with its conversations. */
export function WorkspaceSections() {
  const { place, workspaces } = useShell();
  const { t } = useLanguage();
  const editor = createNameEditor();
  // mapArray sets a section up once for each folder and keeps it for as long as the folder stays
  // in the list, so moving a workspace doesn't build its session list again. A folder that leaves
  // the list has its section disposed. The inner memo holds the section's rows, so that a change
  // in one section leaves the rows of the others as they were.
  const sections = createMemo(
    mapArray(workspaces.list, (folder) => createMemo(createSectionRows(folder, editor))),
  );
  return (
    <>
      <TolvoButton
        class="tolvo-real-sidebar-primary"
        variant="primary"
        disabled={workspaces.isBusy(place.currentProject()?.worktree ?? "")}
        onClick={() => void workspaces.create()}
      >
        <OutlineIcon name="plus" />
        {t("workspace.new")}
      </TolvoButton>
      <div class="tolvo-real-sidebar-content tolvo-scroll-fade tolvo-scroll-fade-ends">
        <Tree
          aria-label={t("command.category.workspace")}
          rows={sections().flatMap((section) => section())}
        />
      </div>
    </>
  );
}

/**
 * Runs under the owner that mapArray makes for the folder, which the contexts and the memo below
 * need. The folder is a plain string, fixed for the life of the section; what can change is read
 * through functions.
 */
function createSectionRows(folder: string, editor: NameEditor): () => TreeRow[] {
  const { place, workspaces } = useShell();
  const { t } = useLanguage();
  const dialog = useDialog();
  // Also the key of the name editor: the menu opens the editor under this id and the head asks for
  // its field by the same one.
  const id = `workspace:${folder}`;
  const slug = base64Encode(folder);
  const isLocal = () => folder === place.currentProject()?.worktree;
  const isOpen = () => workspaces.isOpen(folder);
  // Besides marking the new-session row, this keeps the session list alive for a folded section
  // that is on screen.
  const isCurrent = () => pathKey(place.currentDir()) === pathKey(folder);

  // Nothing is deleted or reset at this point. The dialog gets the action, the folder and the
  // workspaces to carry it out with.
  const ask = (action: "delete" | "reset") =>
    dialog.show(() => (
      <WorkspaceDialog action={action} directory={folder} workspaces={workspaces} />
    ));

  function Menu() {
    // Busy work bars resetting and deleting, but not renaming or moving. The project's own folder
    // is barred from all four.
    const isFixed = () => isLocal() || workspaces.isBusy(folder);
    const name = () => workspaces.nameOf(folder);
    return (
      <>
        <DropdownMenu.Item onSelect={() => workspaces.openNewSession(folder)}>
          {t("command.session.new")}
        </DropdownMenu.Item>
        <DropdownMenu.Separator />
        <DropdownMenu.Item disabled={isLocal()} onSelect={() => editor.open(id, name())}>
          {t("common.rename")}
        </DropdownMenu.Item>
        <DropdownMenu.Item disabled={isLocal()} onSelect={() => workspaces.move(folder, -1)}>
          {t("common.moveUp")}
        </DropdownMenu.Item>
        <DropdownMenu.Item disabled={isLocal()} onSelect={() => workspaces.move(folder, 1)}>
          {t("common.moveDown")}
        </DropdownMenu.Item>
        <DropdownMenu.Separator />
        <DropdownMenu.Item disabled={isFixed()} onSelect={() => ask("reset")}>
          {t("common.reset")}
        </DropdownMenu.Item>
        <DropdownMenu.Item data-tone="critical" disabled={isFixed()} onSelect={() => ask("delete")}>
          {t("common.delete")}
        </DropdownMenu.Item>
      </>
    );
  }

  const head = (): TreeRow => ({
    id,
    level: 0,
    kind: "section",
    label: `${t(`workspace.type.${isLocal() ? "local" : "sandbox"}`)}\u00a0: ${workspaces.nameOf(folder)}`,
    icon: () => (workspaces.isBusy(folder) ? <Spinner /> : <OutlineIcon name="git-branch" />),
    isOpen: isOpen(),
    onPress: () => workspaces.setOpen(folder, !isOpen()),
    menu: () => <Menu />,
    editor: editor.fieldOf(id, (name) => workspaces.rename(folder, name)),
  });
  // Its id grows out of the section's, so that the rows of different sections stay distinct. It is
  // active only while this folder is on screen without a session in the route.
  const newSession = (): TreeRow => ({
    id: `${id}:new`,
    level: 1,
    label: t("command.session.new"),
    icon: () => <OutlineIcon name="square-pen" />,
    isActive: isCurrent() && !place.params.id,
    onPress: () => workspaces.openNewSession(folder),
  });

  // A folded section that nobody is in loads nothing.
  const sessions = createMemo(() =>
    isOpen() || isCurrent() ? createSessionList(folder, slug, () => "") : undefined,
  );
  return () => {
    if (!isOpen()) return [head()];
    // The list is undefined only when the section is both folded and not on screen, so the
    // fallback to no rows mainly satisfies the types here.
    return [head(), newSession(), ...(sessions()?.().rows() ?? [])];
  };
}
