import type { Platform } from "../../foundation/platform/platform";
import { getFilename } from "./path-names";

/** What people call the company of a folder; the folder is named after its number. */
export async function companyNameOf(
  platform: Pick<Platform, "listCompanies">,
  directory: string,
): Promise<string> {
  const siren = getFilename(directory);
  try {
    const companies = await platform.listCompanies();
    return companies.find((company) => company.siren === siren)?.name || siren;
  } catch {
    return siren;
  }
}
