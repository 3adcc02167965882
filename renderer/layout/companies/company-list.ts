import { createMemo, createResource, onCleanup } from "solid-js";
import { usePlatform } from "../../foundation/platform/context";
import { listen } from "../../foundation/window-events";
import { getSirenFromWorktree } from "../../state/layout/company-folder";
import { getFilename } from "../../sync/requests/path-names";

interface Named {
  readonly siren: string;
  readonly name: string | null;
}

export const companyLabel = ({ siren, name }: Named) => name || `Entreprise ${siren}`;

/** The registered companies, read again whenever somebody says that they changed. */
export function createCompanyList() {
  const platform = usePlatform();
  const [companies, { refetch }] = createResource(() => platform.listCompanies(), {
    initialValue: [],
  });
  onCleanup(listen("companies-changed", () => void refetch()));

  // A failed read leaves the list as it was: the registry itself is not gone.
  const list = createMemo(() => (companies.error ? [] : companies.latest));
  const bySiren = createMemo(() => new Map(list().map((company) => [company.siren, company])));

  return {
    list,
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
