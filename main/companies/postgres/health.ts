/*
 * Pings a database with `SELECT 1` and publishes each outcome as an event, from construction until
 * it is stopped. A probe plans its successor once it knows its own outcome, and planning replaces
 * what was planned before. So a caller may probe between two turns without starting a second
 * series.
 */
import type { PostgresHealthEvent, RunningDatabase } from "../../../bridge/companies";
import type { DatabaseLink } from "./database-link";

export const healthTimes = { healthy: 30_000, failing: 5_000, probe: 5_000 };

/** Asks a running database for a sign of life, again and again until it is stopped. */
export class HealthWatch {
  private timer: NodeJS.Timeout | undefined;
  private failures = 0;
  private stopped = false;

  constructor(
    private readonly database: DatabaseLink,
    private readonly subject: RunningDatabase,
    private readonly publish: (event: PostgresHealthEvent) => void,
    private readonly times = healthTimes,
  ) {
    this.schedule(times.healthy);
  }

  get failing(): boolean {
    return this.failures > 0;
  }

  /** True when the database answered in time. */
  async probe(): Promise<boolean> {
    const start = performance.now();
    const outcome = await this.ask().catch((error: Error) => error);
    // Stopped while the answer was awaited: no event and no further timer, though the caller still
    // learns the outcome.
    if (this.stopped) return !outcome;
    if (outcome) {
      this.failures += 1;
      this.publish({
        status: "failed",
        ...this.subject,
        error: outcome.message,
        consecutive_failures: this.failures,
      });
    } else {
      this.failures = 0;
      const latency_ms = Math.round(performance.now() - start);
      this.publish({ status: "ok", ...this.subject, latency_ms });
    }
    // With the default times a database that hangs is asked about every 10 seconds: 5 until the
    // timeout, 5 until the next probe.
    this.schedule(outcome ? this.times.failing : this.times.healthy);
    return !outcome;
  }

  stop(): void {
    this.stopped = true;
    clearTimeout(this.timer);
  }

  private schedule(delay: number): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.probe(), delay);
  }

  private async ask(): Promise<void> {
    let timer: NodeJS.Timeout | undefined;
    const late = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error("timeout")), this.times.probe);
    });
    // Losing the race ends the wait, not the query.
    await Promise.race([this.database.query("SELECT 1"), late]).finally(() => clearTimeout(timer));
  }
}
