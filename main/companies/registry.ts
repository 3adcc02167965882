import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { z } from "zod";
import type { CompanyEntry } from "../../bridge/companies";
import { makeFolder, writeWhole } from "../../platform/files";
import type { CompanyFolders } from "./folders";
import { Queue } from "./queue";
import { checkSiren } from "./siren";

/**
 * "lost": its books were gone from the disk, and those that took their place are still empty.
 * "deleted": it is no longer listed, and goes for good once nothing of it is left on the disk.
 */
const states = ["lost", "deleted"] as const;

/** Members that a newer version added stay when the registry is written again. */
const storedEntry = z.looseObject({
  siren: z.string(),
  name: z.string().nullable().default(null),
  created_at: z.string(),
  workdir: z.string().optional(),
  pieces_folder: z.string().nullable().default(null),
  state: z.enum(states).optional().catch(undefined),
});
const storedRegistry = z.looseObject({ companies: z.array(storedEntry) });

type StoredEntry = z.infer<typeof storedEntry>;
type Registry = z.infer<typeof storedRegistry>;

/** The companies that the user works on. */
export class CompanyRegistry {
  private readonly changes = new Queue();

  constructor(private readonly folders: CompanyFolders) {}

  createCompanyEntry(
    siren: string,
    name?: string | null,
    state?: StoredEntry["state"],
  ): Promise<CompanyEntry> {
    return this.change(async ({ companies }) => {
      const workdir = this.folders.workdir(siren);
      if (companies.some((entry) => entry.siren === siren)) {
        throw new Error(`Une entreprise existe déjà pour le SIREN ${siren}`);
      }
      for (const folder of ["pieces", "exports"]) {
        await makeFolder(join(workdir, folder));
      }
      const entry: CompanyEntry = {
        siren,
        name: name || null,
        created_at: new Date().toISOString(),
        workdir,
        pieces_folder: null,
      };
      companies.push({ ...entry, state });
      return entry;
    });
  }

  async listCompanies(): Promise<CompanyEntry[]> {
    const { companies } = await readRegistry(this.folders);
    return companies.map(({ siren, name, created_at, pieces_folder }) => {
      // Not the one that is written there: the data may have come from another computer since.
      const workdir = this.folders.workdir(siren);
      return { siren, name, created_at, workdir, pieces_folder };
    });
  }

  /** It isn't made here: who asks for one that was moved away would get an empty one. */
  async getCompanyWorkingDir(siren: string): Promise<string> {
    return this.folders.workdir(siren);
  }

  setCompanyName(siren: string, name: string): Promise<void> {
    return this.change(async (registry) => {
      findEntry(registry, siren).name = name;
    });
  }

  async setPiecesFolder(siren: string, path: string): Promise<void> {
    checkSiren(siren);
    const folder = path.trim();
    if (!folder) throw new Error("Chemin vide");
    await this.setFolder(siren, folder);
  }

  async clearPiecesFolder(siren: string): Promise<void> {
    checkSiren(siren);
    await this.setFolder(siren, null);
  }

  async isLost(siren: string): Promise<boolean> {
    return findEntry(await readRegistry(this.folders), siren).state === "lost";
  }

  setLost(siren: string, isLost: boolean): Promise<void> {
    return this.change(async (registry) => {
      findEntry(registry, siren).state = isLost ? "lost" : undefined;
    });
  }

  /** The company is no longer listed; once its files are removed, its entry is the caller's to remove. */
  markDeleted(siren: string): Promise<void> {
    checkSiren(siren);
    return this.change(async (registry) => {
      findEntry(registry, siren);
      for (const entry of registry.companies) if (entry.siren === siren) entry.state = "deleted";
    });
  }

  /** Those whose deletion was cut short. */
  async listDeleted(): Promise<string[]> {
    const { companies } = await readWhole(this.folders);
    const deleted = companies.filter(({ state }) => state === "deleted");
    return [...new Set(deleted.map(({ siren }) => siren))];
  }

  removeEntry(siren: string): Promise<void> {
    return this.change(async (registry) => {
      registry.companies = registry.companies.filter((entry) => entry.siren !== siren);
    });
  }

  private setFolder(siren: string, folder: string | null): Promise<void> {
    return this.change(async (registry) => {
      findEntry(registry, siren).pieces_folder = folder;
    });
  }

  private change<Result>(work: (registry: Registry) => Promise<Result>): Promise<Result> {
    return this.changes.run(async () => {
      const registry = await readWhole(this.folders);
      const result = await work(registry);
      await writeWhole(this.folders.registry, JSON.stringify(registry, null, 2), 0o600);
      return result;
    });
  }
}

export async function checkListed(folders: CompanyFolders, siren: string): Promise<void> {
  findEntry(await readRegistry(folders), siren);
}

function findEntry({ companies }: Registry, siren: string): StoredEntry {
  const entry = companies.find((entry) => entry.siren === siren && entry.state !== "deleted");
  if (!entry) throw new Error(`Aucune entreprise trouvée pour le SIREN ${siren}`);
  return entry;
}

export async function readRegistry(folders: CompanyFolders): Promise<Registry> {
  const { companies, ...rest } = await readWhole(folders);
  return { ...rest, companies: companies.filter(({ state }) => state !== "deleted") };
}

/** A registry that cannot be read fails: taking it for an empty one would cost the user's list. */
async function readWhole({ registry }: CompanyFolders): Promise<Registry> {
  const text = await readFile(registry, "utf8").catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw error;
  });
  if (text === null) return { companies: [] };
  try {
    // Some editors put a mark before the text.
    return storedRegistry.parse(JSON.parse(text.replace(/^\uFEFF/, "")));
  } catch (error) {
    const reason = error instanceof z.ZodError ? z.prettifyError(error) : (error as Error).message;
    throw new Error(
      `La liste des entreprises est illisible. Corrigez le fichier ${registry}, ou remplacez-le par une copie.\n${reason}`,
    );
  }
}

/** The company whose database was started last, for the programs that the agent runs. */
export async function writeWorkSession(
  folders: CompanyFolders,
  siren: string,
  port: number,
): Promise<void> {
  const session = {
    mode: "company",
    siren,
    workdir: folders.workdir(siren),
    started_at: new Date().toISOString(),
    db_port: port,
    work_context: { kind: "global", label: "Global" },
  };
  await writeWhole(folders.workSession, JSON.stringify(session, null, 2));
}

export async function getLastSessionSiren(folders: CompanyFolders): Promise<string | null> {
  try {
    const session: unknown = JSON.parse(await readFile(folders.workSession, "utf8"));
    return z.object({ siren: z.string() }).parse(session).siren;
  } catch {
    return null;
  }
}

export async function forgetWorkSession(folders: CompanyFolders): Promise<void> {
  // The last two were written by early versions.
  const names = ["current-work-session", "current-session", "current-work-context"];
  await Promise.all(names.map((name) => rm(join(folders.root, `${name}.json`), { force: true })));
}
