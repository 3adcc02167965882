import { homedir } from "node:os";
import type { Config, McpStatus, ServerEvent } from "../client/records";
import { RequestError } from "../request-error";
import { folderKey } from "../store/projects";
import { ToolServerSlot } from "./slot";

export const accountingServer = "vor-evovuz";

interface PoolOptions {
  config(): Config;
  /** Program of the accounting tool server. */
  readonly accounting: string | undefined;
  /** The companies' data folder, which that server shares. */
  readonly data: string | undefined;
  /** A workspace has its company's books. */
  root(directory: string): string;
  /** Without keys and passwords. */
  childEnvironment(): Record<string, string>;
  publish(event: ServerEvent): void;
}

/** How long a page's start waits for tool servers. */
const patience = 5000;
/** No company opens without the accounting server: a slow machine gets the time to load it. */
const accountingStartLimit = 60_000;

/** The tool servers of all folders, each with a process of its own in each folder. */
export class ToolServerPool {
  private readonly slots = new Map<string, { directory: string; slot: ToolServerSlot }>();

  constructor(private readonly options: PoolOptions) {}

  names(): string[] {
    const configured = Object.keys(this.options.config().mcp ?? {});
    return this.options.accounting
      ? [accountingServer, ...configured.filter((name) => name !== accountingServer)]
      : configured;
  }

  slot(folder: string, name: string): ToolServerSlot {
    const directory = name === accountingServer ? this.options.root(folder) : folder;
    const key = JSON.stringify([folderKey(directory), name]);
    const known = this.slots.get(key)?.slot;
    if (known) return known;
    const { accounting, config } = this.options;
    const exists = name === accountingServer ? accounting : config().mcp?.[name];
    if (!exists) {
      throw new RequestError(
        "NotFoundError",
        `Il n’y a pas de serveur d’outils «\u00a0${name}\u00a0».`,
      );
    }
    const slot = new ToolServerSlot(
      () => this.program(directory, name),
      name === accountingServer || config().mcp?.[name]?.enabled !== false,
      () =>
        this.options.publish({
          directory,
          payload: { type: "server.instance.disposed", properties: {} },
        }),
    );
    this.slots.set(key, { directory, slot });
    return slot;
  }

  async status(directory: string): Promise<Record<string, McpStatus>> {
    const entries = this.names().map(
      async (name) => [name, await this.slot(directory, name).status(patience)] as const,
    );
    return Object.fromEntries(await Promise.all(entries));
  }

  /** New processes for the next calls, of one folder or of all. */
  renew(directory?: string): void {
    for (const { directory: own, slot } of this.slots.values()) {
      if (directory === undefined || own === directory) slot.renew();
    }
  }

  async close(): Promise<void> {
    await Promise.all([...this.slots.values()].map(({ slot }) => slot.close()));
  }

  private program(directory: string, name: string) {
    const { accounting, data, childEnvironment, config } = this.options;
    const env = childEnvironment();
    if (name !== accountingServer || !accounting) {
      // Many launchers look for their program in the current folder first, and any program can
      // have a folder opened.
      return { command: config().mcp?.[name]?.command ?? [], directory: homedir(), env };
    }
    return {
      command: /\.m?js$/.test(accounting) ? [process.execPath, accounting] : [accounting],
      directory,
      env: { ...env, TOLVO_WORKDIR: directory, ...(data && { TOLVO_DATA_DIR: data }) },
      startLimit: accountingStartLimit,
    };
  }
}
