import { useIsRouting } from "@solidjs/router";
import { createEffect, untrack } from "solid-js";
import { decode64 } from "../../foundation/base64";
import { usePlatform } from "../../foundation/platform/context";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { useLayout } from "../../state/layout/context";
import { buildProjectSessionHref } from "../../state/sessions/remembered-routes";
import type { ProjectNavigation } from "../navigation/open-project";
import type { Place } from "../navigation/place";
import type { CompanyList } from "./company-list";
import type { CompanyScope } from "./company-scope";

/** Opens the companies' folders as the only projects, once, and never leaves the window on none. */
export function openCompanyFolders(
  companies: CompanyList,
  scope: CompanyScope,
  { params }: Place,
  { navigate, navigateWithSidebarReset }: ProjectNavigation,
) {
  const platform = usePlatform();
  const layout = useLayout();
  const isRouting = useIsRouting();
  let synced = false;

  const routedSiren = () => getSirenFromWorktree(decode64(params.dir) ?? "");
  /** Also on its way to one: the address changes only once the page is there. */
  const hasRoute = () => isRouting() || routedSiren();

  async function openAll() {
    const folders = new Set<string>();
    for (const { siren } of companies.list()) {
      try {
        folders.add(await platform.getCompanyWorkingDir(siren));
      } catch (error) {
        console.error(`Failed to open company ${siren}:`, error);
      }
    }
    // Earlier releases listed whatever a link named.
    for (const { worktree } of layout.projects.list()) {
      if (!folders.has(worktree)) layout.projects.close(worktree);
    }
    for (const folder of folders) layout.projects.open(folder);
    if (hasRoute()) return;
    const siren = scope.active() ?? companies.list()[0]?.siren;
    if (!siren) return;
    try {
      const directory = await platform.getCompanyWorkingDir(siren);
      if (!hasRoute()) navigate(buildProjectSessionHref({ directory }));
    } catch (error) {
      console.error("Failed to auto-navigate:", error);
    }
  }

  createEffect(() => {
    const isEmpty = companies.list().length === 0;
    // The last company was deleted: another window may make the next one.
    if (isEmpty) synced = false;
    if (synced || isEmpty || scope.isLoading()) return;
    synced = true;
    untrack(() => void openAll());
  });

  createEffect(() => {
    if (scope.isLoading() || scope.active() !== null || !params.dir) return;
    if (companies.list().length === 0 || !routedSiren()) navigateWithSidebarReset("/");
  });
}
