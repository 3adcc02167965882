import { createEffect, createSignal, onCleanup } from "solid-js";
import {
  collectNewSessionDeepLinks,
  collectOpenProjectDeepLinks,
  drainPendingDeepLinks,
} from "../../chrome/deep-links";
import { usePlatform } from "../../foundation/platform/context";
import { listen } from "../../foundation/window-events";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { buildProjectSessionHref } from "../../state/sessions/remembered-routes";
import { useServer } from "../../sync/connections/context";
import type { CompanyScope } from "../companies/company-scope";
import type { ProjectNavigation } from "./open-project";

/**
 * Follows links from outside. Any program can send one: only those to a company lead somewhere, and a
 * prompt is only put before the user.
 */
export function followDeepLinks(
  scope: CompanyScope,
  { navigateToProject, navigateWithSidebarReset }: ProjectNavigation,
) {
  const server = useServer();
  const platform = usePlatform();
  const [arrivals, setArrivals] = createSignal(0);

  async function companyFolder(directory: string): Promise<string | undefined> {
    const siren = getSirenFromWorktree(directory);
    const companies = await platform.listCompanies();
    return companies.some((company) => company.siren === siren) && siren
      ? platform.getCompanyWorkingDir(siren)
      : undefined;
  }

  async function follow(urls: readonly string[]) {
    for (const link of collectOpenProjectDeepLinks(urls)) {
      const directory = await companyFolder(link);
      if (directory) void navigateToProject(directory);
    }
    for (const { directory: link, prompt } of collectNewSessionDeepLinks(urls)) {
      const directory = await companyFolder(link);
      const query = prompt ? `?prompt=${encodeURIComponent(prompt)}` : "";
      if (directory) navigateWithSidebarReset(buildProjectSessionHref({ directory }) + query);
    }
  }

  // On its way to a company, the window would come to the link's pages without their books.
  createEffect(() => {
    arrivals();
    if (scope.isLoading()) return;
    const urls = drainPendingDeepLinks(window);
    if (server.isLocal()) follow(urls).catch(() => {});
  });
  onCleanup(listen("tolvo:deep-link", () => setArrivals((count) => count + 1)));
}
