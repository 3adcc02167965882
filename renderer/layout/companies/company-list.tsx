import { createMemo, createResource, lazy, onCleanup } from "solid-js";
import { usePlatform } from "../../foundation/platform/context";
import type { Platform } from "../../foundation/platform/platform";
import { isSame } from "../../foundation/values";
import { announce, listen } from "../../foundation/window-events";
import { useDialog } from "../../kit/dialog/stack";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { getFilename } from "../../sync/requests/path-names";

const DialogAddCompany = lazy(() => import("../../settings/add-company/dialog"));

type Companies = Awaited<ReturnType<Platform["listCompanies"]>>;

interface Named {
  readonly siren: string;
  readonly name: string | null;
}

export const companyLabel = ({ siren, name }: Named) => name || `Entreprise ${siren}`;

/** The registered companies, read again whenever somebody says that they changed. */
export function createCompanyList() {
  const platform = usePlatform();
  const dialog = useDialog();
  // A failed read leaves the list as it was: the registry itself is not gone.
  const [companies, { refetch }] = createResource<Companies, unknown>(
    (_, { value = [] }) => platform.listCompanies().catch(() => value),
    { initialValue: [] },
  );
  onCleanup(listen("companies-changed", () => void refetch()));
  // Other windows make, rename and delete companies too.
  const onFocus = () => void refetch();
  window.addEventListener("focus", onFocus);
  onCleanup(() => window.removeEventListener("focus", onFocus));

  // An open menu redraws what changed alone: its other rows keep the focus.
  const list = createMemo<Companies>(
    (before) =>
      companies.latest.map((company) => before.find((one) => isSame(one, company)) ?? company),
    [],
  );
  const bySiren = createMemo(() => new Map(list().map((company) => [company.siren, company])));

  /** Asks for a new company, then leads the window to it. */
  function create() {
    dialog.show(() => (
      <DialogAddCompany
        onCreated={async (siren) => {
          dialog.close();
          announce("companies-changed");
          await refetch();
          announce("tolvo-work-session-switch", { mode: "company", siren });
        }}
      />
    ));
  }

  return {
    list,
    create,
    refetch: async () => {
      await refetch();
    },
    /** What people call the company of a folder, or the folder itself where it has none. */
    displayNameOf(worktree: string): string {
      const siren = getSirenFromWorktree(worktree);
      if (!siren) return getFilename(worktree);
      return companyLabel(bySiren().get(siren) ?? { siren, name: null });
    },
  };
}

export type CompanyList = ReturnType<typeof createCompanyList>;
