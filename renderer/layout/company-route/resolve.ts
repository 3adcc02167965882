import type { Platform } from "../../foundation/platform/platform";
import { getSirenFromWorktree } from "../../state/layout/company-folder";

type CompanyPlatform = Pick<
  Platform,
  | "listCompanies"
  | "getLastSessionSiren"
  | "getCompanyWorkingDir"
  | "dbReady"
  | "bootDatabase"
  | "syncFiscalDeadlines"
>;

/**
 * The working folder of the company that an address names, with its database up. Nothing when there
 * is no such company: then the window leaves the address.
 */
export async function resolveCompanyRoute(
  path: string,
  platform: CompanyPlatform,
  leave: () => void,
): Promise<string | undefined> {
  const siren = getSirenFromWorktree(path);
  const companies = siren ? await platform.listCompanies().catch(() => []) : [];
  if (!siren || !companies.some((company) => company.siren === siren)) {
    leave();
    return undefined;
  }
  const active = await platform.getLastSessionSiren();
  const folder = (path === siren && (await platform.getCompanyWorkingDir(siren))) || path;
  // Another company's database is left alone: changing it is the switch's work.
  if ((active && active !== siren) || platform.dbReady() === true) return folder;
  await platform.bootDatabase(siren);
  platform.syncFiscalDeadlines().catch(() => {});
  return folder;
}
