/*
 * Builds the objects that the layout shares and offers them through `useShell`. The order in
 * `init` follows what each is made from: the store gives the place, both give the navigation, and
 * the company scope and the prefetcher build on these. Code that needs one of them reads it from
 * the context and does not build a second.
 */
import { createSimpleContext } from "../kit/context";
import { openCompanyFolders } from "./companies/company-folders";
import { createCompanyList } from "./companies/company-list";
import { createCompanyScope } from "./companies/company-scope";
import { leaveDeletedCompany } from "./companies/deleted-company";
import { openCompanyOfAddress } from "./companies/follow-address";
import { placePanels } from "./companies/panels";
import { createProjectNavigation } from "./navigation/open-project";
import { createPageStore } from "./navigation/page-store";
import { createPlace } from "./navigation/place";
import { createPrefetcher } from "./prefetch/prefetcher";
import { createSessionOperations } from "./sessions/operations";
import { createUpdates } from "./updates/updates";
import { createWorkspaces } from "./workspaces/workspaces";

/** What the pieces around the routes share: where the user is, for which company, and the ways on. */
export const { provider: ShellProvider, use: useShell } = createSimpleContext({
  name: "Shell",
  gate: false,
  init: () => {
    const store = createPageStore();
    const place = createPlace(store);
    const navigation = createProjectNavigation(store, place);
    const companies = createCompanyList();
    const scope = createCompanyScope(place, navigation);
    // One prefetcher serves both the context and the session operations, so they share its queues
    // and its limit per folder.
    const prefetcher = createPrefetcher(place);
    // These four calls are made for their effects, and nothing they return is used. Each takes
    // `scope`, so they must come after it.
    openCompanyFolders(companies, scope, place, navigation);
    openCompanyOfAddress(companies, scope);
    leaveDeletedCompany(companies, scope);
    placePanels(scope, store);
    return {
      store,
      place,
      navigation,
      companies,
      scope,
      prefetcher,
      sessions: createSessionOperations(place, navigation, prefetcher),
      workspaces: createWorkspaces(store, place, navigation),
      updates: createUpdates(),
    };
  },
});
