import { type McpToolResult, mcpErrorText } from "../../data/calls/answers";
import type { CompanySearchResult } from "../../forms/company-search/search";
import { callLocalServer } from "../../foundation/platform/local-server";
import type { Platform } from "../../foundation/platform/platform";
import type { Fields } from "../../foundation/values";
import type { CompanyIdentity } from "../company/company-info-form";
import type { FiscalConfig } from "../company/fiscal-config-form";

type CreatingPlatform = Pick<
  Platform,
  "createCompany" | "startPostgresServer" | "setMcpDatabase" | "getCompanyWorkingDir"
>;

/** Calls an accounting tool of a company that the window doesn't work on yet. */
export async function callToolIn(
  directory: string,
  tool: string,
  args: Fields,
): Promise<McpToolResult> {
  const body = { tool, args };
  const response = await callLocalServer("/database/mcp-call", { method: "POST", directory, body });
  return response.json();
}

async function carryOut(directory: string, tool: string, args: Fields, fallback: string) {
  const answer = await callToolIn(directory, tool, args);
  if (answer.status !== "OK") throw new Error(mcpErrorText(answer, fallback));
}

const withoutEmpty = (args: Record<string, string | undefined>) =>
  Object.fromEntries(Object.entries(args).filter(([, value]) => value));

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
  if (registration.registered !== siren) {
    await platform.createCompany(siren, name);
    registration.registered = siren;
  }
  const dsn = await platform.startPostgresServer(siren);
  await platform.setMcpDatabase(dsn, { siren });
  const directory = await platform.getCompanyWorkingDir(siren);
  await carryOut(
    directory,
    "init_company",
    {
      siren,
      name,
      ...withoutEmpty({
        adresse: identity.address,
        forme_juridique: identity.legalForm,
        dirigeant: identity.manager,
        siret: facts.siret,
        tva_intra: tvaIntra,
        activite_principale: facts.activitePrincipale,
        categorie_entreprise: facts.categorieEntreprise,
        date_creation: facts.dateCreation,
      }),
    },
    "Erreur lors de la création",
  );
  await carryOut(
    directory,
    "init_fiscal_config",
    {
      siren,
      regime_imposition: fiscal.regimeImposition,
      regime_fiscal: fiscal.regimeFiscal,
      categorie_activite: fiscal.categorieActivite,
      caisse_retraite: fiscal.caisseRetraite,
      assujetti_tva: fiscal.regimeTva !== "FRANCHISE",
      regime_tva: fiscal.regimeTva,
      closing_month: fiscal.closingMonth,
      closing_day: 31,
    },
    "Erreur lors de la configuration fiscale",
  );
  return directory;
}
