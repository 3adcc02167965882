import { setTimeout as wait } from "node:timers/promises";
import { log } from "../logs/logger";
import type { SidecarHandle } from "./spawn";

/** Before each new start of a server that ended by itself; the last one before all that follow. */
const usualPauses = [300, 2_000, 10_000];
/** What ends a server after this time has nothing to do with its last start. */
const steady = 60_000;

/** The agent server of this machine, which comes back when it ends by itself. */
export class AgentServer {
  private running: SidecarHandle | undefined;
  private variables: Readonly<Record<string, string>> | undefined;
  private stopped = false;

  constructor(
    private readonly spawn: () => Promise<SidecarHandle>,
    /** It runs again, and knows nothing of what it was told before. */
    private readonly onReturn: () => void,
    private readonly pauses: readonly number[] = usualPauses,
  ) {}

  async start(): Promise<SidecarHandle> {
    const server = await this.take();
    void this.follow(server, 0);
    return server;
  }

  async stop(): Promise<void> {
    this.stopped = true;
    await this.running?.listener.stop();
  }

  /** True when the server ran without them until now. */
  tell(variables: Readonly<Record<string, string>>): boolean {
    this.variables = variables;
    this.running?.tell(variables);
    return this.running !== undefined;
  }

  private async take(): Promise<SidecarHandle> {
    const server = await this.spawn();
    this.running = server;
    if (this.variables) server.tell(this.variables);
    if (this.stopped) await server.listener.stop();
    return server;
  }

  private async follow(server: SidecarHandle, failures: number): Promise<void> {
    const started = performance.now();
    await server.exit;
    await this.bringBack(performance.now() - started > steady ? 0 : failures);
  }

  private async bringBack(failures: number): Promise<void> {
    if (this.stopped) return;
    await wait(this.pauses[failures] ?? this.pauses.at(-1), undefined, { ref: false });
    if (this.stopped) return;
    log.info("starting the agent server again", { failures });
    try {
      const server = await this.take();
      this.onReturn();
      await this.follow(server, failures + 1);
    } catch (error) {
      log.error("agent server did not come back", { error });
      await this.bringBack(failures + 1);
    }
  }
}
