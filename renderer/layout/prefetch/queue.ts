/**
 * Bounds how many loads run together and how many wait. `add` puts an id at the front or the end
 * of the waiting list, and `pump` moves ids from its front into `running`, again whenever a run
 * settles, even by failing.
 */
export type Priority = "high" | "low";

const AT_ONCE = 2;
const WAITING = 10;

/** Runs a folder's prefetches two at a time; whoever asks last with high priority comes first. */
export class PrefetchQueue {
  private readonly running = new Set<string>();
  private waiting: string[] = [];

  constructor(private readonly run: (sessionID: string) => Promise<void>) {}

  add(sessionID: string, priority: Priority): void {
    if (this.running.has(sessionID)) return;
    const isWaiting = this.waiting.includes(sessionID);
    if (isWaiting && priority === "low") return;
    const others = this.waiting.filter((id) => id !== sessionID);
    const next = priority === "high" ? [sessionID, ...others] : [...others, sessionID];
    // The cut is made at the end: a full list drops a new low id at once, while a new high one
    // costs the last id its place.
    this.waiting = next.slice(0, WAITING);
    this.pump();
  }

  clear(): void {
    this.waiting = [];
  }

  private pump(): void {
    if (this.running.size >= AT_ONCE) return;
    const sessionID = this.waiting.shift();
    if (sessionID === undefined) return;
    this.running.add(sessionID);
    void this.run(sessionID).finally(() => {
      this.running.delete(sessionID);
      this.pump();
    });
    this.pump();
  }
}
