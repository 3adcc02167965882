/*
 * Reads the settings in two layers, what ships and what the user chose, checks them and keeps the
 * merged result in memory. Questions go through `load`, which reads the files once. Changes go
 * through `update`, which lays them over the stored layer alone, writes that file and forgets the
 * result, so that the next question sees them. The companies' list stands apart: it is read anew
 * whenever a folder is matched to its company.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { parse as parseYaml } from "yaml";
import { z } from "zod";
import type { Config } from "./client/records";
import { agentSchema, configSchema } from "./config-schema";
import type { AgentDefinition, ConfigSource } from "./host";
import { RequestError } from "./request-error";
import { folderKey } from "./store/projects";

interface ConfigFiles {
  /** Ships with the application; may be absent. */
  readonly shipped: string | undefined;
  /** What the user chose. */
  readonly stored: string;
  /** Holds the companies' folders and their list. */
  readonly data: string | undefined;
  /** The company's own folder, for a workspace of it. */
  root?(directory: string): string;
}

const registry = z.object({
  companies: z.array(
    z.object({
      siren: z.string(),
      name: z.string().nullish(),
      pieces_folder: z.string().nullish(),
    }),
  ),
});

type Company = z.infer<typeof registry>["companies"][number];

/** Nothing that lies in a working folder is configuration: any program can have one opened. */
export class Configuration implements ConfigSource {
  /**
   * Undefined until the first question and after each `reload`. Callers get this very object, so
   * they must not change it.
   */
  private known: { config: Config; agents: AgentDefinition[] } | undefined;

  constructor(private readonly files: ConfigFiles) {}

  config(): Config {
    return this.load().config;
  }

  /** What pages may see: a provider's headers may hold its key, and no page reads them. */
  withoutKeys(): Config {
    const { provider, ...others } = this.config();
    if (!provider) return others;
    // Builds `options` anew from the address alone, so an option added later stays hidden until it
    // is named here.
    const entries = Object.entries(provider).map(([id, { options, ...entry }]) => {
      return [id, { ...entry, options: { baseURL: options.baseURL } }] as const;
    });
    return { ...others, provider: Object.fromEntries(entries) };
  }

  agents(): AgentDefinition[] {
    return this.load().agents;
  }

  /**
   * The folders that may be read from this one: itself, its company's root where that is another,
   * and the company's folder of documents if it has one.
   */
  readable(directory: string): string[] {
    const received = this.company(directory)?.pieces_folder;
    return [...new Set([directory, this.root(directory)]), ...(received ? [received] : [])];
  }

  /**
   * Starts from the stored file and not from `config()`, which would copy the shipped settings
   * into the user's file.
   */
  update(change: Config): void {
    this.store(overlaid(readConfig(this.files.stored), change));
  }

  /**
   * Looks at the merged list, since a provider can be disabled by what ships. The shortened list
   * is then stored whole and lies over the shipped one.
   */
  enableProvider(id: string): void {
    const disabled = this.config().disabled_providers ?? [];
    if (!disabled.includes(id)) return;
    this.update({ disabled_providers: disabled.filter((other) => other !== id) });
  }

  root(directory: string): string {
    return this.files.root?.(directory) ?? directory;
  }

  /** Reads the files again at the next use. */
  reload(): void {
    this.known = undefined;
  }

  private load() {
    const { shipped, stored } = this.files;
    // Assigned only when everything was read: if a file is spoiled, the error goes to the caller
    // and the next question tries again.
    this.known ??= {
      config: overlaid(
        shipped ? readConfig(join(shipped, "ferrolin.json")) : {},
        readConfig(stored),
      ),
      agents: shipped ? readAgents(join(shipped, "agents")) : [],
    };
    return this.known;
  }

  private store(config: Config): void {
    const { stored } = this.files;
    mkdirSync(dirname(stored), { recursive: true });
    // Headers of a provider's entry may hold its key.
    writeFileSync(`${stored}.new`, JSON.stringify(config, undefined, 2), { mode: 0o600 });
    // The new text is written beside the file and then takes its name, so a write that breaks off
    // leaves the old settings whole.
    renameSync(`${stored}.new`, stored);
    this.reload();
  }

  /** The company of this folder, as the user's list has it. */
  company(folder: string): Company | undefined {
    const { data } = this.files;
    const directory = this.root(folder);
    const siren = basename(directory);
    // Only a folder directly within `companies` of the data folder counts, so one with the same
    // last name elsewhere gets no company's rights.
    if (!data || folderKey(join(data, "companies", siren)) !== folderKey(directory)) return;
    try {
      const { companies } = registry.parse(
        JSON.parse(readFileSync(join(data, "companies.json"), "utf8")),
      );
      return companies.find((company) => company.siren === siren);
    } catch {
      // A list that is absent, spoiled or of another form means no company, and `readable` then
      // adds no folder of documents.
      return;
    }
  }
}

/** Providers are told apart by their id; everything else is replaced whole. */
function overlaid(base: Config, change: Config): Config {
  // With { a } below and { b } above, both stay; with the same id in both, the upper entry wins
  // whole. A change can therefore add or replace a provider, but not remove one.
  const provider = { ...base.provider, ...change.provider };
  return { ...base, ...change, ...(Object.keys(provider).length > 0 && { provider }) };
}

/**
 * An absent file gives no settings, but an empty one is refused, as it isn't JSON.
 */
function readConfig(path: string): Config {
  const text = readIfThere(path);
  if (text === undefined) return {};
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    throw new RequestError("ConfigJsonError", `Le fichier de réglages ${path} est illisible.`, {
      path,
    });
  }
  return checked(configSchema, value, path);
}

function readAgents(folder: string): AgentDefinition[] {
  let names: string[];
  try {
    names = readdirSync(folder).filter((name) => name.endsWith(".md"));
  } catch {
    return [];
  }
  return names.sort().map((name) => {
    const path = join(folder, name);
    // The header ends at the first line of three dashes, so the prompt may hold more of them.
    // Without a header, `fields` becomes null and the schema refuses the file.
    const [, header = "", prompt = ""] =
      /^---\r?\n(.*?)\r?\n---\r?\n(.*)$/s.exec(readFileSync(path, "utf8")) ?? [];
    let fields: unknown;
    try {
      fields = parseYaml(header);
    } catch {
      throw new RequestError("ConfigFrontmatterError", `L’en-tête de ${path} est illisible.`, {
        path,
      });
    }
    return { name: basename(name, ".md"), ...checked(agentSchema, fields, path), prompt };
  });
}

function checked<Value>(schema: z.ZodType<Value>, value: unknown, path: string): Value {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  // Places in a list are numbers in an issue's path and become text, as in ["mcp", "x", "command",
  // "0"].
  throw new RequestError("ConfigInvalidError", `Le fichier de réglages ${path} est incorrect.`, {
    path,
    issues: result.error.issues.map(({ path, message }) => ({ path: path.map(String), message })),
  });
}

function readIfThere(path: string): string | undefined {
  try {
    return readFileSync(path, "utf8");
  } catch (error) {
    // Only absence counts as no file. Were other failures taken for it, `update` would write over
    // settings that it couldn't read.
    if (error instanceof Error && "code" in error && error.code === "ENOENT") return undefined;
    throw error;
  }
}
