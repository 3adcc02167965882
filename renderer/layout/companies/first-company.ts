import { getSirenFromWorktree } from "../../state/layout/company-folder";

interface FirstCompany {
  readonly siren: string;
  /** The window's address names it already: nothing has to move. */
  readonly isRouted: boolean;
}

/** Which company a window opens on: the address's, else the one used last, else the first. */
export function firstCompany(
  companies: readonly { readonly siren: string }[],
  routeDirectory: string | undefined,
  lastSiren: string | undefined,
): FirstCompany | undefined {
  const listed = (siren: string | undefined) =>
    companies.some((company) => company.siren === siren) ? siren : undefined;
  const routed = listed(routeDirectory && getSirenFromWorktree(routeDirectory));
  if (routed) return { siren: routed, isRouted: true };
  const siren = listed(lastSiren) ?? companies[0]?.siren;
  return siren ? { siren, isRouted: false } : undefined;
}
