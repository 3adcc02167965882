/*
 * Builds a complete sample company on the developer's machine: registry entry, database cluster,
 * schema, then books filled through the accounting tools. The cluster runs only while this happens
 * and is stopped at the end. If a step after the registration fails, the entry and both folders
 * are removed, so the same company can be installed again. `toolsOf` turns open books into the
 * plain call function that `fillBooks` works with.
 */
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { runningFolders } from "../../main/companies/folders";
import { Cluster } from "../../main/companies/postgres/cluster";
import { prepareSchema } from "../../main/companies/postgres/schema";
import { PostgresTools } from "../../main/companies/postgres/tools";
import { CompanyRegistry } from "../../main/companies/registry";
import { Company } from "../../platform/accounting/core/company";
import type { Tool } from "../../platform/accounting/core/tool";
import { respond } from "../../platform/accounting/respond";
import { tools } from "../../platform/accounting/toolbox";
import { appDataFolder } from "../../platform/shell/folders";
import type { Platform } from "../../platform/shell/shell";
import { root } from "../lib/project.mjs";
import { postgresHome } from "../postgres.mjs";
import { companies } from "./companies";
import { type BooksOptions, fillBooks } from "./index";
import type { CallTool } from "./keep-books";

/** Makes a company with its books where the application that a developer starts finds it. */
export async function installCompany(
  number: number,
  options: Pick<BooksOptions, "pieces" | "seed" | "today" | "report">,
): Promise<{ name: string; folder: string }> {
  // Counted from 1: with two companies, 0 and 3 both find nothing and end in the error.
  const company = companies[number - 1];
  if (!company) throw new Error(`Il y a ${companies.length} sociétés d’essai.`);
  const { siren, name } = company;
  const host = { platform: systemName(), packaged: false, folders: { appData: appDataFolder() } };
  const folders = runningFolders(host, "dev");
  const registry = new CompanyRegistry(folders);
  const { workdir: folder } = await registry.createCompanyEntry(siren, name);
  const postgres = new PostgresTools([process.env.TOLVO_POSTGRES_HOME ?? "", postgresHome]);
  const cluster = new Cluster(postgres, folders.cluster(siren));
  try {
    await cluster.create();
    // Nothing is lost in a power cut: the company is made anew.
    const link = await cluster.start({ first: 5453, last: 5499 }, "-F");
    await prepareSchema(link, [join(root, "resources")]);
    const address = link.dsn;
    const books = new Company(folder);
    await books.connect(address);
    // `place` comes after the caller's options and lets `fillBooks` make copies in the database
    // when many pieces are asked for.
    await fillBooks(toolsOf(books), { ...options, company, place: { address, folder } });
    await books.disconnect();
    await cluster.stop();
    return { name, folder };
  } catch (error) {
    // The server has to let go of its folder before that is deleted. A failure to stop is
    // swallowed, so that the cleanup goes on and the first error is the one reported.
    await cluster.stop().catch(() => undefined);
    await registry.removeEntry(siren);
    for (const path of [cluster.folder, folder]) await rm(path, { recursive: true, force: true });
    throw error;
  }
}

/** The tools of a company whose books are open. */
export function toolsOf(books: Company): CallTool {
  const byName = new Map<string, Tool>(tools.map((tool) => [tool.name, tool]));
  // Calls count as the user's unless told otherwise, and carry agreement from the start. An
  // unknown name throws at once, not as a rejected promise.
  return (name, args, { actor = "USER" } = {}) => {
    const tool = byName.get(name);
    if (!tool) throw new Error(`There is no tool "${name}".`);
    return respond(tool, args, { actor, session: undefined, isAgreed: true }, books);
  };
}

/**
 * Whatever is neither Windows nor macOS counts as Linux.
 */
function systemName(): Platform {
  if (process.platform === "win32") return "windows";
  return process.platform === "darwin" ? "macos" : "linux";
}
