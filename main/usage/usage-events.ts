import { join } from "node:path";
import type { ReleaseChannel } from "../../bridge/shell";
import { Installation } from "./installation";
import { sanitizeFields, type UsageFields } from "./sent-fields";

const queueLimit = 100;
const batchSize = 20;
const flushDelay = 10_000;
const postLimit = 3_000;

interface UsageOptions {
  /** The per-user application folder. */
  readonly userData: string;
  readonly channel: ReleaseChannel;
  readonly appVersion: string;
  /** Base address of the cloud; empty = nothing is sent. */
  readonly cloud: string;
}

/**
 * Small anonymous events about starts, failures and screens, sent in batches. Nothing here may
 * fail or hold up what it counts.
 */
export class UsageEvents {
  private readonly installation: Installation;
  private readonly endpoint: string;
  private queue: UsageFields[] = [];
  private timer: NodeJS.Timeout | undefined;
  private flushing: Promise<void> | undefined;
  private disabledByCloud = false;

  constructor(private readonly options: UsageOptions) {
    this.installation = new Installation(join(options.userData, "usage"));
    this.endpoint = `${options.cloud}/diagnostics/events`;
  }

  queueUsageEvent(input: UsageFields): void {
    if (this.isOff) return;
    try {
      const fields = sanitizeFields(input);
      if (!fields) return;
      const { event, ...rest } = fields;
      this.queue.push({
        event,
        installationHash: this.installation.hash,
        channel: this.options.channel,
        appVersion: this.options.appVersion,
        platform: process.platform,
        arch: process.arch,
        ...rest,
      });
    } catch {
      return;
    }
    this.queue = this.queue.slice(-queueLimit);
    this.timer ??= setTimeout(() => void this.flushUsageEvents(), flushDelay).unref();
  }

  recordErrorEvent(event: string, error: unknown, where: string): void {
    const errorClass = error instanceof Error ? error.name : typeof error;
    const stack = error instanceof Error ? callsOf(error) : undefined;
    this.queueUsageEvent({ event, where, status: "failed", errorClass, stack });
  }

  flushUsageEvents(): Promise<void> {
    this.flushing ??= this.flush().finally(() => {
      this.flushing = undefined;
    });
    return this.flushing;
  }

  /** Tells of the first run of an installation, once. */
  async recordFirstRun(): Promise<void> {
    if (this.isOff || this.installation.seen) return;
    this.queueUsageEvent({ event: "app_install_seen", status: "ok" });
    await this.flushUsageEvents();
    try {
      this.installation.markSeen();
    } catch {}
  }

  /** Lets the agent server send events of its own. */
  usageEnvironment(): Record<string, string> {
    if (this.isOff) return {};
    try {
      return {
        TOLVO_DIAGNOSTICS_ENDPOINT: this.endpoint,
        TOLVO_INSTALLATION_HASH: this.installation.hash,
        TOLVO_DIAGNOSTICS_CHANNEL: this.options.channel,
        TOLVO_DESKTOP_VERSION: this.options.appVersion,
      };
    } catch {
      return {};
    }
  }

  private get isOff(): boolean {
    const { TOLVO_DIAGNOSTICS_DISABLED, FERROLIN_CHANNEL } = process.env;
    return (
      this.disabledByCloud ||
      !this.options.cloud ||
      TOLVO_DIAGNOSTICS_DISABLED === "1" ||
      FERROLIN_CHANNEL === "dev"
    );
  }

  private async flush(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    try {
      while (this.queue.length > 0 && !this.isOff) {
        await this.post(this.queue.splice(0, batchSize));
      }
    } catch {
      // The others would wait as long: they leave with the next events.
    }
  }

  private async post(events: UsageFields[]): Promise<void> {
    const response = await fetch(this.endpoint, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ events }),
      signal: AbortSignal.timeout(postLimit),
    });
    if (!response.ok) return;
    const answer: unknown = await response.json();
    if (typeof answer === "object" && answer && "disabled" in answer && answer.disabled === true) {
      this.disabledByCloud = true;
      this.queue = [];
    }
  }
}

/** The calls of an error without its message, which may name a company or an amount. */
function callsOf({ stack = "" }: Error): string {
  return stack
    .split("\n")
    .filter((line) => /^\s*at /.test(line))
    .join("\n");
}

/** Where events go: developers may send them elsewhere. */
export function cloudAddress(setting: string, packaged: boolean): string {
  const chosen = packaged ? "" : (process.env.TOLVO_CLOUD_API_URL ?? "").trim();
  return (chosen || setting).replace(/\/+$/, "");
}
