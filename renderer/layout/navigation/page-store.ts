import { createStore } from "solid-js/store";
import { persisted } from "../../foundation/storage/persisted";
import { Persist } from "../../foundation/storage/targets";
import {
  migrateLastProjectRoutes,
  type RememberedProjectRoute,
} from "../../state/sessions/remembered-routes";

/** Where each project was left, and how its folders are named, ordered and unfolded. */
interface LayoutPage {
  lastProjectRoute: Record<string, RememberedProjectRoute | undefined>;
  activeProject?: string;
  activeWorkspace?: string;
  workspaceOrder: Record<string, string[]>;
  workspaceName: Record<string, string>;
  workspaceBranchName: Record<string, Record<string, string>>;
  workspaceExpanded: Record<string, boolean>;
  /** Sections and folders of the sidebar, by project. */
  openRows: Record<string, Record<string, boolean>>;
}

export function createPageStore() {
  const [page, setPage, stored, ready] = persisted(
    {
      ...Persist.global("layout.page", ["layout.page.v1"]),
      migrate: migrateLastProjectRoutes,
    },
    createStore<LayoutPage>({
      lastProjectRoute: {},
      workspaceOrder: {},
      workspaceName: {},
      workspaceBranchName: {},
      workspaceExpanded: {},
      openRows: {},
    }),
  );
  return {
    page,
    setPage,
    ready,
    /** Nobody has opened a company here yet. */
    isNew: Promise.resolve(stored).then(
      (text) => text === null,
      () => false,
    ),
  };
}

export type PageStore = ReturnType<typeof createPageStore>;
