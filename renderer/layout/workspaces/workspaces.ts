/*
 * Manages the git working trees of the current company: their order, names and open state live in
 * the page store, their branches in the sync store. Creating, removing and resetting go through
 * one helper that marks the folder as busy and tells failures, so the callers need only stop when
 * it answers nothing. Effects watch the list for folders that vanish and lead the window away from
 * them, and a focus listener refreshes the branches.
 */
import { batch, createEffect, createSignal, on, onCleanup } from "solid-js";
import { tellFailure } from "../../forms/failure";
import { useLanguage } from "../../foundation/language/context";
import { pathKey } from "../../foundation/storage/keys";
import { showToast, toaster } from "../../kit/toast/toast";
import { useLayout } from "../../state/layout/context";
import { buildProjectSessionHref } from "../../state/sessions/remembered-routes";
import { useGlobalSDK, useGlobalSync } from "../../sync/bundles/contexts";
import { getFilename } from "../../sync/requests/path-names";
import { errorMessage } from "../../sync/requests/server-error";
import type { ProjectNavigation } from "../navigation/open-project";
import type { PageStore } from "../navigation/page-store";
import { type Place, workspacesOf } from "../navigation/place";

/**
 * Compares by key, so two spellings of a path that share a key count as the same folder.
 */
const isSame = (one: string, other: string) => pathKey(one) === pathKey(other);

/** Further working trees of the company on screen, where its folder is under git. */
export function createWorkspaces(
  { page, setPage }: PageStore,
  { currentDir, currentProject, workspaceSetting }: Place,
  { navigate, navigateWithSidebarReset }: ProjectNavigation,
) {
  const layout = useLayout();
  const sync = useGlobalSync();
  const { client } = useGlobalSDK();
  const { t } = useLanguage();
  // A list and not a set: two tasks on one folder add it twice, and it stays busy until both have
  // ended.
  const [busy, setBusy] = createSignal<readonly string[]>([]);
  /** Workspaces that are no more, with the folder of their company. */
  const [deleted, setDeleted] = createSignal<ReadonlyMap<string, string>>(new Map());

  // The company's own folder, or an empty text when no project is current.
  const root = () => currentProject()?.worktree ?? "";
  const list = () => {
    const project = currentProject();
    return project ? workspacesOf(project, page.workspaceOrder) : [];
  };
  const branchOf = (folder: string) => sync.peek(folder, { bootstrap: false })[0].vcs?.branch;
  const openNewSession = (directory: string) =>
    navigateWithSidebarReset(buildProjectSessionHref({ directory }));

  createEffect(
    on(list, (folders, before = []) => {
      const [own] = folders;
      // Folders count as gone only while the company stays the same. From [A, A1, A2] to [A, A2],
      // A1 is recorded with A; from [B, B1] to [A] nothing is, since that is a change of company.
      const gone = own === before[0] ? before.filter((one) => !folders.includes(one)) : [];
      if (!own || gone.length === 0) return;
      setDeleted(
        (known) => new Map([...known, ...gone.map((one) => [pathKey(one), own] as const)]),
      );
    }),
  );
  // Another window deleted the one on screen, or the way back leads to it.
  createEffect(() => {
    const directory = deleted().get(pathKey(currentDir()));
    // Replaces the history entry, so that going back does not lead to the deleted folder once
    // more.
    if (directory) navigate(buildProjectSessionHref({ directory }), { replace: true });
  });

  /** Folders are put under git, and change their branch, in other programs from which the user comes back. */
  async function readAgain() {
    const [own, ...others] = list();
    if (!own) return;
    await client.project.current({ directory: own });
    // One folder after another: a failure ends the round, and the folders not reached keep their
    // last known branch until the next focus.
    for (const directory of [own, ...others]) {
      const { data } = await client.vcs.get({ directory });
      const [, setFolder] = sync.peek(directory, { bootstrap: false });
      // An answer without data clears the entry, so a folder no longer under git loses its old
      // branch.
      setFolder("vcs", data ?? undefined);
    }
  }
  // Failures are dropped on purpose here, as this runs at each return to the window and would
  // otherwise keep interrupting the user.
  const lookAgain = () => void readAgain().catch(() => {});
  window.addEventListener("focus", lookAgain);
  onCleanup(() => window.removeEventListener("focus", lookAgain));

  /** Marks the folder meanwhile; a failure is told, and answers nothing. */
  async function attempt<Answer>(folder: string, failed: string, work: () => Promise<Answer>) {
    setBusy((folders) => [...folders, folder]);
    try {
      return await work();
    } catch (error) {
      tellFailure(errorMessage(error, t("common.requestFailed"), t), failed);
      return undefined;
    } finally {
      // Takes out a single entry, so another task on the same folder keeps its mark.
      setBusy((folders) => folders.toSpliced(folders.indexOf(folder), 1));
    }
  }

  return {
    list,
    branchOf,
    openNewSession,
    isBusy: (folder: string) => busy().includes(folder),
    // Until the user chooses, only the company's own folder is open.
    isOpen: (folder: string) => page.workspaceExpanded[folder] ?? folder === root(),
    setOpen: (folder: string, open: boolean) => setPage("workspaceExpanded", folder, open),

    nameOf(folder: string): string {
      // A name stored for the company's own folder is ignored; it goes by its branch, or else by
      // its folder name.
      const given = folder === root() ? undefined : page.workspaceName[pathKey(folder)];
      return given ?? branchOf(folder) ?? getFilename(folder);
    },
    rename: (folder: string, name: string) => setPage("workspaceName", pathKey(folder), name),

    /** One place up or down among the workspaces; the company's own folder stays the first. */
    move(folder: string, offset: -1 | 1) {
      const [own = "", ...others] = list();
      const index = others.indexOf(folder);
      const target = index + offset;
      if (index < 0 || target < 0 || target >= others.length) return;
      // With others [a, b, c], moving b by -1 takes it out, leaving [a, c], and puts it back at 0:
      // [b, a, c]. The own folder is the key of the stored order and not part of it.
      const order = others.toSpliced(index, 1).toSpliced(target, 0, folder);
      setPage("workspaceOrder", own, order);
    },

    toggle() {
      // Read before the switch, so the toast names the new state.
      const isOn = workspaceSetting();
      layout.sidebar.setWorkspaces(root(), !isOn);
      const state = isOn ? "disabled" : "enabled";
      showToast({
        title: t(`toast.workspace.${state}.title`),
        description: t(`toast.workspace.${state}.description`),
      });
    },

    async create() {
      const own = root();
      // The company's folder is the one marked while a workspace is made, so a second request
      // waits for the user to ask again.
      if (!own || busy().includes(own)) return;
      const made = await attempt(own, t("workspace.create.failed.title"), () =>
        client.worktree.create({ directory: own }),
      );
      if (!made?.data) return;
      const { directory, branch } = made.data;
      // Name, open state and order change together, so nothing that watches the store sees a
      // half-registered workspace. The new one goes ahead of the other workspaces.
      batch(() => {
        setPage("workspaceName", pathKey(directory), branch);
        setPage("workspaceExpanded", directory, true);
        setPage("workspaceOrder", own, (order = []) => [directory, ...order]);
      });
      openNewSession(directory);
    },

    async remove(directory: string) {
      const own = root();
      // Leaves the workspace before its folder is removed, so the window does not stand on a
      // folder that is going away.
      if (isSame(currentDir(), directory)) openNewSession(own);
      const removed = await attempt(directory, t("workspace.delete.failed.title"), () =>
        client.worktree.remove({ directory: own, worktreeRemoveInput: { directory } }),
      );
      // After a failure the stored order and the remembered route stay as they were.
      if (!removed) return;
      const isLeftOne = (folder: string) => isSame(folder, directory);
      batch(() => {
        setPage("workspaceOrder", own, (order = []) => order.filter((one) => !isLeftOne(one)));
        // The remembered route is dropped if it points into the removed folder; otherwise it would
        // lead back there.
        if (isLeftOne(page.lastProjectRoute[own]?.directory ?? "")) {
          setPage("lastProjectRoute", own, undefined);
        }
      });
      // Its conversations are among the company's now.
      await sync.project.loadSessions(own, { fresh: true });
    },

    async reset(directory: string) {
      const own = root();
      const notice = showToast({
        variant: "loading",
        title: t("workspace.resetting.title"),
        description: t("workspace.resetting.description"),
        persistent: true,
      });
      const done = await attempt(directory, t("workspace.reset.failed.title"), async () => {
        // The conversations are listed before the reset and archived after it, so a reset that
        // throws archives none.
        const { data: sessions } = await client.session.list({ directory });
        await client.worktree.reset({ directory: own, worktreeResetInput: { directory } });
        const time = { archived: Date.now() };
        // One conversation that cannot be archived does not turn the finished reset into a
        // failure.
        await Promise.allSettled(
          sessions?.map(({ id: sessionID }) =>
            client.session.update({ directory, sessionID, time }),
          ) ?? [],
        );
        // Sets success apart from the undefined that attempt answers on failure.
        return true;
      });
      // Reached after success and failure alike, because attempt catches what the work throws; the
      // loading notice does not stay behind.
      toaster.dismiss(notice);
      if (!done) return;
      showToast({
        variant: "success",
        title: t("workspace.reset.success.title"),
        description: t("workspace.reset.success.description"),
        actions: [
          { label: t("command.session.new"), onClick: () => openNewSession(directory) },
          { label: t("common.dismiss"), onClick: "dismiss" },
        ],
      });
    },
  };
}

export type Workspaces = ReturnType<typeof createWorkspaces>;
