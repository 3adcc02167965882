import type {
  ActionName,
  ToolAnswer,
  ToolArguments,
  ToolName,
} from "../../../platform/accounting/calls";
import { answerOrThrow, type McpToolResult } from "../../data/calls/answers";
import type { CompanySearchResult } from "../../forms/company-search/search";
import { callLocalServer } from "../../foundation/platform/local-server";
import type { Platform } from "../../foundation/platform/platform";
import { filledFields } from "../../foundation/values";
import type { CompanyIdentity } from "../company/company-info-form";
import type { FiscalConfig } from "../company/fiscal-config-form";
import { fiscalArgs, identityArgs } from "../company/identity/books";

type CreatingPlatform = Pick<
  Platform,
  | "createCompany"
  | "setCompanyName"
  | "startPostgresServer"
  | "setMcpDatabase"
  | "getCompanyWorkingDir"
>;

/** Calls an accounting tool of a company that the window doesn't work on yet. */
export async function callToolIn<Name extends ToolName, const Action extends ActionName<Name>>(
  directory: string,
  tool: Name,
  args: ToolArguments<Name, Action>,
): Promise<McpToolResult<ToolAnswer<Name, Action>>> {
  const body = { tool, args };
  const response = await callLocalServer("/database/mcp-call", { method: "POST", directory, body });
  return response.json();
}

export interface NewCompany {
  readonly identity: CompanyIdentity;
  readonly facts: Partial<CompanySearchResult>;
  readonly tvaIntra: string | undefined;
  readonly fiscal: FiscalConfig;
}

/**
 * Makes a company step by step. `registered` is the company that an earlier attempt got into the
 * registry: going on from there is no second registration. Gives the working folder.
 */
export async function createCompany(
  platform: CreatingPlatform,
  { identity, facts, tvaIntra, fiscal }: NewCompany,
  registration: { registered?: string | undefined },
): Promise<string> {
  const { siren, name } = identity;
  if (registration.registered === siren) {
    // It may have been put right since.
    await platform.setCompanyName(siren, name);
  } else {
    await platform.createCompany(siren, name);
    registration.registered = siren;
  }
  const dsn = await platform.startPostgresServer(siren);
  await platform.setMcpDatabase(dsn, { siren });
  const directory = await platform.getCompanyWorkingDir(siren);
  const named = await callToolIn(directory, "init_company", {
    ...identityArgs(identity),
    ...filledFields({
      siret: facts.siret,
      tva_intra: tvaIntra,
      activite_principale: facts.activitePrincipale,
      categorie_entreprise: facts.categorieEntreprise,
    }),
  });
  answerOrThrow(named);
  answerOrThrow(await callToolIn(directory, "init_fiscal_config", fiscalArgs(siren, fiscal)));
  return directory;
}
