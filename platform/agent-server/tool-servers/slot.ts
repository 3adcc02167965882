import type { McpStatus } from "../client/records";
import { startToolProcess, type ToolProcess } from "./process";
import type { ToolProgram } from "./transport";

const idleLimit = 10 * 60_000;
/** A program that doesn't start would else hold up each step of the agent. */
const failureHolds = 30_000;

/** The place of one tool server in one folder: its process comes and goes, the place stays. */
export class ToolServerSlot {
  private starting: Promise<ToolProcess> | undefined;
  private process: ToolProcess | undefined;
  /** With those that only end their last calls. */
  private alive: ToolProcess[] = [];
  private idleTimer: NodeJS.Timeout | undefined;
  private readonly closing = new AbortController();
  /** Until when a failed start isn't tried again, unless somebody asks for it. */
  private failedUntil = 0;
  private state: McpStatus | undefined;
  /** What pages were told last. */
  private told: McpStatus["status"] | undefined;

  constructor(
    private readonly program: () => ToolProgram,
    private enabled: boolean,
    /** Pages hold another status than the one that is true now. */
    private readonly onNews: () => void,
  ) {}

  get isEnabled(): boolean {
    return this.enabled;
  }

  /** The live process, started when there is none. */
  async running(): Promise<ToolProcess> {
    if (!this.enabled) throw new Error("switched off");
    if (this.process?.closed) this.forget();
    if (performance.now() < this.failedUntil) throw new Error("did not start");
    this.starting ??= this.start(this.program());
    return this.starting;
  }

  /** The status for pages, after a start that may take up to `patience` milliseconds. */
  async status(patience: number): Promise<McpStatus> {
    if (this.enabled) await settled(this.running(), patience);
    const status = this.current();
    this.told = status.status;
    return status;
  }

  /** Keeps a process that answers: it may be in the middle of its work. */
  async connect(): Promise<ToolProcess> {
    this.enabled = true;
    this.failedUntil = 0;
    if (this.process && !(await this.process.answers(2000))) this.renew();
    return this.running();
  }

  disconnect(): void {
    this.enabled = false;
    this.renew();
    this.note({ status: "disabled" });
  }

  /** The next call gets a new process; calls under way end in the old one. */
  renew(): void {
    this.failedUntil = 0;
    // One that is still starting is new enough.
    if (!this.process) return;
    this.process.retire();
    this.forget();
  }

  async close(): Promise<void> {
    this.enabled = false;
    clearTimeout(this.idleTimer);
    this.closing.abort();
    await this.starting?.catch(() => {});
    await Promise.all(this.alive.map((process) => process.close()));
  }

  private current(): McpStatus {
    // Nothing has failed while the first start is under way.
    if (!this.enabled || !this.state) return { status: "disabled" };
    return this.state;
  }

  private async start(program: ToolProgram): Promise<ToolProcess> {
    try {
      const process = await startToolProcess(program, this.closing.signal);
      this.process = process;
      this.alive = [...this.alive.filter(({ closed }) => !closed), process];
      this.endWhenIdle(process);
      if (!this.enabled) this.renew();
      this.note({ status: "connected" });
      return process;
    } catch (error) {
      this.forget();
      this.failedUntil = performance.now() + failureHolds;
      this.note({ status: "failed", error: "Ce serveur d’outils ne démarre pas." });
      throw error;
    }
  }

  private forget(): void {
    clearTimeout(this.idleTimer);
    this.process = undefined;
    this.starting = undefined;
  }

  private endWhenIdle(process: ToolProcess): void {
    const left = process.lastUsed + idleLimit - performance.now();
    this.idleTimer = setTimeout(
      () => {
        if (this.process !== process) return;
        if (process.busy || process.lastUsed + idleLimit > performance.now())
          this.endWhenIdle(process);
        else this.renew();
      },
      Math.max(left, 1000),
    ).unref();
  }

  private note(state: McpStatus): void {
    this.state = state;
    if (this.told === undefined || this.told === this.current().status) return;
    this.told = undefined;
    this.onNews();
  }
}

async function settled(work: Promise<unknown>, patience: number): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, patience);
  });
  await Promise.race([work.catch(() => {}), late]);
  clearTimeout(timer);
}
